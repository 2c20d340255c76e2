#include "plan/stands/economy/EconomyPage.h"

#include "plan/stands/economy/FplInKo.h"
#include "plan/stands/economy/StandEconomy.h"
#include "plan/stands/standwindow/FplAvd.h"
#include "platform/base/Numbers.h"
#include "platform/widgets/FocusRules.h"
#include "platform/widgets/FormBinder.h"
#include "ui_EconomyPage.h"

EconomyPage::EconomyPage(TFormMdiFplAvd& window) : StandPart(window) {
    Ui::EconomyPage ui;
    ui.setupUi(window.page(StandPage::Ekonomi));
    FocusWatch& focus = window.focus();
    const auto recalculate = [&window](const FieldExit& exit) {
        if (exit.changed)
            window.RaknaOmAvd();
    };
    for (int measure = 1; measure <= 4; ++measure)
        for (const char* name :
             {"DBEditIncomeFix%1", "DBEditIncomeVar%1", "DBEditCostFix%1", "DBEditCostVar%1", "DBEditTim%1"})
            focus.onExit(window.control(QString::fromLatin1(name).arg(measure)), recalculate);
    for (QWidget* field : {static_cast<QWidget*>(ui.DBCheckBoxBudatg1), static_cast<QWidget*>(ui.DBEditVardeMark),
                           static_cast<QWidget*>(ui.DBCheckBoxManuelltMarkvarde)})
        focus.onExit(field, recalculate);
    // The calculation sets some figures itself unless they are marked as the user's own. One that he writes is.
    connect(&window.stands(), &Table::fieldChanged, this, [&window](Field* field) {
        static const QStringList first{QStringLiteral("INCOMEFIXATG1"), QStringLiteral("INCOMEVARATG1"),
                                       QStringLiteral("COSTFIXATG1"), QStringLiteral("COSTVARATG1")};
        if (first.contains(field->name()) && window.stand().BUDGETATG[0] && !window.stand().BERATG1)
            window.stands().field(u"BERATG1").setBoolean(true);
        else if (field->name() == u"VARDEMARK" && !window.stand().ManuelltMarkvarde)
            window.stands().field(u"ManuelltMarkvarde").setBoolean(true);
    });
    for (int slot = 0; slot < 4; ++slot)
        for (const char* name : {"DBEditIncomeVar%1", "DBEditCostVar%1"})
            window.binder().setUnit(window.control<QLineEdit>(QString::fromLatin1(name).arg(slot + 1)), [this, slot] {
                const Avd& stand = this->window().stand();
                return priceUnit(stand, slot, measureIn(stand, slot));
            });
    connect(ui.btnInKo, &QPushButton::clicked, this, [this] { VisaInKo(); });
    // Storing calculates what a change of the trees does to the prices.
    connect(&window.stands(), &Table::stateChanged, this, [this, &window] {
        if (window.hasStand() && !window.stands().isEditing())
            refresh();
    });
}

void EconomyPage::propertyChanged() {
    measures_ = measures(window().plan());
    const QString unit = pricesUnderBark() ? QStringLiteral("m3fub") : QStringLiteral("m3sk");
    for (const auto& [name, text] :
         {std::pair("lblNettoEnhet", "/%1"), {"lblIntaktEnhet", "Intäkt (/%1)"}, {"lblKostnadEnhet", "Kostnad (/%1)"}})
        window().control<QLabel>(QString::fromLatin1(name))->setText(QString::fromUtf8(text).arg(unit));
    window().binder().refresh(); // the prices
}

MeasureInfo EconomyPage::measureIn(const Avd& stand, int slot) const {
    const auto found = std::ranges::find(measures_, int(stand.CUT[slot]), &MeasureInfo::code);
    return found == measures_.end() ? MeasureInfo() : *found;
}

void EconomyPage::refresh() {
    Avd stand = window().stand();
    if (window().hasStand())
        window().plan().basis().calculate(stand);
    int sum = 0, hours = 0;
    const auto show = [this](const QString& name, const QString& text) {
        window().control<QLabel>(name)->setText(text);
    };
    for (int slot = 0; slot < 4; ++slot) {
        const MeasureInfo measure = measureIn(stand, slot);
        const MeasureEconomy line = economyOf(stand, slot, measure, priceUnit(stand, slot, measure));
        show(QStringLiteral("lblAtgard%1").arg(slot + 1), line.text);
        show(QStringLiteral("lblNetto%1").arg(slot + 1),
             stand.CUT[slot] > 0 ? Numbers::formatMask(QStringLiteral(",0"), line.net) : QString());
        show(QStringLiteral("lblNetto%1M3sk").arg(slot + 1), line.netPerUnit);
        sum += line.net;
        hours += stand.TIMATG[slot];
    }
    show(QStringLiteral("lblNetto"), Numbers::formatMask(QStringLiteral(",0"), sum));
    show(QStringLiteral("lblTimmar"), QString::number(hours));
    window().control(QStringLiteral("btnInKo"))->setEnabled(stand.BUDGETATG[0]);
    window().markPage(StandPage::Ekonomi, true);
}

void EconomyPage::VisaInKo() {
    window().RaknaOmAvd(); // what was just written
    TFormInKo(window()).exec();
    window().SetNyAvd();
}

#include "plan/stands/measures/MeasuresPage.h"

#include "common/records/Fast.h"
#include "plan/stands/measures/Measures.h"
#include "plan/stands/settings/StandSettings.h"
#include "plan/stands/standwindow/FplAvd.h"
#include "platform/widgets/FocusRules.h"
#include "ui_MeasuresPage.h"

static QString numbered(const char* name, int slot) {
    return QString::fromLatin1(name).arg(slot + 1);
}

static bool prioritiesAreYears(const TDataModule1& plan) {
    return !plan.TableFAST.record().isEmpty() && plan.TableFAST.row<Fast>().PRIORITET;
}

MeasuresPage::MeasuresPage(TFormMdiFplAvd& window) : StandPart(window) {
    Ui::MeasuresPage().setupUi(window.page(StandPage::Atgard));
    FocusWatch& focus = window.focus();
    for (int slot = 0; slot < Measures::slots; ++slot) {
        lines_[size_t(slot)] = {window.control<QComboBox>(numbered("cbCut%1", slot)),
                                window.control<QLineEdit>(numbered("DBEditPri%1", slot)),
                                window.control<QLabel>(numbered("lblCut%1", slot)),
                                window.control<QLabel>(numbered("LabelPrioYear%1", slot)),
                                window.control<QLabel>(numbered("LabelAtgAreal%1", slot))};
        focus.onExit(lines_[size_t(slot)].code,
                     [this, slot](const FieldExit& exit) { codeLeft(slot, exit.next, exit.changed); });
        for (const char* name :
             {"DBEditPri%1", "DBEditUtg%1", "DBEditUtgha%1", "DBComboBoxTyp%1", "cbAtgardBudgetAtg%1"})
            if (QWidget* field = window.control(numbered(name, slot)))
                focus.onExit(field, [&window](const FieldExit& exit) {
                    if (exit.changed)
                        window.RaknaOmAvd();
                });
    }
    // Codes and budget marks are in the record as soon as they are chosen.
    connect(&window.stands(), &Table::fieldChanged, this, [this](Field* field) {
        for (int slot = 0; slot < Measures::slots; ++slot)
            if (field->name() == numbered("CUT%1", slot))
                Measures::clearEconomy(this->window().stands().editRow<Avd>(), slot);
        if (field->name().startsWith(u"CUT") || field->name().startsWith(u"BUDGETATG")) {
            this->window().setCalculationDue();
            this->window().UppdateraBeroende();
        }
    });
}

void MeasuresPage::codeLeft(int slot, QWidget* next, bool changed) {
    if (!window().hasStand())
        return;
    const bool cleared = window().stand().CUT[slot] == 0;
    if (changed) {
        // A measure that is taken away takes the later ones with it.
        if (cleared && !Measures::isEmptyFrom(window().stand(), slot)) {
            window().stands().edit();
            Measures::clearFrom(window().stands().editRow<Avd>(), slot);
            window().stands().recordTouched();
        }
        window().RaknaOmAvd();
    }
    if (cleared && next == lines_[size_t(slot)].priority)
        window().control(QStringLiteral("DBEditNot"))->setFocus(Qt::TabFocusReason);
}

void MeasuresPage::propertyChanged() {
    const bool years = prioritiesAreYears(window().plan());
    window()
        .control<QLabel>(QStringLiteral("LabelPrioritet"))
        ->setText(years ? QStringLiteral("Tidpunkt") : QStringLiteral("Prioritet"));
    window()
        .control<QLabel>(QStringLiteral("LabelTidpunkt"))
        ->setText(years ? QStringLiteral("Årtal") : QStringLiteral("Tidp."));
    for (const Line& line : lines_)
        line.number->setVisible(standSettings().visaNumeriskaKoder);
}

void MeasuresPage::standChanged() {
    if (window().hasStand())
        return; // refresh() follows
    for (const Line& line : lines_)
        for (QLabel* label : {line.number, line.timing, line.area})
            label->clear();
}

void MeasuresPage::refresh() {
    const Avd& stand = window().stand();
    const bool years = prioritiesAreYears(window().plan());
    const int planYear = window().session().project.year.toInt();
    for (int slot = 0; slot < Measures::slots; ++slot) {
        const Line& line = lines_[size_t(slot)];
        line.number->setText(stand.CUT[slot] ? QString::number(stand.CUT[slot]) : QString());
        line.timing->setText(Measures::timingText(stand, slot, years, planYear));
        line.area->setText(Measures::areaText(stand, slot));
    }
    window().markPage(StandPage::Atgard, stand.CUT[0] != 0);
}

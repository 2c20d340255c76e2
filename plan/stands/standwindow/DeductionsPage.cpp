#include "plan/stands/standwindow/DeductionsPage.h"

#include "common/StandAreas.h"
#include "common/StandKey.h"
#include "plan/data/property/Stands.h"
#include "plan/stands/standwindow/FplAvd.h"
#include "platform/base/Text.h"
#include "platform/widgets/FocusRules.h"
#include "ui_DeductionsPage.h"
#include "ui_FplAvd.h"

static QString numbered(const char* name, int n) {
    return QString::fromLatin1(name).arg(n);
}

DeductionsPage::DeductionsPage(TFormMdiFplAvd& window) : StandPart(window) {
    QWidget* page = window.page(StandPage::ArealAvdrag);
    Ui::DeductionsPage().setupUi(page);
    FocusWatch& focus = window.focus();
    for (int n = 1; n <= 3; ++n) {
        for (const char* name : {"edArealavdrag%1haproc", "DBCheckBoxHaProc%1"})
            focus.onExit(window.control(numbered(name, n)), [this, n](const FieldExit& exit) {
                if (exit.changed)
                    deductionLeft(n);
            });
        focus.onExit(window.control(numbered("cbAvdrKod%1", n)), [this](const FieldExit&) { showLandUse(); });
    }
    focus.onExit(window.control(QStringLiteral("edArealAvdrag")), [&window](const FieldExit& exit) {
        if (exit.changed)
            window.UppdateraArealer();
    });
    focus.onExit(page, [this, page](const FieldExit&) {
        if (!this->window().hasStand() || !(this->window().stand().AREALAVDRAG > this->window().stand().AREAL))
            return;
        this->window().ui->PageControl1->setCurrentWidget(page);
        this->window().control(QStringLiteral("edArealavdrag1haproc"))->setFocus();
    });
}

void DeductionsPage::standChanged() {
    const int layer = window().hasStand() ? StandKey::of(window().stand()).layer() : 0;
    window().control(QStringLiteral("PanelSmaAvdrag"))->setVisible(layer == 0);
}

void DeductionsPage::refresh() {
    auto& ui = *window().ui;
    const Avd& stand = window().stand();
    const double small = StandAreas::smallDeductions(stand);
    const bool any = small + stand.AREALAVDRAG > 0;
    ui.LabelProduktiv->setVisible(any);
    ui.DBTextArealProduktiv->setVisible(any);
    window().markPage(StandPage::ArealAvdrag, any);
    const bool tooMuch = stand.AREAL < small;
    ui.LabelForStortAvdrag->setVisible(tooMuch);
    window().setFault(TFormMdiFplAvd::ForStortAvdrag, tooMuch);
    showLandUse();
}

void DeductionsPage::deductionLeft(int n) {
    window().stands().edit();
    UppdateraEnskiltArealAvdrag(n, window().stand().AREALAVDRAGHAPROC[n - 1], window().plan());
    window().RaknaOmAvd();
}

void DeductionsPage::showLandUse() {
    const TDataModule1& plan = window().plan();
    const Choices* uses = plan.choicesOf(window().stands().field(u"AGOSLAG"));
    for (int n = 1; n <= 3; ++n) {
        const int code = window().hasStand() ? int(window().stand().AVDRKOD[n - 1]) : 0;
        QString text;
        if (code >= 1 && uses && plan.TableDESCRIPT.isOpen())
            if (const QVariant use =
                    plan.TableDESCRIPT.lookup(plan.KdosystemBeskFieldname(), code, QStringLiteral("AGOSLAG"));
                use.isValid())
                for (const Choice& choice : *uses)
                    if (choice.code.toInt() == use.toInt())
                        text = choice.text;
        window().control<QLabel>(numbered("LabelAgo%1", n))->setText(text);
    }
}

#include "plan/stands/pages/DescriptionCodes.h"

#include "plan/stands/measures/Measures.h"
#include "plan/stands/settings/StandSettings.h"
#include "plan/stands/standwindow/FplAvd.h"
#include "platform/widgets/FocusRules.h"
#include "ui_DescriptionsPage.h"
#include "ui_FplAvd.h"

#include <QApplication>

DescriptionCodes::DescriptionCodes(TFormMdiFplAvd& window) : StandPart(window) {
    Ui::DescriptionsPage().setupUi(window.page(StandPage::BeskNot));
    auto& ui = *window.ui;
    inPanel_ = {ui.cbBKod1, ui.cbBkod2Alt, ui.cbBkod3Alt, ui.cbBKod4Alt, ui.cbBKod5Alt};
    FocusWatch& focus = window.focus();
    focus.onEnter(ui.cbBKod1, [this] { showAlternatives(); });
    for (int code = 0; code < 5; ++code) {
        const auto leave = [this, code](const FieldExit& exit) { left(code, exit.changed); };
        focus.onExit(inPanel_[size_t(code)], leave);
        if (code > 0)
            focus.onExit(window.control(QStringLiteral("cbBKod%1").arg(code + 1)), leave);
    }
    showAlternatives();
}

void DescriptionCodes::showAlternatives() {
    const QWidget* now = QApplication::focusWidget();
    const bool shown =
        standSettings().visaBKoder && std::any_of(inPanel_.begin(), inPanel_.end(), [now](const QComboBox* combo) {
            return now && (combo == now || combo->isAncestorOf(now));
        });
    for (size_t code = 1; code < inPanel_.size(); ++code)
        inPanel_[code]->setVisible(shown);
}

void DescriptionCodes::left(int code, bool changed) {
    if (changed && window().hasStand() && window().stand().BKOD[code] == 0 &&
        Measures::isDescribedFrom(window().stand(), code)) {
        window().stands().edit();
        Measures::clearDescriptionsFrom(window().stands().editRow<Avd>(), code);
        window().stands().recordTouched();
    }
    const QWidget* now = QApplication::focusWidget();
    // After the last description comes the aim.
    if (changed && window().hasStand() && window().stand().BKOD[code] == 0)
        for (size_t later = 1; later < inPanel_.size(); ++later)
            if (now && (inPanel_[later] == now || inPanel_[later]->isAncestorOf(now)))
                window().ui->DBComboBoxMalKlass->setFocus(Qt::TabFocusReason);
    window().UppdateraBeroende();
}

void DescriptionCodes::propertyChanged() {
    // Who uses them has their places kept, so that the aim stays where it is.
    for (size_t code = 1; code < inPanel_.size(); ++code) {
        QSizePolicy policy = inPanel_[code]->sizePolicy();
        policy.setRetainSizeWhenHidden(standSettings().visaBKoder);
        inPanel_[code]->setSizePolicy(policy);
    }
    for (int code = 1; code <= 5; ++code)
        window().control(QStringLiteral("lblBKod%1").arg(code))->setVisible(standSettings().visaNumeriskaKoder);
}

void DescriptionCodes::refresh() {
    const Avd& stand = window().stand();
    for (int code = 1; code <= 5; ++code)
        window()
            .control<QLabel>(QStringLiteral("lblBKod%1").arg(code))
            ->setText(stand.BKOD[code - 1] ? QString::number(stand.BKOD[code - 1]) : QString());
    window().markPage(StandPage::BeskNot, Measures::isDescribedFrom(stand, 1));
    showAlternatives();
}

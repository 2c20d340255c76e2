#include "plan/stands/standwindow/DgsBox.h"

#include "common/records/Avd.h"
#include "plan/data/property/CodeTexts.h"
#include "plan/stands/settings/StandSettings.h"
#include "plan/stands/standwindow/FieldWidths.h"
#include "plan/stands/standwindow/FplAvd.h"
#include "platform/base/Numbers.h"
#include "platform/widgets/FocusRules.h"
#include "ui_FplAvd.h"

#include <QApplication>
#include <QGridLayout>
#include <cmath>
#include <numbers>

double DgsBox::diameter(double basalArea, double stems) {
    return basalArea > 0 && stems > 0 ? 200 * std::sqrt(basalArea / (stems * std::numbers::pi)) : 0;
}

double DgsBox::basalArea(double stems, double diameter) {
    return stems > 0 && diameter > 0 ? stems * std::numbers::pi * std::pow(diameter * 0.01 * 0.5, 2) : 0;
}

double DgsBox::stems(double basalArea, double diameter) {
    return basalArea > 0 && diameter > 0 ? basalArea / (std::numbers::pi * std::pow(diameter * 0.01 * 0.5, 2)) : 0;
}

DgsBox::DgsBox(TFormMdiFplAvd& window) : StandPart(window) {
    auto& ui = *window.ui;
    edits_ = {ui.DBEditDiam, ui.DBEditHojd, ui.DBEditGyta, ui.DBEditStam};
    boxDGS_ = new QFrame(ui.PanelFormular);
    boxDGS_->setObjectName(QStringLiteral("boxDGS"));
    boxDGS_->setFrameShape(QFrame::StyledPanel);
    boxDGS_->setAutoFillBackground(true);
    boxDGS_->setBackgroundRole(QPalette::ToolTipBase);
    auto* grid = new QGridLayout(boxDGS_);
    grid->setContentsMargins(10, 6, 10, 6);
    grid->setHorizontalSpacing(14);
    grid->setVerticalSpacing(2);
    grid->addWidget(new QLabel(QStringLiteral("DGS")), 0, 0);
    int place = 0;
    for (const char* title : {"Given", "Beräknad", "Funktion"})
        grid->addWidget(new QLabel(QString::fromUtf8(title)), 0, ++place, Qt::AlignRight);
    place = 0;
    for (const char* title : {"Diam", "Höjd", "Grundyta", "Stammar"}) {
        auto& row = cells_[size_t(place)];
        grid->addWidget(new QLabel(QString::fromUtf8(title)), ++place, 0);
        for (int column = 0; column < 3; ++column) {
            row[size_t(column)] = new QLabel;
            row[size_t(column)]->setObjectName(QStringLiteral("dgs%1%2").arg(place).arg(column));
            row[size_t(column)]->setAlignment(Qt::AlignRight);
            grid->addWidget(row[size_t(column)], place, column + 1);
        }
    }
    boxDGS_->hide();
    boxDGS_->setEnabled(false);

    for (int part = Diameter; part <= Stammar; ++part) {
        QLineEdit* edit = edits_[size_t(part)];
        window.focus().onEnter(edit, [this, part] {
            if (!boxDGS_->isEnabled())
                open();
            update(Part(part));
        });
        window.focus().onExit(edit, [this](const FieldExit&) { applyVisibility(); });
        connect(edit, &QLineEdit::textEdited, this, [this, part] { update(Part(part)); });
    }
}

void DgsBox::standChanged() {
    open();
}

void DgsBox::refresh() {
    if (boxDGS_->isEnabled())
        update(Oppna);
}

void DgsBox::open() {
    boxDGS_->setEnabled(standSettings().visaDGS && window().hasStand());
    update(Oppna);
}

void DgsBox::applyVisibility() {
    const QWidget* now = QApplication::focusWidget();
    const bool shown = boxDGS_->isEnabled() && std::find(edits_.begin(), edits_.end(), now) != edits_.end();
    boxDGS_->setVisible(shown);
    if (!shown)
        boxDGS_->setEnabled(false);
}

double DgsBox::given(Part part) const {
    return SafeStrToFloat(cells_[size_t(part)][Given]->text());
}

// A calculated value that follows from the latest change stands out.
void DgsBox::calculate(Part part) {
    QLabel* cell = cells_[size_t(part)][Beraknad];
    const double value = part == Diameter   ? diameter(given(Grundyta), given(Stammar))
                         : part == Grundyta ? basalArea(given(Stammar), given(Diameter))
                                            : stems(given(Grundyta), given(Diameter));
    cell->setText(Numbers::formatFixedSv(value, part == Stammar ? 0 : 1));
    emphasise(cell, true, {});
}

void DgsBox::update(Part part) {
    applyVisibility();
    if (!boxDGS_->isEnabled())
        return;
    for (Part each : {Diameter, Grundyta, Stammar})
        if (part != Oppna)
            emphasise(cells_[size_t(each)][Beraknad], false, {});
    if (part != Oppna) {
        cells_[size_t(part)][Given]->setText(edits_[size_t(part)]->text());
        if (part != Hojd)
            calculate(part);
        return;
    }
    for (size_t row = 0; row < edits_.size(); ++row)
        cells_[row][Given]->setText(edits_[row]->text());
    const Avd& stand = window().stand();
    cells_[Diameter][Funktion]->setText(Numbers::formatFixedSv(stand.BERDIAM / 10.0, 1));
    cells_[Hojd][Funktion]->setText(Numbers::formatFixedSv(stand.BEREKHOJD / 10.0, 1));
    cells_[Grundyta][Funktion]->setText(window().stands().field(u"BEREKGYTA").displayText());
    cells_[Stammar][Funktion]->setText(window().stands().field(u"BEREKSTAM").displayText());
    for (Part each : {Diameter, Grundyta, Stammar})
        calculate(each);
    place();
}

// Beside the panels' fields, or under the four where there is no room.
void DgsBox::place() {
    QWidget* form = boxDGS_->parentWidget();
    boxDGS_->layout()->activate();
    boxDGS_->adjustSize();
    const QRect last(edits_[3]->mapTo(form, QPoint()), edits_[3]->size());
    const QWidget* area = window().ui->DBTextArealProduktiv;
    const int taken = std::max(last.right(), area->mapTo(form, QPoint(area->width(), 0)).x());
    QPoint at(taken + 16, last.bottom() - boxDGS_->height());
    if (at.x() + boxDGS_->width() > form->width())
        at = QPoint(std::max(0, last.right() - boxDGS_->width()), last.bottom() + 4);
    boxDGS_->move(at);
    boxDGS_->raise();
}

#include "maplib/dialogs/extents/FrmUtbre.h"

#include "maplib/dialogs/UbeUtilsViews.h"
#include "maplib/dialogs/extents/FrmUtsni.h"
#include "maplib/state/RivData.h"
#include "platform/base/Numbers.h"
#include "ui_FrmUtbre.h"

#include <QComboBox>
#include <cstring>

namespace {

bool extractChooser = true;

// By their place in the window.
const char* kindsOf(char run) {
    return run == 'P' || run == 'E' ? "MUEIKA" : run == 'O' ? "BUEIKA" : "B-EIKA";
}

} // namespace

int FrmUtbre::ItemOfKind(const TUtbredning& extent) {
    const char* kinds = kindsOf(extent.runLetter);
    const char* found = std::strchr(kinds, extent.kind);
    constexpr int wholeMap = 1; // what an export takes for a sheet
    return found && *found ? int(found - kinds) : extent.runLetter == 'E' ? wholeMap : 0;
}

char FrmUtbre::KindOfItem(int item, char runLetter) {
    return kindsOf(runLetter)[std::clamp(item, 0, 5)];
}

TFormUtbredning::TFormUtbredning(const TUtbredning& extent) : ui_(std::make_unique<Ui::FrmUtbre>()), extent_(extent) {
    ui_->setupUi(this);
    kinds_ = {ui_->RadioKapning0, ui_->RadioKapning1, ui_->RadioKapning2,
              ui_->RadioKapning3, ui_->RadioKapning4, ui_->RadioKapning5};
    if (extent.runLetter == 'P') {
        ui_->RadioKapning0->setText(QStringLiteral("&Hela - inkl linjebredder"));
        ui_->RadioKapning1->setText(QStringLiteral("Hela - e&xkl linjebredder"));
    } else if (extent.runLetter == 'E' || extent.runLetter == 'O') {
        ui_->RadioKapning0->setText(extent.runLetter == 'E' ? QStringLiteral("Enligt karta &inkl. linjebredder")
                                                            : QStringLiteral("Enligt delbladets &utbredning"));
        ui_->RadioKapning1->setText(QStringLiteral("Enligt karta e&xkl. linjebredder"));
    }
    kinds_[std::size_t(FrmUtbre::ItemOfKind(extent))]->setChecked(true);
    ui_->EditExtraUtsnitt->setText(extent.extract);
    ui_->EditInpassRad->setText(QString::number(extent.row));
    ui_->EditInpassKol->setText(QString::number(extent.column));
    const std::pair<QLineEdit*, double> sides[]{{ui_->EditKoordN, extent.north},
                                                {ui_->EditKoordV, extent.west},
                                                {ui_->EditKoordO, extent.east},
                                                {ui_->EditKoordS, extent.south}};
    for (const auto& [edit, metres] : sides)
        edit->setText(Numbers::formatFixedSv(metres / 1000, 3));

    for (QRadioButton* kind : kinds_)
        connect(kind, &QRadioButton::toggled, this, &TFormUtbredning::ReadControls);
    for (QLineEdit* edit : findChildren<QLineEdit*>())
        connect(edit, &QLineEdit::textChanged, this, &TFormUtbredning::ReadControls);
    connect(ui_->ButtonStartExtraUtsnitt, &QToolButton::clicked, this, &TFormUtbredning::ButtonStartExtraUtsnittClick);
    connect(ui_->BitBtnOk, &QPushButton::clicked, this, &QDialog::accept);
    connect(ui_->BitBtnAvbryt, &QPushButton::clicked, this, &QDialog::reject);
    connect(ui_->BitBtnHjalp, &QPushButton::clicked, this,
            [] { UbeUtils::ShowHelp(QStringLiteral("Rivy"), QStringLiteral("Kapning_och_utbredning")); });
    ReadControls();
}

TFormUtbredning::~TFormUtbredning() = default;

void TFormUtbredning::ReadControls() {
    for (std::size_t i = 0; i < kinds_.size(); ++i)
        if (kinds_[i]->isChecked())
            extent_.kind = FrmUtbre::KindOfItem(int(i), extent_.runLetter);
    const char kind = extent_.kind;
    ui_->EditExtraUtsnitt->setVisible(kind == 'E');
    ui_->ButtonStartExtraUtsnitt->setVisible(kind == 'E' && extractChooser);
    for (QWidget* widget : std::initializer_list<QWidget*>{ui_->LabelInpassRad, ui_->EditInpassRad, ui_->LabelInpassKol,
                                                           ui_->EditInpassKol})
        widget->setVisible(kind == 'I');
    ui_->GroupBoxKoord->setVisible(kind == 'K');

    faults_.clear();
    if (kind == 'E') {
        extent_.extract = ui_->EditExtraUtsnitt->text().trimmed();
        faults_.require(*ui_->EditExtraUtsnitt, !extent_.extract.isEmpty() && !extent_.extract.contains(u'\''),
                        QStringLiteral("Namnet på ett utsnitt"));
    } else if (kind == 'I') {
        if (double row = 0; faults_.number(*ui_->EditInpassRad, 0, 10, row))
            extent_.row = qRound(row);
        if (double column = 0; faults_.number(*ui_->EditInpassKol, 0, 10, column))
            extent_.column = qRound(column);
    } else if (kind == 'K') {
        const std::pair<QLineEdit*, double*> sides[]{{ui_->EditKoordN, &extent_.north},
                                                     {ui_->EditKoordV, &extent_.west},
                                                     {ui_->EditKoordO, &extent_.east},
                                                     {ui_->EditKoordS, &extent_.south}};
        for (const auto& [edit, metres] : sides)
            if (double km = 0; faults_.number(*edit, -99999999, 99999999, km))
                *metres = km * 1000;
        faults_.require(*ui_->EditKoordO, extent_.west < extent_.east, QStringLiteral("Öst ska ligga öster om väst"));
        faults_.require(*ui_->EditKoordN, extent_.south < extent_.north, QStringLiteral("Norr ska ligga norr om syd"));
    }
    ui_->BitBtnOk->setEnabled(!faults_.first());
    showSize();
}

// What the choice comes to, on the map's paper.
void TFormUtbredning::showSize() {
    PointD units; // of the map
    if (const auto extract =
            extent_.kind == 'E' && !faults_.first() ? FrmUtsni::FindUtsnitt(extent_.extract) : std::nullopt)
        units = {double(extract->x1) - extract->x0, double(extract->y1) - extract->y0};
    else if (extent_.kind == 'K' && !faults_.first() && RivData::UnitGround() > 0)
        units = {(extent_.east - extent_.west) / RivData::UnitGround(),
                 (extent_.north - extent_.south) / RivData::UnitGround()};
    const auto mm = [](double length) { return Numbers::formatFixed(length * RivData::UnitMm(), 0); };
    ui_->LabelStorlek->setText(units.x > 0
                                   ? QStringLiteral("%1 × %2 mm på kartan i 1:%3")
                                         .arg(mm(units.x), mm(units.y), Numbers::formatFixed(RivData::MapScale(), 0))
                                   : QString());
}

void TFormUtbredning::ButtonStartExtraUtsnittClick() {
    QString name = ui_->EditExtraUtsnitt->text();
    Box rect;
    if (FrmUtsni::EditUtsnitt(true, true, name, rect))
        ui_->EditExtraUtsnitt->setText(name);
}

bool FrmUtbre::EditUtbredning(bool show, QComboBox* combo, TUtbredning& extent) {
    TUtbredning start = extent;
    if (combo && combo->currentIndex() >= 0) // what the caller shows wins over the record
        start.kind = KindOfItem(combo->currentIndex(), extent.runLetter);
    TFormUtbredning form(start);
    const bool changed = show && UbeUtils::ExecForm(form);
    if (changed)
        extent = form.extent();
    if (!combo || (show && !changed))
        return changed;
    const TUtbredning& shown = changed ? extent : start;
    QStringList items;
    for (int i = 0; i < 6; ++i)
        items += form.findChild<QRadioButton*>(QStringLiteral("RadioKapning%1").arg(i))->text().remove(u'&');
    items[2] += QStringLiteral(":   ") + shown.extract;
    items[3] += QStringLiteral("  Rad:%1  Kol:%2").arg(shown.row).arg(shown.column);
    const QSignalBlocker quiet(combo);
    combo->clear();
    combo->addItems(items);
    combo->setCurrentIndex(ItemOfKind(shown));
    return changed;
}

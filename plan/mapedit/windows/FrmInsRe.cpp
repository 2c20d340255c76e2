#include "plan/mapedit/windows/FrmInsRe.h"

#include "maplib/definitions/DefFiler.h"
#include "maplib/dialogs/Faults.h"
#include "maplib/state/RivData.h"
#include "plan/mapedit/edit/OptionKeys.h"
#include "platform/base/Numbers.h"
#include "platform/widgets/FocusRules.h"
#include "platform/widgets/FormState.h"

#include <QCheckBox>
#include <QComboBox>
#include <QDialog>
#include <QDialogButtonBox>
#include <QFormLayout>
#include <QGroupBox>
#include <QKeyEvent>
#include <QLineEdit>
#include <QPushButton>
#include <QSpinBox>

namespace {

class TFormInsRedigering : public QDialog {
public:
    explicit TFormInsRedigering(const TDrawOptions& options);
    TDrawOptions options() const;

private:
    QCheckBox* box(QFormLayout* rows, const char* text);
    QComboBox* list(QFormLayout* rows, const char* text, const QStringList& items);
    QLineEdit* length(QFormLayout* rows, const char* text);
    void fill(const TDrawOptions& options);
    void SetEnabled1();

    const TDrawOptions before_;
    QComboBox *colours_, *lengths_, *follow_, *search_, *unit_, *textPoint_;
    QCheckBox *angles_, *scroll_, *beep_, *fit_, *menu_, *widths_, *grid_, *locked_;
    QSpinBox* snap_;
    QLineEdit *width_, *height_;
    QWidget* cells_;
    QPushButton* ok_;
    Faults faults_;
};

QString text(const char* utf8) {
    return QString::fromUtf8(utf8);
}

QCheckBox* TFormInsRedigering::box(QFormLayout* rows, const char* caption) {
    auto* box = new QCheckBox(text(caption));
    rows->addRow(box);
    return box;
}

QComboBox* TFormInsRedigering::list(QFormLayout* rows, const char* caption, const QStringList& items) {
    auto* list = new QComboBox;
    list->addItems(items);
    rows->addRow(text(caption), list);
    return list;
}

QLineEdit* TFormInsRedigering::length(QFormLayout* rows, const char* caption) {
    auto* edit = new QLineEdit;
    rows->addRow(text(caption), edit);
    connect(edit, &QLineEdit::textChanged, this, [this] { SetEnabled1(); });
    return edit;
}

TFormInsRedigering::TFormInsRedigering(const TDrawOptions& options) : before_(options) {
    setObjectName(QStringLiteral("FormInsRedigering"));
    setWindowTitle(QStringLiteral("Redigerings inställningar"));
    const QStringList units{QStringLiteral("km"), QStringLiteral("mm")};
    auto* columns = new QGridLayout(this);
    auto* left = new QFormLayout;
    auto* right = new QFormLayout;
    columns->addLayout(left, 0, 0);
    columns->addLayout(right, 0, 1);
    columns->setHorizontalSpacing(24);
    left->setHorizontalSpacing(12);

    colours_ =
        list(left, "&Färger och ytor",
             {text("Färger enligt CMYK"), text("Genomskinliga ytor"), text("Genomskinliga ytor - plot mönster")});
    widths_ = box(left, "Linjebredder enligt mm Ctrl-B");
    angles_ = box(left, "Horisontala / Vertikala linjer Ctrl-O");
    lengths_ = list(left, "Visa längd i (Ctrl-L):", units);
    follow_ = list(left, "Linje följa kod Ctrl-F:", {text("Följa"), text("Punkt"), text("Punkt direkt")});
    search_ = list(left, "Sök kod Ctrl-S:", {text("Alla"), text("Samma nivå"), text("Samma nummer")});
    snap_ = new QSpinBox;
    snap_->setRange(1, 99);
    snap_->setToolTip(
        QStringLiteral("Så nära en linje eller yta fäster det som börjar eller slutar där. Räknas i "
                       "kartenheter om %1 mm på kartan, %2 m i terrängen.")
            .arg(Numbers::formatFixedSv(RivData::UnitMm(), 2), Numbers::formatFixedSv(RivData::UnitGround(), 2)));
    left->addRow(text("&Snapptolerans:"), snap_);
    textPoint_ = list(left, "Färg på textlägepunken:",
                      {text("Osynlig"), text("Gul"), text("Magenta"), text("Röd"), text("Cyan"), text("Grön"),
                       text("Blå"), text("Svart")});

    auto* digitising = new QGroupBox(text("Vid digning:"));
    auto* rows = new QFormLayout(digitising);
    scroll_ = box(rows, "RörligBild  Ctrl-R");
    beep_ = box(rows, "Pip vid tryck Ctrl-J");
    fit_ = box(rows, "Alt inpassning Ctrl-I");
    menu_ = box(rows, "Alt digmeny placering Ctrl-D");
    right->addRow(digitising);
    grid_ = box(right, "Rutnät Ctrl-G");
    cells_ = new QGroupBox;
    auto* cells = new QFormLayout(cells_);
    unit_ = list(cells, "Uttryckt i:", units);
    width_ = length(cells, "Bredd:");
    height_ = length(cells, "Höjd");
    locked_ = box(cells, "Låsning");
    right->addRow(cells_);

    auto* buttons = new QDialogButtonBox(QDialogButtonBox::Ok | QDialogButtonBox::Cancel);
    ok_ = buttons->button(QDialogButtonBox::Ok);
    columns->addWidget(buttons, 1, 0, 1, 2);
    connect(buttons, &QDialogButtonBox::accepted, this, &QDialog::accept);
    connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
    connect(grid_, &QCheckBox::toggled, this, [this] { SetEnabled1(); });
    new KeyPreview(this, [this](QKeyEvent* event) { // a list would keep them
        TDrawOptions now = this->options();
        const bool known = event->modifiers() & Qt::ControlModifier && ToggleOptionKey(now, event->key());
        if (known)
            fill(now);
        return known;
    });
    fill(options);
    RestoreFormPos(this, true, false);
}

void TFormInsRedigering::fill(const TDrawOptions& options) {
    colours_->setCurrentIndex(options.colourMode);
    widths_->setChecked(options.widthsByMm);
    angles_->setChecked(options.rightAngles);
    lengths_->setCurrentIndex(options.lengthsInKm ? 0 : 1);
    follow_->setCurrentIndex(options.followMode);
    search_->setCurrentIndex(options.searchScope);
    snap_->setValue(options.snapDistance);
    textPoint_->setCurrentIndex(options.textPointColour);
    scroll_->setChecked(options.scrollAtEdge);
    beep_->setChecked(options.beep);
    fit_->setChecked(options.screenFit);
    menu_->setChecked(options.alternativeMenuFit);
    grid_->setChecked(options.grid);
    unit_->setCurrentIndex(options.gridInKm ? 0 : 1);
    width_->setText(Numbers::formatFixedSv(options.gridWidth, 3));
    height_->setText(Numbers::formatFixedSv(options.gridHeight, 3));
    locked_->setChecked(options.gridLocked);
    SetEnabled1();
}

void TFormInsRedigering::SetEnabled1() {
    faults_.clear();
    faults_.number(*width_, 0.001, 99999.9);
    faults_.number(*height_, 0.001, 99999.9);
    cells_->setVisible(grid_->isChecked());
    ok_->setEnabled(!faults_.first());
}

TDrawOptions TFormInsRedigering::options() const {
    TDrawOptions options = before_;
    options.colourMode = quint8(colours_->currentIndex());
    options.widthsByMm = widths_->isChecked();
    options.rightAngles = angles_->isChecked();
    options.lengthsInKm = lengths_->currentIndex() == 0;
    options.followMode = qint16(follow_->currentIndex());
    options.searchScope = qint16(search_->currentIndex());
    options.snapDistance = qint16(snap_->value());
    options.textPointColour = quint8(textPoint_->currentIndex());
    options.scrollAtEdge = scroll_->isChecked();
    options.beep = beep_->isChecked();
    options.screenFit = fit_->isChecked();
    options.alternativeMenuFit = menu_->isChecked();
    options.grid = grid_->isChecked();
    options.gridLocked = locked_->isChecked();
    options.gridInKm = unit_->currentIndex() == 0;
    options.gridWidth = Numbers::parseOr(width_->text(), options.gridWidth);
    options.gridHeight = Numbers::parseOr(height_->text(), options.gridHeight);
    return options;
}

} // namespace

bool FrmInsRe::RunInsRedigering() {
    TDrawOptions& options = RivData::DrawOptions();
    TFormInsRedigering form(options);
    const bool ok = form.exec() == QDialog::Accepted;
    SaveFormPos(&form);
    if (!ok)
        return false;
    const TDrawOptions before = std::exchange(options, form.options());
    DefFiler::SaveDrawOptions();
    return options.colourMode != before.colourMode || options.widthsByMm != before.widthsByMm ||
           options.textPointColour != before.textPointColour || options.grid != before.grid ||
           (options.grid && (options.gridInKm != before.gridInKm || options.gridWidth != before.gridWidth ||
                             options.gridHeight != before.gridHeight));
}

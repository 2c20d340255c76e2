#include "plan/mapedit/windows/FrmInsRe.h"

#include "maplib/dialogs/Faults.h"
#include "maplib/state/RivData.h"
#include "platform/base/Numbers.h"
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
    QCheckBox* box(QFormLayout* rows, const char* text, int key, bool on);
    QComboBox* list(QFormLayout* rows, const char* text, int key, const QStringList& items, int chosen);
    QLineEdit* length(QFormLayout* rows, const char* text, double value);
    void keyPressEvent(QKeyEvent* event) override;
    void SetEnabled1();

    const TDrawOptions before_;
    std::vector<std::pair<int, QWidget*>> keys_;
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

QCheckBox* TFormInsRedigering::box(QFormLayout* rows, const char* caption, int key, bool on) {
    auto* box = new QCheckBox(text(caption));
    box->setChecked(on);
    rows->addRow(box);
    if (key)
        keys_.emplace_back(key, box);
    return box;
}

QComboBox* TFormInsRedigering::list(QFormLayout* rows, const char* caption, int key, const QStringList& items,
                                    int chosen) {
    auto* list = new QComboBox;
    list->addItems(items);
    list->setCurrentIndex(chosen);
    rows->addRow(text(caption), list);
    if (key)
        keys_.emplace_back(key, list);
    return list;
}

QLineEdit* TFormInsRedigering::length(QFormLayout* rows, const char* caption, double value) {
    auto* edit = new QLineEdit(Numbers::formatFixedSv(value, 3));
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

    colours_ = list(left, "&Färger och ytor", 0,
                    {text("Färger enligt CMYK"), text("Genomskinliga ytor"), text("Genomskinliga ytor - plot mönster")},
                    options.colourMode);
    widths_ = box(left, "Linjebredder enligt mm Ctrl-B", Qt::Key_B, options.widthsByMm);
    angles_ = box(left, "Horisontala / Vertikala linjer Ctrl-O", Qt::Key_O, options.rightAngles);
    lengths_ = list(left, "Visa längd i (Ctrl-L):", Qt::Key_L, units, options.lengthsInKm ? 0 : 1);
    follow_ = list(left, "Linje följa kod Ctrl-F:", Qt::Key_F, {text("Följa"), text("Punkt"), text("Punkt direkt")},
                   options.followMode);
    search_ = list(left, "Sök kod Ctrl-S:", Qt::Key_S, {text("Alla"), text("Samma nivå"), text("Samma nummer")},
                   options.searchScope);
    snap_ = new QSpinBox;
    snap_->setRange(1, 99);
    snap_->setValue(options.snapDistance);
    left->addRow(text("&Snapptolerans:"), snap_);
    textPoint_ = list(left, "Färg på textlägepunken:", 0,
                      {text("Osynlig"), text("Gul"), text("Magenta"), text("Röd"), text("Cyan"), text("Grön"),
                       text("Blå"), text("Svart")},
                      options.textPointColour);

    auto* digitising = new QGroupBox(text("Vid digning:"));
    auto* rows = new QFormLayout(digitising);
    scroll_ = box(rows, "RörligBild  Ctrl-R", Qt::Key_R, options.scrollAtEdge);
    beep_ = box(rows, "Pip vid tryck Ctrl-J", Qt::Key_J, options.beep);
    fit_ = box(rows, "Alt inpassning Ctrl-I", Qt::Key_I, options.screenFit);
    menu_ = box(rows, "Alt digmeny placering Ctrl-D", Qt::Key_D, options.alternativeMenuFit);
    right->addRow(digitising);
    grid_ = box(right, "Rutnät Ctrl-G", 0, options.grid);
    cells_ = new QGroupBox;
    auto* cells = new QFormLayout(cells_);
    unit_ = list(cells, "Uttryckt i:", 0, units, options.gridInKm ? 0 : 1);
    width_ = length(cells, "Bredd:", options.gridWidth);
    height_ = length(cells, "Höjd", options.gridHeight);
    locked_ = box(cells, "Låsning", 0, options.gridLocked);
    right->addRow(cells_);

    auto* buttons = new QDialogButtonBox(QDialogButtonBox::Ok | QDialogButtonBox::Cancel);
    ok_ = buttons->button(QDialogButtonBox::Ok);
    columns->addWidget(buttons, 1, 0, 1, 2);
    connect(buttons, &QDialogButtonBox::accepted, this, &QDialog::accept);
    connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
    connect(grid_, &QCheckBox::toggled, this, [this] { SetEnabled1(); });
    SetEnabled1();
    RestoreFormPos(this, true, false);
}

void TFormInsRedigering::SetEnabled1() {
    faults_.clear();
    faults_.number(*width_, 0.001, 99999.9);
    faults_.number(*height_, 0.001, 99999.9);
    cells_->setVisible(grid_->isChecked());
    ok_->setEnabled(!faults_.first());
}

void TFormInsRedigering::keyPressEvent(QKeyEvent* event) {
    if (!(event->modifiers() & Qt::ControlModifier))
        return QDialog::keyPressEvent(event);
    if (event->key() == Qt::Key_G) { // off, on, on and locked
        const bool off = grid_->isChecked() && locked_->isChecked();
        locked_->setChecked(!off && grid_->isChecked());
        grid_->setChecked(!off);
    }
    for (const auto& [key, widget] : keys_)
        if (key == event->key()) {
            if (auto* box = qobject_cast<QCheckBox*>(widget))
                box->toggle();
            else if (auto* list = qobject_cast<QComboBox*>(widget))
                list->setCurrentIndex((list->currentIndex() + 1) % list->count());
        }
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
    options.gridWidth = Numbers::parseOr(width_->text().replace(u',', u'.'), options.gridWidth);
    options.gridHeight = Numbers::parseOr(height_->text().replace(u',', u'.'), options.gridHeight);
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
    return options.colourMode != before.colourMode || options.widthsByMm != before.widthsByMm ||
           options.textPointColour != before.textPointColour || options.grid != before.grid ||
           (options.grid && (options.gridInKm != before.gridInKm || options.gridWidth != before.gridWidth ||
                             options.gridHeight != before.gridHeight));
}

#include "maplib/dialogs/extents/FrmUtsni.h"

#include "maplib/definitions/RivWUtil.h"
#include "maplib/dialogs/FrmOppna.h"
#include "maplib/dialogs/UbeUtilsViews.h"
#include "maplib/dialogs/extents/ExtractPicture.h"
#include "maplib/project/ProjUtil.h"
#include "maplib/project/UbeUtils.h"
#include "maplib/state/Meny.h"
#include "maplib/state/RivData.h"
#include "platform/base/FileError.h"
#include "platform/base/Messages.h"
#include "platform/base/Numbers.h"
#include "ui_FrmUtsni.h"

#include <QHeaderView>

namespace {

enum Column { Name, Width, Height, West, East, South, North };

TUtsnitt extractOf(const QString& name, const Box& rect) {
    const PointD first = RivData::ToWorld({double(rect.x0), double(rect.y0)}),
                 last = RivData::ToWorld({double(rect.x1), double(rect.y1)});
    return {name, first.x, first.y, last.x, last.y, {}};
}

} // namespace

TFormUtsnitt::TFormUtsnitt(const QString& name, const std::optional<Box>& given, bool latest)
    : ui_(std::make_unique<Ui::FrmUtsni>()), extracts_(FrmUtsni::LoadList()), before_(name), given_(given),
      unitMm_(RivData::UnitMm()) {
    ui_->setupUi(this);
    resize(1024, 600);
    ui_->ButtonOppna->setText(given ? QStringLiteral("&Spara") : QStringLiteral("&Välj"));
    setWindowTitle(ui_->ButtonOppna->text().remove(u'&') + QStringLiteral(" utsnitt"));
    if (latest)
        if (const auto rect = RivWUtil::ClipRectangle())
            extracts_.push_back(extractOf(FrmUtsni::latest, *rect));
    ui_->Image1->extent = RivData::SheetsExtent();
    ui_->Image1->given = given;
    ui_->EditTryckSkala->setText(Numbers::formatFixed(RivData::MapScale(), 0));
    QTableWidget& grid = *ui_->DrawGridUtsnitt;
    grid.setColumnCount(7);
    grid.setHorizontalHeaderLabels({QStringLiteral("Namn"), QStringLiteral("Bredd"), QStringLiteral("Höjd"),
                                    QStringLiteral("Väst"), QStringLiteral("Öst"), QStringLiteral("Syd"),
                                    QStringLiteral("Norr")});
    grid.verticalHeader()->hide();
    constexpr int widths[]{120, 56, 56, 68, 68, 68, 68};
    for (int i = 0; i < 7; ++i)
        grid.setColumnWidth(i, widths[i]);
    grid.setMinimumWidth(530);
    UbeUtils::ScaleGridToDpi(&grid);
    fillGrid();
    ui_->EditNamn->setText(name);
    choose(rowOfName());

    connect(&grid, &QTableWidget::itemChanged, this, &TFormUtsnitt::cellChanged);
    connect(&grid, &QTableWidget::currentCellChanged, this, [this](int row) {
        if (!filling_)
            choose(row);
    });
    connect(&grid, &QTableWidget::cellDoubleClicked, this, [this](int, int column) {
        if (column == Name && ui_->ButtonOppna->isEnabled() && !given_)
            accept();
    });
    ui_->Image1->clicked = [this](int row) { choose(row); };
    for (QRadioButton* unit : {ui_->RadioKm, ui_->RadioMm})
        connect(unit, &QRadioButton::clicked, this, &TFormUtsnitt::fillGrid);
    connect(ui_->EditTryckSkala, &QLineEdit::editingFinished, this, &TFormUtsnitt::readPrintScale);
    connect(ui_->EditNamn, &QLineEdit::textEdited, this, [this] { choose(rowOfName()); });
    for (QLineEdit* edit : {ui_->EditOverlappHoger, ui_->EditOverlappNerat})
        connect(edit, &QLineEdit::textChanged, this, &TFormUtsnitt::UpdateControls);
    for (QSpinBox* edit : {ui_->EditAntHoger, ui_->EditAntNerat})
        connect(edit, &QSpinBox::valueChanged, this, &TFormUtsnitt::UpdateControls);
    connect(ui_->PageControl1, &QTabWidget::currentChanged, this, &TFormUtsnitt::UpdateControls);
    connect(ui_->ButtonKopiera, &QPushButton::clicked, this, &TFormUtsnitt::ButtonKopieraClick);
    connect(ui_->ButtonHamtaFranAnnanKarta, &QPushButton::clicked, this, &TFormUtsnitt::ButtonHamtaFranAnnanKartaClick);
    connect(ui_->ButtonTaBort, &QPushButton::clicked, this, &TFormUtsnitt::ButtonTaBortClick);
    connect(ui_->ButtonOppna, &QPushButton::clicked, this, &TFormUtsnitt::accept);
    connect(ui_->ButtonAvbryt, &QPushButton::clicked, this, &TFormUtsnitt::reject);
}

TFormUtsnitt::~TFormUtsnitt() = default;

QString TFormUtsnitt::name() const {
    return ui_->EditNamn->text().remove(u';').trimmed();
}

// ---- the table ----

void TFormUtsnitt::fillGrid() {
    const bool before = std::exchange(filling_, true);
    const bool mm = ui_->RadioMm->isChecked();
    ui_->EditTryckSkala->setVisible(mm);
    ui_->LabelSkala->setVisible(mm);
    QTableWidget& grid = *ui_->DrawGridUtsnitt;
    const int row = grid.currentRow();
    grid.setRowCount(int(extracts_.size()));
    ui_->Image1->extracts.resize(extracts_.size());
    for (int i = 0; i < grid.rowCount(); ++i)
        fillRow(i);
    grid.setCurrentCell(std::min(row, grid.rowCount() - 1), std::max(0, grid.currentColumn()));
    filling_ = before;
    UpdateControls();
}

void TFormUtsnitt::fillRow(int row) {
    const bool before = std::exchange(filling_, true);
    const TUtsnitt& e = extracts_[std::size_t(row)];
    const bool mm = ui_->RadioMm->isChecked();
    // Where a place lies, in the unit that the table has.
    const auto at = [&](PointD world) {
        const Node node = RivData::ToInternalInt(world);
        return mm ? PointD{node.x * unitMm_, node.y * unitMm_} : PointD{world.x / 1000, world.y / 1000};
    };
    const PointD first = at({e.west, e.north}), last = at({e.east, e.south});
    const double values[]{0, last.x - first.x, std::abs(last.y - first.y), first.x, last.x, last.y, first.y};
    for (int column = Name; column <= North; ++column) {
        auto* item = ui_->DrawGridUtsnitt->item(row, column);
        if (!item) {
            item = new QTableWidgetItem;
            item->setTextAlignment(Qt::AlignVCenter | (column == Name ? Qt::AlignLeft : Qt::AlignRight));
            ui_->DrawGridUtsnitt->setItem(row, column, item);
        }
        item->setText(column == Name        ? e.name
                      : !e.unread.isEmpty() ? QStringLiteral("?")
                                            : Numbers::formatFixed(values[column], mm ? 1 : 3).replace(u'.', u','));
    }
    ui_->Image1->extracts[std::size_t(row)] = FrmUtsni::RectOf(e);
    ui_->Image1->update();
    filling_ = before;
}

double TFormUtsnitt::toMetres(double length) const {
    return ui_->RadioMm->isChecked() ? length / unitMm_ * RivData::UnitGround() : length * 1000;
}

void TFormUtsnitt::cellChanged(QTableWidgetItem* item) {
    if (filling_)
        return;
    TUtsnitt& e = extracts_[std::size_t(item->row())];
    const TUtsnitt before = e;
    if (item->column() == Name) {
        if (const QString name = item->text().remove(u';').trimmed(); !name.isEmpty())
            e.name = name;
        ui_->EditNamn->setText(e.name);
    } else if (const auto number = UbeUtils::StrToFloatRange(item->text().trimmed(), -1e300, 1e300)) {
        const bool mm = ui_->RadioMm->isChecked();
        const double metres = toMetres(*number);
        const PointD& origin = RivData::map().para.origin;
        const double x = mm ? origin.x + metres : metres, y = mm ? origin.y - metres : metres;
        double* const sides[]{nullptr, &e.east, &e.south, &e.west, &e.east, &e.south, &e.north};
        const double values[]{0, e.west + metres, e.north - metres, x, x, y, y};
        *sides[item->column()] = values[item->column()];
    }
    e.unread.clear();
    changed_ |= e != before;
    fillRow(item->row());
    UpdateControls();
}

void TFormUtsnitt::readPrintScale() {
    const auto scale = UbeUtils::StrToFloatRange(ui_->EditTryckSkala->text().trimmed(), 1, 1e300);
    if (!scale)
        ui_->EditTryckSkala->setText(Numbers::formatFixed(RivData::MapScale(), 0));
    unitMm_ = RivData::UnitMm() * (scale ? RivData::MapScale() / *scale : 1);
    fillGrid();
}

int TFormUtsnitt::rowOfName() const {
    const auto found =
        std::find_if(extracts_.begin(), extracts_.end(), [this](const TUtsnitt& e) { return e.name == name(); });
    return found == extracts_.end() ? -1 : int(found - extracts_.begin());
}

void TFormUtsnitt::choose(int row) {
    const bool before = std::exchange(filling_, true);
    if (row >= 0) {
        ui_->DrawGridUtsnitt->setCurrentCell(row, std::max(0, ui_->DrawGridUtsnitt->currentColumn()));
        if (!ui_->EditNamn->hasFocus())
            ui_->EditNamn->setText(extracts_[std::size_t(row)].name);
    }
    ui_->Image1->chosen = row;
    ui_->Image1->update();
    filling_ = before;
    UpdateControls();
}

void TFormUtsnitt::UpdateControls() {
    const bool list = ui_->PageControl1->currentWidget() == ui_->TabSheetLista, named = !name().isEmpty(),
               any = !extracts_.empty();
    faults_.clear();
    const bool overlaps =
        faults_.number(*ui_->EditOverlappHoger, 0, 1e300) & faults_.number(*ui_->EditOverlappNerat, 0, 1e300);
    ui_->DrawGridUtsnitt->setEnabled(any);
    ui_->ButtonOppna->setEnabled(list && named);
    ui_->ButtonTaBort->setEnabled(list && any && rowOfName() >= 0);
    ui_->GroupBoxKopiera->setTitle(QStringLiteral("Kopiera utsnittet: ") + name());
    ui_->ButtonKopiera->setEnabled(any && rowOfName() >= 0 && overlaps &&
                                   (ui_->EditAntHoger->value() > 0 || ui_->EditAntNerat->value() > 0));
    ui_->ButtonHamtaFranAnnanKarta->setEnabled(!any);
}

// ---- functions ----

TUtsnittsData TFormUtsnitt::copies(const TUtsnitt& extract, int right, int down, double overlapRight,
                                   double overlapDown, const TUtsnitt& map) {
    const double width = extract.east - extract.west, height = extract.north - extract.south;
    TUtsnittsData all;
    for (int i = 0; i < right; ++i)
        for (int j = 0; j < down; ++j) {
            TUtsnitt copy{QStringLiteral("%1_%2_%3").arg(extract.name).arg(i).arg(j), 0, 0, 0, 0, {}};
            copy.west = extract.west + i * (width - overlapRight);
            copy.east = copy.west + width;
            copy.north = extract.north - j * (height - overlapDown);
            copy.south = copy.north - height;
            if ((i == 0 && j == 0) || (copy.east < map.east && copy.south > map.south))
                all.push_back(copy);
        }
    return all;
}

void TFormUtsnitt::ButtonKopieraClick() {
    const int row = rowOfName();
    const TUtsnitt extract = extracts_[std::size_t(row)];
    const auto overlap = [this](const QLineEdit* edit) {
        return toMetres(UbeUtils::StrToFloatRange(edit->text().trimmed(), 0, 1e300).value_or(0));
    };
    const double right = overlap(ui_->EditOverlappHoger), down = overlap(ui_->EditOverlappNerat);
    const double width = extract.east - extract.west, height = extract.north - extract.south;
    if (!FrmUtsni::RectOf(extract)) {
        messages().error(QStringLiteral("Fel på utsnittet."));
        return;
    }
    constexpr double most = 0.9 + 1e-9; // of the extract
    if (right > most * width || down > most * height) {
        messages().error(QStringLiteral("För stor överlappning"));
        return;
    }
    const TUtsnittsData all = copies(extract, ui_->EditAntHoger->value(), ui_->EditAntNerat->value(), right, down,
                                     extractOf({}, RivData::SheetsExtent()));
    if (all.empty())
        return;
    extracts_.erase(extracts_.begin() + row);
    extracts_.insert(extracts_.begin() + row, all.begin(), all.end());
    changed_ = true;
    ui_->PageControl1->setCurrentWidget(ui_->TabSheetLista);
    fillGrid();
    ui_->EditNamn->setText(all.front().name);
    choose(row);
}

void TFormUtsnitt::ButtonHamtaFranAnnanKartaClick() {
    FrmOppna::Choice map;
    if (!FrmOppna::ChooseMap({.sheets = false}, map))
        return;
    const auto other = FrmUtsni::ReadList(ProjUtil::MapFolder(map.projectFolder, map.map));
    if (!other) {
        messages().info(QStringLiteral("Kartan saknade utsnitt"));
        return;
    }
    const Box whole = RivData::SheetsExtent();
    for (const TUtsnitt& extract : *other)
        if (const auto rect = FrmUtsni::RectOf(extract);
            rect && rect->x0 >= whole.x0 && rect->y0 >= whole.y0 && rect->x1 <= whole.x1 && rect->y1 <= whole.y1)
            extracts_.push_back(extract);
    if (extracts_.empty()) {
        messages().info(QStringLiteral("Inga utsnitt fanns inom kartan"));
        return;
    }
    changed_ = true;
    ui_->PageControl1->setCurrentWidget(ui_->TabSheetLista);
    fillGrid();
    choose(0);
}

void TFormUtsnitt::ButtonTaBortClick() {
    const int row = rowOfName();
    if (!Meny::AskYesNo(QStringLiteral("Ska utsnittet \"%1\" tas bort").arg(name())))
        return;
    extracts_.erase(extracts_.begin() + row);
    changed_ = true;
    fillGrid();
    const int next = std::min(row, int(extracts_.size()) - 1);
    ui_->EditNamn->setText(next < 0 ? QString() : extracts_[std::size_t(next)].name);
    choose(next);
}

// ---- closing ----

void TFormUtsnitt::save() {
    std::erase_if(extracts_, [](const TUtsnitt& e) { return e.name == FrmUtsni::latest; });
    FrmUtsni::SaveList(extracts_);
    changed_ = false;
}

bool TFormUtsnitt::shouldSave() const {
    return messages().ask(QStringLiteral("Spara gjorda ändringar?"), Answer::Yes) == Answer::Yes;
}

void TFormUtsnitt::accept() {
    const int row = rowOfName();
    if (given_) {
        if (row >= 0 && name() != before_ &&
            !Meny::AskYesNo(QStringLiteral("Ska utsnittet \"%1\" skrivas över").arg(name())))
            return;
        const TUtsnitt extract = extractOf(name(), *given_);
        row < 0 ? extracts_.push_back(extract) : void(extracts_[std::size_t(row)] = extract);
        save();
    } else if (row < 0 || !FrmUtsni::RectOf(extracts_[std::size_t(row)])) {
        messages().error(QStringLiteral("Fel på utsnittet."));
        return;
    } else if (changed_) {
        const TUtsnitt chosen = extracts_[std::size_t(row)];
        if (shouldSave())
            save();
        else
            extracts_ = FrmUtsni::LoadList();
        changed_ = false;
        if (chosen.name == FrmUtsni::latest) // is never saved
            extracts_.push_back(chosen);
        if (rowOfName() < 0) {
            messages().error(QStringLiteral("Utsnittet \"%1\" finns bara om ändringarna sparas.").arg(chosen.name));
            fillGrid();
            return;
        }
    }
    QDialog::accept();
}

void TFormUtsnitt::reject() {
    if (changed_ && shouldSave())
        save();
    QDialog::reject();
}

bool FrmUtsni::EditUtsnitt(bool choose, bool latest, QString& name, Box& rect) {
    TFormUtsnitt form(name, choose ? std::nullopt : std::optional(rect), latest && choose);
    if (!UbeUtils::ExecForm(form))
        return false;
    name = form.name();
    if (!choose)
        return false;
    for (const TUtsnitt& extract : form.extracts())
        if (const auto box = extract.name == name ? RectOf(extract) : std::nullopt) {
            rect = *box;
            return true;
        }
    return false;
}

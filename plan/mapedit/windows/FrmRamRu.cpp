#include "plan/mapedit/windows/FrmRamRu.h"

#include "maplib/definitions/Extracts.h"
#include "maplib/definitions/RivWUtil.h"
#include "maplib/dialogs/Faults.h"
#include "maplib/dialogs/codes/FrmGetOb.h"
#include "maplib/geometry/BlockLib.h"
#include "maplib/project/ProjUtil.h"
#include "maplib/project/UbeUtils.h"
#include "maplib/state/RivData.h"
#include "plan/mapedit/edit/MapChange.h"
#include "plan/mapedit/edit/MapView.h"
#include "plan/mapedit/tools/RamRutnat.h"
#include "plan/mapedit/windows/FrmRekt.h"
#include "platform/base/Messages.h"
#include "platform/base/Numbers.h"
#include "platform/widgets/FormState.h"

#include <QCheckBox>
#include <QComboBox>
#include <QDialog>
#include <QDialogButtonBox>
#include <QFormLayout>
#include <QGroupBox>
#include <QLabel>
#include <QLineEdit>
#include <QListWidget>
#include <QPushButton>

namespace {

using RamRutnat::Settings;

QString utf8(const char* text) {
    return QString::fromUtf8(text);
}

enum Extent { Objects, Fitting, Given, Stored };
Extent lastExtent = Objects; // for the whole run of the program, as the other settings

class TFormRamRutnat : public QDialog {
public:
    TFormRamRutnat();
    void draw();
    bool points = false; // "Ange": a rectangle is to be marked first

private:
    // What a field is for; it is seen only then.
    using Used = std::function<bool()>;

    void add(QFormLayout* rows, const char* text, QWidget* field, const Used& used);
    void box(QFormLayout* rows, const char* text, bool& value, const Used& used);
    void codes(QFormLayout* rows, const char* text, ObjectType type, int& value, const Used& used);
    // `unit` stands behind it.
    QLineEdit* number(QFormLayout* rows, const char* text, double& value, double min, double max, const Used& used,
                      QLabel* unit = nullptr);
    void letter(QFormLayout* rows, const char* text, QChar& value, const Used& used);
    QGroupBox* group(const char* name, const char* text, bool& value);
    QGroupBox* frameGroup();
    QGroupBox* gridGroup();
    QGroupBox* extentGroup();
    void ButtonBeraknaClick();
    std::optional<Box> extent() const;
    void SetEnabled1();
    void showSizes(const Box& box);

    struct Row {
        QFormLayout* rows;
        QWidget* field;
        Used used;
    };
    struct Number {
        QLineEdit* edit;
        double* value;
        double min, max;
        Used used;
    };
    Settings settings_ = RamRutnat::settings();
    double columnCount_ = settings_.columnCount, rowCount_ = settings_.rowCount;
    const Box objects_ = BlockLib::MapExtent(true);
    std::vector<Row> rows_;
    std::vector<Number> numbers_;
    QComboBox* extent_;
    QListWidget* stored_;
    QLineEdit *angle_, *columnWidth_, *rowHeight_, *columns_, *lines_;
    QLabel *ground_, *turn_;
    QPushButton* ok_ = nullptr;
    Faults faults_;
};

void TFormRamRutnat::add(QFormLayout* rows, const char* text, QWidget* field, const Used& used) {
    text ? rows->addRow(utf8(text), field) : rows->addRow(field);
    rows_.push_back({rows, field, used});
}

void TFormRamRutnat::box(QFormLayout* rows, const char* text, bool& value, const Used& used) {
    auto* box = new QCheckBox(utf8(text));
    box->setChecked(value);
    add(rows, nullptr, box, used);
    connect(box, &QCheckBox::toggled, this, [this, &value](bool on) {
        value = on;
        SetEnabled1();
    });
}

void TFormRamRutnat::codes(QFormLayout* rows, const char* text, ObjectType type, int& value, const Used& used) {
    auto* list = new QComboBox;
    FrmGetOb::FillCodes(*list, type, FrmGetOb::Defined, value);
    add(rows, text, list, used);
    connect(list, &QComboBox::activated, this, [list, &value] { value = list->currentData().toInt(); });
}

QLineEdit* TFormRamRutnat::number(QFormLayout* rows, const char* text, double& value, double min, double max,
                                  const Used& used, QLabel* unit) {
    auto* edit = new QLineEdit(Numbers::formatFixedSv(value, value == std::floor(value) ? 0 : 1));
    QWidget* field = edit;
    if (unit) {
        field = new QWidget;
        auto* line = new QHBoxLayout(field);
        line->setContentsMargins(0, 0, 0, 0);
        line->addWidget(edit);
        line->addWidget(unit);
    }
    add(rows, text, field, used);
    numbers_.push_back({edit, &value, min, max, used});
    connect(edit, &QLineEdit::textChanged, this, [this] { SetEnabled1(); });
    return edit;
}

void TFormRamRutnat::letter(QFormLayout* rows, const char* text, QChar& value, const Used& used) {
    auto* edit = new QLineEdit(value.isNull() ? QString() : QString(value));
    edit->setMaxLength(1);
    add(rows, text, edit, used);
    connect(edit, &QLineEdit::textChanged, this, [this, &value](const QString& typed) {
        value = typed.isEmpty() ? QChar() : typed[0];
        SetEnabled1();
    });
}

QGroupBox* TFormRamRutnat::group(const char* name, const char* text, bool& value) {
    auto* group = new QGroupBox(utf8(text));
    group->setObjectName(QLatin1StringView(name));
    group->setCheckable(true);
    group->setChecked(value);
    const auto showFrame = [group](bool on) { // none round nothing
        group->setMaximumHeight(on ? QWIDGETSIZE_MAX : group->fontMetrics().height() + 2);
    };
    showFrame(value);
    connect(group, &QGroupBox::toggled, this, [this, showFrame, &value](bool on) {
        value = on;
        showFrame(on);
        SetEnabled1();
    });
    return group;
}

QGroupBox* TFormRamRutnat::frameGroup() {
    QGroupBox* frame = group("GroupBoxRam", "&Ram", settings_.frame);
    auto* rows = new QFormLayout(frame);
    const Used framed = [this] { return settings_.frame; };
    const Used numbered = [this] { return settings_.frame && settings_.kilometres; };
    codes(rows, "Linje:", ObjectType::Line, settings_.frameCode, framed);
    number(rows, "Hörnradie:", settings_.radius, 0, 100, framed, new QLabel(QStringLiteral("mm")));
    box(rows, "Med rikets nät koordinater", settings_.kilometres, framed);
    codes(rows, "Text:", ObjectType::Text, settings_.kilometreText, numbered);
    codes(rows, "Tvär linje:", ObjectType::Line, settings_.tickCode, numbered);
    return frame;
}

QGroupBox* TFormRamRutnat::gridGroup() {
    QGroupBox* grid = group("GroupBoxMeridian", "&Meridan / Rutnät", settings_.meridians);
    auto* rows = new QFormLayout;
    auto* labels = new QFormLayout;
    auto* columns = new QHBoxLayout(grid);
    columns->setSpacing(20);
    columns->addLayout(rows);
    columns->addLayout(labels);
    const Used meridians = [this] { return settings_.meridians; };
    const Used across = [this] { return settings_.meridians && settings_.rows; };
    // Each extract has sizes of its own.
    const Used oneExtent = [this] { return settings_.meridians && extent_->currentIndex() != Stored; };
    const Used sized = [=] { return oneExtent() && across(); };
    const Used labelled = [=, this] { return across() && settings_.labels; };
    const QString mm = QStringLiteral("mm");
    codes(rows, "Linje:", ObjectType::Line, settings_.lineCode, meridians);
    columnWidth_ = number(rows, "Meridian avstånd:", settings_.columnWidth, 0.1, 9999, oneExtent, ground_ = new QLabel);
    angle_ = number(rows, "Vinkel:", settings_.angle, -45, 45, meridians, turn_ = new QLabel);
    auto* compute = new QPushButton(utf8("&Beräkna"));
    compute->setAutoDefault(false);
    add(rows, nullptr, compute, meridians);
    connect(compute, &QPushButton::clicked, this, [this] { ButtonBeraknaClick(); });
    box(rows, "Rutnät", settings_.rows, meridians);
    rowHeight_ = number(rows, "Vertikala avstånd:", settings_.rowHeight, 0.1, 9999, sized, new QLabel(mm));
    box(rows, "Ange rader/kolonner", settings_.byCount, across);
    columns_ = number(rows, "Antal kolonner:", columnCount_, 1, 99999, sized);
    lines_ = number(rows, "Antal rader:", rowCount_, 1, 99999, sized);
    box(labels, "Koordinatbokstäver", settings_.labels, across);
    codes(labels, "Text:", ObjectType::Text, settings_.labelCode, labelled);
    number(labels, "Texthöjd", settings_.labelHeight, -1, 25.5, labelled, new QLabel(mm));
    number(labels, "Avst upp", settings_.above, -999, 999, labelled, new QLabel(mm));
    number(labels, "Avst sida", settings_.beside, -999, 999, labelled, new QLabel(mm));
    letter(labels, "Start siffra:", settings_.firstDigit, labelled);
    letter(labels, "Start bokstav:", settings_.firstLetter, labelled);
    box(labels, "Aven nere,höger", settings_.alsoBelow, labelled);
    box(labels, "Siffrorna lodrätt", settings_.digitsDown, labelled);
    return grid;
}

QGroupBox* TFormRamRutnat::extentGroup() {
    auto* group = new QGroupBox(utf8("Utbredning enligt:"));
    auto* column = new QVBoxLayout(group);
    extent_ = new QComboBox;
    extent_->setObjectName(QStringLiteral("ComboBoxUtbredning"));
    extent_->addItems({utf8("Delbladets min / max koordinater"), utf8("Delbladets inpassnings rektangel"),
                       utf8("Angivit utsnitt"), utf8("Alla inom delbladet lagrade utsnitt")});
    column->addWidget(extent_);
    stored_ = new QListWidget;
    for (const TUtsnitt& extract : FrmUtsni::LoadList())
        (new QListWidgetItem(extract.name, stored_))->setCheckState(Qt::Checked);
    column->addWidget(stored_);
    auto* mark = new QPushButton(utf8("An&ge"));
    mark->setAutoDefault(false);
    column->addWidget(mark);
    column->addStretch();
    connect(mark, &QPushButton::clicked, this, [this] {
        points = true;
        RamRutnat::settings() = settings_;
        reject();
    });
    if (lastExtent != Given || RivWUtil::HasClipRectangle())
        extent_->setCurrentIndex(lastExtent);
    connect(extent_, &QComboBox::activated, this, [this](int chosen) {
        const char* missing = chosen == Fitting && !RivData::SheetCorners(false) ? "Ingen rektangel är definierad."
                              : chosen == Given && !RivWUtil::HasClipRectangle() ? "Utsnitt saknas."
                              : chosen == Stored && stored_->count() == 0        ? "Inga lagrade utsnitt finns."
                                                                                 : nullptr;
        if (missing) {
            ShowInfo(utf8(missing));
            extent_->setCurrentIndex(Objects);
        }
        lastExtent = Extent(extent_->currentIndex());
        SetEnabled1();
    });
    return group;
}

TFormRamRutnat::TFormRamRutnat() {
    setObjectName(QStringLiteral("FormRamRutnat"));
    setWindowTitle(utf8("Skapa ram, rutnät, meridianer"));
    auto* column = new QVBoxLayout(this);
    auto* top = new QHBoxLayout;
    column->addLayout(top);
    top->addWidget(frameGroup(), 0, Qt::AlignTop);
    top->addWidget(extentGroup());
    column->addWidget(gridGroup());
    auto* buttons = new QDialogButtonBox(QDialogButtonBox::Ok | QDialogButtonBox::Cancel);
    column->addWidget(buttons);
    ok_ = buttons->button(QDialogButtonBox::Ok);
    connect(buttons, &QDialogButtonBox::accepted, this, &QDialog::accept);
    connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
    SetEnabled1();
    RestoreFormPos(this, true, false);
}

std::optional<Box> TFormRamRutnat::extent() const {
    if (extent_->currentIndex() == Objects)
        return objects_.empty() ? std::nullopt : std::optional(objects_);
    if (extent_->currentIndex() == Given)
        return RivWUtil::ClipRectangle();
    const auto corners = RivData::SheetCorners(false);
    return corners ? std::optional(Box::of(RivMath::RoundCoord(corners->a), RivMath::RoundCoord(corners->b)))
                   : std::nullopt;
}

// With a grid its cells have a size or a number; the other follows.
void TFormRamRutnat::showSizes(const Box& box) {
    const bool byCount = settings_.rows && settings_.byCount;
    const auto follow = [&](QLineEdit* size, QLineEdit* count, double& mm, double& cells, double units) {
        if (byCount)
            mm = units / std::floor(cells) * RivData::UnitMm();
        else
            cells = std::floor(units / std::max(1.0, std::round(mm / RivData::UnitMm()))) + 1;
        QLineEdit* other = byCount ? size : count;
        const QSignalBlocker quiet(other);
        other->setText(byCount ? Numbers::formatFixedSv(mm, 1) : QString::number(int(cells)));
    };
    follow(columnWidth_, columns_, settings_.columnWidth, columnCount_, double(box.x1) - box.x0);
    follow(rowHeight_, lines_, settings_.rowHeight, rowCount_, double(box.y1) - box.y0);
}

void TFormRamRutnat::SetEnabled1() {
    if (!ok_)
        return;
    for (const Row& row : rows_)
        row.rows->setRowVisible(row.field, row.used());
    const bool byCount = settings_.rows && settings_.byCount, stored = extent_->currentIndex() == Stored;
    for (QLineEdit* size : {columnWidth_, rowHeight_})
        size->setEnabled(!byCount);
    for (QLineEdit* count : {columns_, lines_})
        count->setEnabled(byCount);
    stored_->setVisible(stored);
    faults_.clear();
    for (const Number& number : numbers_)
        if (number.used() && number.edit->isEnabled())
            faults_.number(*number.edit, number.min, number.max, *number.value);
    const auto box = extent();
    const bool proper = stored || (box && box->x0 < box->x1 && box->y0 < box->y1);
    if (!faults_.first() && proper && !stored)
        showSizes(*box);
    settings_.columnCount = int(columnCount_);
    settings_.rowCount = int(rowCount_);
    const double metres = settings_.columnWidth / RivData::UnitMm() * RivData::UnitGround();
    ground_->setText(QStringLiteral("mm (=%1 m)").arg(Numbers::formatFixedSv(metres, 1)));
    turn_->setText(settings_.angle > 0   ? QStringLiteral("(medurs)")
                   : settings_.angle < 0 ? QStringLiteral("(moturs)")
                                         : QString());
    const bool begun = !settings_.firstDigit.isNull() && !settings_.firstLetter.isNull();
    ok_->setEnabled((settings_.frame || settings_.meridians) && !faults_.first() && proper && begun);
    adjustSize();
}

void TFormRamRutnat::ButtonBeraknaClick() {
    const MapState& map = RivData::map();
    const double convergence = RamRutnat::MeridianConvergence(map.para.origin, map.projection);
    const auto declination = messages().inputText(
        windowTitle(),
        utf8("Meridiankonvergensen blir %1 grader.  Ange missvisningen:").arg(Numbers::formatFixedSv(convergence, 1)),
        QStringLiteral("0"));
    if (const auto value = declination ? UbeUtils::StrToFloatRange(*declination, -9.9, 9.9) : std::nullopt)
        angle_->setText(Numbers::formatFixedSv(convergence + *value, 1));
}

void TFormRamRutnat::draw() {
    RamRutnat::settings() = settings_;
    const Box within = mapView()->drawingArea();
    if (extent_->currentIndex() != Stored) {
        const QString error = RamRutnat::draw(settings_, *extent(), within, extent_->currentIndex() == Objects);
        if (!error.isEmpty())
            ShowError(error);
        return;
    }
    int drawn = 0;
    for (int i = 0; i < stored_->count(); ++i) {
        const auto box = stored_->item(i)->checkState() == Qt::Checked ? FrmUtsni::FindUtsnitt(stored_->item(i)->text())
                                                                       : std::nullopt;
        if (box && RivData::PointInDelblad({box->x0, box->y0}) && RivData::PointInDelblad({box->x1, box->y1}))
            drawn += RamRutnat::draw(settings_, *box, within, false).isEmpty();
    }
    ShowInfo(QStringLiteral("%1 st utsnitt blev ritade.").arg(drawn));
}

} // namespace

void FrmRamRu::RunRamRutnat() {
    if (!mapView() || !mapMayChange())
        return;
    TFormRamRutnat form;
    const bool ok = form.exec() == QDialog::Accepted;
    SaveFormPos(&form);
    if (ok) {
        form.draw();
        mapView()->redraw();
    } else if (form.points) {
        FrmRekt::window().ask(QStringLiteral("Ange"), [](const Box& given) {
            RivData::map().clip = {ProjUtil::MapFolder(), given.x0, given.y0, given.x1, given.y1};
            lastExtent = Given;
            RunRamRutnat();
        });
    }
}

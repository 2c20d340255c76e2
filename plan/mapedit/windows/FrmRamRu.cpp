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
#include <QLineEdit>
#include <QListWidget>
#include <QPushButton>

namespace {

using RamRutnat::Settings;

QString utf8(const char* text) {
    return QString::fromUtf8(text);
}

class TFormRamRutnat : public QDialog {
public:
    TFormRamRutnat();
    void draw();
    bool points = false; // "Ange": a rectangle is to be marked first

private:
    enum Extent { Objects, Fitting, Given, Stored };

    QCheckBox* box(QFormLayout* rows, const char* text, bool& value);
    void codes(QFormLayout* rows, const char* text, ObjectType type, int& value);
    QLineEdit* number(QFormLayout* rows, const char* text, double& value, double min, double max);
    void letter(QFormLayout* rows, const char* text, QChar& value);
    QGroupBox* frameGroup();
    QGroupBox* gridGroup();
    QGroupBox* extentGroup();
    void ButtonBeraknaClick();
    std::optional<Box> extent() const;
    void SetEnabled1();

    struct Number {
        QLineEdit* edit;
        double* value;
        double min, max;
    };
    Settings settings_ = RamRutnat::settings();
    double columnCount_ = settings_.columnCount, rowCount_ = settings_.rowCount;
    const Box objects_ = BlockLib::MapExtent(true);
    std::vector<Number> numbers_;
    QGroupBox *frame_, *grid_;
    QComboBox* extent_;
    QListWidget* stored_;
    QLineEdit* angle_;
    QPushButton* ok_ = nullptr;
    Faults faults_;
};

QCheckBox* TFormRamRutnat::box(QFormLayout* rows, const char* text, bool& value) {
    auto* box = new QCheckBox(utf8(text));
    box->setChecked(value);
    rows->addRow(box);
    connect(box, &QCheckBox::toggled, this, [this, &value](bool on) {
        value = on;
        SetEnabled1();
    });
    return box;
}

void TFormRamRutnat::codes(QFormLayout* rows, const char* text, ObjectType type, int& value) {
    auto* list = new QComboBox;
    FrmGetOb::FillCodes(*list, type, FrmGetOb::Defined, value);
    rows->addRow(utf8(text), list);
    connect(list, &QComboBox::activated, this, [list, &value] { value = list->currentData().toInt(); });
}

QLineEdit* TFormRamRutnat::number(QFormLayout* rows, const char* text, double& value, double min, double max) {
    auto* edit = new QLineEdit(Numbers::formatFixedSv(value, value == std::floor(value) ? 0 : 1));
    rows->addRow(utf8(text), edit);
    numbers_.push_back({edit, &value, min, max});
    connect(edit, &QLineEdit::textChanged, this, [this] { SetEnabled1(); });
    return edit;
}

void TFormRamRutnat::letter(QFormLayout* rows, const char* text, QChar& value) {
    auto* edit = new QLineEdit(value);
    edit->setMaxLength(1);
    rows->addRow(utf8(text), edit);
    connect(edit, &QLineEdit::textChanged, this, [&value](const QString& typed) {
        if (!typed.isEmpty())
            value = typed[0];
    });
}

QGroupBox* TFormRamRutnat::frameGroup() {
    auto* group = new QGroupBox(utf8("&Ram"));
    group->setCheckable(true);
    group->setChecked(settings_.frame);
    connect(group, &QGroupBox::toggled, this, [this](bool on) {
        settings_.frame = on;
        SetEnabled1();
    });
    auto* rows = new QFormLayout(group);
    codes(rows, "Linje:", ObjectType::Line, settings_.frameCode);
    number(rows, "Hörnradie:", settings_.radius, 0, 100);
    box(rows, "Med rikets nät koordinater", settings_.kilometres);
    codes(rows, "Text:", ObjectType::Text, settings_.kilometreText);
    codes(rows, "Tvär linje:", ObjectType::Line, settings_.tickCode);
    return group;
}

QGroupBox* TFormRamRutnat::gridGroup() {
    auto* group = new QGroupBox(utf8("&Meridan / Rutnät"));
    group->setCheckable(true);
    group->setChecked(settings_.meridians);
    connect(group, &QGroupBox::toggled, this, [this](bool on) {
        settings_.meridians = on;
        SetEnabled1();
    });
    auto* rows = new QFormLayout;
    auto* labels = new QFormLayout;
    auto* columns = new QHBoxLayout(group);
    columns->addLayout(rows);
    columns->addLayout(labels);
    codes(rows, "Linje:", ObjectType::Line, settings_.lineCode);
    number(rows, "Meridian avstånd:", settings_.columnWidth, 0.1, 9999);
    angle_ = number(rows, "Vinkel:", settings_.angle, -45, 45);
    auto* compute = new QPushButton(utf8("&Beräkna"));
    compute->setAutoDefault(false);
    rows->addRow(compute);
    connect(compute, &QPushButton::clicked, this, [this] { ButtonBeraknaClick(); });
    box(rows, "Rutnät", settings_.rows);
    number(rows, "Vertikala avstånd:", settings_.rowHeight, 0.1, 9999);
    box(rows, "Ange rader/kolonner", settings_.byCount);
    number(rows, "Antal kolonner:", columnCount_, 1, 99999);
    number(rows, "Antal rader:", rowCount_, 1, 99999);
    box(labels, "Koordinatbokstäver", settings_.labels);
    codes(labels, "Text:", ObjectType::Text, settings_.labelCode);
    number(labels, "Texthöjd", settings_.labelHeight, -1, 25.5);
    number(labels, "Avst upp", settings_.above, -999, 999);
    number(labels, "Avst sida", settings_.beside, -999, 999);
    letter(labels, "Start siffra:", settings_.firstDigit);
    letter(labels, "Start bokstav:", settings_.firstLetter);
    box(labels, "Aven nere,höger", settings_.alsoBelow);
    box(labels, "Siffrorna lodrätt", settings_.digitsDown);
    return group;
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
    connect(mark, &QPushButton::clicked, this, [this] {
        points = true;
        RamRutnat::settings() = settings_;
        reject();
    });
    connect(extent_, &QComboBox::activated, this, [this](int chosen) {
        const char* missing = chosen == Fitting && !RivData::SheetCorners(false) ? "Ingen rektangel är definierad."
                              : chosen == Given && !RivWUtil::HasClipRectangle() ? "Utsnitt saknas."
                              : chosen == Stored && stored_->count() == 0        ? "Inga lagrade utsnitt finns."
                                                                                 : nullptr;
        if (missing) {
            ShowInfo(utf8(missing));
            extent_->setCurrentIndex(Objects);
        }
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
    top->addWidget(frame_ = frameGroup());
    top->addWidget(extentGroup());
    column->addWidget(grid_ = gridGroup());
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

void TFormRamRutnat::SetEnabled1() {
    if (!ok_)
        return;
    faults_.clear();
    for (const Number& number : numbers_)
        faults_.number(*number.edit, number.min, number.max, *number.value);
    settings_.columnCount = int(columnCount_);
    settings_.rowCount = int(rowCount_);
    stored_->setVisible(extent_->currentIndex() == Stored);
    const auto box = extent();
    const bool proper = extent_->currentIndex() == Stored || (box && box->x0 < box->x1 && box->y0 < box->y1);
    ok_->setEnabled((settings_.frame || settings_.meridians) && !faults_.first() && proper);
}

void TFormRamRutnat::ButtonBeraknaClick() {
    const PointD origin = RivData::map().para.origin;
    const double convergence = RamRutnat::MeridianConvergence(origin.x, origin.y);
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
            RunRamRutnat();
        });
    }
}

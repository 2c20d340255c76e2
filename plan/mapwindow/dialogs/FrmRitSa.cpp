#include "plan/mapwindow/dialogs/FrmRitSa.h"

#include "maplib/definitions/DefFiler.h"
#include "maplib/definitions/RivWUtil.h"
#include "maplib/state/RivData.h"
#include "plan/mapwindow/dialogs/SheetList.h"
#include "plan/mapwindow/raster/FrameRasBakgrund.h"
#include "plan/mapwindow/window/LineEnds.h"
#include "plan/mapwindow/window/RedrawModes.h"
#include "plan/mapwindow/window/ViewMain.h"
#include "platform/base/Messages.h"
#include "platform/widgets/FormState.h"

#include <QButtonGroup>
#include <QCheckBox>
#include <QComboBox>
#include <QDialog>
#include <QDialogButtonBox>
#include <QGroupBox>
#include <QListWidget>
#include <QPainter>
#include <QPushButton>
#include <QRadioButton>
#include <QTabWidget>
#include <QVBoxLayout>

namespace {

using RedrawModes::Mode;

class TFormUppritningSatt : public QDialog {
public:
    explicit TFormUppritningSatt(TVIEWFORM& window);
    void apply();

private:
    QWidget* vectorPage();
    QWidget* rasterPage();
    QGroupBox* sheetGroup();
    void listSheets();
    void storeOrder();
    void moveSheet(int by);
    void SetEnabled1();
    Mode mode() const { return Mode(modes_->checkedId()); }

    TVIEWFORM& window_;
    std::vector<NamedSheet> sheets_ = sheetsOfMap();
    QButtonGroup* modes_ = new QButtonGroup(this);
    QCheckBox *areas_, *once_, *layered_, *ends_, *transparent_;
    QListWidget* order_;
    QGroupBox* sheetGroup_;
    QComboBox *plotLogs_, *drawLists_;
    TFrameRasBakgrund* raster_;
    QPushButton *ok_ = nullptr, *up_ = nullptr, *down_ = nullptr;
};

QCheckBox* addBox(QVBoxLayout* column, const char* name, const char* text, bool on) {
    auto* box = new QCheckBox(QString::fromUtf8(text));
    box->setObjectName(QLatin1StringView(name));
    box->setChecked(on);
    column->addWidget(box);
    return box;
}

QPushButton* addButton(QBoxLayout* row, const char* name, const char* text, const QObject* owner, auto run) {
    auto* button = new QPushButton(QString::fromUtf8(text));
    button->setObjectName(QLatin1StringView(name));
    button->setAutoDefault(false);
    row->addWidget(button);
    QObject::connect(button, &QPushButton::clicked, owner, run);
    return button;
}

TFormUppritningSatt::TFormUppritningSatt(TVIEWFORM& window) : window_(window) {
    setObjectName(QStringLiteral("FormUppritningSatt"));
    setWindowTitle(QStringLiteral("Uppritnings sätt"));
    auto* column = new QVBoxLayout(this);
    auto* pages = new QTabWidget;
    column->addWidget(pages);
    pages->addTab(vectorPage(), QStringLiteral("Vektordata"));
    pages->addTab(rasterPage(), QStringLiteral("Rasterbakgrund"));
    auto* buttons = new QDialogButtonBox(QDialogButtonBox::Ok | QDialogButtonBox::Cancel);
    ok_ = buttons->button(QDialogButtonBox::Ok);
    column->addWidget(buttons);
    connect(buttons, &QDialogButtonBox::accepted, this, &QDialog::accept);
    connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
    connect(modes_, &QButtonGroup::idToggled, this, [this] { SetEnabled1(); });
    raster_->changed = [this] { SetEnabled1(); };
    raster_->LoadInfo(RasterBackground::current());
    SetEnabled1();
    RestoreFormPos(this, true, false);
}

QWidget* TFormUppritningSatt::vectorPage() {
    auto* page = new QWidget;
    auto* column = new QVBoxLayout(page);
    const QString open = ProjUtil::SheetNumberText(RivData::map().row, RivData::map().column);
    int id = 0;
    for (const QString& text :
         {QStringLiteral("&Bara editerbart skikt  (%1)").arg(open), QStringLiteral("&Flera skikt"),
          QStringLiteral("Via \"&Plotlog\" fil"), QStringLiteral("Via &Ritlista")}) {
        auto* button = new QRadioButton(text);
        modes_->addButton(button, id);
        button->setChecked(id++ == RedrawModes::mode());
        column->addWidget(button);
    }
    column->addWidget(sheetGroup_ = sheetGroup());
    const auto files = [&](const char* name, const QString& kind, const QString& chosen, DefFiler::Setting own) {
        auto* list = new QComboBox;
        list->setObjectName(QLatin1StringView(name));
        list->addItems(ProjUtil::ListSettingsFiles(kind, 0, true));
        list->setCurrentText(chosen.isEmpty() ? DefFiler::MapSettingPath(own, false, true) : chosen);
        column->addWidget(list);
        return list;
    };
    const RedrawModes::Settings& settings = RedrawModes::settings();
    plotLogs_ = files("ComboBoxPlotlog", QStringLiteral("Mf"), settings.plotLog, DefFiler::Setting::PlotlogFarg);
    drawLists_ = files("ComboBoxRitlista", QStringLiteral("R_"), settings.drawList, DefFiler::Setting::RitLista);
    areas_ = addBox(column, "CheckBoxYtor", "Med färglagda &ytor", window_.filledAreas());
    once_ = addBox(column, "CheckBoxTemporar", "&Temporär uppritning", false);
    once_->setToolTip(QStringLiteral("Gäller till nästa \"Uppdatera bildskärm\""));
    column->addStretch();
    auto* row = new QHBoxLayout;
    column->addLayout(row);
    addButton(row, "ButtonRitAnnanKarta", "Rita upp &annan karta...", this, [this] {
        if (FrmRitAn::ShowDrawOtherMap())
            reject();
    });
    row->addStretch();
    return page;
}

QGroupBox* TFormUppritningSatt::sheetGroup() {
    auto* group = new QGroupBox(QStringLiteral("Skikt"));
    auto* column = new QVBoxLayout(group);
    order_ = new QListWidget;
    order_->setObjectName(QStringLiteral("CheckListBoxSkikt"));
    column->addWidget(order_);
    listSheets();
    auto* row = new QHBoxLayout;
    column->addLayout(row);
    addButton(row, "ButtonValjAlla", "A&lla", this, [this] {
        bool all = true;
        for (int i = 0; i < order_->count(); ++i)
            all &= order_->item(i)->checkState() == Qt::Checked;
        for (int i = 0; i < order_->count(); ++i)
            order_->item(i)->setCheckState(all ? Qt::Unchecked : Qt::Checked);
    });
    up_ = addButton(row, "ButtonUpp", "&Upp", this, [this] { moveSheet(-1); });
    down_ = addButton(row, "ButtonNer", "&Ner", this, [this] { moveSheet(1); });
    addButton(row, "ButtonFleraSkikt", "&Spara", this, [this] {
        storeOrder();
        DefFiler::SaveSheetIndex();
    });
    layered_ = addBox(column, "CheckBoxSkiktForSkikt", "Rita upp skikt &för skikt", RedrawModes::settings().layered);
    auto* marks = new QHBoxLayout;
    column->addLayout(marks);
    ends_ = new QCheckBox(QStringLiteral("Skapa linjeslut fla&ggor"));
    marks->addWidget(ends_);
    addButton(marks, "ButtonRensaLinjeslutFlaggor", "R&ensa", this, [this] {
        LineEnds::clear();
        window_.redraw();
        ShowInfo(QStringLiteral("Rensningen utförd"));
    });
    connect(layered_, &QCheckBox::toggled, this, [this] { SetEnabled1(); });
    connect(order_, &QListWidget::currentRowChanged, this, [this] {
        if (ok_)
            SetEnabled1();
    });
    return group;
}

QWidget* TFormUppritningSatt::rasterPage() {
    auto* page = new QWidget;
    auto* column = new QVBoxLayout(page);
    column->addWidget(raster_ = new TFrameRasBakgrund);
    transparent_ = addBox(column, "CheckBoxGenomskinliga", "Byt till &genomskinliga ytor", false);
    transparent_->setHidden(RivData::DrawOptions().colourMode != 0);
    auto* row = new QHBoxLayout;
    column->addLayout(row);
    addButton(row, "ButtonSpara", "&Spara", this, [this] {
        RivWUtil::WriteKartIniKey(QStringLiteral("Raster"), RasterBackground::SettingsText(raster_->info()));
    });
    row->addStretch();
    return page;
}

// ---- the order of the sheets: their layer numbers, negative for those that aren't drawn ----

void TFormUppritningSatt::listSheets() {
    const auto layer = [](const NamedSheet& sheet) { return RivData::map().sheet(sheet.row, sheet.column).layer; };
    std::stable_sort(sheets_.begin(), sheets_.end(),
                     [&](const NamedSheet& a, const NamedSheet& b) { return std::abs(layer(a)) < std::abs(layer(b)); });
    for (const NamedSheet& sheet : sheets_)
        (new QListWidgetItem(sheet.title, order_))->setCheckState(layer(sheet) > 0 ? Qt::Checked : Qt::Unchecked);
}

void TFormUppritningSatt::moveSheet(int by) {
    const int from = order_->currentRow(), to = from + by;
    if (from < 0 || to < 0 || to >= order_->count())
        return;
    std::swap(sheets_[size_t(from)], sheets_[size_t(to)]);
    order_->insertItem(to, order_->takeItem(from));
    order_->setCurrentRow(to);
}

void TFormUppritningSatt::storeOrder() {
    for (int i = 0; i < order_->count(); ++i) {
        const bool shown = order_->item(i)->checkState() == Qt::Checked;
        const NamedSheet& sheet = sheets_[size_t(i)];
        RivData::map().sheet(sheet.row, sheet.column).layer = qint16(shown ? i + 1 : -(i + 1));
    }
}

// ---- ----

void TFormUppritningSatt::SetEnabled1() {
    const bool layered = layered_->isChecked();
    areas_->setHidden(mode() == Mode::PlotLog);
    once_->setHidden(mode() == Mode::OpenSheet);
    sheetGroup_->setHidden(mode() != Mode::Sheets);
    plotLogs_->setHidden(mode() != Mode::PlotLog);
    drawLists_->setHidden(mode() != Mode::DrawList);
    up_->setEnabled(layered && order_->currentRow() > 0);
    down_->setEnabled(layered && order_->currentRow() >= 0 && order_->currentRow() + 1 < order_->count());
    ends_->setVisible(layered);
    const bool chosen = (mode() != Mode::PlotLog || plotLogs_->currentIndex() >= 0) &&
                        (mode() != Mode::DrawList || drawLists_->currentIndex() >= 0);
    ok_->setEnabled(chosen && (!raster_->info().active || raster_->IsValid()));
}

void TFormUppritningSatt::apply() {
    RedrawModes::Settings& settings = RedrawModes::settings();
    settings.layered = layered_->isChecked();
    settings.plotLog = plotLogs_->currentText();
    settings.drawList = drawLists_->currentText();
    settings.keptOnly = false;
    settings.kept.clear();
    if (once_->isChecked() && mode() != Mode::OpenSheet)
        settings.before = RedrawModes::mode();
    else
        settings.before.reset();
    RedrawModes::setMode(mode());
    if (mode() == Mode::Sheets)
        storeOrder();
    if (mode() != Mode::PlotLog)
        window_.setFilledAreas(areas_->isChecked());
    RasterBackground::current() = raster_->info();
    if (transparent_->isChecked())
        RivData::DrawOptions().colourMode = 1;
    if (mode() == Mode::Sheets && layered_->isChecked() && ends_->isChecked())
        LineEnds::mark(RedrawModes::lineEnds());
    window_.redraw();
    window_.setStatus(1, RedrawModes::status(window_.filledAreas()));
}

} // namespace

void FrmRitSa::ShowDrawingModeDialog() {
    TVIEWFORM* window = ViewMain::window();
    if (!window)
        return;
    TFormUppritningSatt form(*window);
    if (form.exec() == QDialog::Accepted)
        form.apply();
    SaveFormPos(&form);
}

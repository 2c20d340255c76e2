#include "plan/mapwindow/legend/TFormLegender.h"

#include "maplib/drawfile/FrmLegen.h"
#include "maplib/project/ProjUtil.h"
#include "maplib/state/Meny.h"
#include "maplib/state/RivData.h"
#include "plan/mapedit/edit/MapChange.h"
#include "plan/mapedit/edit/MapView.h"
#include "plan/mapedit/windows/FrmRekt.h"
#include "plan/mapwindow/dialogs/SheetList.h"
#include "plan/mapwindow/legend/LegendLists.h"
#include "plan/mapwindow/legend/SymbolKey.h"
#include "platform/base/Messages.h"
#include "platform/base/Paths.h"
#include "platform/widgets/FormState.h"
#include "ui_FormLegender.h"

#include <QHeaderView>
#include <QScreen>

namespace {

using LegendLists::ControlText;

// For the whole run of the program.
QString currentFile;
int currentPage = 0;

class TFormLegender : public QDialog {
public:
    TFormLegender();
    std::optional<Box> toPlace; // closed to have it pointed out; empty coordinates: none yet
    std::set<int> symbols;      // closed to place these

private:
    enum Column { Caption, MapText, Code };

    void FillLists();
    void fillTexts();
    void fillFiles();
    void UpdateLegendButtons();
    const LegendLists::File* file() const;

    bool inside(const Box& placement, const QString& otherwise) const;
    void ButtonPekaUtbredningClick();
    void ButtonAnpassaBreddHojdClick();
    void ButtonLegfilTillFranKartaClick(bool copy);
    void ButtonUppdateraKartTexterClick();
    void ButtonSokTextClick(LegendLists::Search where);
    void ButtonTeckPlaceraClick();
    void done(int result) override;

    Ui::FormLegender ui_;
    std::vector<ControlText> texts_; // as they were listed
    std::vector<LegendLists::File> files_;
    std::vector<NamedSheet> sheets_ = sheetsOfMap();
};

// While something is shown in the map, the window is out of the way.
class AtScreensEdge {
public:
    explicit AtScreensEdge(QWidget& window) : window_(window), place_(window.pos()) {
        constexpr int seen = 20;
        window_.move(place_.x(), window_.screen()->geometry().bottom() - seen);
    }
    ~AtScreensEdge() { window_.move(place_); }
    AtScreensEdge(const AtScreensEdge&) = delete;
    AtScreensEdge& operator=(const AtScreensEdge&) = delete;

private:
    QWidget& window_;
    const QPoint place_;
};

QTableWidgetItem* cell(const QString& text, bool editable = false) {
    auto* item = new QTableWidgetItem(text);
    if (!editable)
        item->setFlags(item->flags() & ~Qt::ItemIsEditable);
    return item;
}

TFormLegender::TFormLegender() {
    ui_.setupUi(this);
    ui_.StringGridStyrTexter->setHorizontalHeaderLabels(
        {QStringLiteral("Rubrik"), QStringLiteral("Kart text"), QStringLiteral("Styrkod")});
    ui_.StringGridLegfil->setHorizontalHeaderLabels(
        {QStringLiteral("Fil"), QStringLiteral("Storlek i mm"), QStringLiteral("NV hörnet")});
    for (QTableWidget* grid : {ui_.StringGridStyrTexter, ui_.StringGridLegfil})
        grid->horizontalHeader()->setDefaultSectionSize(170);
    FillLists();
    ui_.PageControl1->setCurrentIndex(currentPage);

    connect(ui_.StringGridLegfil, &QTableWidget::itemSelectionChanged, this, [this] { UpdateLegendButtons(); });
    connect(ui_.StringGridStyrTexter, &QTableWidget::currentCellChanged, this, [this](int row) {
        if (row >= 0) {
            ui_.EditRegisterText->setText(ui_.StringGridStyrTexter->item(row, Code)->text());
            ui_.EditKartText->setText(ui_.StringGridStyrTexter->item(row, MapText)->text());
        }
    });
    const auto on = [this](QPushButton* button, auto run) { connect(button, &QPushButton::clicked, this, run); };
    on(ui_.ButtonPekaUtbredning, [this] { ButtonPekaUtbredningClick(); });
    on(ui_.ButtonAnpassaBreddHojd, [this] { ButtonAnpassaBreddHojdClick(); });
    on(ui_.ButtonLegfilTillKarta, [this] { ButtonLegfilTillFranKartaClick(true); });
    on(ui_.ButtonLegfilFranKarta, [this] { ButtonLegfilTillFranKartaClick(false); });
    on(ui_.ButtonUppdateraKartTexter, [this] { ButtonUppdateraKartTexterClick(); });
    on(ui_.ButtonSokRegisterText, [this] { ButtonSokTextClick(LegendLists::Search::RegisterText); });
    on(ui_.ButtonSokKartText, [this] { ButtonSokTextClick(LegendLists::Search::MapText); });
    on(ui_.ButtonTeckPlacera, [this] { ButtonTeckPlaceraClick(); });
    on(ui_.BitBtnStang, [this] { reject(); });
    resize(640, 480);
    RestoreFormPos(this);
}

void TFormLegender::done(int result) {
    currentPage = ui_.PageControl1->currentIndex();
    SaveFormPos(this);
    QDialog::done(result);
}

// ---- lists ----

void TFormLegender::FillLists() {
    fillTexts();
    fillFiles();
    for (const NamedSheet& sheet : sheets_) {
        auto* item = new QListWidgetItem(sheet.title, ui_.CheckListBoxTeckSkikt);
        item->setCheckState(sheet.isOpen() ? Qt::Checked : Qt::Unchecked);
    }
}

void TFormLegender::fillTexts() {
    texts_ = LegendLists::controlTexts();
    QTableWidget* grid = ui_.StringGridStyrTexter;
    grid->setRowCount(int(texts_.size()));
    for (int row = 0; row < int(texts_.size()); ++row) {
        const ControlText& text = texts_[size_t(row)];
        grid->setItem(row, Caption, cell(text.caption, true));
        grid->setItem(row, MapText, cell(text.text, true));
        grid->setItem(row, Code, cell(text.code));
    }
    ui_.LabelIngaTexter->setVisible(texts_.empty());
    grid->setVisible(!texts_.empty());
    ui_.ButtonUppdateraKartTexter->setVisible(!texts_.empty());
}

void TFormLegender::fillFiles() {
    files_ = LegendLists::files(ProjUtil::MapFolder());
    QTableWidget* grid = ui_.StringGridLegfil;
    grid->setRowCount(int(files_.size()));
    for (int row = 0; row < int(files_.size()); ++row) {
        const LegendLists::File& file = files_[size_t(row)];
        grid->setItem(row, 0, cell(Paths::nameOf(file.path)));
        grid->setItem(row, 1, cell(file.size()));
        grid->setItem(row, 2, cell(file.corner()));
        if (row == 0 || Paths::samePath(file.path, currentFile))
            grid->selectRow(row);
    }
    ui_.LabelIngaFiler->setVisible(files_.empty());
    grid->setVisible(!files_.empty());
    ui_.GroupBoxLegfil->setVisible(!files_.empty());
    UpdateLegendButtons();
}

const LegendLists::File* TFormLegender::file() const {
    const int row = ui_.StringGridLegfil->currentRow();
    return row >= 0 && row < int(files_.size()) ? &files_[size_t(row)] : nullptr;
}

void TFormLegender::UpdateLegendButtons() {
    const LegendLists::File* chosen = file();
    ui_.GroupBoxLegfil->setEnabled(chosen);
    ui_.GroupBoxLegfil->setTitle(chosen ? Paths::nameOf(chosen->path) : QString());
    for (QPushButton* button : {ui_.ButtonAnpassaBreddHojd, ui_.ButtonLegfilTillKarta, ui_.ButtonLegfilFranKarta})
        button->setEnabled(chosen && chosen->placement);
}

// ---- legend files ----

bool TFormLegender::inside(const Box& placement, const QString& otherwise) const {
    const Box area = mapView() ? mapView()->drawingArea() : placement;
    const bool is = area.contains({placement.x0, placement.y0}) && area.contains({placement.x1, placement.y1});
    if (!is)
        Meny::ShowError(otherwise);
    return is;
}

void TFormLegender::ButtonPekaUtbredningClick() {
    currentFile = file()->path;
    if (file()->placement)
        inside(*file()->placement, QStringLiteral("Aktuell utbredning utanför ritarean."));
    toPlace = file()->placement.value_or(Box{0, 0, 0, 0});
    accept();
}

void TFormLegender::ButtonAnpassaBreddHojdClick() {
    currentFile = file()->path;
    const Box now = *file()->placement;
    if (!inside(now, QStringLiteral("Går ej. Utbredningen utanför ritarean.")))
        return;
    const FrmLegen::Drawn drawing = FrmLegen::RitaFranFil(currentFile, FrmLegen::Run::Measure);
    if (!drawing.any)
        return;
    toPlace = Box{now.x0, now.y0, now.x0 + drawing.extent.x1, now.y0 + drawing.extent.y1};
    accept();
}

void TFormLegender::ButtonLegfilTillFranKartaClick(bool copy) {
    if (!mapMayChange())
        return;
    currentFile = file()->path;
    const Box placement = *file()->placement;
    if (!inside(placement, QStringLiteral("Går ej. Utbredningen utanför ritarean.")))
        return;
    const AtScreensEdge aside(*this);
    MapView* view = mapView();
    if (view) {
        view->centre(
            {placement.x0 + (placement.x1 - placement.x0) / 2, placement.y0 + (placement.y1 - placement.y0) / 2});
        view->showFrame(placement);
    }
    const QString name = Paths::nameOf(currentFile);
    const bool yes = messages().ask(copy ? QStringLiteral("Kopiera \"%1\" till kartan.").arg(name)
                                         : QStringLiteral("Ta bort \"%1\" från kartan.").arg(name)) == Answer::Yes;
    if (view)
        view->showFrame({});
    if (!yes)
        return;
    const FrmLegen::Drawn drawn =
        FrmLegen::RitaFranFil(currentFile, copy ? FrmLegen::Run::ClearAndCreate : FrmLegen::Run::Clear);
    if (view)
        view->refresh(drawn.changed);
}

// ---- control texts ----

void TFormLegender::ButtonUppdateraKartTexterClick() {
    if (!mapMayChange())
        return;
    Box changed;
    for (int row = 0; row < ui_.StringGridStyrTexter->rowCount(); ++row) {
        const auto text = [&](int column) { return ui_.StringGridStyrTexter->item(row, column)->text(); };
        const ControlText& before = texts_[size_t(row)];
        // An unchanged row would take back what another one of its code says now.
        if (text(MapText).isEmpty() || (text(MapText) == before.text && text(Caption) == before.caption))
            continue;
        const auto replaced = FrmLegen::ReplaceTextMacro(text(Code), text(Caption), text(MapText));
        if (replaced.count == 0)
            Meny::ShowError(QStringLiteral("Styrkoden \"%1\" saknades.").arg(text(Code)));
        else if (!replaced.changed.empty())
            changed.add({replaced.changed.x0, replaced.changed.y0}),
                changed.add({replaced.changed.x1, replaced.changed.y1});
    }
    fillTexts();
    if (MapView* view = mapView(); view && !changed.empty())
        view->refresh(changed);
}

void TFormLegender::ButtonSokTextClick(LegendLists::Search where) {
    const bool registers = where == LegendLists::Search::RegisterText;
    const QString text = (registers ? ui_.EditRegisterText : ui_.EditKartText)->text();
    if (text.isEmpty())
        return;
    const QString about =
        (registers ? QStringLiteral("Register texten \"%1\" ") : QStringLiteral("Kart texten \"%1\" ")).arg(text);
    const auto found = LegendLists::find(where, text);
    if (found.empty())
        ShowInfo(about + QStringLiteral("saknades."));
    const AtScreensEdge aside(*this);
    MapView* view = mapView();
    for (const LegendLists::Found& one : found) {
        if (!view || !view->drawingArea().contains(one.anchor)) {
            Meny::ShowError(about + QStringLiteral("hittad. Utanför ritarean."));
            continue;
        }
        view->centre(one.anchor);
        view->showText(one.box);
        const bool goOn = messages().confirm(about + QStringLiteral("hittad."));
        view->showText({});
        if (!goOn)
            return;
    }
}

void TFormLegender::ButtonTeckPlaceraClick() {
    if (!mapMayChange())
        return;
    std::vector<NamedSheet> chosen;
    for (size_t i = 0; i < sheets_.size(); ++i)
        if (ui_.CheckListBoxTeckSkikt->item(int(i))->checkState() == Qt::Checked)
            chosen.push_back(sheets_[i]);
    symbols = LegendLists::symbolNumbers(chosen);
    if (symbols.empty())
        return Meny::ShowError(QStringLiteral("Ingen turistsymboler fanns."));
    accept();
}

// The placement goes into the file, and the window comes back.
void PlaceLegendExtent(const Box& placement) {
    const QString error = FrmLegen::WritePlacement(currentFile, placement);
    if (!error.isEmpty())
        ShowError(error);
    FrmLegen::ShowLegends();
}

} // namespace

void FrmLegen::ShowLegends() {
    std::optional<Box> place;
    std::set<int> symbols;
    {
        TFormLegender form;
        form.exec();
        place = form.toPlace;
        symbols = form.symbols;
    }
    if (place)
        FrmRekt::window().ask(QStringLiteral("Legender"), PlaceLegendExtent, place);
    else
        SymbolKey::begin(symbols);
}

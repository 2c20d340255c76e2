#include "plan/mapwindow/window/ViewMain.h"

#include "maplib/definitions/DefFiler.h"
#include "maplib/definitions/LagraKod.h"
#include "maplib/definitions/RivDef.h"
#include "maplib/definitions/RivWUtil.h"
#include "maplib/project/ProjUtil.h"
#include "maplib/project/UbeUtils.h"
#include "maplib/state/Meny.h"
#include "maplib/state/RivData.h"
#include "maplib/store/FIOUbe.h"
#include "maplib/store/Lagra.h"
#include "maplib/store/LagraFil.h"
#include "plan/mapedit/edit/EditSession.h"
#include "plan/mapedit/edit/KnappMen.h"
#include "plan/mapedit/edit/MapCommands.h"
#include "platform/base/Messages.h"
#include "platform/base/Paths.h"
#include "platform/base/Text.h"
#include "platform/widgets/Application.h"
#include "platform/widgets/FormState.h"
#include "platform/widgets/Icons.h"

#include <QCloseEvent>
#include <QLabel>
#include <QMenuBar>
#include <QPainter>
#include <QPointer>
#include <QStatusBar>
#include <QToolBar>

static QPointer<TVIEWFORM> only;

static std::function<TVIEWFORM*(QWidget*)>& maker() {
    static std::function<TVIEWFORM*(QWidget*)> make = [](QWidget* owner) { return new TVIEWFORM(owner); };
    return make;
}

TVIEWFORM* ViewMain::window() {
    return only;
}

TVIEWFORM& ViewMain::make() {
    if (!only)
        only = maker()(nullptr);
    return *only;
}

void ViewMain::setMaker(std::function<TVIEWFORM*(QWidget*)> make) {
    maker() = std::move(make);
}

bool ViewMain::CloseMapWindow() {
    if (!only || !only->isVisible())
        return true;
    bringToFront(only);
    only->close();
    return !only || !only->isVisible();
}

ViewMain::Drawing& ViewMain::drawing() {
    static Drawing hooks;
    return hooks;
}

TVIEWFORM::TVIEWFORM(QWidget* owner) : QMainWindow(owner), canvas_(new MapCanvas(graf_, this)) {
    only = this;
    setObjectName(QStringLiteral("VIEWFORM"));
    setWindowTitle(QStringLiteral("Karta"));
    setWindowIcon(icon(QStringLiteral("map")));
    setCentralWidget(canvas_);
    canvas_->viewport()->installEventFilter(this);
    canvas_->viewMoved = [this] { viewMoved(); };
    drawing_.ready = [this](const QImage& picture, const MapPicture::View& view, bool whole) {
        graf_.setPicture(picture, view, whole);
        if (whole && !leaving_.isEmpty())
            canvas_->setOverlay(std::exchange(leaving_, {}), {});
        canvas_->viewport()->update();
    };
    drawing_.drawn = [this](const QStringList& missing) { setStatus(1, missing.join(QStringLiteral(", "))); };
    buildStatusBar();
    buildMenus();
    Meny::setCaptionReceiver([this](const QString& caption) { setWindowTitle(caption); });
    resize(1000, 760);
    RestoreFormPos(this);
    setPresent(false);
}

TVIEWFORM::~TVIEWFORM() {
    drawing_.stop();
    Meny::setCaptionReceiver({});
    Meny::setStatusReceiver({});
    if (mapView() == this)
        installMapView(nullptr);
    canvas_->viewport()->removeEventFilter(this);
}

// ---- menus and status bar -------------------------------------------------------------------------------------------

void TVIEWFORM::buildStatusBar() {
    const auto panel = [this](const char* name, int stretch) {
        auto* label = new QLabel;
        label->setObjectName(QLatin1StringView(name));
        label->setIndent(4);
        statusBar()->addWidget(label, stretch);
        return label;
    };
    panels_ = {panel("StatusPanel0", 2), panel("StatusPanel1", 3)};
    north_ = panel("LabelNord", 0);
    east_ = panel("LabelOst", 0);
    scale_ = panel("LabelSkala", 0);
}

void TVIEWFORM::buildMenus() {
    // Rooms add their rows in any order; the menus stand as people know them.
    const QStringList order{QStringLiteral("&Arkiv"),         QStringLiteral("&Redigera"), QStringLiteral("&Visa"),
                            QStringLiteral("&Inställningar"), QStringLiteral("V&erktyg"),  QStringLiteral("&Hjälp")};
    const auto plain = [](QString text) { return text.remove(u'&'); };
    const auto place = [&](const QString& path) {
        const QString menu = plain(path.section(u'/', 0, 0));
        for (int i = 0; i < order.size(); ++i)
            if (plain(order[i]) == menu)
                return i == order.size() - 1 ? 100 : i;
        return 50;
    };
    std::vector<const MapCommand*> rows;
    for (const MapCommand& row : MapCommands::all())
        if (!row.text.isEmpty())
            rows.push_back(&row);
    std::stable_sort(rows.begin(), rows.end(), [&](const MapCommand* a, const MapCommand* b) {
        const int first = place(a->menu), second = place(b->menu);
        return first != second ? first < second : a->order < b->order;
    });
    auto* bar = addToolBar(QStringLiteral("Verktygsfält"));
    bar->setObjectName(QStringLiteral("ToolBar"));
    bar->setMovable(false);
    bar->setIconSize({20, 20});
    bar->setContextMenuPolicy(Qt::PreventContextMenu);
    for (const MapCommand* row : rows) {
        QWidget* owner = menuBar();
        QMenu* menu = nullptr;
        for (const QString& title : row->menu.split(u'/', Qt::SkipEmptyParts)) {
            QMenu* next = nullptr;
            for (QAction* action : owner->actions())
                if (action->menu() && plain(action->menu()->title()) == plain(title))
                    next = action->menu();
            if (!next) {
                next = menu ? menu->addMenu(title) : menuBar()->addMenu(title);
                next->setObjectName(QStringLiteral("menu") + plain(title));
                connect(next, &QMenu::aboutToShow, this, &TVIEWFORM::refreshCommands);
            }
            owner = menu = next;
        }
        if (row->separator && menu && !menu->isEmpty())
            menu->addSeparator();
        auto* action = new QAction(icon(row->icon), row->text, this);
        action->setObjectName(row->name);
        action->setShortcut(row->shortcut);
        action->setCheckable(bool(row->checked));
        action->setToolTip(plain(row->text).remove(QStringLiteral("...")));
        connect(action, &QAction::triggered, this, [this, name = row->name] {
            guarded(name, [&] { MapCommands::run(name); });
            refreshCommands();
        });
        if (menu)
            menu->addAction(action);
        else
            addAction(action);
        if (!row->icon.isEmpty())
            bar->addAction(action);
    }
}

void TVIEWFORM::refreshCommands() {
    for (const MapCommand& row : MapCommands::all())
        if (auto* action = findChild<QAction*>(row.name))
            guarded(row.name, [&] {
                action->setEnabled(MapCommands::available(row));
                if (row.checked)
                    action->setChecked(row.checked());
            });
}

void TVIEWFORM::setStatus(int panel, const QString& text) {
    panels_.at(size_t(panel))->setText(text);
}

void TVIEWFORM::showScale() {
    scale_->setText(!present_ ? QString()
                              : QStringLiteral("1:%1").arg(Graf::RoundScale(
                                    graf_.unitsPerPixel(), RivData::UnitGround(), canvas_->logicalDpiX())));
}

void TVIEWFORM::showChanged() {
    refreshCommands();
}

// ---- loading --------------------------------------------------------------------------------------------------------

void TVIEWFORM::setPresent(bool present) {
    present_ = present;
    if (present)
        installMapView(this);
    else if (mapView() == this)
        installMapView(nullptr);
    if (!present) {
        drawing_.stop();
        graf_.forgetPicture();
        canvas_->viewport()->update();
    }
    showScale();
    refreshCommands();
}

void TVIEWFORM::refuse(const QString& text) {
    ShowError(text);
    setPresent(false);
}

QString TVIEWFORM::MapFileName() const {
    return Paths::join(property_.projectFolder, property_.property,
                       property_.property.left(4) + property_.sheet + QStringLiteral(".KAR"));
}

bool TVIEWFORM::openMap(const TActProjPara& property) {
    const auto same = [](const TActProjPara& a, const TActProjPara& b) {
        return Paths::samePath(a.projectFolder, b.projectFolder) && a.property == b.property && a.sheet == b.sheet;
    };
    if (present_ && same(property, property_))
        return true;
    if (present_ && !askToSave())
        return false;
    const bool definitions = !Paths::samePath(property.projectFolder, property_.projectFolder);
    emptyMap();
    property_ = property;
    return LoadAll(definitions, true);
}

bool TVIEWFORM::LoadAll(bool definitions, bool symbology) {
    const WaitCursor hourglass;
    if (!LoadDefinitions(definitions, symbology) || !LoadKarta())
        return false;
    QString name;
    for (const QString& line : sheets_)
        if (name.isEmpty() && line.left(4) == property_.sheet)
            name = UbeUtils::SplitValueComment(line).comment;
    Meny::SetSheetName(name);
    Meny::ShowKartCaption();
    mapLoaded();
    return true;
}

bool TVIEWFORM::LoadDefinitions(bool definitions, bool symbology) {
    sheets_.clear();
    if (property_.projectFolder.isEmpty() || property_.property.isEmpty() || property_.sheet.isEmpty()) {
        setPresent(false);
        return false;
    }
    definitions = definitions || !definitionsRead_;
    setStatus(1, QStringLiteral("Definitions filerna läses in"));
    ProjectState& project = ProjUtil::state();
    project.active.startFolder = project.active.projectFolder = property_.projectFolder;
    project.active.mapName = property_.property;
    project.active.sheet = property_.sheet;
    if (definitions) {
        definitionsRead_ = false;
        const auto bytes = Files::readAll(Paths::join(property_.projectFolder, QStringLiteral("RIVDEF.DAT")));
        const auto file = bytes ? RivDefFile::read(*bytes) : std::nullopt;
        project.levels.clear();
        if (file)
            for (const QString& folder : file->projects)
                project.levels += ProjUtil::FolderFrom(property_.projectFolder, folder);
        if (project.levels.isEmpty())
            project.levels = {property_.projectFolder};
        if (!file || !DefFiler::LoadRivDef(property_.projectFolder)) {
            refuse(QStringLiteral("Fel vid inläsning av filen \"rivdef.dat\"."));
            return false;
        }
        definitionsRead_ = true;
    }
    if ((definitions || symbology) && !DefFiler::LoadManerForMap()) {
        refuse(QStringLiteral("Fel vid inläsning av manérfilen."));
        return false;
    }
    if (!DefFiler::LoadSheetIndex()) {
        refuse(QStringLiteral("Fel vid inläsning av \"0000\" filen."));
        return false;
    }
    if (RivData::map().oldIndex) {
        refuse(QStringLiteral("Gammal version av \"0000\" filen."));
        return false;
    }
    sheets_ = Text::readLines(Paths::join(ProjUtil::MapFolder(), QStringLiteral("Delblad.lst"))).lines;
    RivData::UpdateResolution();
    DefFiler::LoadAttributeDefsForMap();
    LagraKod::SetupAttributeCodes('R', property_.sheet);
    setStatus(1, {});
    return true;
}

bool TVIEWFORM::LoadKarta() {
    const auto sheet = ProjUtil::ParseSheetNumber(property_.sheet);
    if (!sheet || !RivData::SheetExists(sheet->row, sheet->column)) {
        refuse(QStringLiteral("Kartbladet %1 saknas.").arg(property_.sheet));
        return false;
    }
    setStatus(1, QStringLiteral("Kartan läses in"));
    RivData::map().row = sheet->row;
    RivData::map().column = sheet->column;
    DefFiler::ApplySheetLocks(sheet->row, sheet->column);
    Lagra::ClearAll();
    LagraFil::SetMapFileName(MapFileName());
    if (LagraFil::LoadMap() == LagraFil::LoadResult::Failed) {
        setStatus(1, {});
        setPresent(false);
        return false;
    }
    RivWUtil::SetOpenMap(MapFileName(), [] { return ViewMain::CloseMapWindow(); });
    Lagra::SetChanged(false);
    setStatus(1, {});
    setPresent(true);
    showWholeInWindow();
    return true;
}

bool TVIEWFORM::save() {
    if (!present_)
        return true;
    EndOperation();
    LagraFil::SetMapFileName(MapFileName());
    const bool saved = LagraFil::SaveMap();
    showChanged();
    return saved;
}

bool TVIEWFORM::askToSave() {
    if (!present_ || !Lagra::IsChanged())
        return true;
    const QString question = QStringLiteral("Kartan %1 %2 ändrat. Spara").arg(property_.property, property_.sheet);
    const Answer answer = messages().ask(question, Answer::Cancel, true);
    return answer == Answer::No || (answer == Answer::Yes && save());
}

void TVIEWFORM::emptyMap() {
    if (!present_)
        return;
    EndOperation();
    setPresent(false);
    FIOUbe::UnlockMapFile();
    Lagra::ClearAll();
    Lagra::SetChanged(false);
    RivWUtil::SetOpenMap({});
    mapEmptied();
}

// ---- the view -------------------------------------------------------------------------------------------------------

Box TVIEWFORM::sheetExtent() const {
    return RivData::map().currentSheet().extent();
}

void TVIEWFORM::draw(bool again) {
    if (!present_)
        return;
    const auto view = graf_.pictureToDraw(again);
    if (!view)
        return;
    const ViewMain::Drawing& how = ViewMain::drawing();
    drawing_.draw(how.layers ? how.layers(areas_) : std::vector{MapLayer::current(areas_)}, *view,
                  how.under ? how.under() : MapPicture::Paint());
}

void TVIEWFORM::viewMoved() {
    canvas_->refresh();
    showScale();
    draw(false);
}

void TVIEWFORM::redraw() {
    graf_.RedrawAtZoom();
    canvas_->refresh();
    draw(true);
}

void TVIEWFORM::refresh(const Box& changed) {
    showChanged();
    if (changed.meets(graf_.visible()))
        draw(true);
}

void TVIEWFORM::showRectangle(const Box& rectangle) {
    graf_.setMegapixels(RivData::map().display.sheetMemory);
    graf_.FitRitarea(rectangle, sheetExtent());
    graf_.ApplyZoom(graf_.baseDivisor(), {graf_.rectangle().x0, graf_.rectangle().y0});
    viewMoved();
}

void TVIEWFORM::showFrame(const Box& frame) {
    const auto paint = [this, frame](QPainter& painter) {
        const QPointF a = graf_.WindowToScreen(Node{frame.x0, frame.y0}),
                      b = graf_.WindowToScreen(Node{frame.x1, frame.y1});
        const QPointF middle = (a + b) / 2;
        painter.setPen(Qt::black);
        painter.drawRect(QRectF(a, b));
        constexpr double half = 4;
        for (const double x : {a.x(), middle.x(), b.x()})
            for (const double y : {a.y(), middle.y(), b.y()})
                if (QPointF(x, y) != middle)
                    painter.fillRect(QRectF(x - half, y - half, 2 * half, 2 * half), Qt::black);
    };
    canvas_->setOverlay(QStringLiteral("frame"), frame.empty() ? MapCanvas::Paint() : paint);
}

void TVIEWFORM::showWholeSheet() {
    showRectangle(sheetExtent());
}

void TVIEWFORM::showWholeInWindow() {
    graf_.setMegapixels(RivData::map().display.sheetMemory);
    graf_.FitRitarea(sheetExtent(), sheetExtent());
    graf_.ApplyZoom(graf_.FitZoom(), {graf_.rectangle().x0, graf_.rectangle().y0});
    viewMoved();
}

void TVIEWFORM::zoomStep(bool in, std::optional<QPointF> about) {
    if (!present_ || !graf_.ZoomStep(in, about))
        return;
    graf_.RedrawAtZoom();
    viewMoved();
}

void TVIEWFORM::centre(Node at, int magnification) {
    if (magnification > 0)
        graf_.SetMagnification(double(graf_.baseDivisor()) / magnification, at);
    else
        graf_.CenterOn(at);
    viewMoved();
}

QImage TVIEWFORM::picture() {
    drawing_.wait();
    QImage image(graf_.window(), QImage::Format_RGB32);
    QPainter painter(&image);
    graf_.paint(painter);
    return image;
}

bool TVIEWFORM::run(const QString& word) {
    return MapCommands::run(word);
}

// ---- the window -----------------------------------------------------------------------------------------------------

void TVIEWFORM::showEvent(QShowEvent* event) {
    QMainWindow::showEvent(event);
    refreshCommands();
}

void TVIEWFORM::closeEvent(QCloseEvent* event) {
    if (present_) {
        CloseToolWindows();
        if (editSession().defer([this] { close(); })) { // the object in work is finished first
            event->ignore();
            return;
        }
        if (!askToSave()) {
            event->ignore();
            return;
        }
    }
    SaveFormPos(this);
    setPointerMode(PointerMode::Pan);
    emptyMap();
    event->accept();
}

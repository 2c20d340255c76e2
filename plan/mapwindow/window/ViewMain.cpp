#include "plan/mapwindow/window/ViewMain.h"

#include "maplib/definitions/OpenMap.h"
#include "maplib/project/ProjUtil.h"
#include "maplib/project/UbeUtils.h"
#include "maplib/state/Meny.h"
#include "maplib/state/RivData.h"
#include "maplib/store/MapHistory.h"
#include "maplib/store/SheetFile.h"
#include "plan/data/MainForm.h"
#include "plan/mapedit/edit/EditSession.h"
#include "plan/mapedit/edit/KnappMen.h"
#include "plan/mapedit/edit/MapCommands.h"
#include "plan/mapedit/edit/Rutnat.h"
#include "plan/mapedit/tools/ActionSteps.h"
#include "plan/mapwindow/dialogs/FrmInsHa.h"
#include "plan/mapwindow/dialogs/TabletPass.h"
#include "plan/mapwindow/window/MapGps.h"
#include "platform/base/Messages.h"
#include "platform/base/Paths.h"
#include "platform/base/Text.h"
#include "platform/widgets/Application.h"
#include "platform/widgets/CommandMenus.h"
#include "platform/widgets/FormState.h"
#include "platform/widgets/Icons.h"

#include <QCloseEvent>
#include <QDateTime>
#include <QLabel>
#include <QMenuBar>
#include <QPainter>
#include <QPointer>
#include <QStatusBar>
#include <QTimer>
#include <QToolBar>
#include <QToolButton>

static QPointer<TVIEWFORM> only;

static std::function<TVIEWFORM*(QWidget*)>& maker() {
    static std::function<TVIEWFORM*(QWidget*)> make;
    return make;
}

TVIEWFORM* ViewMain::window() {
    return only;
}

TVIEWFORM& ViewMain::make() {
    if (!only)
        only = maker() ? maker()(nullptr) : new TVIEWFORM;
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
    canvas_->resized = [this] { map_&& wholeInWindow_ ? showWholeInWindow() : viewMoved(); };
    drawing_.ready = [this](const QImage& picture, const MapPicture::View& view, bool whole) {
        graf_.setPicture(picture, view, whole);
        if (whole && !leaving_.isEmpty())
            canvas_->setOverlay(std::exchange(leaving_, {}), {});
        canvas_->viewport()->update();
    };
    drawing_.drawn = [this](const QStringList& missing) {
        if (std::exchange(missing_, missing) != missing)
            setStatus(1, missing.join(QStringLiteral(", ")));
    };
    buildStatusBar();
    buildMenus();
    Meny::setCaptionReceiver([this](const QString& caption) { setWindowTitle(caption); });
    Meny::setStatusReceiver([this](const QString& text) { setStatus(1, text); });
    resize(1000, 760);
    placed_ = RestoreFormPos(this);
    showPresence();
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
    length_ = panel("LabelLangd", 0);
    length_->hide();
    QLabel* satellites = panel("LabelSatelliter", 0);
    satellites->hide();
    gps_ = std::make_unique<MapGps>(*this, *satellites);
    scale_ = panel("LabelSkala", 0);
    for (const bool in : {true, false}) {
        auto* step = new QToolButton;
        step->setObjectName(in ? QStringLiteral("ZoomIn") : QStringLiteral("ZoomUt"));
        step->setIcon(icon(in ? QStringLiteral("zoomin") : QStringLiteral("zoomout")));
        step->setToolTip(in ? QStringLiteral("Större (+)") : QStringLiteral("Mindre (-)"));
        step->setAutoRaise(true);
        step->setFocusPolicy(Qt::NoFocus);
        connect(step, &QToolButton::clicked, this, [this, in] { zoomStep(in); });
        statusBar()->addWidget(step);
    }
}

void TVIEWFORM::buildMenus() {
    std::vector<Command> rows;
    for (const MapCommand& row : MapCommands::all())
        if (!row.text.isEmpty())
            rows.push_back({.name = row.name,
                            .menu = row.menu,
                            .text = row.text,
                            .hint = row.hint,
                            .icon = row.icon,
                            .shortcut = row.shortcut,
                            .toolbar = !row.icon.isEmpty(),
                            .separator = row.separator,
                            .order = row.order,
                            .run = [name = row.name] { MapCommands::run(name); },
                            .enabled = [name = row.name] { return MapCommands::available(*MapCommands::find(name)); },
                            .checked = row.checked});
    menus_ = new CommandMenus(*this, std::move(rows),
                              {QStringLiteral("&Arkiv"), QStringLiteral("&Redigera"), QStringLiteral("&Visa"),
                               QStringLiteral("&Inställningar"), QStringLiteral("V&erktyg"), QStringLiteral("&Hjälp")},
                              1);
    menus_->refreshed = [this] { showKeys(); };
    auto* bar = addToolBar(QStringLiteral("Verktygsfält"));
    bar->setObjectName(QStringLiteral("ToolBar"));
    bar->setMovable(false);
    bar->setIconSize({20, 20});
    bar->setContextMenuPolicy(Qt::PreventContextMenu);
    QString last; // whose buttons came last
    for (const auto& [action, menu] : menus_->tools()) {
        if (std::exchange(last, menu) != menu && !bar->actions().isEmpty())
            bar->addSeparator();
        bar->addAction(action);
    }
}

// What the map's key table runs by that word: "F6".
static QString keyOf(const QString& word) {
    const Meny::Words& words = Meny::MenuTables();
    const auto place = [&](const auto& keys) { return int(std::find(keys.begin(), keys.end(), word) - keys.begin()); };
    if (word.isEmpty())
        return {};
    if (const int letter = place(words.letters); letter < int(words.letters.size()))
        return QString(QChar(u'A' + letter));
    const int function = place(words.functions);
    return function < int(words.functions.size()) ? u'F' + QString::number(function + 1) : QString();
}

void TVIEWFORM::refreshCommands() {
    menus_->refresh();
}

// The user may give the keys other words at any time.
void TVIEWFORM::showKeys() {
    for (const MapCommand& row : MapCommands::all())
        if (auto* action = findChild<QAction*>(row.name))
            if (const QString key = keyOf(row.word); !key.isEmpty() && row.shortcut.isEmpty())
                action->setText(row.text + u'\t' + key);
}

void TVIEWFORM::setStatus(int panel, const QString& text) {
    panels_.at(size_t(panel))->setText(text);
    if (panel == 1 && tool())
        tool()->told(text);
}

void TVIEWFORM::showScale() {
    scale_->setText(!map_ ? QString()
                          : QStringLiteral("1:%1").arg(Graf::RoundScale(graf_.unitsPerPixel(), RivData::UnitGround(),
                                                                        canvas_->logicalDpiX())));
}

void TVIEWFORM::showChanged() {
    refreshCommands();
    atRest();
}

// Whatever has changed the map is over when the program waits for the user again: that is a step to take back.
void TVIEWFORM::atRest() {
    if (!std::exchange(settles_, true))
        QTimer::singleShot(0, this, [this] {
            settles_ = false;
            mapHistory().settle();
        });
}

// ---- loading --------------------------------------------------------------------------------------------------------

void TVIEWFORM::showPresence() {
    if (map_)
        installMapView(this);
    else if (mapView() == this)
        installMapView(nullptr);
    if (!map_) {
        drawing_.stop();
        graf_.forgetPicture();
        canvas_->viewport()->update();
    }
    showScale();
    refreshCommands();
}

bool TVIEWFORM::openMap(const TActProjPara& property) {
    const auto same = [](const TActProjPara& a, const TActProjPara& b) {
        return Paths::samePath(a.projectFolder, b.projectFolder) && a.property == b.property && a.sheet == b.sheet;
    };
    if (map_ && same(property, property_))
        return true;
    if (map_ && !askToSave())
        return false;
    emptyMap();
    north_->clear(); // where the pointer was in the other map
    east_->clear();
    property_ = property;
    return load();
}

// The title that the map's list has for its sheet.
static QString titleOfSheet(const QString& sheet) {
    for (const QString& line : Text::readLines(Paths::join(ProjUtil::MapFolder(), QStringLiteral("DELBLAD.LST"))).lines)
        if (line.startsWith(sheet))
            return UbeUtils::SplitValueComment(line).comment;
    return {};
}

bool TVIEWFORM::load() {
    if (property_.projectFolder.isEmpty() || property_.property.isEmpty() || property_.sheet.isEmpty())
        return false;
    const WaitCursor hourglass;
    setStatus(1, QStringLiteral("Kartan läses in"));
    map_ = std::make_unique<OpenMap>(MapPlace{property_.projectFolder, property_.property, property_.sheet}, session());
    setStatus(1, {});
    if (!map_->error().isEmpty()) {
        ShowError(map_->error());
        map_.reset();
        return false;
    }
    mapHistory().begin();
    coloursGone_ = false;
    savedAt_ = QDateTime::currentMSecsSinceEpoch();
    areas_ = RivData::map().window.filledAreas;
    showPresence();
    showStartView();
    Meny::SetSheetName(titleOfSheet(property_.sheet));
    Meny::ShowKartCaption();
    mapLoaded();
    if (RivData::map().window.pointingDevice == FrmInsHa::Tablet)
        FrmInsHa::SetPointingDevice(FrmInsHa::Tablet);
    const auto& underFault = ViewMain::drawing().underFault;
    if (const QString fault = underFault ? underFault() : QString(); !fault.isEmpty())
        ShowError(QStringLiteral("Rasterbakgrunden kan inte visas: %1").arg(fault));
    return true;
}

void TVIEWFORM::showStartView() {
    const WindowSettings::StartView view = RivData::map().window.startView;
    if (view == WindowSettings::WholeInWindow)
        return showWholeInWindow();
    showWholeSheet();
    const double nominal =
        std::nearbyint(0.0254 / canvas_->logicalDpiX() * RivData::MapScale() / RivData::UnitGround());
    const int base = graf_.baseDivisor();
    if (view == WindowSettings::NominalScale && base < 2 * nominal) {
        const Box& all = graf_.rectangle();
        graf_.ApplyZoom(base < nominal ? nominal : 2 * nominal, {all.x0, all.y0});
        viewMoved();
    }
}

bool TVIEWFORM::save() {
    if (!map_)
        return true;
    EndOperation();
    savedAt_ = QDateTime::currentMSecsSinceEpoch();
    const bool saved = !mapStore().changed || (meetOthers() == Right::Ours && map_->save());
    showChanged();
    return saved;
}

bool TVIEWFORM::askToSave() {
    if (!map_ || !unsaved())
        return true;
    const QString question = QStringLiteral("Kartan %1 %2 ändrat. Spara").arg(property_.property, property_.sheet);
    const Answer answer = messages().ask(question, Answer::Cancel, true);
    return answer == Answer::No || (answer == Answer::Yes && save());
}

void TVIEWFORM::emptyMap() {
    if (!map_)
        return;
    EndOperation();
    map_.reset();
    mapHistory().begin();
    showPresence();
    mapEmptied();
}

bool TVIEWFORM::reload() {
    const Place at = place();
    emptyMap();
    if (!load())
        return false;
    showAgain(at);
    return true;
}

MapView::Right TVIEWFORM::takeSheet() {
    return map_->take() ? meetOthers() : Right::Refused;
}

void TVIEWFORM::followFile() {
    if (map_ && !editSession().running() && Files::Stamp::of(sheetFile().path()) != met_)
        meetOthers();
}

void TVIEWFORM::colour(const std::function<void()>& work) {
    const bool before = mapStore().hasWork();
    coloursGone_ = false;
    if (!before)
        meetOthers();
    work();
    mapStore().onlyColours = !before;
}

void TVIEWFORM::tellGoneColours() {
    if (std::exchange(coloursGone_, false))
        ShowInfo(QStringLiteral("Kartan har ändrats av ett annat program och lästes in på nytt. Färgerna från tidigare "
                                "urval finns inte kvar."));
}

bool TVIEWFORM::unsaved() {
    if (mapStore().changed && !mapStore().hasWork())
        meetOthers();
    return mapStore().changed;
}

// Another program may have written the sheet meanwhile. A tool may be waiting, so it is only the map that changes.
MapView::Right TVIEWFORM::meetOthers() {
    if (!map_->changedByOthers())
        return Right::Ours;
    // When the question or the message ends this window comes to the front again, which asks nothing more.
    met_ = Files::Stamp::of(sheetFile().path());
    const QString what =
        QStringLiteral("Kartan %1 %2 har ändrats av ett annat program").arg(property_.property, property_.sheet);
    if (mapStore().hasWork()) {
        const Answer again =
            messages().ask(what + QStringLiteral(". Vill du läsa in den på nytt?\n\nJa: det som du har ändrat men inte "
                                                 "sparat går förlorat.\nNej: det som andra har ändrat går förlorat när "
                                                 "du sparar."),
                           Answer::Cancel, true);
        if (again == Answer::No) {
            map_->keepOwn();
            return Right::Ours;
        }
        if (again != Answer::Yes)
            return Right::Refused;
    }
    coloursGone_ = coloursGone_ || (mapStore().changed && !mapStore().hasWork());
    const bool read = map_->readAgain();
    mapHistory().begin();
    showMarks({});
    redraw();
    showChanged();
    if (read)
        setStatus(1, what + QStringLiteral(" och lästes in på nytt."));
    else
        ShowError(map_->error());
    return read ? Right::ReadAnew : Right::Refused;
}

// ---- the view -------------------------------------------------------------------------------------------------------

void TVIEWFORM::showAgain(const Place& place) {
    graf_.FitRitarea(place.rectangle, sheetExtent());
    graf_.ApplyZoom(place.unitsPerPixel, {place.seen.x0, place.seen.y0});
    viewMoved();
}

Box TVIEWFORM::sheetExtent() const {
    return RivData::map().currentSheet().extent();
}

std::vector<MapLayer> TVIEWFORM::layers(bool areas) const {
    const auto& make = ViewMain::drawing().layers;
    std::vector<MapLayer> layers = make ? make(areas) : std::vector{MapLayer::current(areas)};
    if (RivData::DrawOptions().grid && !layers.empty())
        layers.push_back({layers.back().map, false, [](const auto&) { Rutnat::draw(); }});
    return layers;
}

MapPicture::Paint TVIEWFORM::under() const {
    const auto& make = ViewMain::drawing().under;
    return make ? make() : MapPicture::Paint();
}

void TVIEWFORM::draw(bool again) {
    if (!map_)
        return;
    if (!isVisible()) { // it may get another size; showEvent() draws
        if (again)
            graf_.forgetPicture();
        return;
    }
    const auto view = graf_.pictureToDraw(again);
    if (!view)
        return;
    drawing_.draw(layers(areas_), *view, under());
}

void TVIEWFORM::viewMoved() {
    wholeInWindow_ = false;
    canvas_->refresh();
    showScale();
    if (tablet_.puck())
        TabletPass::windowHasMoved();
    draw(false);
}

void TVIEWFORM::redraw() {
    if (!map_)
        return;
    atRest();
    paintedOver_.clear();
    graf_.RedrawAtZoom();
    canvas_->refresh();
    draw(true);
}

void TVIEWFORM::refresh(const Box& changed) {
    constexpr double widest = 30; // mm on the map: labels and symbols reach beyond their objects
    const auto beyond = qint32(widest / RivData::UnitMm());
    showChanged();
    if (!map_ || changed.empty())
        return;
    const auto part =
        drawing_.drawing()
            ? std::nullopt
            : graf_.partToDraw({changed.x0 - beyond, changed.y0 - beyond, changed.x1 + beyond, changed.y1 + beyond});
    if (!part)
        draw(true);
    else if (!part->place.isEmpty())
        drawing_.draw(layers(areas_), graf_.pictureView(), under(), *part);
}

void TVIEWFORM::drawOver(bool areas) {
    if (!map_ || graf_.IsZoomed())
        return redraw();
    const auto view = graf_.pictureToDraw(true);
    drawing_.draw(layers(areas), *view,
                  [shown = graf_](QPainter& painter, const MapPicture::View& to) { shown.paintUnder(painter, to); });
}

void TVIEWFORM::showRectangle(const Box& rectangle) {
    showRectangle(rectangle, 0);
}

void TVIEWFORM::showRectangle(const Box& rectangle, double unitsPerPixel) {
    quick_.reset();
    graf_.setMegapixels(RivData::map().display.sheetMemory);
    graf_.FitRitarea(rectangle, sheetExtent());
    graf_.ApplyZoom(unitsPerPixel > 0 ? unitsPerPixel : graf_.baseDivisor(),
                    {graf_.rectangle().x0, graf_.rectangle().y0});
    viewMoved();
}

void TVIEWFORM::showWholeSheet() {
    showRectangle(sheetExtent());
}

void TVIEWFORM::showWholeInWindow() {
    quick_.reset();
    graf_.setMegapixels(RivData::map().display.sheetMemory);
    graf_.FitRitarea(sheetExtent(), sheetExtent());
    graf_.ApplyZoom(graf_.FitZoom(), {graf_.rectangle().x0, graf_.rectangle().y0});
    viewMoved();
    wholeInWindow_ = true;
}

// The old view waits with its picture.
void TVIEWFORM::quickZoom(int unitsPerPixel) {
    if (!map_ || (unitsPerPixel == 0 && !quick_))
        return;
    const Node at = graf_.ScreenToMap(anchor_);
    if (quick_)
        graf_ = *std::exchange(quick_, std::nullopt);
    if (unitsPerPixel > 0) {
        quick_ = graf_;
        graf_.SetMagnification(unitsPerPixel, at);
    }
    graf_.setWindow(canvas_->viewport()->size(), canvas_->devicePixelRatioF());
    viewMoved();
}

void TVIEWFORM::zoomStep(bool in, std::optional<QPointF> about) {
    if (!map_ || quick_ || !graf_.ZoomStep(in, about))
        return;
    graf_.RedrawAtZoom();
    viewMoved();
}

void TVIEWFORM::centre(Node at, double unitsPerPixel) {
    if (unitsPerPixel > 0)
        graf_.SetMagnification(unitsPerPixel, at);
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

double TVIEWFORM::pictureUnits(const Box& rectangle) const {
    const double units = graf_.unitsPerPixel(), window = double(graf_.window().width()) * graf_.window().height(),
                 most = std::max(graf_.megapixels() * 1e6, 2 * window); // a dump of the screen is as fine as that
    if ((double(rectangle.x1) - rectangle.x0) / units * ((double(rectangle.y1) - rectangle.y0) / units) <= most)
        return units;
    Graf part = graf_;
    part.FitRitarea(rectangle, rectangle);
    return std::max<double>(units, part.baseDivisor());
}

QImage TVIEWFORM::pictureOf(const Box& rectangle) {
    const double units = pictureUnits(rectangle);
    const QSize size(int(std::ceil((rectangle.x1 - rectangle.x0) / units)),
                     int(std::ceil((rectangle.y1 - rectangle.y0) / units)));
    MapPicture picture;
    drawPicture(picture, {size, units, {rectangle.x0, rectangle.y0}, true});
    return picture.wait();
}

void TVIEWFORM::drawPicture(MapPicture& picture, const MapPicture::View& view) {
    picture.draw(layers(areas_), view, under());
}

bool TVIEWFORM::run(const QString& word, int code) {
    return MapCommands::run(word, code);
}

// ---- the window -----------------------------------------------------------------------------------------------------

void TVIEWFORM::showEvent(QShowEvent* event) {
    QMainWindow::showEvent(event);
    if (!std::exchange(placed_, true) && MainForm())
        placeBeside(this, MainForm()); // the stands stay in sight
    draw(false);
    refreshCommands();
}

void TVIEWFORM::changeEvent(QEvent* event) {
    QMainWindow::changeEvent(event);
    if (event->type() == QEvent::ActivationChange && isActiveWindow())
        QTimer::singleShot(0, this, [this] { guarded(QStringLiteral("followFile"), [this] { followFile(); }); });
}

bool TVIEWFORM::mayClose() {
    if (!unsaved())
        return true;
    if (isMinimized())
        showNormal();
    const int choice =
        messages().chooseFromList(QStringLiteral("Avsluta RITVY"),
                                  QStringLiteral("\"JA\" sparar kartan först.\n\nKartan %1 %2 är ändrad. Avsluta?")
                                      .arg(property_.property, property_.sheet),
                                  {QStringLiteral("JA"), QStringLiteral("JA utan att lagra"), QStringLiteral("NEJ")});
    return (choice == 0 && save()) || (choice == 1 && messages().confirm(QStringLiteral("Avsluta UTAN att spara")));
}

void TVIEWFORM::closeEvent(QCloseEvent* event) {
    if (map_) {
        CloseToolWindows();
        gps_->trace(false);
        if (editSession().defer([this] { close(); })) { // the object in work is finished first
            event->ignore();
            return;
        }
        if (!mayClose()) {
            event->ignore();
            return;
        }
    }
    SaveFormPos(this);
    gps_->follow(false);
    tablet_.use(false);
    ActionSteps::forgetMarks();
    showMarks({});
    setPointerMode(PointerMode::Pan);
    emptyMap();
    event->accept();
}

#include "plan/mapwindow/dialogs/TabletPass.h"

#include "maplib/project/ProjUtil.h"
#include "maplib/state/RivData.h"
#include "plan/mapedit/devices/DigBord.h"
#include "plan/mapedit/windows/FrmDigKn.h"
#include "plan/mapedit/windows/FrmValjM.h"
#include "plan/mapwindow/dialogs/FrmInpas.h"
#include "plan/mapwindow/window/ViewMain.h"
#include "platform/base/Messages.h"
#include "platform/base/Numbers.h"
#include "platform/base/Paths.h"

namespace {

// As long as the program runs.
struct Fitted {
    TabletFitting::Records records;
    QString file;
    TInpassData& active() { return records[RivData::DrawOptions().screenFit ? 1 : 0]; }
};
Fitted& fitted() {
    static Fitted only;
    return only;
}

const QString cancel = QStringLiteral("Återställ"), menu = QStringLiteral("Meny"),
              onScreen = QStringLiteral("Punkt på skärmen"), onTablet = QStringLiteral("Punkt på digbordet");

enum class By { Tablet, MouseToo };
ToolInput press(ToolIo& io, By by = By::Tablet) {
    digBord().mouseToo = by == By::MouseToo;
    const auto alone = qScopeGuard([] { digBord().mouseToo = false; });
    ToolInput input = io.next();
    while (input.kind == ToolInput::Moved || input.kind == ToolInput::Pulse)
        input = io.next();
    return input;
}

void prompt(const QString& what, size_t corner) {
    if (TVIEWFORM* window = ViewMain::window())
        window->setStatus(1, what + u' ' + QString::fromUtf16(TabletFitting::corners[corner]));
}

PointD tabletPlace() {
    return {double(digBord().pressed().x), double(digBord().pressed().y)};
}

PointD worldOf(Node at, TInpassData::Source source) {
    const PointD world = RivData::ToWorld(PointD(at));
    const auto whole = [](double metres) { return std::round(metres / 1000) * 1000; };
    return source == TInpassData::Kilometres ? PointD(whole(world.x), whole(world.y)) : world;
}

// Meanwhile the puck's cross is roughly right in the map, and its menu gives places as well.
class PointingScope {
public:
    PointingScope() : fit_(TabletFit::of(TabletFit::active())), before_(fit_) {
        fit_ = TabletFit::whole();
        digBord().fitting = true;
    }
    ~PointingScope() {
        digBord().fitting = false;
        if (!keeps)
            fit_ = before_;
    }
    PointingScope(const PointingScope&) = delete;
    PointingScope& operator=(const PointingScope&) = delete;
    bool keeps = false; // the whole sheet's fit stays

private:
    TTransformPara& fit_;
    const TTransformPara before_;
};

// A grid of kilometres, unless there is one.
class KilometreGridScope {
public:
    explicit KilometreGridScope(bool wanted) : before_(RivData::DrawOptions()) {
        TDrawOptions& options = RivData::DrawOptions();
        if (!wanted || (options.grid && options.gridInKm))
            return;
        options.grid = options.gridInKm = shown_ = true;
        options.gridLocked = false;
        options.gridWidth = options.gridHeight = 1;
        redraw();
    }
    ~KilometreGridScope() {
        if (!shown_)
            return;
        RivData::DrawOptions() = before_;
        redraw();
    }
    KilometreGridScope(const KilometreGridScope&) = delete;
    KilometreGridScope& operator=(const KilometreGridScope&) = delete;

private:
    static void redraw() {
        if (MapView* view = mapView())
            view->redraw();
    }
    const TDrawOptions before_;
    bool shown_ = false;
};

// Two places on a north-south line of the paper map tell how it is turned.
bool turnByMeridian(ToolIo& io, TInpassData& data) {
    std::array<PointD, 2> line;
    const QString texts[]{QStringLiteral("1:a punkten på norr-syd linje"),
                          QStringLiteral("2:a punkten på norr-syd linje")};
    for (size_t i = 0; i < line.size(); ++i) {
        io.labels({texts[i], cancel, texts[i]});
        if (press(io).is(ToolInput::Red))
            return false;
        line[i] = tabletPlace();
    }
    constexpr double way = 1000; // m
    data.tablet[1] = data.tablet[0] + (line[1] - line[0]);
    data.map[1] = {data.map[0].x, data.map[0].y + (line[1].y >= line[0].y ? -way : way)};
    data.type = TInpassData::KeepScale;
    return true;
}

// From the menu: point after point, until there are enough. False: given up.
bool pointOut(ToolIo& io, TInpassData& data, bool fromSheet) {
    if (fromSheet && !placeAtSheetCorners(data))
        return false;
    data.source = fromSheet ? TInpassData::SheetCorners : TInpassData::Pointed;
    const ButtonLabels steps[]{{onScreen, cancel, menu, QStringLiteral("Upphäv inpassningen")},
                               {onScreen, cancel, onScreen, QStringLiteral("Vridning med meridian")},
                               {QStringLiteral("Punkt på skärmen - Affin"), cancel, QStringLiteral("Avsluta - Helmert"),
                                QStringLiteral("Avsluta - behåller skalan")},
                               {QStringLiteral("Punkt på skärmen - Affin med överbestämning"), cancel,
                                QStringLiteral("Punkt på skärmen - Affin med överbestämning"),
                                QStringLiteral("Avsluta - Affin")}};
    PointingScope pointing;
    for (size_t i = 0; i < data.map.size(); ++i) {
        prompt(QStringLiteral("Inpassning"), i);
        if (!fromSheet) {
            io.labels(steps[i]);
            const ToolInput input = press(io, By::MouseToo);
            const bool green = input.is(ToolInput::Green), blue = input.is(ToolInput::Blue);
            if (input.is(ToolInput::Red))
                return false;
            if (i == 0 && blue) {
                pointing.keeps = true;
                return false;
            }
            if (i == 0 && green)
                return true;
            if (i == 1 && blue)
                return turnByMeridian(io, data);
            if ((i == 2 && (green || blue)) || (i == 3 && blue)) {
                data.type = i == 3 ? TInpassData::Affine : green ? TInpassData::Helmert : TInpassData::KeepScale;
                return true;
            }
            data.map[i] = worldOf(input.at, data.source);
        }
        io.labels({fromSheet ? onTablet : QStringLiteral("Motsvarande på digbordet"), cancel, menu});
        const ToolInput input = press(io);
        if (input.is(ToolInput::Red))
            return false;
        if (!input.is(ToolInput::White))
            return true;
        data.tablet[i] = tabletPlace();
    }
    data.type = TInpassData::Overdetermined;
    return true;
}

// What a button of the window asks for. False: given up.
bool pointAgain(ToolIo& io, TInpassData& data, const TFormInpassning::Request& wanted) {
    const bool map = wanted.kind == TFormInpassning::Request::PointMap;
    const PointingScope pointing;
    const KilometreGridScope grid(map && data.source == TInpassData::Kilometres);
    for (size_t i = size_t(wanted.point); int(i) < data.points(); ++i) {
        prompt(QStringLiteral("Inpassning"), i);
        if (map) {
            io.labels({onScreen, cancel, menu});
            const ToolInput input = press(io, By::MouseToo);
            if (!input.is(ToolInput::White))
                return !input.is(ToolInput::Red);
            data.map[i] = worldOf(input.at, data.source);
        }
        io.labels({onTablet, cancel, menu});
        const ToolInput input = press(io);
        if (!input.is(ToolInput::White))
            return !input.is(ToolInput::Red);
        data.tablet[i] = tabletPlace();
    }
    return true;
}

// How far places lie from where they were when the fit was made.
void check(ToolIo& io, const TInpassData& data) {
    const auto result = TabletFitting::compute(data);
    if (!result)
        return;
    const PointingScope pointing;
    QString report = QStringLiteral("Skillnad mellan punkterna i mm tryckskala:\r\n\r\n");
    for (size_t i = 0; int(i) < data.points(); ++i) {
        prompt(QStringLiteral("Kontroll"), i);
        io.labels({onTablet, QStringLiteral("Åter")});
        if (!press(io).is(ToolInput::White))
            return;
        const PointD off = (result->fit(data.tablet[i]) - result->fit(tabletPlace())) * RivData::UnitMm();
        report += QStringLiteral("%1    %2%3    %4%5\r\n")
                      .arg(QString::fromUtf16(TabletFitting::corners[i]), off.x >= 0 ? u"V" : u"O",
                           Numbers::formatFixedSv(std::abs(off.x), 1), off.y >= 0 ? u"N" : u"S",
                           Numbers::formatFixedSv(std::abs(off.y), 1));
    }
    messages().info(report);
}

void take(const TFormInpassning& form) {
    RivData::DrawOptions().screenFit = form.alternative();
    for (const size_t which : {0, 1})
        if (const auto result = TabletFitting::compute(form.records()[which]))
            TabletFit::of(which ? TabletFit::Screen : TabletFit::Map) = result->fit;
    TabletPass::windowHasMoved();
}

void startCommand(const QString& caption, const TFormDigKnappar::Command& command) {
    ViewMain::window()->CloseToolWindows();
    FrmDigKn::window().run(caption, command);
}

} // namespace

void TabletPass::run(ToolIo& io, Begin begin) {
    Fitted& state = fitted();
    if (begin != Begin::Window && !pointOut(io, state.active(), begin == Begin::SheetCorners))
        return;
    if (!Paths::samePath(Paths::folderOf(state.file), ProjUtil::MapFolder()))
        state.file.clear();
    if (state.records[0].inputScale == 1)
        for (TInpassData& record : state.records)
            record.inputScale = RivData::InputScale();
    for (bool alternative = RivData::DrawOptions().screenFit;;) {
        TFormInpassning form(state.records, alternative, state.file, ViewMain::window());
        const TFormInpassning::Request wanted = form.ask();
        if (wanted.kind == TFormInpassning::Request::Closed)
            return;
        state.records = form.records();
        state.file = form.file();
        alternative = form.alternative();
        if (wanted.kind == TFormInpassning::Request::Accepted)
            return take(form);
        TInpassData& data = state.records[alternative ? 1 : 0];
        if (wanted.kind == TFormInpassning::Request::Check)
            check(io, data);
        else if (!pointAgain(io, data, wanted))
            return;
    }
}

void TabletPass::fitMenu(ToolIo& io) {
    const PointingScope pointing;
    std::array<PointD, 2> corners;
    const QString texts[]{QStringLiteral("Peka ut NV"), QStringLiteral("Peka ut SO")};
    for (size_t i = 0; i < corners.size(); ++i) {
        io.labels({texts[i], cancel, {}, {}});
        if (!press(io).is(ToolInput::White))
            return;
        corners[i] = tabletPlace();
    }
    if (const auto fit = TabletFitting::ofMenu(corners[0], corners[1]))
        TabletFit::of(TabletFit::Menu) = *fit;
    else
        ShowError(QStringLiteral("Felaktig inpassning. Försök igen."));
}

bool TabletPass::followsWindow() {
    return fitted().active().type == TInpassData::Automatic;
}

void TabletPass::followWindow() {
    fitted().active().type = TInpassData::Automatic;
    windowHasMoved();
}

void TabletPass::windowHasMoved() {
    const TVIEWFORM* window = ViewMain::window();
    for (const size_t which : {0, 1})
        if (window && fitted().records[which].type == TInpassData::Automatic)
            if (const auto fit = TabletFitting::automatic(window->visible()))
                TabletFit::of(which ? TabletFit::Screen : TabletFit::Map) = *fit;
}

void TabletPass::ShowMenu() {
    const QString caption = QStringLiteral("Inpassning");
    const std::vector<TFormValjFromMeny::Item> items{
        {QStringLiteral("Inpassning mot skärm")},
        {QStringLiteral("Automatiskt mot skärm") + (followsWindow() ? QStringLiteral(" (På)") : QString())},
        {QStringLiteral("Inpassning med fasta koordinater")},
        {QStringLiteral("Inpassning - meny")},
        {QStringLiteral("Upphäv inpassningen")},
        {QStringLiteral("Passa in alternativ digbordsmeny")},
        {QStringLiteral("Gå ur")}};
    switch (FrmValjM::ShowChoiceMenu(caption, items, 0, true)) {
    case 0:
        return startCommand(caption, [](ToolIo& io) { run(io, Begin::Pointing); });
    case 1:
        return followWindow();
    case 2:
        return startCommand(caption, [](ToolIo& io) { run(io, Begin::SheetCorners); });
    case 3:
        return startCommand(caption, [](ToolIo& io) { run(io, Begin::Window); });
    case 4:
        TabletFit::of(TabletFit::active()) = TabletFit::whole();
        return;
    case 5:
        return startCommand(QStringLiteral("Passa in digbords meny"), fitMenu);
    }
}

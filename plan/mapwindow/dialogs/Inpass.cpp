#include "plan/mapwindow/dialogs/Inpass.h"

#include "maplib/geom/RivMath.h"
#include "maplib/state/RivData.h"
#include "plan/mapwindow/dialogs/ZoomOverview.h"
#include "plan/mapwindow/raster/RasterBackground.h"
#include "plan/mapwindow/window/ViewMain.h"
#include "platform/base/Messages.h"
#include "platform/base/Paths.h"

static ToolInput press(ToolIo& io) {
    for (;;)
        if (const ToolInput input = io.next(); input.kind == ToolInput::Pressed || input.kind == ToolInput::Ended)
            return input;
}

// ---- zoom -----------------------------------------------------------------------------------------------------------

static void showDivisor(TVIEWFORM& window, const ZoomOverview& overview) {
    window.setStatus(1, QStringLiteral("FÖRSTORA %1").arg(overview.divisor()));
}

static void show(TVIEWFORM& window, const ZoomOverview& overview) {
    window.showFrame({});
    window.showRectangle(overview.rectangle(), overview.divisor());
}

// From a corner to the pointer, until a button other than those that change the scale.
static ToolInput spanArea(ToolIo& io, TVIEWFORM& window, ZoomOverview& overview, Node corner) {
    io.labels(
        {QStringLiteral("Mindre"), QStringLiteral("Backa"), QStringLiteral("Större"), QStringLiteral("Bestäm område")});
    for (Node pointer = corner;;) {
        overview.spanTo(corner, pointer);
        window.showFrame(overview.rectangle());
        showDivisor(window, overview);
        const ToolInput input = io.next();
        if (input.kind == ToolInput::Ended || input.is(ToolInput::Red))
            return input;
        pointer = input.at;
        if (input.is(ToolInput::White) && overview.divisor() > 1)
            overview.setDivisor(overview.divisor() - 1);
        else if (input.is(ToolInput::Green) && overview.divisor() < overview.inWindow())
            overview.setDivisor(overview.divisor() + 1);
        else if (input.is(ToolInput::Blue)) {
            overview.spanTo(corner, pointer);
            return input;
        }
    }
}

void Inpass::ZoomByPointing(ToolIo& io) {
    TVIEWFORM& window = *ViewMain::window();
    for (;;) {
        ZoomOverview overview(window.graf(), window.sheetExtent());
        showDivisor(window, overview);
        io.labels({QStringLiteral("Sätt normal storlek"), QStringLiteral("Återställ"),
                   QStringLiteral("Sätt allt inom skärmen"), QStringLiteral("Peka ut en hörna")});
        const ToolInput corner = press(io);
        if (corner.is(ToolInput::Red) || corner.kind == ToolInput::Ended)
            return;
        if (corner.is(ToolInput::Blue)) {
            const ToolInput end = spanArea(io, window, overview, corner.at);
            window.showFrame({});
            if (end.is(ToolInput::Blue))
                return show(window, overview);
            if (end.kind == ToolInput::Ended)
                return;
            continue;
        }
        corner.is(ToolInput::White) ? overview.showWhole() : overview.showWholeInWindow();
        show(window, overview);
    }
}

// ---- a picture under the map ----------------------------------------------------------------------------------------

static bool isSeen(const TVIEWFORM& window, const TOneFile& picture) {
    constexpr double least = 50; // pixels
    const double pixel = window.unitsPerPixel() * RivData::UnitGround();
    return picture.width * picture.pixelX / pixel >= least && picture.height * picture.pixelY / pixel >= least;
}

// One with a place of its own, from here on; a new one begins in the window's corner.
static TRasterInfo pictureToFit(const TVIEWFORM& window, const QString& file) {
    TRasterInfo info = RasterBackground::current();
    const auto known = info.active && info.file == file ? RasterBackground::placed(info) : std::nullopt;
    info = TRasterInfo();
    info.active = true;
    info.file = file;
    if (known && isSeen(window, *known)) {
        info.file = Paths::join(Paths::folderOf(file), Paths::nameOf(known->name));
        info.west = known->west, info.north = known->north, info.resolution = known->pixelX;
        return info;
    }
    const Box seen = window.visible();
    const PointD corner = RivData::ToWorld({double(seen.x0), double(seen.y0)});
    info.west = corner.x, info.north = corner.y;
    info.resolution = window.unitsPerPixel() * RivData::UnitGround();
    return info;
}

void Inpass::FitRasterImage(ToolIo& io, const QString& file) {
    const QString onMap = QStringLiteral("Punkt på kartan"), onPicture = QStringLiteral("Punkt på rasterbilden"),
                  cancel = QStringLiteral("Återställ");
    TVIEWFORM& window = *ViewMain::window();
    TRasterInfo& shown = RasterBackground::current();
    const bool removable = shown.active && RasterBackground::placed(shown);
    io.labels({onMap, cancel, {}, removable ? QStringLiteral("Släck rasterbild") : QString()});
    const ToolInput map1 = press(io);
    if (map1.is(ToolInput::Blue) && removable) {
        shown.active = false;
        return window.redraw();
    }
    if (!map1.is(ToolInput::White))
        return;
    TRasterInfo fitted = pictureToFit(window, file);
    if (!(fitted == shown)) {
        shown = fitted;
        window.redraw();
    }
    io.labels({onPicture, cancel});
    const ToolInput picture1 = press(io);
    if (!picture1.is(ToolInput::White))
        return;
    io.labels({onMap, cancel, {}, QStringLiteral("Avsluta")});
    const ToolInput map2 = press(io);
    if (!map2.is(ToolInput::White) && !map2.is(ToolInput::Blue))
        return;
    const PointD to = RivData::ToWorld(map1.at), from = RivData::ToWorld(picture1.at);
    fitted.west += to.x - from.x;
    fitted.north += to.y - from.y;
    if (map2.is(ToolInput::White)) {
        io.labels({onPicture, cancel});
        const ToolInput picture2 = press(io);
        if (!picture2.is(ToolInput::White))
            return;
        const auto length = [](Node a, Node b) { return std::hypot(double(b.x) - a.x, double(b.y) - a.y); };
        const double scale = length(map1.at, map2.at) / length(picture1.at, picture2.at);
        if (!(scale > 0) || !std::isfinite(scale))
            return ShowError(QStringLiteral("Felaktig inpassning. Försök igen."));
        // About the first point, which lies right already.
        fitted.west = to.x - (to.x - fitted.west) * scale;
        fitted.north = to.y - (to.y - fitted.north) * scale;
        fitted.resolution *= scale;
    }
    shown = fitted;
    window.redraw();
}

#include "plan/mapedit/tools/Pixelri.h"

#include "maplib/draw/DrawingScope.h"
#include "maplib/draw/MapPicture.h"
#include "maplib/draw/Sketch.h"
#include "maplib/draw/Surface.h"
#include "maplib/geom/LineSnap.h"
#include "maplib/geom/NodeEdit.h"
#include "maplib/state/Meny.h"
#include "maplib/state/RivData.h"
#include "maplib/symbology/LagraMan.h"
#include "plan/mapedit/edit/MapChange.h"
#include "plan/mapedit/edit/MapView.h"
#include "plan/mapedit/edit/ToolState.h"
#include "plan/mapedit/tools/AreaFill.h"
#include "plan/mapedit/tools/AreaOutline.h"
#include "plan/mapedit/tools/Preview.h"
#include "plan/mapedit/tools/YtLib.h"
#include "platform/base/LongRun.h"

namespace {

using YtLib::waitForButton;

const QString cancel = QStringLiteral("Återställ");

std::vector<const Nodes*> boundaryLines() {
    std::vector<const Nodes*> lines;
    for (int code = 0; code < Codes::of(ObjectType::Line); ++code)
        if (const TManerDef* look = LagraMan::GetDefinition(ObjectType::Line, code); look && look->AreaBoundary)
            for (const Line& line : mapStore().lines(code))
                lines.push_back(&line.nodes.all());
    return lines;
}

QString boundariesAreMissing() {
    const QString missing = QStringLiteral("Gränser runt platsen saknas.");
    const auto code = Pixelri::BoundaryCode();
    return code ? missing + QStringLiteral(" Rita dem med linjekod %1, %2.")
                                .arg(*code)
                                .arg(LagraMan::GetDefinitionName(ObjectType::Line, *code))
                : missing;
}

int unitsPerPixel() {
    const double units = mapView() ? mapView()->unitsPerPixel() : MapSearch::snapDistance() / 10.0;
    return std::max(1, int(std::lround(units)));
}

// The window with half as much again on every side: an area may reach out of it.
Box partOfMap(const std::vector<const Nodes*>& lines) {
    Box part;
    if (const MapView* view = mapView()) {
        const Box seen = view->visible(), area = view->drawingArea();
        const qint32 wide = (seen.x1 - seen.x0) / 2, high = (seen.y1 - seen.y0) / 2;
        part = {std::max(seen.x0 - wide, area.x0), std::max(seen.y0 - high, area.y0), std::min(seen.x1 + wide, area.x1),
                std::min(seen.y1 + high, area.y1)};
    } else {
        for (const Nodes* line : lines)
            for (const Node& node : *line)
                if (!node.isMarker())
                    part.add(node);
    }
    if (part.empty())
        part = {0, 0, 0, 0};
    // What runs along the very edge can be gone round, too.
    const int edge = 3 * unitsPerPixel();
    return {part.x0 - edge, part.y0 - edge, part.x1 + edge, part.y1 + edge};
}

Node footOn(const Nodes& line, Node at) {
    return snapToLine(line, at, {std::numeric_limits<int>::max(), -1}).at;
}

// ---- areas of outlines ----

class Generating {
public:
    Generating(ToolIo& io, BoundaryPicture& picture, Ref<Area> around) : io_(io), picture_(picture), around_(around) {}
    Pixelri::Generated run(AreaOutline outline);

private:
    LineRef ringAt(Node at) const;
    std::optional<Nodes> trace(AreaOutline outline);
    bool goesOn(AreaOutline::Event event, const AreaOutline& outline);
    void mend(Node end);
    void show(const Nodes& nodes) const;

    ToolIo& io_;
    BoundaryPicture& picture_;
    Ref<Area> around_;
    Nodes erased_;
};

void Generating::show(const Nodes& nodes) const {
    io_.show(Sketch([&] {
        for (const Node& at : erased_)
            Preview::erased(at);
        if (nodes.size() > 1)
            Preview::mark(Line(nodes));
    }));
}

// The ring of the area that runs along the outline already.
LineRef Generating::ringAt(Node at) const {
    if (const Area* area = mapStore().find(around_))
        for (const Ring& ring : area->rings)
            if (RivMath::Distance(footOn(ring.nodes, at), at) < picture_.unitsPerPixel() + 2)
                return {{}, around_, ring.id};
    return {};
}

Pixelri::Generated Generating::run(AreaOutline outline) {
    const auto clear = qScopeGuard([this] { io_.show({}); });
    const LineRef unwanted = ringAt(outline.start());
    const Area* area = mapStore().find(around_);
    const bool outer = area && unwanted && area->rings.front().id == unwanted.ring;
    Meny::ShowStatus(outer      ? QStringLiteral("En yta tas bort")
                     : unwanted ? QStringLiteral("En ö tas bort")
                     : area     ? QStringLiteral("En ö genereras")
                                : QStringLiteral("En yta genereras"));
    for (;;) {
        io_.labels({cancel, {}, QStringLiteral("Sudda linje"), QStringLiteral("Rätt begr.linje")});
        show(unwanted ? mapStore().find(unwanted)->nodes.all() : Nodes());
        const ToolInput input = io_.pick(outline.start());
        if (input.is(ToolInput::Green)) {
            picture_.erase(input.at);
            erased_.push_back(input.at);
            continue;
        }
        if (!input.is(ToolInput::Blue))
            return {};
        if (unwanted)
            return {{}, around_, unwanted};
        break;
    }
    const auto ring = trace(std::move(outline));
    return ring ? Pixelri::Generated{*ring, around_, {}} : Pixelri::Generated();
}

std::optional<Nodes> Generating::trace(AreaOutline outline) {
    Meny::ShowStatus(QStringLiteral("Vänta.."));
    for (AreaOutline::Event event; (event = outline.follow()) != AreaOutline::Event::Closed;)
        if (!goesOn(event, outline))
            return {};
    Nodes ring = outline.nodes();
    if (picture_.unitsPerPixel() > 1) // else the pixels are the nodes themselves
        snapToNodes(ring, boundaryLines(), picture_.unitsPerPixel() + 1);
    dropLooseEnds(ring);
    if (ring.empty()) {
        Meny::ShowStatus(QStringLiteral("Ej sluten yta"));
        return {};
    }
    Meny::ShowStatus(around_ ? QStringLiteral("En ö har genererats") : QStringLiteral("En yta har genererats"));
    io_.labels({cancel, {}, {}, QStringLiteral("Rätt begr.linje")});
    show(ring);
    return waitForButton(io_).is(ToolInput::Blue) ? std::optional(ring) : std::nullopt;
}

bool Generating::goesOn(AreaOutline::Event event, const AreaOutline& outline) {
    const QString on = QStringLiteral("Fortsätt"), none = ButtonLabels::none;
    show(outline.nodes());
    if (event == AreaOutline::Event::Outside) {
        io_.labels({QStringLiteral("Yta utan för skärmen"), none, none, none});
        io_.pick(outline.place());
        return false;
    }
    if (event == AreaOutline::Event::Long) {
        Meny::ShowStatus(QStringLiteral("Blir inte linjen lite för lång ???"));
        io_.labels({cancel, {}, {}, on});
        return waitForButton(io_).is(ToolInput::Blue);
    }
    Meny::ShowStatus(QStringLiteral("Linjeslut"));
    io_.labels({cancel, {}, QStringLiteral("Laga linje"), on});
    const ToolInput input = io_.pick(outline.place());
    if (input.is(ToolInput::Blue)) {
        Meny::ShowStatus(QStringLiteral("Vektoriseringen fortsätter på samma linje."));
        return true;
    }
    if (input.is(ToolInput::Green))
        mend(outline.place());
    Meny::ShowStatus({});
    return false;
}

// The nearer end of a line comes to lie on another line.
void Generating::mend(Node end) {
    const QString other = QStringLiteral("Sök efter annan linje");
    const auto agreed = [](const YtLib::Picked& line) {
        return line && (line.input.is(ToolInput::Green) || line.input.is(ToolInput::Blue));
    };
    const YtLib::Picked line = YtLib::Pick(io_, end, {}, {other, cancel, QStringLiteral("Rätt linje att ändra")});
    if (!agreed(line))
        return;
    const YtLib::Picked onto = YtLib::Pick(io_, end, {.aside = true, .except = line.line},
                                           {other, cancel, QStringLiteral("Sätt punkt anslutnings linjen")});
    if (!agreed(onto))
        return;
    const Node to = footOn(onto.nodes(), onto.input.at);
    Line with = *mapStore().find(line.line);
    NodeList nodes(with.nodes.edit());
    NodeEdit::stripMarkers(nodes);
    const size_t last = size_t(NodeEdit::previousReal(with.nodes, int(with.nodes.size())));
    const bool first = RivMath::Distance(with.nodes.front(), end) <= RivMath::Distance(with.nodes[last], end);
    with.nodes.edit()[first ? 0 : last] = to;
    MapChange change;
    if (with.nodes.size() == 2 && with.nodes[0] == with.nodes[1])
        change.remove(line.line);
    else
        change.replace(line.line, line.code, std::move(with));
    if (change.commit())
        for (const Nodes* nodes : boundaryLines())
            picture_.draw(*nodes);
}

// ---- painted areas ----

// Rows of pixels as an area of the code looks, from the upper left one on; transparent elsewhere.
QImage painted(const std::vector<PixelRow>& rows, const Box& pixels, const TManerDef& look) {
    const DrawingScope keep;
    MapPicture::UseColourMode();
    Grafikli::FillRows pattern = Grafikli::solidRows;
    if (!Grafikli::state().cmyk || look.HatchLines) {
        Grafikli::state().cmyk = false;
        pattern.fill(3);
        if (look.PatternKind == 8 && look.Pattern.size() >= pattern.size())
            std::copy_n(look.Pattern.begin(), pattern.size(), pattern.begin());
    } else {
        Grafikli::SetColor(look.Pen[0].Color, look.Pen[0].Cmyk);
    }
    Surface surface(pixels.x1 - pixels.x0 + 1, pixels.y1 - pixels.y0 + 1);
    Grafikli::SetDriver(nullptr);
    Grafikli::SetCanvas(&surface);
    Grafikli::SetColorPair(look.Pen[0].Color, look.Pen[1].Color);
    QImage image(surface.width(), surface.height(), QImage::Format_ARGB32_Premultiplied);
    image.fill(Qt::transparent);
    for (const PixelRow& row : rows) {
        const int y = row.y - pixels.y0, x0 = row.x0 - pixels.x0, x1 = row.x1 - pixels.x0;
        const quint8 bits = pattern[size_t(row.y) % pattern.size()];
        Grafikli::PatternSpan(x0, y, bits == 255 ? x1 + 1 : x1, bits); // a solid one ends before its last pixel
        const auto* from = reinterpret_cast<const QRgb*>(surface.image().constScanLine(y));
        std::copy(from + x0, from + x1 + 1, reinterpret_cast<QRgb*>(image.scanLine(y)) + x0);
    }
    return image;
}

void paint(const BoundaryPicture& picture, const std::vector<PixelRow>& rows, const TManerDef& look) {
    Box pixels;
    for (const PixelRow& row : rows) {
        pixels.add({row.x0, row.y});
        pixels.add({row.x1, row.y});
    }
    MapView* view = mapView();
    if (!view || pixels.empty())
        return;
    const Node first = picture.placeOf({pixels.x0, pixels.y0}), last = picture.placeOf({pixels.x1 + 1, pixels.y1 + 1});
    view->paintOver(painted(rows, pixels, look), {first.x, first.y, last.x, last.y});
}

void tellLeak(const AreaFill& fill) {
    if (fill.leak)
        Meny::ShowStatus(QString(QLatin1Char(fill.leak)));
}

void fillAt(const BoundaryPicture& picture, Node at, int code) {
    Meny::ClearAbort();
    Meny::SetAbortQuestion(QStringLiteral("Avbryt skapa yta"));
    Meny::ShowStatus(QStringLiteral("Vänta..  ESC=Avbryt"));
    const AreaFill fill = fillArea(picture, at, true, Meny::AbortRequested);
    tellLeak(fill);
    if (!fill.error.isEmpty())
        Meny::ShowStatus(fill.error);
    else if (fill.leak)
        Meny::ShowStatus(QStringLiteral("Ej sluten yta"));
    else if (!fill.stopped)
        Meny::ShowStatus(QStringLiteral("Klar"));
    if (fill.whole())
        paint(picture, fill.rows, *LagraMan::GetDefinition(ObjectType::Area, code));
}

} // namespace

std::optional<int> Pixelri::BoundaryCode() {
    for (int code = 0; code < Codes::of(ObjectType::Line); ++code)
        if (const TManerDef* look = LagraMan::GetDefinition(ObjectType::Line, code); look && look->AreaBoundary)
            return code;
    return {};
}

BoundaryPicture Pixelri::PrepareBitmaps() {
    const auto lines = boundaryLines();
    BoundaryPicture picture(partOfMap(lines), unitsPerPixel());
    for (const Nodes* line : lines)
        picture.draw(*line);
    return picture;
}

Pixelri::Generated Pixelri::GenerateArea(ToolIo& io, BoundaryPicture& picture, int code, Node at) {
    Meny::ShowStatus({});
    const Ref<Area> around = MapSearch::areaAround(code, at);
    QString error;
    auto outline = AreaOutline::begin(picture, at, &error);
    if (outline)
        return Generating(io, picture, around).run(std::move(*outline));
    Meny::ShowStatus(error.isEmpty() ? boundariesAreMissing() : error);
    return {};
}

bool Pixelri::FillAreas(ToolIo& io) {
    const QString fill = QStringLiteral("Fyll i");
    io.labels({fill, {}, {}, {}});
    ToolInput input = waitForButton(io);
    if (input.kind != ToolInput::Pressed)
        return false;
    MapSearch::PointSteps steps;
    const auto stop = qScopeGuard([&] {
        io.show({});
        io.labels({fill, {}, {}, {}});
    });
    for (;;) {
        const auto found = MapSearch::pointAt(input.at, toolState().code(ObjectType::Point), &steps);
        const Node at = found ? mapStore().find(found.point)->at : Node();
        const bool seen = found && (!mapView() || mapView()->visible().contains(at));
        if (!seen) {
            Meny::ShowStatus(!found ? QStringLiteral("Punkt saknas.") : QStringLiteral("Punkt utanför skärmen."));
            return true;
        }
        io.labels({QStringLiteral("Sök efter ny"), cancel, {}, fill});
        io.show(Sketch([&] { Preview::mark(at); }));
        input = waitForButton(io);
        if (input.is(ToolInput::Blue))
            fillAt(PrepareBitmaps(), at, found.code);
        if (!input.is(ToolInput::White))
            return input.kind == ToolInput::Pressed;
    }
}

void Pixelri::FillAllAreas() {
    constexpr int all = -1;
    const int codes = Codes::of(ObjectType::Area);
    const auto chosen = Meny::AskInteger(QStringLiteral("Skriv ytnr som ska ritas (-1=Alla) :"), all, all, codes - 1);
    if (!chosen)
        return;
    Meny::ClearAbort();
    Meny::SetAbortQuestion(QStringLiteral("Avbryt uppritning"));
    LongRun run(QStringLiteral("Ytor ritas"), codes);
    const BoundaryPicture picture = PrepareBitmaps();
    int failed = 0;
    const auto fillCode = [&](int code) {
        for (const PointObject& point : mapStore().points(code)) {
            const AreaFill fill = fillArea(picture, point.at, false, Meny::AbortRequested);
            tellLeak(fill);
            failed += !fill.error.isEmpty();
            if (fill.stopped || Meny::AbortRequested())
                return;
            paint(picture, fill.rows, *LagraMan::GetDefinition(ObjectType::Area, code));
        }
    };
    for (int code = 0; code < codes && !Meny::AbortRequested(); ++code, run.step())
        if (*chosen == code || (*chosen == all && RivData::IsCodeSelected(ObjectType::Area, code)))
            fillCode(code);
    Meny::ShowError(failed ? QString::number(failed) + QStringLiteral(" ytor gick ej att rita upp.")
                           : QStringLiteral("Klart!"));
}

#include "plan/mapedit/tools/LineTools.h"

#include "maplib/draw/DrawingScope.h"
#include "maplib/draw/RitaLinj.h"
#include "maplib/draw/Sketch.h"
#include "maplib/draw/StreckAn.h"
#include "maplib/geom/RivMath.h"
#include "maplib/state/Meny.h"
#include "maplib/state/RivData.h"
#include "plan/mapedit/edit/ToolState.h"
#include "plan/mapedit/tools/LineWork.h"
#include "plan/mapedit/tools/Preview.h"
#include "plan/mapedit/tools/YtLib.h"

namespace YtLib {

namespace {

// Where a line is met, and a step of length 1 along it there.
struct Foothold {
    Node at;
    PointD along;
};
std::optional<Foothold> footholdAt(Node at) {
    const auto found = MapSearch::lineAt(at, {.chosen = toolState().code(ObjectType::Line)});
    if (!found)
        return {};
    const Nodes& line = mapStore().find(found.line)->nodes;
    const LineSnap foot = snappedTo(line, at);
    const auto towards = [&](int node, int (*next)(const Nodes&, int)) {
        while (node >= 0 && line[size_t(node)] == foot.at)
            node = next(line, node);
        return node;
    };
    const int after = towards(NodeEdit::nextReal(line, foot.node), NodeEdit::nextReal);
    const int before = towards(foot.node, NodeEdit::previousReal);
    if (after < 0 && before < 0)
        return {};
    const PointD here(foot.at);
    const PointD way = after >= 0 ? PointD(line[size_t(after)]) - here : here - PointD(line[size_t(before)]);
    return Foothold{foot.at, way * (1 / std::hypot(way.x, way.y))};
}

Nodes strokeTo(const Foothold& foot, Node pointer, bool perpendicular, bool both) {
    const double half = toolState().strokeLength / RivData::UnitMm() / 2;
    const PointD here(foot.at), way = PointD(pointer) - here;
    const double length = std::hypot(way.x, way.y);
    if (!perpendicular && length == 0)
        return {};
    const PointD aside = perpendicular ? PointD(-foot.along.y, foot.along.x) * half : way * (half / length);
    const Node one = RivMath::RoundCoord(here + aside), other = RivMath::RoundCoord(here - aside);
    if (both)
        return {one, other};
    return {foot.at, RivMath::Distance(one, pointer) < RivMath::Distance(other, pointer) ? one : other};
}

void stroke(ToolIo& io, int code, Node at, bool perpendicular) {
    const auto foot = footholdAt(at);
    if (!foot)
        return;
    io.labels({QStringLiteral("Ändra längden på strecket"), QStringLiteral("Återställ"), QStringLiteral("Enkel"),
               QStringLiteral("Dubbel")});
    ToolInput to;
    for (;;) {
        to = waitForButton(io, [&](Node pointer) {
            io.show(Sketch([&] { Preview::mark(Line(strokeTo(*foot, pointer, perpendicular, true))); }));
        });
        if (!to.is(ToolInput::White))
            break;
        if (const auto length =
                Meny::AskReal(QStringLiteral("Skriv längden på strecket :"), toolState().strokeLength, 0.1, 99999.9))
            toolState().strokeLength = *length;
    }
    io.show({});
    if (to.is(ToolInput::Red))
        return;
    const Nodes nodes = strokeTo(*foot, to.at, perpendicular, to.is(ToolInput::Blue));
    if (!Line(nodes).degenerate())
        PutObject(io, ObjectType::Line, code, nodes);
}

void replaceNodes(const Picked& found, Nodes nodes) {
    Line with = *mapStore().find(found.line);
    with.nodes = std::move(nodes);
    MapChange change;
    change.replace(found.line, found.code, std::move(with));
    change.commit();
}

// The pen goes up or down at a place on the segment that `node` starts.
void switchPen(Nodes& line, int node, Node at) {
    const int next = NodeEdit::nextReal(line, node);
    if (next < 0) // nothing is drawn after the last node
        return;
    int marker = node + 1;
    if (line[size_t(node)] != at) {
        line.insert(line.begin() + next, at);
        marker = next + 1;
    }
    line.insert(line.begin() + marker, {0, Node::gapMarker});
}

void makeGap(ToolIo& io, const Picked& found) {
    Nodes line = found.nodes(), none;
    std::erase_if(line, [](Node node) { return node.isMarker() && node.y != Node::gapMarker; });
    const LineSnap first = snappedTo(line, found.input.at);
    io.labels({QStringLiteral("Återställ"), {}, QStringLiteral("Sätt slutet av uppehållet")});
    const ToolInput to =
        pointOn(io, {first.at}, [&](const Nodes&) { io.show(Sketch([&] { Preview::mark(Line(line)); })); });
    io.show({});
    const LineSnap last = snappedTo(line, to.at);
    if (to.is(ToolInput::White) || to.is(ToolInput::Red) || first.at == last.at)
        return;
    const NodeEdit::Section section = ordered(line, {first.node, first.at, last.node, last.at}, none);
    const PartChoice choice = choosePart(
        io, line, section, {},
        {QStringLiteral("Skifta blinkningen"), QStringLiteral("Återställ"), QStringLiteral("Skapa uppehållet")});
    if (choice.end.is(ToolInput::Red))
        return;
    const Node start = line.front();
    switchPen(line, section.node2, section.p2);
    if (!choice.outside || section.p1 != start)
        switchPen(line, section.node1, section.p1);
    if (choice.outside && section.p1 != start)
        switchPen(line, 0, start);
    replaceNodes(found, std::move(line));
}

void removeGap(ToolIo& io, const Picked& found) {
    Nodes line = found.nodes();
    int count = 0, nearest = 0;
    Node start;
    quint32 way = std::numeric_limits<quint32>::max();
    for (int i = 1; i < int(line.size()); ++i)
        if (line[size_t(i)].y == Node::gapMarker && ++count % 2 == 1) {
            const Node before = line[size_t(NodeEdit::previousReal(line, i))];
            if (RivMath::KeepIfNearer(before, found.input.at, way)) {
                nearest = count;
                start = before;
            }
        }
    if (nearest == 0)
        return;
    io.labels({QStringLiteral("Återställ"), {}, QStringLiteral("Ta bort uppehållet")});
    io.show(Sketch([&] { Preview::mark(start); }));
    const ToolInput to = waitForButton(io);
    io.show({});
    if (!to.is(ToolInput::Green) && !to.is(ToolInput::Blue))
        return;
    NodeList nodes(line);
    NodeEdit::removeGap(nodes, nearest);
    replaceNodes(found, std::move(line));
}

void gaps(ToolIo& io, Node at) {
    const Picked found = Pick(io, at, {.among = Search::Lines},
                              {QStringLiteral("Sök efter annan linje"), QStringLiteral("Återställ"),
                               QStringLiteral("Skapa uppehåll"), QStringLiteral("Ta bort uppehåll")});
    if (!found || found.input.is(ToolInput::Red))
        return;
    found.input.is(ToolInput::Green) ? makeGap(io, found) : removeGap(io, found);
}

bool hasSymbols(int code) {
    const DrawingScope keep;
    RitaLinj::SelectLineCode(code);
    return RitaLinj::DashKind().symbols;
}

void changeSide(ToolIo& io, Node at) {
    const Picked found =
        Pick(io, at, {.among = Search::Lines, .fits = hasSymbols},
             {QStringLiteral("Sök efter annan linje"), QStringLiteral("Återställ"), {}, QStringLiteral("Ändra")});
    if (!found || !found.input.is(ToolInput::Blue))
        return;
    Nodes line = found.nodes();
    NodeList nodes(line);
    NodeEdit::stripMarkers(nodes);
    NodeEdit::reverse(nodes);
    replaceNodes(found, std::move(line));
}

// ---- where a dash ends ----

bool hasPattern(int code) {
    const DrawingScope keep;
    RitaLinj::SelectLineCode(code);
    const RitaLinj::Kind kind = RitaLinj::DashKind();
    return kind.dashed || kind.symbols;
}

// The line with the dash that ended at `picked` ending at `to`.
Line withDashMoved(Line line, int code, Node picked, Node to) {
    const DrawingScope style;
    RitaLinj::SelectLineCode(code);
    StreckAn::MoveDashEnd(line, picked, to);
    return line;
}

void changeDashes(ToolIo& io, Node at) {
    const QString cancel = QStringLiteral("Återställ"), settle = QStringLiteral("Fastställ");
    const Picked found = Pick(io, at, {.among = Search::Lines, .fits = hasPattern},
                              {QStringLiteral("Sök efter annan linje"), cancel, QStringLiteral("Ändra")});
    if (!found || found.input.is(ToolInput::Red))
        return;
    const QString move =
        hasSymbols(found.code) ? QStringLiteral("Flytta en symbol") : QStringLiteral("Flytta ett streckslut");
    Line line = *mapStore().find(found.line);
    const auto show = [&](const Line& with) {
        io.show(Sketch([&] { // the dashes that stand there would fill the gaps
            Preview::erased(found.code, with);
            Preview::line(found.code, with);
        }));
    };
    const auto clear = qScopeGuard([&] { io.show({}); });
    for (Node picked = found.input.at;;) {
        io.labels({settle, cancel, settle, QStringLiteral("Fastställ, Fastställ")});
        ToolInput input =
            waitForButton(io, [&](Node pointer) { show(withDashMoved(line, found.code, picked, pointer)); });
        if (!input.is(ToolInput::Red))
            line = withDashMoved(line, found.code, picked, input.at);
        if (input.is(ToolInput::Blue))
            break;
        show(line);
        io.labels({move, cancel, move, settle});
        input = waitForButton(io);
        if (input.is(ToolInput::Red))
            return;
        if (input.is(ToolInput::Blue))
            break;
        picked = input.at;
    }
    MapChange change;
    change.replace(found.line, found.code, std::move(line), true);
    change.commit();
}

} // namespace

void Strokes(ToolIo& io, ObjectType type, int code) {
    const bool areas = type == ObjectType::Area; // strokes are lines
    const auto ofLines = [&](const QString& label) { return areas ? ButtonLabels::none : label; };
    io.labels({ofLines(QStringLiteral("Snedstreck")), ButtonLabels::none,
               ofLines(QStringLiteral("Vinkelrätt streck AUTO")),
               areas ? QStringLiteral("Hämta yta") : QStringLiteral("Hämta linje")});
    const ToolInput first = waitForButton(io);
    if (first.kind != ToolInput::Pressed || first.yellow || Meny::IsCodeBlocked(type, code))
        return;
    if (first.is(ToolInput::Blue))
        ChangeObject(io, type, first.at, {.follows = true});
    else if (!areas && !first.is(ToolInput::Red))
        stroke(io, code, first.at, first.is(ToolInput::Green));
}

void ChangeLook(ToolIo& io, int code) {
    io.labels(
        {QStringLiteral("Skifta sida"), ButtonLabels::none, QStringLiteral("Uppehåll"), QStringLiteral("Ändra längd")});
    const ToolInput first = waitForButton(io);
    if (first.kind != ToolInput::Pressed || first.yellow || Meny::IsCodeBlocked(ObjectType::Line, code))
        return;
    if (first.is(ToolInput::White))
        changeSide(io, first.at);
    else if (first.is(ToolInput::Green))
        gaps(io, first.at);
    else if (first.is(ToolInput::Blue))
        changeDashes(io, first.at);
}

} // namespace YtLib

#include "plan/mapedit/tools/PunktLib.h"

#include "maplib/draw/RitaPunk.h"
#include "maplib/draw/Sketch.h"
#include "maplib/state/Meny.h"
#include "plan/mapedit/edit/MapChange.h"
#include "plan/mapedit/edit/MapView.h"
#include "plan/mapedit/edit/PointerHelp.h"
#include "plan/mapedit/edit/ToolState.h"
#include "plan/mapedit/tools/LineWork.h"
#include "plan/mapedit/tools/Preview.h"
#include "plan/mapedit/tools/YtLib.h"

namespace {

using YtLib::waitForButton;

void add(ToolIo& io, int code, Node at, Node towards = {}) {
    MapChange change;
    change.add(code, PointObject{at, towards == at ? Node{} : towards, {}});
    if (change.commit())
        io.objectMade(ObjectType::Point);
}

void preview(ToolIo& io, int code, const PointObject& point, bool marked = false) {
    io.show(Sketch([&] {
        RitaPunk::SetDirection(point);
        RitaPunk::DrawPointSymbolOfCode(code, PointD(point.at));
        if (marked)
            Preview::mark(point.at);
    }));
}

// The point follows the pointer: it turns toward it, or moves with it. Blue changes between the two.
struct Dragged {
    PointObject point;
    ToolInput end;
};
Dragged drag(ToolIo& io, int code, PointObject point, bool turns) {
    for (;;) {
        preview(io, code, point);
        io.rubberBand(turns ? RubberBand{RubberBand::Line, point.at} : RubberBand{});
        const ToolInput to = io.next();
        if (to.kind == ToolInput::Pulse)
            continue;
        if (to.kind != ToolInput::Ended && !(to.kind == ToolInput::Pressed && to.is(ToolInput::Red))) {
            if (turns) {
                point.towards = to.at;
            } else {
                if (point.towards)
                    point.towards = RivMath::RoundCoord(PointD(point.towards) + PointD(to.at) - PointD(point.at));
                point.at = to.at;
            }
        }
        if (to.kind == ToolInput::Moved)
            continue;
        if (to.is(ToolInput::Blue)) {
            turns = !turns;
            continue;
        }
        io.rubberBand({});
        io.show({});
        return {point, to};
    }
}

void placeTurned(ToolIo& io, int code, Node at) {
    io.labels({QStringLiteral("Fastställ läget"), QStringLiteral("Återställ"), QStringLiteral("Fastställ läget (Rak)"),
               QStringLiteral("Skifta vrid/flytta")});
    PointObject point;
    point.at = at;
    const Dragged placed = drag(io, code, point, true);
    if (placed.end.is(ToolInput::White))
        add(io, code, placed.point.at, placed.point.towards);
    else if (placed.end.is(ToolInput::Green))
        add(io, code, placed.point.at);
}

void placeOnLine(ToolIo& io, int code, Node at) {
    const auto onLine = YtLib::ontoLine(at);
    if (!onLine)
        return Meny::ShowStatus(QStringLiteral("Linje saknas"));
    at = *onLine;
    io.labels({QStringLiteral("Bestäm vridningsriktningen"), QStringLiteral("Rak"), QStringLiteral("Återställ")});
    const ToolInput turn = io.pick(at);
    if (turn.kind == ToolInput::Pressed && turn.is(ToolInput::White))
        add(io, code, at, turn.at);
    else if (turn.kind == ToolInput::Pressed && turn.is(ToolInput::Red))
        add(io, code, at);
}

// Evenly from one place to the other, both included.
void placeSeveral(ToolIo& io, int code, Node from, Node to) {
    constexpr double farthest = 200; // map units, of a direction point
    io.labels({QStringLiteral("Bestäm vridningsriktningen"), QStringLiteral("Rak"), QStringLiteral("Återställ")});
    const ToolInput turn = io.pick(from);
    if (turn.kind == ToolInput::Ended || turn.button > ToolInput::Red)
        return;
    PointD towards = PointD(turn.at) - PointD(from);
    if (const double length = std::hypot(towards.x, towards.y); length > farthest)
        towards = towards * (farthest / length);
    const auto count = Meny::AskInteger(QStringLiteral("Hur många punkter."), 0, 0, 9999);
    if (!count || *count < 2)
        return;
    const PointD step = (PointD(to) - PointD(from)) * (1.0 / (*count - 1));
    for (int k = 0; k < *count; ++k) {
        const PointD at = PointD(from) + step * k;
        add(io, code, RivMath::RoundCoord(at), turn.is(ToolInput::White) ? RivMath::RoundCoord(at + towards) : Node{});
    }
}

void placeAlong(ToolIo& io, int code, Node from) {
    constexpr double near = 5; // map units: a click there begins anew
    io.labels({QStringLiteral("Sätt nästa punkt"), QStringLiteral("Återställ"), QStringLiteral("Punkt på linje")});
    ToolInput to = io.pick(from);
    while (to.is(ToolInput::White) && RivMath::Distance(from, to.at) <= near)
        to = io.pick(from = to.at);
    if (to.is(ToolInput::White))
        placeSeveral(io, code, from, to.at);
    else if (!to.is(ToolInput::Red))
        placeOnLine(io, code, to.at);
}

void move(ToolIo& io, const MapSearch::FoundPoint& found) {
    io.labels({QStringLiteral("Fastställ läget"), QStringLiteral("Återställ"), QStringLiteral("Fastställ läget"),
               QStringLiteral("Skifta vrid/flytta")});
    const Dragged moved = drag(io, found.code, *mapStore().find(found.point), false);
    if (moved.end.is(ToolInput::Red) || !mapMayChange())
        return;
    MapEdit edit;
    PointObject* point = edit.change(found.point);
    if (!point) // somebody else has deleted it
        return;
    point->at = moved.point.at;
    point->towards = moved.point.towards;
    carryOut(edit);
}

void fetch(ToolIo& io, Node at) {
    MapSearch::PointSteps steps; // searching again goes on to the next point
    for (;;) {
        const auto found = MapSearch::pointAt(at, toolState().code(ObjectType::Point), &steps);
        if (!found)
            return Meny::ShowStatus(QStringLiteral("Punkter saknas"));
        const PointObject point = *mapStore().find(found.point);
        toolState().current.point = found.point;
        io.codeChosen(ObjectType::Point, found.code);
        io.labels({QStringLiteral("Sök efter annan punkt"), QStringLiteral("Återställ"), QStringLiteral("Flytta"),
                   QStringLiteral("Ta bort")});
        preview(io, found.code, point, true);
        const ToolInput input = waitForButton(io);
        io.show({});
        if (input.is(ToolInput::White)) {
            at = input.at;
            continue;
        }
        if (input.is(ToolInput::Green))
            return move(io, found);
        if (input.is(ToolInput::Blue) && confirmFarObject(point.at, input.at) && mapMayChange()) {
            MapEdit edit;
            deletedObjects().keep(ObjectType::Point, point);
            edit.remove(found.point);
            carryOut(edit);
        }
        return;
    }
}

} // namespace

void PunktLib::PlacePoints(ToolIo& io, int code) {
    io.labels({QStringLiteral("Vriden"), QStringLiteral("Rak"), QStringLiteral("Punkt på linje/Flera punkter"),
               QStringLiteral("Hämta punkt")});
    const ToolInput first = waitForButton(io);
    if (first.kind != ToolInput::Pressed || first.yellow)
        return;
    if (first.is(ToolInput::Blue))
        return fetch(io, first.at);
    if (Meny::IsCodeBlocked(ObjectType::Point, code))
        return;
    if (first.is(ToolInput::White))
        placeTurned(io, code, first.at);
    else if (first.is(ToolInput::Red))
        add(io, code, first.at);
    else
        placeAlong(io, code, first.at);
}

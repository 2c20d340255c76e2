// Finding lines and areas under the pointer, one after the other.
#include "maplib/draw/Sketch.h"
#include "maplib/state/Meny.h"
#include "maplib/store/AreaShapes.h"
#include "plan/mapedit/edit/MapView.h"
#include "plan/mapedit/edit/ToolState.h"
#include "plan/mapedit/tools/LineWork.h"
#include "plan/mapedit/tools/Preview.h"
#include "plan/mapedit/tools/YtLib.h"

namespace YtLib {

namespace {

// Searches one after the other go on to the next object.
class Sequence {
public:
    explicit Sequence(const Search& search) : search_(search) { around_.except = search.exceptArea; }

    Picked next(Node at, Ref<Area> last) {
        constexpr int step = 10; // map units
        const MapSearch::NearLine near{line_, search_.from, search_.to, step, search_.except};
        if (search_.among == Search::AreasAround)
            return around(at, &around_);
        const MapSearch::FoundLine line = search_.among == Search::Lines ? MapSearch::lineAt(at, near, &steps_)
                                          : search_.among == Search::Areas
                                              ? MapSearch::ringAt(at, {area_, 0, 0, step, search_.except}, &steps_)
                                              : MapSearch::lineOrRingAt(at, near, area_, &steps_);
        if (!line && search_.among == Search::Areas && isElsewhere(last, at)) // in the middle of one
            return around(at, nullptr);
        if (!line || (search_.fits && !search_.fits(line.code)))
            return {};
        (line.area() ? area_ : line_) = line.code;
        return {line.line, line.area(), line.code, {}};
    }

private:
    Picked around(Node at, MapSearch::AreaSteps* steps) {
        const auto found = MapSearch::areaAround(at, steps);
        if (!found)
            return {};
        area_ = found.code;
        return {{{}, found.area, mapStore().find(found.area)->rings.front().id}, found.area, found.code, {}};
    }
    // Has the pointer left the boundary that was found last?
    static bool isElsewhere(Ref<Area> last, Node at) {
        const Area* area = mapStore().find(last);
        return !area || AreaShapes::distanceToBoundary(AreaShapes::ringsOf(*area), at) > MapSearch::snapDistance();
    }

    const Search& search_;
    int line_ = toolState().code(ObjectType::Line), area_ = toolState().code(ObjectType::Area);
    MapSearch::LineSteps steps_;
    MapSearch::AreaSteps around_;
};

QString missing(const Search& search, bool again) {
    if (search.toFollow)
        return QStringLiteral("Går ej att följa");
    switch (search.among) {
    case Search::Lines:
        return again ? QStringLiteral("Inga fler linjer fanns") : QStringLiteral("Linje saknas");
    case Search::Areas:
        return again ? QStringLiteral("Inga fler ytor fanns") : QStringLiteral("Yta saknas");
    case Search::AreasAround:
        return QStringLiteral("Yta saknas");
    case Search::LinesAndAreas:
        break;
    }
    return QStringLiteral("Linje/yta saknas");
}

bool isHole(const Picked& found) {
    const Area* area = mapStore().find(found.area);
    return area && area->rings.front().id != found.line.ring;
}

} // namespace

bool canBeCurve(const Picked& found) {
    const Line& line = *mapStore().find(found.line);
    const auto last = std::find_if(line.nodes.rbegin(), line.nodes.rend(), [](Node node) { return !node.isMarker(); });
    if (!found.area && (line.degenerate() || !MapSearch::close(line.nodes.front(), *last)))
        return false;
    const Box seen = mapView() ? mapView()->visible() : line.box(), box = line.box();
    return seen.contains({box.x0, box.y0}) && seen.contains({box.x1, box.y1});
}

ToolInput waitForButton(ToolIo& io, const std::function<void(Node)>& moved) {
    ToolInput input = io.next();
    for (; input.kind == ToolInput::Moved || input.kind == ToolInput::Pulse; input = io.next())
        if (moved && input.kind == ToolInput::Moved)
            moved(input.at);
    return input;
}

std::optional<Node> ontoLine(Node at) {
    const auto found = MapSearch::lineAt(at, {.chosen = toolState().code(ObjectType::Line)});
    return found ? std::optional(snappedTo(mapStore().find(found.line)->nodes, at).at) : std::nullopt;
}

Picked Pick(ToolIo& io, Node at, const Search& search, const ButtonLabels& labels) {
    const bool aside = search.toFollow || search.aside;
    Sequence sequence(search);
    Picked found;
    for (bool again = false;; again = true) {
        Picked next = sequence.next(at, found.area);
        if (again)
            Meny::ShowStatus({});
        const Area* before = mapStore().find(found.area);
        if (!next && search.among == Search::AreasAround && before && AreaShapes::inside(*before, at)) {
            Meny::ShowStatus(QStringLiteral("Inga fler ytor fanns under"));
            next = found;
        }
        if (!next) {
            Meny::ShowStatus(missing(search, again));
            return {};
        }
        found = next;
        found.at = at;
        if (search.among == Search::Areas)
            Meny::ShowStatus(isHole(found) ? QStringLiteral("En ö") : QString());
        if (!aside) {
            if (found.area)
                toolState().current.area = found.area;
            else
                toolState().current.line = found.line.line;
            io.codeChosen(found.area ? ObjectType::Area : ObjectType::Line, found.code);
        }
        ButtonLabels shown = labels;
        if (search.closedCurve && canBeCurve(found))
            shown.yellow = QStringLiteral("Drag och båg - sluten");
        io.labels(shown);
        io.show(Sketch([&] { Preview::mark(*mapStore().find(found.line)); }));
        found.input = waitForButton(io);
        io.show({});
        if (!mapStore().find(found.line)) // somebody else has changed the map meanwhile
            return {};
        if (found.input.yellow || !found.input.is(ToolInput::White))
            return found;
        at = found.input.at;
    }
}

} // namespace YtLib

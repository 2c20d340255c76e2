#include "maplib/store/MapSearch.h"

#include "maplib/geom/NodeEdit.h"
#include "maplib/geom/RivMath.h"
#include "maplib/state/RivData.h"
#include "maplib/store/AreaShapes.h"
#include "maplib/store/SearchScope.h"
#include "platform/base/Numbers.h"

namespace MapSearch {

namespace {

constexpr quint32 farthest = std::numeric_limits<quint32>::max();

struct Reach { // map units
    int boxMargin = 50, snapDistance = 20;
};
Reach& reach() {
    return session().part<Reach>();
}

// Distance from a place to a segment as picking measures it: across a long one, from step to step along a short one.
quint32 segmentDistance(Node p, Node a, Node b, int step) {
    const double dx = double(b.x) - a.x, dy = double(b.y) - a.y, extent = std::max(std::abs(dx), std::abs(dy));
    if (extent > 10.0 * step) {
        const double length = std::hypot(dx, dy), px = double(p.x) - a.x, py = double(p.y) - a.y;
        const double along = (px * dx + py * dy) / length, across = std::abs(px * dy - py * dx) / length;
        return quint32(Numbers::roundHalfEven(std::max({across, -along, along - length})));
    }
    quint32 best = RivMath::AxisDistance(p, a);
    for (double passed = step; passed <= extent; passed += step) {
        const Node q{qint32(a.x + std::lround(dx * passed / extent)), qint32(a.y + std::lround(dy * passed / extent))};
        const quint32 distance = RivMath::AxisDistance(p, q);
        if (distance > best)
            break;
        best = distance;
    }
    return best;
}

bool strictlyInside(Node p, qint64 x0, qint64 y0, qint64 x1, qint64 y1, int margin) {
    return p.x > x0 - margin && p.x < x1 + margin && p.y > y0 - margin && p.y < y1 + margin;
}

// A theme map's pattern is gone with the next one: who points there means the stand under it, while there is one.
bool isPattern(const Area& area) {
    return !area.attributes.empty() && area.attributes.front().style == TAttriRec::patternStyle;
}

// One search for the nearest line or ring.
class Nearest {
public:
    Nearest(Node at, const NearLine& near, const LineSteps* steps)
        : at_(at), step_(std::max(near.step, 1)), except_(near.except), steps_(steps), margin_(reach().boxMargin) {}

    FoundLine found;
    quint32 best = farthest;

    void lines(int code) {
        const auto lines = mapStore().lines(code);
        for (auto line = lines.begin(); line != lines.end() && best > 1; ++line)
            offer(code, {line.ref(), {}, 0}, *line);
    }
    void rings(int code, bool outerOnly) {
        const auto areas = mapStore().areas(code);
        for (auto area = areas.begin(); area != areas.end(); ++area)
            for (const Ring& ring : area->rings) {
                if (best > 1 && !isPattern(*area))
                    offer(code, {{}, area.ref(), ring.id}, ring);
                if (outerOnly)
                    break;
            }
    }

private:
    void offer(int code, const LineRef& ref, const Line& line) {
        if (!(ref == except_) && !(steps_ && steps_->skips(ref)) && nearer(line))
            found = {code, ref};
    }
    bool nearer(const Line& line) {
        const Box box = line.box();
        if (box.empty() || !strictlyInside(at_, box.x0, box.y0, box.x1, box.y1, margin_))
            return false;
        const quint32 before = best;
        const Node* last = nullptr;
        for (const Node& node : line.nodes) {
            if (node.isMarker())
                continue;
            if (last && strictlyInside(at_, std::min(last->x, node.x), std::min(last->y, node.y),
                                       std::max(last->x, node.x), std::max(last->y, node.y), margin_))
                best = std::min(best, segmentDistance(at_, *last, node, step_));
            last = &node;
        }
        if (last && strictlyInside(at_, last->x, last->y, last->x, last->y, margin_))
            best = std::min(best, RivMath::AxisDistance(at_, *last));
        return best < before;
    }

    const Node at_;
    const int step_;
    const LineRef except_;
    const LineSteps* steps_;
    const int margin_;
};

template <class Visit> void eachCode(int from, int to, bool ascending, Visit visit) {
    for (int i = from; i <= to; ++i)
        visit(ascending ? i : to - (i - from));
}

FoundLine noted(const FoundLine& found, LineSteps* steps) {
    if (steps)
        steps->record(found.line);
    return found;
}

} // namespace

FoundLine lineAt(Node at, const NearLine& near, LineSteps* steps) {
    Nearest nearest(at, near, steps);
    nearest.lines(near.chosen);
    const SearchScope scope(ObjectType::Line, near.chosen);
    if (!scope.onlyCurrent() && nearest.best > quint32(std::max(near.step, 0)))
        eachCode(std::max(near.from, 0), std::min(near.to, Codes::of(ObjectType::Line) - 1),
                 !steps || steps->taken % 2 == 0, [&](int code) {
                     if (code != near.chosen && scope.covers(code))
                         nearest.lines(code);
                 });
    return noted(nearest.found, steps);
}

FoundLine ringAt(Node at, const NearLine& near, LineSteps* steps) {
    Nearest nearest(at, near, steps);
    nearest.rings(near.chosen, false);
    const SearchScope scope(ObjectType::Area, near.chosen);
    if (!scope.onlyCurrent() && nearest.best > quint32(near.step))
        eachCode(0, Codes::of(ObjectType::Area) - 1, true, [&](int code) {
            if (code != near.chosen && scope.covers(code))
                nearest.rings(code, false);
        });
    return noted(nearest.found, steps);
}

FoundLine lineOrRingAt(Node at, const NearLine& near, int chosenArea, LineSteps* steps) {
    Nearest nearest(at, near, steps);
    // An object at the same distance is only reached when its search comes first.
    const int taken = steps ? steps->taken : 0;
    const bool linesFirst = taken % 2, ascending = (taken + 1) / 2 % 2;
    const auto lines = [&] {
        const SearchScope scope(ObjectType::Line, near.chosen);
        eachCode(0, Codes::of(ObjectType::Line) - 1, ascending, [&](int code) {
            if (scope.covers(code))
                nearest.lines(code);
        });
    };
    const auto rings = [&](bool outerOnly) {
        const SearchScope scope(ObjectType::Area, chosenArea);
        eachCode(0, Codes::of(ObjectType::Area) - 1, ascending, [&](int code) {
            if (scope.covers(code))
                nearest.rings(code, outerOnly);
        });
    };
    if (linesFirst) {
        lines();
        rings(true);
        rings(false);
    } else {
        rings(!ascending);
        rings(ascending);
        lines();
    }
    return noted(nearest.found, steps);
}

Nodes connectedEnd(Ref<Line> line, int ownCode, int node, Node point) {
    const Line* own = mapStore().find({line, {}, 0});
    if (!own)
        return {};
    const Nodes& nodes = own->nodes;
    const int last = NodeEdit::previousReal(nodes, int(nodes.size()));
    const bool atStart = node == 0 && nodes.front() == point;
    // The last node may also be held by the segment before it.
    const bool atEnd =
        !atStart && nodes[size_t(last)] == point && (node == last || NodeEdit::nextReal(nodes, node) == last);
    if (!atStart && !atEnd)
        return {};
    const int neighbour = atStart ? NodeEdit::nextReal(nodes, 0) : NodeEdit::previousReal(nodes, last);
    if (neighbour < 0 || nodes[size_t(neighbour)] == point)
        return {};
    const Node inner = nodes[size_t(neighbour)];
    const RivMath::Frame frame(point, inner);
    const double depth = RivMath::DistanceInt(point, inner);
    const int margin = snapDistance();
    const Box box{point.x - margin, point.y - margin, point.x + margin, point.y + margin};

    double best = std::numeric_limits<double>::max();
    Node crossing;
    const SearchScope scope(ObjectType::Line, ownCode);
    const auto test = [&](Node a, Node b) {
        if (!Box::of(a, b).meets(box))
            return;
        const PointD fa = frame.WorldToFrame(a), fb = frame.WorldToFrame(b);
        double along;
        if (std::abs(fa.y) < 1 && std::abs(fb.y) < 1)
            along = depth; // it lies along the end's own segment
        else if (fa.y * fb.y <= 0 && fa.y != fb.y)
            along = fa.x + (fb.x - fa.x) * fa.y / (fa.y - fb.y);
        else
            return;
        if (along > depth || std::round(std::abs(along)) >= best)
            return;
        best = std::round(std::abs(along));
        crossing = along == depth ? inner : RivMath::RoundCoord(frame.FrameToWorld({along, 0}));
    };
    const int end = atStart ? 0 : last;
    for (int code = 0; code < Codes::of(ObjectType::Line) && best > 0; ++code) {
        if (!RivData::IsCodeSelected(ObjectType::Line, code) || (!scope.onlyCurrent() && !scope.covers(code)))
            continue;
        const auto lines = mapStore().lines(code);
        for (auto other = lines.begin(); other != lines.end() && best > 0; ++other) {
            if (!other->box().meets(box))
                continue;
            for (int i = 0, next; (next = NodeEdit::nextReal(other->nodes, i)) >= 0; i = next)
                if (other.ref() != line || (i != end && next != end))
                    test(other->nodes[size_t(i)], other->nodes[size_t(next)]);
        }
    }
    if (!crossing || best > margin)
        return {};
    Nodes moved = nodes;
    if (crossing == inner && nodes.size() > 2) {
        if (atStart)
            moved.erase(moved.begin(), moved.begin() + neighbour);
        else
            moved.erase(moved.begin() + neighbour + 1, moved.end());
    } else {
        moved[size_t(end)] = crossing;
    }
    return moved;
}

// ---- areas by a place inside ----

static bool holds(const Area& area, Node at) {
    return area.box().contains(at) && AreaShapes::inside(area, at);
}

Ref<Area> areaAround(int code, Node at) {
    const auto areas = mapStore().areas(code);
    for (auto area = areas.begin(); area != areas.end(); ++area)
        if (holds(*area, at))
            return area.ref();
    return {};
}

FoundArea areaAround(Node at, AreaSteps* steps) {
    FoundArea pattern;
    bool any = false; // also one that was passed
    for (int code = 0; code < Codes::of(ObjectType::Area); ++code) {
        if (!RivData::IsCodeSelected(ObjectType::Area, code))
            continue;
        const auto areas = mapStore().areas(code);
        for (auto area = areas.begin(); area != areas.end(); ++area) {
            const Ref<Area> ref = area.ref();
            if (!holds(*area, at))
                continue;
            if (isPattern(*area)) {
                pattern = {code, ref};
                continue;
            }
            any = true;
            if (steps && (ref == steps->passed[0] || ref == steps->passed[1] || ref == steps->except))
                continue;
            if (steps)
                (steps->passed[0] ? steps->passed[1] : steps->passed[0]) = ref;
            return {code, ref};
        }
    }
    return any ? FoundArea() : pattern;
}

// ---- points and texts ----

FoundPoint pointAt(Node at, int chosen, PointSteps* steps) {
    const SearchScope scope(ObjectType::Point, chosen);
    quint32 best = farthest;
    FoundPoint found;
    for (int code = 0; code < Codes::of(ObjectType::Point); ++code) {
        if (!scope.covers(code))
            continue;
        const auto points = mapStore().points(code);
        for (auto point = points.begin(); point != points.end(); ++point)
            if (!(steps && steps->skips(point.ref())) && RivMath::KeepIfNearer(point->at, at, best))
                found = {code, point.ref()};
    }
    if (steps)
        steps->record(found.point);
    return found;
}

FoundText textAt(Node at, ObjectType type, TextSteps* steps) {
    quint32 best = farthest;
    FoundText found;
    for (int code = 0; code < Codes::of(type); ++code) {
        if (!RivData::IsCodeSelected(type, code))
            continue;
        const auto groups = mapStore().objects<TextGroup>(type, code);
        for (auto group = groups.begin(); group != groups.end(); ++group)
            for (const TextPlacement& text : group->placements) {
                const TextRef ref{group.ref(), text.id};
                if (steps && steps->skips(ref))
                    continue;
                for (const Node offered : {text.start, text.rotated ? text.start : text.end, text.anchor})
                    if (RivMath::KeepIfNearer(offered, at, best))
                        found = {code, ref, offered};
            }
    }
    if (steps)
        steps->record(found.text);
    return found;
}

// ---- how far the pointer reaches ----

void setReach(int unitsPerPixel) {
    reach() = {25 * unitsPerPixel, 10 * unitsPerPixel};
}

int snapDistance() {
    return reach().snapDistance;
}

bool close(Node a, Node b) {
    return Numbers::roundHalfEven(RivMath::DistanceInt(a, b)) < snapDistance() / 2.0;
}

} // namespace MapSearch

#include "maplib/store/LagraEdi.h"

#include "maplib/geom/LineSnap.h"
#include "maplib/state/RivData.h"
#include "maplib/store/StoreCursors.h"
#include "platform/base/Numbers.h"

namespace LagraEdi {

namespace {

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

bool nearerLine(const StoreEdits& edits, Node at, const Line& line, quint32& best) {
    const int margin = edits.boxMargin;
    const Box box = line.box();
    if (box.empty() || !strictlyInside(at, box.x0, box.y0, box.x1, box.y1, margin))
        return false;
    const quint32 before = best;
    const Node* last = nullptr;
    for (const Node& node : line.nodes) {
        if (node.isMarker())
            continue;
        if (last && strictlyInside(at, std::min(last->x, node.x), std::min(last->y, node.y), std::max(last->x, node.x),
                                   std::max(last->y, node.y), margin))
            best = std::min(best, segmentDistance(at, *last, node, edits.searchStep));
        last = &node;
    }
    if (last && strictlyInside(at, last->x, last->y, last->x, last->y, margin))
        best = std::min(best, RivMath::AxisDistance(at, *last));
    return best < before;
}

bool skipped(const StoreEdits& edits, const LineRef& ref) {
    return ref == edits.excludedLine || edits.lineHits.skips(ref);
}

} // namespace

void SetSearchTolerance(int step) {
    mapStore().edits().searchStep = std::max(step, 1);
}

void SetExcludedLine(const LineRef& line) {
    mapStore().edits().excludedLine = line;
}

bool NearestLineInChain(Node at, int code, MapStore::Set set, quint32& best) {
    bool found = false;
    const StoreEdits& edits = StoreState::edits();
    const auto lines = mapStore().lines(code, set);
    for (auto line = lines.begin(); line != lines.end() && best > 1; ++line) {
        const LineRef ref{line.ref(), {}, 0};
        if (!skipped(edits, ref) && nearerLine(edits, at, *line, best)) {
            mapStore().cursors().line = ref;
            found = true;
        }
    }
    return found;
}

bool NearestRingOfArea(Node at, Ref<Area> ref, bool outerOnly, quint32& best) {
    bool found = false;
    const StoreEdits& edits = StoreState::edits();
    const Area* area = mapStore().areaSlots().find(ref);
    if (!area)
        return false;
    for (const Ring& ring : area->rings) {
        const LineRef ringRef{{}, ref, ring.id};
        if (best > 1 && !skipped(edits, ringRef) && nearerLine(edits, at, ring, best)) {
            mapStore().cursors().line = ringRef;
            found = true;
        }
        if (outerOnly)
            break;
    }
    return found;
}

} // namespace LagraEdi

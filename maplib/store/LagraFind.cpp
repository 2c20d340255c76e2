// Finding lines and areas under the pointer.
#include "maplib/state/RivData.h"
#include "maplib/store/Lagra.h"
#include "maplib/store/LagraEdi.h"
#include "maplib/store/SearchScope.h"
#include "maplib/store/StoreCursors.h"
#include "platform/base/Numbers.h"

namespace Lagra {

using namespace StoreState;

namespace {

constexpr quint32 farthest = std::numeric_limits<quint32>::max();

// The codes 0..last, or downward.
template <class Visit> void eachCode(int from, int to, bool ascending, Visit visit) {
    for (int i = from; i <= to; ++i)
        visit(ascending ? i : to - (i - from));
}

} // namespace

int FindLineAt(Node at, int fromCode, int tolerance, int toCode) {
    LagraEdi::SetSearchTolerance(tolerance);
    quint32 best = farthest;
    int code = Node::none;
    cur().line = {};
    if (LagraEdi::NearestLineInChain(at, cur().lineCode, mapStore().activeSet(), best))
        code = cur().lineCode;
    const SearchScope scope(ObjectType::Line, cur().lineCode);
    if (!scope.onlyCurrent() && best > quint32(std::max(tolerance, 0)))
        eachCode(
            std::max(fromCode, 0), std::min(toCode, Codes::of(ObjectType::Line) - 1), edits().ascending, [&](int c) {
                if (c != cur().lineCode && scope.covers(c) && LagraEdi::NearestLineInChain(at, c, MapStore::Map, best))
                    code = c;
            });
    edits().ascending = !edits().ascending;
    RecordSearchHit();
    return code;
}

void SetSearchMode(bool record) {
    edits().lineHits.start(record);
}

void RecordSearchHit() {
    if (edits().lineHits.on)
        edits().lineHits.record(cur().line);
}

void SetPickTolerance(int unitsPerPixel) {
    edits().boxMargin = 25 * unitsPerPixel;
    edits().snapDistance = 10 * unitsPerPixel;
}

int NodeSnapDistance() {
    return edits().snapDistance;
}

int FindObjectAt(int kind, Node at) {
    LagraEdi::SetSearchTolerance(20);
    quint32 best = farthest;
    int code = Node::none;
    cur().line = {};
    cur().area = {};
    const bool a = edits().orderA, ascending = edits().orderB;

    const auto lines = [&] {
        const SearchScope scope(ObjectType::Line, cur().lineCode);
        eachCode(0, Codes::of(ObjectType::Line) - 1, ascending, [&](int c) {
            if (scope.covers(c) && LagraEdi::NearestLineInChain(at, c, mapStore().activeSet(), best)) {
                code = c;
                cur().area = {};
            }
        });
    };
    const auto rings = [&](bool outerOnly) {
        const SearchScope scope(ObjectType::Area, cur().areaCode);
        eachCode(0, Codes::of(ObjectType::Area) - 1, ascending, [&](int c) {
            if (!scope.covers(c))
                return;
            const auto areas = mapStore().areas(c);
            for (auto area = areas.begin(); area != areas.end(); ++area)
                if (LagraEdi::NearestRingOfArea(at, area.ref(), outerOnly, best)) {
                    cur().area = area.ref();
                    code = c + 1000;
                }
        });
    };
    // An object at the same distance is only reached when its search comes first, so the order changes between calls.
    if (kind == 0 || kind == 1) {
        if (a) {
            lines();
            rings(true);
            rings(false);
        } else {
            rings(!ascending);
            rings(ascending);
            lines();
        }
    } else if (kind == 2) {
        rings(a);
        rings(!a);
    } else if (kind == 3) {
        rings(true);
    }
    edits().orderA = !a;
    if (edits().orderA)
        edits().orderB = !ascending;
    RecordSearchHit();
    return code;
}

int FindAreaRingAt(Node at) {
    LagraEdi::SetSearchTolerance(10);
    quint32 best = farthest;
    int code = Node::none;
    cur().line = {};
    cur().area = {};
    const auto search = [&](int c) {
        const auto areas = mapStore().areas(c);
        for (auto area = areas.begin(); area != areas.end(); ++area)
            if (LagraEdi::NearestRingOfArea(at, area.ref(), false, best)) {
                cur().area = area.ref();
                code = c;
            }
    };
    search(cur().areaCode);
    const SearchScope scope(ObjectType::Area, cur().areaCode);
    if (!scope.onlyCurrent() && best > 10)
        eachCode(0, Codes::of(ObjectType::Area) - 1, true, [&](int c) {
            if (c != cur().areaCode && scope.covers(c))
                search(c);
        });
    RecordSearchHit();
    return code;
}

bool PointsClose(Node a, Node b) {
    return Numbers::roundHalfEven(RivMath::DistanceInt(a, b)) < edits().snapDistance / 2.0;
}

bool IsLineNearlyClosed() {
    const Line* line = CurrentLine();
    if (!line || line->degenerate())
        return false;
    const auto last = std::find_if(line->nodes.rbegin(), line->nodes.rend(), [](Node n) { return !n.isMarker(); });
    return PointsClose(line->nodes.front(), *last);
}

Box CurrentLineExtent() {
    const Line* line = CurrentLine();
    return line ? line->box() : Box{};
}

} // namespace Lagra

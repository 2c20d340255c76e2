#include "maplib/store/AreaSplit.h"

#include "maplib/geom/LineSnap.h"
#include "maplib/geom/NodeEdit.h"
#include "maplib/geom/RivMath.h"

namespace AreaShapes {

namespace {

struct OnRing {
    int node = -1; // starts the segment
    Node at;
};

std::optional<OnRing> onRing(const Nodes& ring, Node at) {
    const LineSnap snap = snapToLine(ring, at, {nearBoundary + 1, 0});
    if (!snap.near)
        return {};
    const bool last = snap.node + 1 == int(ring.size());
    return OnRing{last ? 0 : snap.node, snap.at};
}

double along(const Nodes& ring, const OnRing& place) {
    return RivMath::Length(Nodes(ring.begin(), ring.begin() + place.node + 1)) +
           RivMath::Distance(ring[size_t(place.node)], place.at);
}

Nodes closed(Nodes ring) {
    NodeEdit::removeRepeats(ring);
    if (!ring.empty() && ring.front() != ring.back())
        ring.push_back(ring.front());
    return ring;
}

// The two parts of a ring on the sides of a path that leads through it.
std::optional<std::pair<Nodes, Nodes>> parted(const Nodes& ring, Nodes path) {
    auto first = onRing(ring, path.front()), second = onRing(ring, path.back());
    if (!first || !second || first->at == second->at)
        return {};
    path.front() = first->at;
    path.back() = second->at;
    if (along(ring, *second) < along(ring, *first)) {
        std::swap(first, second);
        std::reverse(path.begin(), path.end());
    }
    const NodeEdit::Section section{first->node, first->at, second->node, second->at};
    const Nodes one = closed(NodeEdit::replace(ring, section, path, false)),
                other = closed(NodeEdit::replace(ring, section, path, true));
    if (one.size() < 4 || other.size() < 4)
        return {};
    return std::pair(one, other);
}

double size(const Nodes& ring) {
    double twice = 0;
    for (size_t i = 1; i < ring.size(); ++i)
        twice += double(ring[i - 1].x) * ring[i].y - double(ring[i].x) * ring[i - 1].y;
    return std::abs(twice) / 2;
}

// The parts without the hole, which the dividing line may have crossed.
std::vector<Rings> without(const std::vector<Rings>& parts, const Nodes& hole) {
    std::vector<Rings> result;
    for (const Rings& part : parts) {
        const auto in =
            std::count_if(hole.begin(), hole.end(), [&](Node node) { return inside({part.front()}, node); });
        if (in == std::ptrdiff_t(hole.size())) {
            result.push_back(part);
            result.back().push_back(hole);
            continue;
        }
        CutAreas left = cut(part, {hole});
        if (!left.ok || left.side == Side::Outside)
            result.push_back(part);
        else
            std::move(left.outside.begin(), left.outside.end(), std::back_inserter(result));
    }
    return result;
}

} // namespace

std::vector<Rings> split(const Rings& area, const Nodes& line) {
    std::vector<Rings> parts{{area.front()}};
    for (const Nodes& path : clipLine(line, {area.front()}).inside) {
        if (path.size() < 2)
            continue;
        const PointD middle = (PointD(path[path.size() / 2 - 1]) + PointD(path[path.size() / 2])) * 0.5;
        const auto part = std::find_if(parts.begin(), parts.end(),
                                       [&](const Rings& each) { return inside(each, RivMath::RoundCoord(middle)); });
        if (part == parts.end())
            continue;
        if (const auto halves = parted(part->front(), path)) {
            *part = {halves->first};
            parts.push_back({halves->second});
        }
    }
    // A line that crosses itself makes parts that overlap.
    double sum = 0;
    for (const Rings& part : parts)
        sum += size(part.front());
    if (parts.size() < 2 || std::abs(sum - size(area.front())) > RivMath::Length(area.front()))
        return {area};
    for (size_t hole = 1; hole < area.size(); ++hole)
        parts = without(parts, area[hole]);
    return parts;
}

std::optional<Nodes> withNode(const Nodes& line, Node node) {
    for (const Node& there : line)
        if (there == node)
            return {};
    const LineSnap snap = snapToLine(line, node, {2, 0});
    if (!snap.near || snap.node + 1 >= int(line.size()))
        return {};
    Nodes with = line;
    int before = NodeEdit::nextReal(line, snap.node);
    with.insert(with.begin() + (before < 0 ? int(line.size()) : before), node);
    return with;
}

} // namespace AreaShapes

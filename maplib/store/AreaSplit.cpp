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
    if (NodeEdit::lengthTo(ring, second->node, second->at) < NodeEdit::lengthTo(ring, first->node, first->at)) {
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

void divide(std::vector<Rings>& parts, const Nodes& path) {
    if (path.size() < 2)
        return;
    const PointD middle = (PointD(path[path.size() / 2 - 1]) + PointD(path[path.size() / 2])) * 0.5;
    const auto part = std::find_if(parts.begin(), parts.end(),
                                   [&](const Rings& each) { return inside(each, RivMath::RoundCoord(middle)); });
    if (part == parts.end())
        return;
    if (auto halves = parted(part->front(), path)) {
        *part = {std::move(halves->first)};
        parts.push_back({std::move(halves->second)});
    }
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
        if (clipLine(hole, {part.front()}).side == Side::Inside) {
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

// A line from the shore of a hole to the same shore: what lies between is a part, and the hole of the rest grows by it.
std::vector<Rings> splitAtHoles(Rings area, const Nodes& line) {
    std::vector<Rings> bays;
    std::vector<bool> grown(area.size());
    for (const Nodes& path : clipLine(line, area).inside)
        for (size_t hole = 1; hole < area.size(); ++hole) {
            auto sides = parted(area[hole], path);
            if (!sides)
                continue;
            auto& [bay, whole] = *sides;
            if (size(whole) < size(bay))
                std::swap(bay, whole);
            if (std::abs(size(whole) - size(bay) - size(area[hole])) > RivMath::Length(whole))
                continue; // the line crosses itself
            bays.push_back({bay});
            area[hole] = whole;
            grown[hole] = true;
            break;
        }
    Rings rest{area.front()};
    for (size_t hole = 1; hole < area.size(); ++hole) {
        const auto bay = std::find_if(bays.begin(), bays.end(), [&](const Rings& each) {
            return !grown[hole] && inside({each.front()}, area[hole].front());
        });
        (bay == bays.end() ? rest : *bay).push_back(area[hole]);
    }
    bays.insert(bays.begin(), rest);
    return bays;
}

} // namespace

std::vector<Rings> split(const Rings& area, const Nodes& line) {
    std::vector<Rings> parts{{area.front()}};
    for (const Nodes& path : clipLine(line, {area.front()}).inside) {
        std::vector<Nodes> pieces; // the line may cross what it has divided already
        for (const Rings& part : parts)
            for (Nodes& piece : clipLine(path, part).inside)
                pieces.push_back(std::move(piece));
        for (const Nodes& piece : pieces)
            divide(parts, piece);
    }
    if (parts.size() < 2)
        return splitAtHoles(area, line);
    double sum = 0;
    for (const Rings& part : parts)
        sum += size(part.front());
    if (std::abs(sum - size(area.front())) > RivMath::Length(area.front()))
        return {area}; // a loop in the line makes parts that overlap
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

#include "maplib/geometry/YtPunkt.h"

#include "maplib/geom/LinePieces.h"
#include "maplib/geom/RivMath.h"
#include "maplib/geometry/Kontr1.h"

#include <numbers>
#include <numeric>
#include <unordered_set>

namespace YtPunkt {

Network::Network(const std::vector<Line>& lines, Meeting meeting, int tolerance) {
    if (meeting == Meeting::Anywhere) {
        LineNet net;
        for (const Line& line : lines)
            net.add(line, 0);
        Kontr1::SplitAtCrossings(net);
        Kontr1::ConnectLooseEnds(net, std::max(tolerance, 1));
        for (const CheckedLine& line : net.take())
            add(line.nodes, meeting);
    } else {
        for (const Line& line : lines)
            add(line.nodes, meeting);
    }
    finish();
}

Network::Id Network::vertex(Node at) {
    const auto [found, added] = known_.try_emplace(at, Id(vertices_.size()));
    if (added)
        vertices_.push_back(at);
    return found->second;
}

void Network::add(const Nodes& line, Meeting meeting) {
    Id last = none;
    const int end = NodeEdit::previousReal(line, int(line.size()));
    for (int i = 0; i >= 0 && i <= end; i = NodeEdit::nextReal(line, i)) {
        const Node at = line[size_t(i)];
        extent_.add(at);
        if (last != none && vertices_[last] == at)
            continue;
        Id node;
        if (meeting == Meeting::LineEnds && i != 0 && i != end) { // nothing else meets it there
            node = Id(vertices_.size());
            vertices_.push_back(at);
        } else {
            node = vertex(at);
        }
        if (last != none) {
            const Id edge = Id(edges_.size());
            edges_.push_back({last, node});
            edges_.push_back({node, last});
            index_.add({edge, edge, vertices_[last], at});
        }
        last = node;
    }
}

void Network::finish() {
    outOf_.assign(vertices_.size() + 1, 0);
    for (const Edge& edge : edges_)
        ++outOf_[edge.from + 1];
    std::partial_sum(outOf_.begin(), outOf_.end(), outOf_.begin());
    out_.resize(edges_.size());
    std::vector<Id> at(outOf_.begin(), outOf_.end() - 1);
    for (Id edge = 0; edge < edges_.size(); ++edge)
        out_[at[edges_[edge].from]++] = edge;

    part_.assign(vertices_.size(), none);
    std::vector<Id> left;
    for (Id first = 0; first < vertices_.size(); ++first) {
        if (part_[first] != none)
            continue;
        Id east = first;
        part_[first] = first;
        for (left = {first}; !left.empty();) {
            const Id node = left.back();
            left.pop_back();
            if (vertices_[node].x > vertices_[east].x)
                east = node;
            for (Id i = outOf_[node]; i < outOf_[node + 1]; ++i)
                if (const Id to = edges_[out_[i]].to; part_[to] == none) {
                    part_[to] = first;
                    left.push_back(to);
                }
        }
        easternmost_.push_back(east);
    }
    known_.clear();
}

Network::Start Network::startWestOf(Node at) const {
    Start best;
    if (extent_.empty() || at.y < extent_.y0 || at.y > extent_.y1)
        return best;
    for (qint64 reach = 64; best.edge == none; reach *= 4) {
        const qint64 west = std::max<qint64>(qint64(at.x) - reach, extent_.x0 - 1);
        index_.near({qint32(west), at.y, at.x, at.y}, [&](const SegmentIndex::Entry& entry) {
            const Node a = entry.a, b = entry.b;
            if (a.y == b.y || std::min(a.y, b.y) > at.y || std::max(a.y, b.y) < at.y)
                return true;
            const qint32 x =
                RivMath::RoundCoord(a.x + (double(b.x) - a.x) * (double(at.y) - a.y) / (double(b.y) - a.y));
            if (x < at.x && x >= west && (best.edge == none || x > best.at.x))
                best = {b.y < a.y ? entry.id : entry.id ^ 1, {x, at.y}}; // northward: the face lies to the right
            return true;
        });
        if (west < extent_.x0)
            break;
    }
    return best;
}

std::optional<Node> Network::lineWestOf(Node at) const {
    const Start start = startWestOf(at);
    return start.edge == none ? std::nullopt : std::optional(start.at);
}

// The sharpest turn towards the face, which lies to the right: the first line on the way round from where one came.
Network::Id Network::next(PointD back, Id at, bool first, Face& face) const {
    const PointD from = vertices_[at];
    constexpr double turn = 2 * std::numbers::pi, least = 0.001;
    std::vector<std::pair<double, Id>> ways;
    for (Id i = outOf_[at]; i < outOf_[at + 1]; ++i) {
        const PointD way = PointD(vertices_[edges_[out_[i]].to]) - from;
        double angle = std::atan2(back.y, back.x) - std::atan2(way.y, way.x);
        angle -= turn * std::floor(angle / turn);
        ways.emplace_back(angle, out_[i]);
    }
    std::sort(ways.begin(), ways.end());
    if (first || ways.size() < 2)
        return ways.empty() ? none : ways.front().second;
    // One of them is the way back, at no angle.
    const auto isBack = [&](const auto& way) { return way.first < 1e-9 || way.first > turn - 1e-9; };
    if (std::count_if(ways.begin(), ways.end(), isBack) > 1 || (isBack(ways[0]) && ways[1].first < least)) {
        face.error = QStringLiteral("Spetsig vinkel eller 2 linjer ovan på varandra");
        face.at = vertices_[at];
        return none;
    }
    std::erase_if(ways, isBack);
    size_t chosen = 0;
    if (choose && ways.size() > 1) {
        Nodes towards;
        for (const auto& [angle, edge] : ways)
            towards.push_back(vertices_[edges_[edge].to]);
        const auto answer = choose(vertices_[at], towards);
        if (!answer)
            return none;
        chosen = std::min(*answer, ways.size() - 1);
    }
    return ways[chosen].second;
}

Face Network::trace(Id start) const {
    Face face;
    const auto fail = [&](const QString& error, Node at) {
        face = {{}, error, at};
        return face;
    };
    std::unordered_set<Id> walked;
    std::vector<Id> path;
    Id edge = start;
    do {
        const auto [from, to] = edges_[edge];
        if (!walked.insert(edge).second)
            return fail(QStringLiteral("Yt fel"), vertices_[from]);
        const bool back = !path.empty() && path.back() == (edge ^ 1); // from a dead end
        if (!bridges && !back && walked.contains(edge ^ 1))
            return fail(QStringLiteral("Bro till en ö"), vertices_[from]);
        back ? path.pop_back() : path.push_back(edge);
        if (outOf_[to + 1] - outOf_[to] < 2) {
            if (!deadEnds)
                return fail(QStringLiteral("Linjeslut"), vertices_[to]);
            edge ^= 1;
            continue;
        }
        edge = next(PointD(vertices_[from]) - PointD(vertices_[to]), to, false, face);
        if (edge == none)
            return fail(face.error, face.at);
    } while (edge != start);
    if (path.size() < 3)
        return fail(QStringLiteral("Yt fel"), vertices_[edges_[start].from]);
    for (const Id each : path)
        face.ring.push_back(vertices_[edges_[each].from]);
    face.ring.push_back(face.ring.front());
    return face;
}

Face Network::face(Node at) const {
    for (Node from = at;;) {
        const Start start = startWestOf(from);
        if (start.edge == none)
            return {{}, QStringLiteral("Linje saknas"), at};
        // At a node the first line on the way round from the east bounds the face.
        const auto [low, high] = edges_[start.edge];
        Id edge = start.edge;
        for (const Id node : {low, high})
            if (vertices_[node] == start.at) {
                Face ignored;
                edge = next({1, 0}, node, true, ignored);
            }
        Face face = trace(edge);
        if (face.ring.empty() || AreaShapes::inside({face.ring}, at))
            return face;
        // That was an island: what bounds the face lies farther west.
        constexpr int step = 3;
        const auto west =
            std::min_element(face.ring.begin(), face.ring.end(), [](Node a, Node b) { return a.x < b.x; });
        from = {west->x - step, west->y};
    }
}

std::vector<Face> Network::islands(const Nodes& ring) const {
    const AreaShapes::Rings outer{ring};
    Box box;
    std::unordered_set<Node, NodeHash> own;
    for (const Node& node : ring) {
        box.add(node);
        own.insert(node);
    }
    std::vector<Face> islands;
    for (const Id east : easternmost_) {
        const Node at = vertices_[east];
        if (!box.contains(at) || own.contains(at) || !AreaShapes::inside(outer, at))
            continue;
        Face ignored;
        Face island = trace(next({1, 0}, east, true, ignored));
        // Parts that hang together with the ring, or lie within another island, are none.
        if (std::none_of(island.ring.begin(), island.ring.end(), [&](Node node) { return own.contains(node); }))
            islands.push_back(std::move(island));
    }
    const auto within = [&](const Face& island) {
        return !island.ring.empty() && std::any_of(islands.begin(), islands.end(), [&](const Face& other) {
            return &other != &island && !other.ring.empty() && AreaShapes::inside({other.ring}, island.ring.front());
        });
    };
    std::vector<Face> outermost;
    for (const Face& island : islands)
        if (!within(island))
            outermost.push_back(island);
    return outermost;
}

} // namespace YtPunkt

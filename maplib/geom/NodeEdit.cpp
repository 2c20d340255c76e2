#include "maplib/geom/NodeEdit.h"

#include "maplib/geom/RivMath.h"

#include <algorithm>
#include <cmath>
#include <tuple>

void NodeList::insert(int before, Node node) {
    nodes_.insert(nodes_.begin() + before, node);
    for (int* position : positions_)
        if (*position >= before)
            ++*position;
}

void NodeList::erase(int from, int count) {
    nodes_.erase(nodes_.begin() + from, nodes_.begin() + from + count);
    for (int* position : positions_) {
        if (*position >= from + count)
            *position -= count;
        else if (*position >= from)
            *position = std::min(std::max(from - 1, 0), size() - 1);
    }
}

void NodeList::keep(const std::vector<bool>& kept) {
    for (int* position : positions_)
        if (*position >= 0)
            *position = std::max(int(std::count(kept.begin(), kept.begin() + *position + 1, true)) - 1, 0);
    size_t to = 0;
    for (size_t i = 0; i < nodes_.size(); ++i)
        if (kept[i])
            nodes_[to++] = nodes_[i];
    nodes_.resize(to);
}

void NodeList::assign(Nodes nodes) {
    nodes_ = std::move(nodes);
    for (int* position : positions_)
        *position = -1;
}

int NodeList::nextReal(int i) const {
    return NodeEdit::nextReal(nodes_, i);
}

int NodeList::previousReal(int i) const {
    return NodeEdit::previousReal(nodes_, i);
}

namespace NodeEdit {

namespace {

constexpr Node gapMarker{0, Node::gapMarker};

void dropLastMarkers(NodeList& list) {
    while (list.size() > 0 && list[list.size() - 1].isMarker())
        list.erase(list.size() - 1);
}

Nodes part(const Nodes& nodes, int from, int to) {
    return from < to ? Nodes(nodes.begin() + from, nodes.begin() + to) : Nodes{};
}

int afterMarkers(const Nodes& nodes, int i) {
    while (++i < int(nodes.size()) && nodes[size_t(i)].isMarker())
        ;
    return i;
}

} // namespace

int gapMarkers(const Nodes& nodes, int before) {
    return int(std::count_if(nodes.begin(), nodes.begin() + before, [](Node n) { return n.y == Node::gapMarker; }));
}

bool closed(const Nodes& nodes) {
    return !nodes.empty() && nodes.front() == nodes.back();
}

int nextReal(const Nodes& nodes, int i) {
    while (++i < int(nodes.size()))
        if (!nodes[size_t(i)].isMarker())
            return i;
    return -1;
}

int previousReal(const Nodes& nodes, int i) {
    while (--i >= 0)
        if (!nodes[size_t(i)].isMarker())
            return i;
    return -1;
}

double lengthTo(const Nodes& nodes, int node, Node at) {
    return RivMath::Length(Nodes(nodes.begin(), nodes.begin() + node + 1)) + RivMath::Distance(nodes[size_t(node)], at);
}

void removeRepeats(Nodes& nodes) {
    NodeList list(nodes);
    removeRepeats(list);
}

void insertMarker(NodeList& list, int current, Node at, qint32 value, qint32 kind) {
    if (current <= 0 || current >= list.size())
        return;
    // The same marker again, whether the current node is the marker or the one after it.
    for (int marker : {current, current - 1})
        if (marker > 0 && list[marker].y == kind && list[marker - 1] == at) {
            list.set(marker, {value, kind});
            return;
        }
    if (list[current - 1] != at)
        list.insert(current++, at);
    list.insert(current, {value, kind});
}

void removeMarkers(NodeList& list, int from, qint32 kind, const std::vector<int>& keep) {
    std::vector<int> kept = keep;
    for (int i = std::max(from, 0); i < list.size();) {
        if (list[i].y != kind) {
            ++i;
            continue;
        }
        const auto erase = [&](int at) {
            list.erase(at);
            for (int& mark : kept)
                if (mark > at)
                    --mark;
        };
        erase(i);
        // Its real node was put there for it, unless the line turns there or another marker needs it.
        const int real = i - 1, next = i < list.size() ? i : -1;
        if (real > 0 && next > 0 && !list[real].isMarker() && !list[next].isMarker() &&
            std::find(kept.begin(), kept.end(), real) == kept.end()) {
            const int previous = list.previousReal(real);
            if (RivMath::FootOn(list[real], list[previous], list[next]).distance <= 1) {
                erase(real);
                --i;
            }
        }
    }
}

void stripMarkers(NodeList& list, const std::vector<int>& keep) {
    for (qint32 kind : {-32767, -32766})
        removeMarkers(list, 0, kind, keep);
}

bool removeGap(NodeList& list, int n) {
    bool removed = false;
    for (int pair = 0; pair < 2; ++pair) {
        int count = 0;
        for (int i = 1; i < list.size() - 1; ++i)
            if (list[i].y == Node::gapMarker && ++count == n) {
                list.erase(i);
                removed = true;
                break;
            }
    }
    return removed;
}

void removeRepeats(NodeList& list) {
    if (list.size() == 2)
        return;
    std::vector<bool> kept(size_t(list.size()), true);
    for (int i = 1; i < list.size(); ++i)
        kept[size_t(i)] = list[i].isMarker() || list[i] != list[i - 1];
    list.keep(kept);
}

void reverse(NodeList& list) {
    Nodes nodes;
    nodes.reserve(size_t(list.size()) + 1);
    const bool odd = gapMarkers(list.nodes(), list.size()) % 2;
    std::vector<Node> markers; // they stay with their node
    for (int i = list.size(); i-- > 0;) {
        if (list[i].isMarker()) {
            markers.insert(markers.begin(), list[i]);
            continue;
        }
        nodes.push_back(list[i]);
        if (odd && nodes.size() == 1)
            nodes.push_back(gapMarker);
        if (i > 0)
            nodes.insert(nodes.end(), markers.begin(), markers.end());
        markers.clear();
    }
    list.assign(std::move(nodes));
    dropLastMarkers(list);
}

void rotateStart(NodeList& list, int count) {
    const int ring = list.size() - 1; // without the closing node
    if (ring < 2 || count <= 0)
        return;
    int first = count % ring;
    while (list[first].isMarker())
        first = (first + 1) % ring;
    if (first == 0)
        return;
    Joiner joiner;
    joiner.add(part(list.nodes(), first, ring + 1), gapMarkers(list.nodes(), first) % 2 == 1);
    joiner.add(part(list.nodes(), 0, first + 1));
    list.assign(joiner.take());
}

void setStart(NodeList& list, Node at) {
    if (list.size() < 2)
        return;
    const int place = afterMarkers(list.nodes(), 0);
    list.insert(place, at);
    rotateStart(list, place);
}

Chord longestChord(const Nodes& nodes) {
    // Only corners of the convex hull can be ends of it.
    std::vector<int> order;
    for (int i = 0; i < int(nodes.size()); ++i)
        if (!nodes[size_t(i)].isMarker())
            order.push_back(i);
    const auto less = [&](int a, int b) {
        const Node p = nodes[size_t(a)], q = nodes[size_t(b)];
        return std::tie(p.x, p.y, a) < std::tie(q.x, q.y, b);
    };
    std::sort(order.begin(), order.end(), less);
    order.erase(
        std::unique(order.begin(), order.end(), [&](int a, int b) { return nodes[size_t(a)] == nodes[size_t(b)]; }),
        order.end());
    std::vector<int> corners;
    const auto cross = [&](int a, int b, int c) {
        const Node o = nodes[size_t(a)], p = nodes[size_t(b)], q = nodes[size_t(c)];
        return (qint64(p.x) - o.x) * (qint64(q.y) - o.y) - (qint64(p.y) - o.y) * (qint64(q.x) - o.x);
    };
    for (int side = 0; side < 2; ++side) {
        const size_t start = corners.size();
        for (int i : order) {
            while (corners.size() >= start + 2 && cross(corners[corners.size() - 2], corners.back(), i) <= 0)
                corners.pop_back();
            corners.push_back(i);
        }
        std::reverse(order.begin(), order.end());
    }
    std::sort(corners.begin(), corners.end());
    corners.erase(std::unique(corners.begin(), corners.end()), corners.end());

    Chord best;
    qint64 longest = -1;
    for (size_t i = 0; i < corners.size(); ++i)
        for (size_t j = i + 1; j < corners.size(); ++j) {
            const Node p = nodes[size_t(corners[i])], q = nodes[size_t(corners[j])];
            const qint64 dx = qint64(p.x) - q.x, dy = qint64(p.y) - q.y, square = dx * dx + dy * dy;
            if (square > longest) {
                longest = square;
                best = {corners[i], corners[j]};
            }
        }
    return best;
}

void moveClosedStart(NodeList& list, double distance) {
    stripMarkers(list);
    const Chord chord = longestChord(list.nodes());
    if (chord.first < 0)
        return;
    rotateStart(list, chord.first);
    if (distance <= 0)
        return;
    double passed = 0;
    for (int i = 0, next; (next = list.nextReal(i)) > 0; i = next) {
        const double step = RivMath::DistanceInt(list[i], list[next]);
        if (passed + step > distance) {
            rotateStart(list, i);
            next = list.nextReal(0);
            const Node start = RivMath::PointAlongInt(list[0], list[next], step, distance - passed);
            if (start == list[next])
                rotateStart(list, next);
            else if (start != list[0])
                setStart(list, start);
            return;
        }
        passed += step;
    }
}

namespace {

void append(Nodes& nodes, Node node) {
    if (nodes.empty() || nodes.back() != node)
        nodes.push_back(node);
}

// The nodes from `first` on, with the place `at` before them.
Nodes fromPlace(Node at, Nodes nodes) {
    if (nodes.empty() || nodes.front() != at)
        nodes.insert(nodes.begin(), at);
    return nodes;
}

} // namespace

Nodes before(const Nodes& nodes, const Section& s) {
    Nodes result =
        nodes[size_t(s.node1)] == s.p1 ? part(nodes, 0, s.node1) : part(nodes, 0, afterMarkers(nodes, s.node1));
    append(result, s.p1);
    return result;
}

// The markers of the node that a place lies on belong to what follows the place. In a gap the piece begins with the pen
// up, as the line has it there.
static Nodes fromMark(const Nodes& nodes, int node, Node at, int to) {
    const bool onNode = nodes[size_t(node)] == at;
    const int from = onNode ? node : afterMarkers(nodes, node);
    Nodes piece = onNode ? part(nodes, node, std::max(to, node + 1)) : fromPlace(at, part(nodes, from, to));
    if (gapMarkers(nodes, from) % 2 == 0)
        return piece;
    if (piece.size() > 1 && piece[1].y == Node::gapMarker) // it ends there
        piece.erase(piece.begin() + 1);
    else
        piece.insert(piece.begin() + 1, gapMarker);
    return piece;
}

Nodes between(const Nodes& nodes, const Section& s) {
    if (s.node2 < 0)
        return fromMark(nodes, s.node1, s.p1, int(nodes.size()));
    const bool onNode = nodes[size_t(s.node2)] == s.p2;
    Nodes result = fromMark(nodes, s.node1, s.p1, onNode ? s.node2 + 1 : afterMarkers(nodes, s.node2));
    append(result, s.p2);
    return result;
}

Nodes after(const Nodes& nodes, const Section& s) {
    return s.node2 < 0 ? Nodes{} : fromMark(nodes, s.node2, s.p2, int(nodes.size()));
}

Nodes replace(const Nodes& nodes, const Section& s, const Nodes& path, bool outside) {
    Joiner joiner;
    if (!outside) {
        const auto longer = [](const Nodes& piece) { return nextReal(piece, 0) > 0; };
        if (const Nodes head = before(nodes, s); longer(head))
            joiner.add(head);
        joiner.add(path);
        if (const Nodes tail = after(nodes, s); longer(tail))
            joiner.add(tail);
        return joiner.take();
    }
    Nodes back = path;
    std::reverse(back.begin(), back.end());
    joiner.add(back);
    joiner.add(between(nodes, s));
    Nodes result = joiner.take();
    if (s.node2 >= 0 && result.size() > 1)
        append(result, result.front());
    return result;
}

void Joiner::add(const Nodes& piece, bool up) {
    if (piece.empty())
        return;
    const int last = previousReal(nodes_, int(nodes_.size()));
    if (last < 0 || nodes_[size_t(last)] != piece.front())
        nodes_.push_back(piece.front());
    // Two gap markers at one node would be none.
    const bool has = piece.size() > 1 && piece[1].y == Node::gapMarker;
    if (up != up_ && !has)
        nodes_.push_back(gapMarker);
    nodes_.insert(nodes_.end(), piece.begin() + (up != up_ && has ? 2 : 1), piece.end());
    up_ = up != (gapMarkers(piece, int(piece.size())) % 2 == 1);
}

Nodes Joiner::take() {
    while (!nodes_.empty() && nodes_.back().isMarker())
        nodes_.pop_back();
    removeRepeats(nodes_);
    up_ = false;
    return std::move(nodes_);
}

} // namespace NodeEdit

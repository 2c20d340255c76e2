#include "maplib/geometry/Kontr1.h"

#include "maplib/geom/NodeEdit.h"
#include "maplib/geom/RivMath.h"
#include "maplib/geom/SegmentIndex.h"

#include <numbers>

namespace Kontr1 {

namespace {

Node lastReal(const Nodes& nodes) {
    return nodes[size_t(NodeEdit::previousReal(nodes, int(nodes.size())))];
}

} // namespace

// ---- joining ----

namespace {

void reverse(Line& line) {
    NodeList nodes(line.nodes.edit());
    NodeEdit::reverse(nodes);
}

void strip(Line& line) {
    NodeList nodes(line.nodes.edit());
    NodeEdit::stripMarkers(nodes);
    line.changed();
}

std::optional<Node> crossing(Segment a, Segment b, const JoinPara& para) {
    if (para.connect)
        return std::nullopt;
    const Node at = RivMath::RoundCoord(RivMath::LineIntersection(a, b));
    return !para.inView || para.inView(at) ? std::optional(at) : std::nullopt;
}

} // namespace

void JoinTwoLines(Line& first, Line second, const JoinPara& para) {
    const Node a0 = first.nodes.front(), a1 = lastReal(first.nodes);
    const Node b0 = second.nodes.front(), b1 = lastReal(second.nodes);
    bool turnFirst, turnSecond;
    if (para.ends && para.connect) {
        turnFirst = RivMath::DistanceInt(a0, para.ends->first) < RivMath::DistanceInt(a1, para.ends->first);
        turnSecond = RivMath::DistanceInt(b1, para.ends->second) < RivMath::DistanceInt(b0, para.ends->second);
    } else {
        const std::array distances{RivMath::DistanceInt(a1, b0), RivMath::DistanceInt(a1, b1),
                                   RivMath::DistanceInt(a0, b0), RivMath::DistanceInt(a0, b1)};
        const auto nearest = std::min_element(distances.begin(), distances.end()) - distances.begin();
        turnFirst = nearest >= 2;
        turnSecond = nearest == 1 || nearest == 3;
    }
    strip(first);
    strip(second);
    if (turnFirst)
        reverse(first);
    if (turnSecond)
        reverse(second);

    Nodes &a = first.nodes.edit(), &b = second.nodes.edit();
    const int last = NodeEdit::previousReal(a, int(a.size())), before = NodeEdit::previousReal(a, last);
    const int next = NodeEdit::nextReal(b, 0);
    if (before >= 0 && next >= 0 && a[size_t(last)] != b.front())
        if (const auto at = crossing({a[size_t(before)], a[size_t(last)]}, {b.front(), b[size_t(next)]}, para)) {
            a[size_t(last)] = *at;
            b.front() = *at;
        }
    NodeEdit::Joiner joiner;
    joiner.add(a);
    joiner.add(b);
    a = joiner.take();
    if (saysNothing(first.attributes))
        first.attributes = std::move(second.attributes);
    first.changed();
}

bool CloseLine(Line& line, const JoinPara& para) {
    Nodes& nodes = line.nodes.edit();
    if (nodes.size() < 3)
        return false;
    const int last = NodeEdit::previousReal(nodes, int(nodes.size())), before = NodeEdit::previousReal(nodes, last);
    const int next = NodeEdit::nextReal(nodes, 0);
    if (NodeEdit::closed(nodes))
        return true;
    const auto at = crossing({nodes[size_t(before)], nodes[size_t(last)]}, {nodes.front(), nodes[size_t(next)]}, para);
    if (at && *at != nodes[size_t(next)]) {
        nodes[size_t(last)] = *at;
        nodes.front() = *at;
    } else {
        nodes.push_back(nodes.front());
    }
    line.changed();
    return true;
}

namespace {

// Into the line from one of its ends.
double inward(const Nodes& nodes, bool atStart) {
    const int end = atStart ? 0 : NodeEdit::previousReal(nodes, int(nodes.size()));
    const int next = atStart ? NodeEdit::nextReal(nodes, end) : NodeEdit::previousReal(nodes, end);
    return next < 0 ? 0 : RivMath::Bearing(nodes[size_t(end)], nodes[size_t(next)]);
}

// 0 when two lines continue each other straight on.
double bend(double a, double b) {
    return std::abs(std::abs(a - b) - std::numbers::pi);
}

// Lines are tried in their order; each finds the others by place.
class Merger {
public:
    Merger(std::vector<Line>& lines, double tolerance, const JoinPara& para)
        : lines_(lines), tolerance_(tolerance), para_(para) {
        for (quint32 i = 0; i < lines.size(); ++i)
            index(i);
    }

    int run(const std::function<void()>& watch) {
        int count = 0;
        std::vector<Line> finished;
        for (quint32 own = 0; own < lines_.size(); ++own) {
            if (watch)
                watch();
            bool closed = false;
            while (!lines_[own].nodes.empty() && !(closed = meetsItself(own)) &&
                   (joinAt(own, true) || joinAt(own, false)))
                ++count;
            if (lines_[own].nodes.empty())
                continue;
            if (closed && lines_[own].nodes.front() != lastReal(lines_[own].nodes))
                count += CloseLine(lines_[own], para_);
            finished.push_back(std::move(lines_[own]));
            lines_[own].nodes = {};
        }
        lines_.assign(std::make_move_iterator(finished.rbegin()), std::make_move_iterator(finished.rend()));
        return count;
    }

private:
    struct Partner {
        quint32 line = 0;
        double direction = 0;
    };

    void index(quint32 line) {
        for (const Node end : {lines_[line].nodes.front(), lastReal(lines_[line].nodes)})
            ends_.add({quint64(line) << 1 | (end == lines_[line].nodes.front()), line, end, end});
    }

    bool meetsItself(quint32 line) const {
        const Nodes& nodes = lines_[line].nodes;
        return RivMath::DistanceInt(nodes.front(), lastReal(nodes)) < tolerance_ && RivMath::Length(nodes) > tolerance_;
    }

    bool mayJoin(quint32 a, quint32 b) const { return sameOrNone(lines_[a].attributes, lines_[b].attributes); }

    // The first two lines after `own` with an end near the place that it may be joined with.
    std::vector<Partner> partners(quint32 own, Node at) const {
        std::vector<Partner> found;
        const int reach = int(std::ceil(std::min(tolerance_, 1e9)));
        ends_.near({at.x - reach, at.y - reach, at.x + reach, at.y + reach}, [&](const SegmentIndex::Entry& entry) {
            const Nodes& nodes = lines_[entry.id].nodes;
            if (entry.id <= own || nodes.empty() || (!found.empty() && found.back().line == entry.id) ||
                !mayJoin(own, entry.id))
                return true;
            for (const bool atStart : {true, false})
                if (RivMath::DistanceInt(at, atStart ? nodes.front() : lastReal(nodes)) < tolerance_) {
                    found.push_back({entry.id, inward(nodes, atStart)});
                    break;
                }
            return found.size() < 2;
        });
        return found;
    }

    // Joins the line at one end, or the two others that meet there.
    bool joinAt(quint32 own, bool atStart) {
        const Nodes& nodes = lines_[own].nodes;
        const double direction = inward(nodes, atStart);
        const auto found = partners(own, atStart ? nodes.front() : lastReal(nodes));
        if (found.empty())
            return false;
        quint32 a = own, b = found[0].line;
        if (found.size() == 2) {
            const double withFirst = bend(found[0].direction, direction),
                         withSecond = bend(found[1].direction, direction),
                         others = mayJoin(found[0].line, found[1].line) ? bend(found[1].direction, found[0].direction)
                                                                        : std::numeric_limits<double>::infinity();
            if (withSecond < withFirst && withSecond < others) {
                b = found[1].line;
            } else if (!std::isinf(others) && (withFirst >= withSecond || withFirst >= others)) {
                a = found[0].line;
                b = found[1].line;
            }
        }
        Line other = std::move(lines_[b]);
        lines_[b].nodes = {};
        JoinTwoLines(lines_[a], std::move(other), para_);
        index(a);
        return true;
    }

    std::vector<Line>& lines_;
    const double tolerance_;
    const JoinPara& para_;
    SegmentIndex ends_;
};

} // namespace

int MergeLines(std::vector<Line>& lines, double tolerance, const JoinPara& para, const std::function<void()>& watch) {
    std::erase_if(lines, [](const Line& line) { return line.degenerate(); });
    return Merger(lines, tolerance, para).run(watch);
}

// ---- lines beside a line ----

static Nodes sideOf(const Nodes& line, bool firstSide, double distance, const std::function<bool(Node)>& inView) {
    Nodes side;
    const auto add = [&](PointD corner) {
        Node at = RivMath::RoundCoord(corner);
        if (inView && !inView(at)) {
            quint32 nearest = std::numeric_limits<quint32>::max();
            Node vertex = at;
            for (const Node& node : line)
                if (!node.isMarker() && RivMath::KeepIfNearer(node, at, nearest))
                    vertex = node;
            constexpr double sharp = 2; // a corner lies so many times as far from its vertex as the side
            if (RivMath::DistanceInt(vertex, at) > sharp * distance)
                at = vertex;
        }
        if (side.empty() || side.back() != at)
            side.push_back(at);
    };
    RivMath::ParallelLine parallel(line.front());
    for (const Node& node : line)
        if (!node.isMarker())
            if (const auto corner = parallel.Step(node, firstSide, distance))
                add(corner->p);
    if (const auto end = parallel.Result()) {
        add(end->p);
        if (end->last)
            add(*end->last);
    }
    return side;
}

std::optional<ParallelLines> OffsetLine(const Nodes& line, double distance, const std::function<bool(Node)>& inView) {
    if (line.empty())
        return std::nullopt;
    ParallelLines sides{sideOf(line, true, distance, inView), sideOf(line, false, distance, inView)};
    JoinPara para;
    para.inView = inView;
    for (Nodes* side : {&sides.first, &sides.second}) {
        if (side->size() < 2)
            return std::nullopt;
        if (line.front() != lastReal(line))
            continue;
        Line ring(std::move(*side));
        CloseLine(ring, para);
        *side = std::move(ring.nodes);
    }
    return sides;
}

Nodes ParallelLines::joined() const {
    Nodes nodes = second;
    nodes.insert(nodes.end(), first.rbegin(), first.rend());
    return nodes;
}

} // namespace Kontr1

#include "maplib/geometry/Cirkel.h"

#include "maplib/geom/LinePieces.h"
#include "maplib/geom/RivMath.h"

namespace Cirkel {

namespace {

constexpr double near = 4; // a curve's points end so far before its last node

// Keeps of the curve's points those that it needs not to leave its way by more than a unit.
class Thinner {
public:
    void start(PointD at) {
        nodes_ = {RivMath::RoundCoord(at)};
        last_ = at;
    }
    void add(PointD at) {
        if (pending_) {
            const double turn = RivMath::Bearing(last_, *pending_) - RivMath::Bearing(last_, at);
            offset_ += std::sin(turn) * RivMath::Distance(last_, *pending_);
            constexpr double most = 1;
            if (std::abs(offset_) > most) {
                offset_ = 0;
                keep(*pending_);
            }
        }
        pending_ = at;
    }
    void keep(PointD at) {
        const Node node = RivMath::RoundCoord(at);
        if (nodes_.back() != node)
            nodes_.push_back(node);
        last_ = at;
    }
    Nodes take() {
        if (pending_ && nodes_.size() > 1 && RivMath::Distance(last_, *pending_) < near)
            nodes_.pop_back();
        if (pending_)
            keep(*pending_);
        return std::move(nodes_);
    }

private:
    Nodes nodes_;
    PointD last_;
    std::optional<PointD> pending_;
    double offset_ = 0;
};

// Pieces between the nodes, whose directions there halve the corners. With `from` the first node only tells the
// direction at the second one, with `to` the last one at that before it.
class Arcs {
public:
    Arcs(const Nodes& nodes, bool from, bool to) : p_{nodes[0], nodes[1], nodes[2]} {
        control_ = RivMath::PointAlong(p_[0], p_[1], 1, tenth);
        curve_.start(from ? p_[1] : p_[0]);
        corner(!from);
        for (size_t i = 3; i < nodes.size(); ++i) {
            p_ = {p_[1], p_[2], nodes[i]};
            corner(true);
        }
        if (!to)
            piece(p_[1], control_, RivMath::PointAlong(p_[2], p_[1], 1, tenth), p_[2]);
    }
    Nodes take() { return curve_.take(); }

private:
    static constexpr double tenth = 0.1, share = 0.3;

    // The direction at the middle node; the piece that leads to it.
    void corner(bool draw) {
        const double before = RivMath::Distance(p_[0], p_[1]), after = RivMath::Distance(p_[1], p_[2]);
        const PointD ahead = RivMath::PointAlong(p_[1], p_[2], after, before);
        const double length = RivMath::Distance(p_[0], ahead);
        const PointD way = length > 0 ? (1 / length) * (ahead - p_[0]) : PointD();
        if (draw)
            piece(p_[0], control_, p_[1] - share * before * way, p_[1]);
        control_ = p_[1] + share * after * way;
    }
    void piece(PointD a, PointD b, PointD c, PointD d) {
        const double length = RivMath::Distance(a, d);
        if (length == 0)
            return;
        const int steps = int(std::min(length, 1000.0));
        for (int i = 1; i < steps; ++i) {
            const double t = double(i) / steps, s = 1 - t;
            const PointD at = s * s * s * a + 3 * t * s * s * b + 3 * t * t * s * c + t * t * t * d;
            if (std::abs(at.x - d.x) < near && std::abs(at.y - d.y) < near)
                break;
            curve_.add(at);
        }
        curve_.add(d);
    }

    std::array<PointD, 3> p_;
    PointD control_; // of the piece that begins at the last corner
    Thinner curve_;
};

Nodes arcs(Nodes nodes) {
    const bool closed = nodes.front() == nodes.back();
    if (closed) // once round from the second node
        nodes.insert(nodes.end(), {Node(nodes[1]), Node(nodes[2])});
    return Arcs(nodes, closed, closed).take();
}

// A quadratic B-spline over a window of four nodes that moves along the line.
Nodes spline(const Nodes& nodes) {
    constexpr int steps = 50; // for one unit of the parameter
    std::array<PointD, 4> q{nodes[0], nodes[1], nodes[2], nodes[3]};
    const bool closed = nodes.front() == nodes.back();
    const PointD halfway = RivMath::RoundCoord(0.5 * (q[0] + q[1]));
    if (closed)
        q[0] = halfway;
    Thinner curve;
    curve.start(q[0]);
    const auto at = [&](int step) {
        const double t = double(step) / steps, s = 2 - t;
        return t < 1 ? (1 - t) * (1 - t) * q[0] + (2 * t - 1.5 * t * t) * q[1] + 0.5 * t * t * q[2]
                     : 0.5 * s * s * q[1] + (2 * s - 1.5 * s * s) * q[2] + (t - 1) * (t - 1) * q[3];
    };
    const auto feed = [&](PointD node) {
        for (int step = 0; step < steps; ++step)
            curve.add(at(step));
        q = {PointD(RivMath::RoundCoord(at(steps - 1))), q[2], q[3], node};
    };
    for (size_t i = 4; i < nodes.size(); ++i)
        feed(nodes[i]);
    if (closed)
        feed(halfway);
    for (int step = 0; step < 2 * steps; ++step)
        curve.add(at(step));
    curve.add(q[3]);
    return curve.take();
}

Nodes smooth(const Nodes& nodes, Curve curve) {
    if (nodes.size() < 3)
        return nodes;
    return curve == Curve::Spline && nodes.size() > 3 ? spline(nodes) : arcs(nodes);
}

} // namespace

Nodes Through(Nodes places, std::optional<Node> before, std::optional<Node> after) {
    if (before)
        places.insert(places.begin(), *before);
    if (after)
        places.push_back(*after);
    return places.size() < 3 ? places : Arcs(places, before.has_value(), after.has_value()).take();
}

Nodes Smooth(const Nodes& line, Curve curve) {
    NodeEdit::Joiner joiner;
    Nodes stretch;
    bool gap = false;
    const auto finish = [&] {
        if (!stretch.empty())
            joiner.add(gap ? stretch : smooth(stretch, curve), gap);
    };
    NodeEdit::eachSegment(line, [&](Node a, Node b, bool up) {
        if (stretch.empty() || up != gap) {
            finish();
            stretch = {a};
            gap = up;
        }
        if (b != stretch.back())
            stretch.push_back(b);
    });
    finish();
    const Nodes smoothed = joiner.take();
    return smoothed.size() < 2 ? line : smoothed;
}

} // namespace Cirkel

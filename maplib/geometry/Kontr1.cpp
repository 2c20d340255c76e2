#include "maplib/geometry/Kontr1.h"

#include "maplib/geom/RivMath.h"
#include "maplib/geom/NodeEdit.h"

#include <numbers>

namespace Kontr1 {

namespace {

Node lastReal(const Nodes& nodes) {
    return nodes[size_t(NodeEdit::previousReal(nodes, int(nodes.size())))];
}

// Measured along the segment from a (0) towards b (negative), and across it.
struct Projection {
    double along = 0, across = 0, length = 0;
};

Projection project(Node p, Node a, Node b) {
    const PointD ab = PointD(a) - PointD(b), ap = PointD(p) - PointD(a);
    const double length = RivMath::DistanceInt(a, b);
    return {(ap.x * ab.x + ap.y * ab.y) / length, (ap.y * ab.x - ap.x * ab.y) / length, length};
}

} // namespace

double NearestLineDistance(const std::vector<Line>& lines, Node at) {
    double best = noLines;
    for (const Line& line : lines) {
        const Box& box = line.box();
        if (box.empty() || at.x < box.x0 - best || at.x > box.x1 + best || at.y < box.y0 - best || at.y > box.y1 + best)
            continue;
        for (int i = 0, next; (next = NodeEdit::nextReal(line.nodes, i)) >= 0; i = next) {
            best = std::min(best, RivMath::FootOn(at, line.nodes[size_t(i)], line.nodes[size_t(next)]).distance);
            if (best == 0)
                return 0;
        }
    }
    return best;
}

// ---- splitting at line ends ----

namespace {

struct Hit {
    int segment = -1; // node that starts it
    Node at;
    double distance = 0;
};

class EndSplitter {
public:
    EndSplitter(std::vector<CheckedLine>& lines, const SplitPara& para, const std::function<void(int)>& changed)
        : lines_(lines), para_(para), changed_(changed) {}

    void run() {
        for (line_ = 0; line_ < lines_.size(); ++line_)
            for (const bool atStart : {true, false})
                splitAt(atStart);
    }

private:
    // The end's own index can move while other lines are split.
    int end(bool atStart) const {
        const Nodes& nodes = lines_[line_].nodes;
        return atStart ? 0 : NodeEdit::previousReal(nodes, int(nodes.size()));
    }

    void splitAt(bool atStart) {
        if (lines_[line_].degenerate())
            return;
        const Nodes& own = lines_[line_].nodes;
        const int e = end(atStart), n = atStart ? NodeEdit::nextReal(own, e) : NodeEdit::previousReal(own, e);
        end_ = own[size_t(e)];
        inner_ = own[size_t(n)];
        for (size_t target = 0; target < lines_.size(); ++target) {
            const Box& box = lines_[target].box();
            const int r = para_.endDistance;
            if (!lines_[target].takesPart || end_.x < box.x0 - r || end_.x > box.x1 + r || end_.y < box.y0 - r ||
                end_.y > box.y1 + r)
                continue;
            splitLine(target, atStart);
        }
    }

    // Neighbouring segments that the end is near to hold one place, the nearest.
    void splitLine(size_t target, bool atStart) {
        std::optional<Hit> held;
        for (int i = 0, next; (next = NodeEdit::nextReal(lines_[target].nodes, i)) >= 0; i = next) {
            const bool last = NodeEdit::nextReal(lines_[target].nodes, next) < 0;
            std::optional<Hit> hit;
            if (!(target == line_ && touchesEnd(i, next, atStart)))
                hit = test(lines_[target].nodes, i, next);
            if (hit && held && held->distance < hit->distance)
                hit.reset();
            else if (hit)
                held = hit;
            if (held && (!hit || last)) {
                if (apply(target, *held))
                    return; // what follows is a line of its own and comes next
                held.reset();
            }
        }
    }

    bool touchesEnd(int i, int next, bool atStart) const {
        const Nodes& own = lines_[line_].nodes;
        const int e = end(atStart), n = atStart ? NodeEdit::nextReal(own, e) : NodeEdit::previousReal(own, e);
        return i == e || i == n || next == e || next == n;
    }

    std::optional<Hit> test(const Nodes& nodes, int i, int next) const {
        const Node a = nodes[size_t(i)], b = nodes[size_t(next)];
        const int r = para_.endDistance;
        if ((a.x < end_.x - r && b.x < end_.x - r) || (a.x > end_.x + r && b.x > end_.x + r) ||
            (a.y < end_.y - r && b.y < end_.y - r) || (a.y > end_.y + r && b.y > end_.y + r))
            return std::nullopt;
        if (a == end_ || b == end_)
            return Hit{i, end_, 0};
        if (a == b)
            return std::nullopt;
        const Projection e = project(end_, a, b), n = project(inner_, a, b);
        double distance = std::abs(std::nearbyint(e.across));
        if (distance > r)
            return std::nullopt;
        double along = e.along;
        // Where the end's own segment would meet the line, unless it runs nearly beside it.
        if (n.along != e.along && n.across != e.across) {
            const double slope = (n.across - e.across) / (n.along - e.along);
            if (std::abs(slope) >= 0.5) {
                along = -(n.across - slope * n.along) / slope;
                if (std::abs(e.along - along) >= r)
                    return std::nullopt;
            }
        }
        if (along > 0 || along < -e.length) {
            const Node vertex = along > 0 ? a : b;
            distance = std::nearbyint(RivMath::DistanceInt(end_, vertex));
            return distance > r ? std::nullopt : std::optional(Hit{i, vertex, distance});
        }
        const Node at = RivMath::RoundCoord(PointD(a) + (along / e.length) * (PointD(a) - PointD(b)));
        const double toA = RivMath::DistanceInt(at, a), toB = RivMath::DistanceInt(at, b);
        const Node nearer = toB < toA ? b : a;
        const bool take =
            toA != toB && std::min(toA, toB) <= para_.vertexDistance && RivMath::DistanceInt(end_, nearer) <= r;
        return Hit{i, take ? nearer : at, distance};
    }

    bool apply(size_t target, const Hit& hit) {
        // Not so near an end of the line that only a stump would be left.
        const NodeEdit::Section section{hit.segment, hit.at, -1, {}};
        if (RivMath::Length(NodeEdit::before(lines_[target].nodes, section)) < para_.endDistance ||
            RivMath::Length(NodeEdit::between(lines_[target].nodes, section)) < para_.endDistance)
            return false;
        NodeList nodes(lines_[target].nodes);
        CheckedLine rest(NodeEdit::insertAfter(nodes, hit.segment, hit.at, true));
        lines_[target].changed();
        if (rest.nodes.empty())
            return false;
        rest.code = lines_[target].code;
        rest.attributes = lines_[target].attributes;
        if (changed_)
            changed_(rest.code);
        lines_.insert(lines_.begin() + qsizetype(target) + 1, std::move(rest));
        if (target < line_)
            ++line_;
        return true;
    }

    std::vector<CheckedLine>& lines_;
    const SplitPara& para_;
    const std::function<void(int)>& changed_;
    size_t line_ = 0; // whose ends are looked at
    Node end_, inner_;
};

} // namespace

void SplitAtLineEnds(std::vector<CheckedLine>& lines, const SplitPara& para, const std::function<void(int)>& changed) {
    EndSplitter(lines, para, changed).run();
}

// ---- joining ----

namespace {

void reverse(Line& line) {
    NodeList nodes(line.nodes);
    NodeEdit::reverse(nodes);
}

void strip(Line& line) {
    NodeList nodes(line.nodes);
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
        turnFirst = RivMath::DistanceInt(a0, para.ends->second) < RivMath::DistanceInt(a1, para.ends->second);
        turnSecond = RivMath::DistanceInt(b1, para.ends->first) < RivMath::DistanceInt(b0, para.ends->first);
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

    Nodes &a = first.nodes, &b = second.nodes;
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
    first.changed();
}

bool CloseLine(Line& line, const JoinPara& para) {
    Nodes& nodes = line.nodes;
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

struct Partner {
    size_t line = 0;
    double direction = 0;
};

std::optional<Partner> partner(const std::vector<Line>& lines, size_t from, Node at, double tolerance) {
    for (size_t i = from; i < lines.size(); ++i) {
        const Box& box = lines[i].box();
        if (at.x < box.x0 - tolerance || at.x > box.x1 + tolerance || at.y < box.y0 - tolerance ||
            at.y > box.y1 + tolerance)
            continue;
        for (const bool atStart : {true, false})
            if (RivMath::DistanceInt(at, atStart ? lines[i].nodes.front() : lastReal(lines[i].nodes)) < tolerance)
                return Partner{i, inward(lines[i].nodes, atStart)};
    }
    return std::nullopt;
}

// Joins the first line at one end, or the two others that meet there.
bool joinAt(std::vector<Line>& lines, bool atStart, double tolerance, const JoinPara& para) {
    const Node at = atStart ? lines.front().nodes.front() : lastReal(lines.front().nodes);
    const double own = inward(lines.front().nodes, atStart);
    const auto first = partner(lines, 1, at, tolerance);
    if (!first)
        return false;
    size_t a = 0, b = first->line;
    if (const auto second = partner(lines, first->line + 1, at, tolerance)) {
        const double withFirst = bend(first->direction, own), withSecond = bend(second->direction, own),
                     others = bend(second->direction, first->direction);
        if (withFirst < withSecond && withFirst < others) {
            b = first->line;
        } else if (withSecond < withFirst && withSecond < others) {
            b = second->line;
        } else {
            a = first->line;
            b = second->line;
        }
    }
    Line other = std::move(lines[b]);
    lines.erase(lines.begin() + qsizetype(b));
    JoinTwoLines(lines[a], std::move(other), para);
    return true;
}

} // namespace

int MergeLines(std::vector<Line>& lines, double tolerance, const JoinPara& para) {
    int count = 0;
    std::erase_if(lines, [](const Line& line) { return line.degenerate(); });
    std::vector<Line> finished;
    while (!lines.empty()) {
        Line& line = lines.front();
        const double gap = RivMath::DistanceInt(line.nodes.front(), lastReal(line.nodes));
        const bool closes = gap < tolerance && RivMath::Length(line.nodes) > tolerance;
        if (closes) {
            count += gap > 0 && CloseLine(line, para);
        } else if (joinAt(lines, true, tolerance, para) || joinAt(lines, false, tolerance, para)) {
            ++count;
            continue;
        }
        finished.push_back(std::move(line));
        lines.erase(lines.begin());
    }
    lines.assign(std::make_move_iterator(finished.rbegin()), std::make_move_iterator(finished.rend()));
    return count;
}

} // namespace Kontr1

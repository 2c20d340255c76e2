// The topology of lines as it is described: every line against every other. The fast functions must give the same.
#pragma once

#include "maplib/geom/NodeEdit.h"
#include "maplib/geometry/Kontr1.h"

#include <numbers>

namespace PlainWalk {

inline Node lastReal(const Nodes& nodes) {
    return nodes[size_t(NodeEdit::previousReal(nodes, int(nodes.size())))];
}

inline int afterMarkers(const Nodes& nodes, int i) {
    while (++i < int(nodes.size()) && nodes[size_t(i)].isMarker())
        ;
    return i;
}

// Puts a node after `current`. With `split` the line ends there and what follows is returned as a line of its own.
inline Nodes insertAfter(NodeList& list, int current, Node at, bool split) {
    if (current < 0 || current >= list.size())
        return {};
    int place = current; // the node that the line may end at
    if (list[current] == at) {
        if (!split || current == 0)
            return {};
    } else {
        const int next = list.nextReal(current);
        if (next < 0)
            return {};
        if (list[next] == at) {
            if (!split || list.nextReal(next) < 0)
                return {};
            place = next;
        } else {
            place = afterMarkers(list.nodes(), current);
            list.insert(place, at);
        }
    }
    if (!split || list.nextReal(place) < 0)
        return {};
    const bool up = NodeEdit::gapMarkers(list.nodes(), place) % 2;
    Nodes rest(list.nodes().begin() + place, list.nodes().end());
    if (up)
        rest.insert(rest.begin() + 1, Node{0, Node::gapMarker});
    list.erase(place + 1, list.size() - place - 1);
    return rest;
}

struct Hit {
    int segment = -1; // node that starts it
    Node at;
    double distance = 0;
};

class PlainEndSplitter {
public:
    PlainEndSplitter(std::vector<Line>& lines, const Kontr1::EndPara& para) : lines_(lines), para_(para) {}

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
            if (end_.x < box.x0 - r || end_.x > box.x1 + r || end_.y < box.y0 - r || end_.y > box.y1 + r)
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
        const bool near = Box::of(a, b).meets({end_.x - r, end_.y - r, end_.x + r, end_.y + r});
        const auto hit = !near || (a == b && a != end_) ? std::nullopt : Kontr1::endOn(end_, inner_, a, b, para_);
        return hit ? std::optional(Hit{i, hit->at, hit->distance}) : std::nullopt;
    }

    bool apply(size_t target, const Hit& hit) {
        // Not so near an end of the line that only a stump would be left.
        const NodeEdit::Section section{hit.segment, hit.at, -1, {}};
        if (RivMath::Length(NodeEdit::before(lines_[target].nodes, section)) < para_.endDistance ||
            RivMath::Length(NodeEdit::between(lines_[target].nodes, section)) < para_.endDistance)
            return false;
        NodeList nodes(lines_[target].nodes.edit());
        Line rest(insertAfter(nodes, hit.segment, hit.at, true));
        lines_[target].changed();
        if (rest.nodes.empty())
            return false;
        lines_.insert(lines_.begin() + qsizetype(target) + 1, std::move(rest));
        if (target < line_)
            ++line_;
        return true;
    }

    std::vector<Line>& lines_;
    const Kontr1::EndPara& para_;
    size_t line_ = 0; // whose ends are looked at
    Node end_, inner_;
};

// Into the line from one of its ends.
inline double inward(const Nodes& nodes, bool atStart) {
    const int end = atStart ? 0 : NodeEdit::previousReal(nodes, int(nodes.size()));
    const int next = atStart ? NodeEdit::nextReal(nodes, end) : NodeEdit::previousReal(nodes, end);
    return next < 0 ? 0 : RivMath::Bearing(nodes[size_t(end)], nodes[size_t(next)]);
}

// 0 when two lines continue each other straight on.
inline double bend(double a, double b) {
    return std::abs(std::abs(a - b) - std::numbers::pi);
}

struct Partner {
    size_t line = 0;
    double direction = 0;
};

inline std::optional<Partner> partner(const std::vector<Line>& lines, size_t from, Node at, double tolerance) {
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
inline bool joinAt(std::vector<Line>& lines, bool atStart, double tolerance, const Kontr1::JoinPara& para) {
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
    Kontr1::JoinTwoLines(lines[a], std::move(other), para);
    return true;
}

inline int plainMerge(std::vector<Line>& lines, double tolerance, const Kontr1::JoinPara& para) {
    int count = 0;
    std::erase_if(lines, [](const Line& line) { return line.degenerate(); });
    std::vector<Line> finished;
    while (!lines.empty()) {
        Line& line = lines.front();
        const double gap = RivMath::DistanceInt(line.nodes.front(), lastReal(line.nodes));
        const bool closes = gap < tolerance && RivMath::Length(line.nodes) > tolerance;
        if (closes) {
            count += gap > 0 && Kontr1::CloseLine(line, para);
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

} // namespace PlainWalk

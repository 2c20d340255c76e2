// What becomes of the ends of lines: brought together, reported when they are loose, or trimmed.
#include "maplib/geom/NodeEdit.h"
#include "maplib/geom/NodeHash.h"
#include "maplib/geom/SegmentIndex.h"
#include "maplib/geometry/Kontr1.h"
#include "maplib/geometry/SegmentProjection.h"

#include <unordered_map>

namespace Kontr1 {

using Id = LineNet::Id;

namespace {

Box around(Node at, int distance) {
    return {at.x - distance, at.y - distance, at.x + distance, at.y + distance};
}

Id inwardOf(const LineNet& net, Id end) {
    return net.isFirst(end) ? net.next(end) : net.previous(end);
}

// Nobody misses a line that says nothing, or what another says that it meets.
bool mayGo(const LineNet& net, Id first) {
    bool said = saysNothing(net.says(first));
    for (Id node = first; node != LineNet::none && !said; node = net.next(node)) {
        const Node at = net.at(node);
        net.near(around(at, 0), [&](Id segment) {
            const bool own = net.order(segment) >= net.order(first) && net.order(segment) <= net.order(net.last(first));
            said = !own && (net.at(segment) == at || net.at(net.next(segment)) == at) &&
                   saysAll(net.says(segment), net.says(first));
            return !said;
        });
    }
    return said;
}

// ---- ends that lie near each other ----

class EndJoiner {
public:
    EndJoiner(LineNet& net, const EndPara& para, const Changed& changed, const Found& found)
        : net_(net), para_(para), changed_(changed), found_(found) {
        for (Id line = net.firstLine(); line != LineNet::none; line = net.nextLine(line))
            if (net.takesPart(line))
                for (const Id end : {line, net.last(line)})
                    index(end);
    }

    // Both ends of a line are looked at before either is moved.
    void work(Id first) {
        const Id last = net_.last(first);
        const Node firstAt = net_.at(first), lastAt = net_.at(last);
        const auto atFirst = examine(first), atLast = examine(last);
        if (atFirst)
            bring(*atFirst);
        if (atLast)
            bring(*atLast);
        if (!atFirst && !atLast)
            return;
        if (!net_.degenerate(first)) {
            net_.refit(first);
        } else if (shrinksAway(first)) {
            net_.remove(first);
        } else {
            moveTo(first, firstAt);
            moveTo(last, lastAt);
        }
    }
    std::vector<Id> moved; // segments

private:
    // Whether a line whose ends have come together is none any more. One that goes far and comes back is.
    bool shrinksAway(Id first) const {
        for (Id node = first; node != LineNet::none; node = net_.next(node))
            if (RivMath::DistanceInt(net_.at(first), net_.at(node)) > 2 * para_.endDistance)
                return false;
        return mayGo(net_, first);
    }

    struct Near {
        Id end;
        std::vector<Id> others;
    };

    // Nothing for an end that is alone or connected already.
    std::optional<Near> examine(Id end) {
        const Node at = net_.at(end);
        const Id inner = inwardOf(net_, end);
        if (inner == LineNet::none)
            return std::nullopt;
        const int r = para_.endDistance;
        others_.clear();
        bool touches = false, allHere = true;
        Id target = LineNet::none;
        Node position;
        const Box box = around(at, r - 1);
        ends_.near(box, [&](const SegmentIndex::Entry& entry) {
            const Id other = entry.id;
            const Node place = net_.at(other);
            if (other == end || net_.gone(other) || !box.contains(place) ||
                std::nearbyint(RivMath::DistanceInt(place, at)) >= r)
                return true;
            others_.push_back(other);
            if (!touches) {
                target = other;
                position = place;
            }
            touches |= place == at;
            allHere &= place == at;
            return true;
        });
        if (others_.empty() || (touches && (others_.size() <= 2 || allHere)))
            return std::nullopt;
        if (found_)
            report(end, inner, touches, target, position);
        return Near{end, others_};
    }

    void report(Id end, Id inner, bool touches, Id target, Node position) const {
        QString text = touches ? QString() : QStringLiteral("Ny punkt");
        if (!touches) {
            const Node a = net_.at(target), b = net_.at(inwardOf(net_, target));
            const double toA = RivMath::DistanceInt(position, a), toB = RivMath::DistanceInt(position, b);
            if (toA != toB && std::min(toA, toB) <= para_.vertexDistance) {
                position = toA < toB ? a : b;
                text += QStringLiteral(" Koord nära");
            }
        }
        text += QStringLiteral(" Flera linjeslut.");
        found_({net_.code(end), true, net_.at(end), net_.at(inner), position, text});
    }

    // Where most of the ends are; among equals where the line with the lowest priority ends; else the middle of all.
    Node commonPlace(const Near& near) const {
        struct Candidate {
            Node at;
            int count = 0, priority = 0;
        };
        std::vector<Id> ends{near.end};
        for (const Id other : near.others)
            if (!net_.gone(other))
                ends.push_back(other);
        const Candidate none;
        Candidate best = none;
        bool shared = false;
        PointD sum;
        for (size_t i = 0; i < ends.size(); ++i) {
            Candidate own{net_.at(ends[i]), 0, net_.priority(ends[i])};
            sum = sum + PointD(own.at);
            for (size_t k = i + 1; k < ends.size(); ++k)
                if (net_.at(ends[k]) == own.at) {
                    ++own.count;
                    own.priority = std::min(own.priority, net_.priority(ends[k]));
                }
            if (own.count == 0)
                continue;
            if (own.count > best.count || (own.count == best.count && own.priority < best.priority)) {
                best = own;
                shared = false;
            } else if (own.count == best.count && own.priority == best.priority) {
                shared = true;
            }
        }
        if (best.count > 0 && !shared)
            return best.at;
        return RivMath::RoundCoord((1.0 / double(ends.size())) * sum);
    }

    void bring(const Near& near) {
        const Id end = near.end;
        const Node place = commonPlace(near);
        for (const Id other : near.others) {
            if (net_.gone(other) || net_.at(other) == place)
                continue;
            const Node before = net_.at(other);
            moveTo(other, place);
            const Id first = firstOf(other);
            if (first == firstOf(end))
                continue;
            if (net_.degenerate(first) && !shrinksAway(first)) {
                moveTo(other, before);
                continue;
            }
            note(other);
            if (net_.degenerate(first))
                net_.remove(first);
            else
                net_.refit(first);
        }
        moveTo(end, place);
        note(end);
    }

    Id firstOf(Id node) const {
        while (!net_.isFirst(node))
            node = net_.previous(node);
        return node;
    }
    void moveTo(Id end, Node place) {
        if (net_.at(end) == place)
            return;
        net_.move(end, place);
        index(end);
        moved.push_back(net_.isFirst(end) ? end : net_.previous(end));
    }
    void note(Id node) const {
        if (changed_)
            changed_(net_.code(node));
    }

    void index(Id end) { ends_.add({net_.order(end), end, net_.at(end), net_.at(end)}); }

    LineNet& net_;
    const EndPara& para_;
    const Changed& changed_;
    const Found& found_;
    SegmentIndex ends_{16};
    std::vector<Id> others_;
};

} // namespace

void JoinNearEnds(LineNet& net, const EndPara& para, const Changed& changed, const Found& found, const Watch& watch) {
    net.index();
    EndJoiner joiner(net, para, changed, found);
    for (Id line = net.firstLine(); line != LineNet::none; line = net.nextLine(line)) {
        if (watch)
            watch(u"Ansluter..", net.code(line), net.passed(line));
        if (net.takesPart(line))
            joiner.work(line);
    }
    SplitWhereMoved(net, joiner.moved, changed, watch);
}

// ---- loose ends ----

namespace {

// Would the line turn back on itself if it went on from its node `inner` to the place?
bool foldsBack(const LineNet& net, Id end, Id inner, PointD place) {
    const Id beyond = net.next(inner) == end ? net.previous(inner) : net.next(inner);
    if (beyond == LineNet::none)
        return false;
    constexpr double arm = 100, least = 20;
    const PointD from = net.at(inner);
    const auto towards = [&](PointD to) { return RivMath::PointAlong(from, to, RivMath::Distance(from, to), arm); };
    return RivMath::Distance(towards(net.at(beyond)), towards(place)) < least;
}

// Does the end lie on the segment, or within the distance of it?
bool reaches(const LineNet& net, Id end, Id inner, Id segment, int distance) {
    const Id next = net.next(segment);
    for (const Id own : {end, inner})
        if (segment == own || next == own)
            return false;
    const Node at = net.at(end), from = net.at(inner), a = net.at(segment), b = net.at(next);
    if (a == at || b == at)
        return true;
    if (a == b)
        return false;
    const SegmentProjection e = project(at, a, b), n = project(from, a, b);
    const double across = std::abs(std::nearbyint(e.across));
    if (across > distance)
        return false;
    double along = e.along;
    if (across >= std::abs(std::nearbyint(n.across)) && n.along <= 0 && n.along >= -n.length) {
        along = n.along;
    } else if (n.along != e.along && n.across != e.across) {
        const double slope = (n.across - e.across) / (n.along - e.along);
        if (std::abs(slope) >= 0.5)
            along = -(n.across - slope * n.along) / slope;
    }
    PointD hit = PointD(a) + (along / e.length) * (PointD(a) - PointD(b));
    if (along > 0 || along < -e.length) {
        hit = along > 0 ? a : b;
        if (std::nearbyint(RivMath::Distance(at, hit)) > distance)
            return false;
    }
    return !foldsBack(net, end, inner, RivMath::RoundCoord(hit));
}

bool isLoose(const LineNet& net, Id end, int distance) {
    const Id inner = inwardOf(net, end);
    bool loose = inner != LineNet::none;
    if (loose)
        net.near(around(net.at(end), distance), [&](Id segment) {
            loose = !reaches(net, end, inner, segment, distance);
            return loose;
        });
    return loose;
}

// The first node from a loose end on where another node lies, no farther along the line than the length.
Id junction(const LineNet& net, Id end, double length) {
    const bool forward = net.isFirst(end);
    double sum = 0;
    for (Id node = end;;) {
        const Node before = net.at(node);
        node = forward ? net.next(node) : net.previous(node);
        if (node == LineNet::none || (sum += RivMath::DistanceInt(before, net.at(node))) > length)
            return LineNet::none;
        bool meets = false;
        const Node at = net.at(node);
        net.near(around(at, 0), [&](Id segment) {
            for (const Id other : {segment, net.next(segment)})
                meets |= other != node && net.at(other) == at;
            return !meets;
        });
        if (meets)
            return node;
    }
}

} // namespace

void FindLooseEnds(LineNet& net, const Found& found, const Watch& watch) {
    net.index();
    for (Id line = net.firstLine(); line != LineNet::none; line = net.nextLine(line)) {
        if (watch)
            watch(u"Dinglande noder..", net.code(line), net.passed(line));
        if (net.takesPart(line))
            for (const Id end : {line, net.last(line)})
                if (isLoose(net, end, 0))
                    found({net.code(end), false, net.at(end), net.at(inwardOf(net, end)), net.at(end),
                           QStringLiteral("Dinglande nod")});
    }
}

void ConnectLooseEnds(LineNet& net, int distance) {
    net.index();
    for (Id line = net.firstLine(); line != LineNet::none; line = net.nextLine(line))
        for (const bool atStart : {true, false}) {
            const Id end = atStart ? line : net.last(line);
            if (!isLoose(net, end, 0))
                continue;
            const Id inner = inwardOf(net, end);
            Id segment = LineNet::none;
            RivMath::Foot nearest;
            net.near(around(net.at(end), distance), [&](Id other) {
                for (const Id own : {end, inner})
                    if (other == own || net.next(other) == own)
                        return true;
                const RivMath::Foot foot = RivMath::FootOn(net.at(end), net.at(other), net.at(net.next(other)));
                if (foot.distance <= distance && (segment == LineNet::none || foot.distance < nearest.distance)) {
                    segment = other;
                    nearest = foot;
                }
                return true;
            });
            if (segment == LineNet::none)
                continue;
            const Node at = RivMath::RoundCoord(nearest.at);
            net.split(segment, at);
            net.move(end, at);
        }
}

namespace {

// False: there is no stub, or nothing is left of the line.
bool trim(LineNet& net, Id& first, const EndPara& para, const Changed& removed) {
    const Id last = net.last(first);
    const auto stub = [&](Id end) {
        return isLoose(net, end, para.endDistance) ? junction(net, end, para.stubLength) : LineNet::none;
    };
    const Id newFirst = stub(first), newLast = stub(last);
    if (newFirst == LineNet::none && newLast == LineNet::none)
        return false;
    const Id before = first;
    if (newFirst == last || newLast == first ||
        (newFirst != LineNet::none && newLast != LineNet::none && net.order(newFirst) >= net.order(newLast))) {
        if (!mayGo(net, first))
            return false;
        net.remove(first);
    } else {
        while (newFirst != LineNet::none && first != newFirst)
            first = net.dropFirst(first);
        for (Id end = last; newLast != LineNet::none && end != newLast;)
            end = net.dropLast(end);
        if (!net.degenerate(first)) {
            net.refit(first);
            return true;
        }
        net.remove(first);
    }
    if (removed)
        removed(net.code(before));
    return false;
}

} // namespace

void TrimStubs(LineNet& net, const EndPara& para, const Changed& removed, const Watch& watch) {
    net.index();
    for (Id line = net.firstLine(); line != LineNet::none; line = net.nextLine(line)) {
        if (watch)
            watch(u"Rensar linjestumpar..", net.code(line), net.passed(line));
        while (net.takesPart(line) && para.stubLength > 0 && trim(net, line, para, removed))
            ;
    }
}

// ---- lines that go on in each other ----

void JoinEndToEnd(std::vector<CheckedLine>& lines, const Changed& joined, const Watch& watch) {
    std::unordered_multimap<Node, size_t, NodeHash> ends;
    const auto endOf = [&](size_t line, bool atStart) {
        const Nodes& nodes = lines[line].nodes;
        return atStart ? nodes.front() : nodes[size_t(NodeEdit::previousReal(nodes, int(nodes.size())))];
    };
    for (size_t i = 0; i < lines.size(); ++i)
        for (const bool atStart : {true, false})
            ends.emplace(endOf(i, atStart), i);
    const auto forget = [&](Node at, size_t line) {
        const auto [from, to] = ends.equal_range(at);
        ends.erase(std::find_if(from, to, [&](const auto& end) { return end.second == line; }));
    };
    const auto joinAt = [&](size_t own, bool atStart) {
        const Node at = endOf(own, atStart);
        const auto [from, to] = ends.equal_range(at);
        if (std::distance(from, to) != 2)
            return false;
        const size_t other = from->second == own ? std::next(from)->second : from->second;
        if (other == own || lines[other].code != lines[own].code ||
            !sameOrNone(lines[own].attributes, lines[other].attributes))
            return false;
        const bool otherStart = endOf(other, true) == at;
        const Node far = endOf(other, !otherStart);
        forget(at, own);
        forget(at, other);
        forget(far, other);
        ends.emplace(far, own);
        NodeList a(lines[own].nodes.edit()), b(lines[other].nodes.edit());
        NodeEdit::stripMarkers(a);
        NodeEdit::stripMarkers(b);
        if (atStart)
            NodeEdit::reverse(a);
        if (!otherStart)
            NodeEdit::reverse(b);
        NodeEdit::Joiner joiner;
        joiner.add(lines[own].nodes);
        joiner.add(lines[other].nodes);
        a.assign(joiner.take());
        if (atStart && !otherStart)
            NodeEdit::reverse(a);
        if (saysNothing(lines[own].attributes))
            lines[own].attributes = std::move(lines[other].attributes);
        lines[own].changed();
        lines[own].refit = true;
        lines[other].nodes = {};
        return true;
    };
    for (size_t i = 0; i < lines.size(); ++i) {
        if (watch)
            watch(u"Kopplar ihop linjer..", lines[i].code, double(i) / double(lines.size()));
        while (!lines[i].nodes.empty() && endOf(i, true) != endOf(i, false) && (joinAt(i, true) || joinAt(i, false)))
            if (joined)
                joined(lines[i].code);
    }
    std::erase_if(lines, [](const CheckedLine& line) { return line.nodes.empty(); });
}

} // namespace Kontr1

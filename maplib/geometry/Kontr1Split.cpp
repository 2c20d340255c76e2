// Splitting lines where they cross and where others end on them.
#include "maplib/geometry/Kontr1.h"
#include "maplib/geometry/SegmentProjection.h"

namespace Kontr1 {

using Id = LineNet::Id;

namespace {

// Compares each segment with those after it. One that was bent on the way, since a node lies on whole units, is also
// compared with those before it: it may cross now what it only passed by.
class CrossingSplitter {
public:
    CrossingSplitter(LineNet& net, const Changed& changed, const Watch& watch, const char16_t* what)
        : net_(net), changed_(changed), watch_(watch), what_(what) {}

    void run() {
        for (Id line = net_.firstLine(); line != LineNet::none; line = net_.nextLine(line)) {
            if (!net_.takesPart(line))
                continue;
            if (watch_)
                watch_(what_, net_.code(line), net_.passed(line));
            for (Id node = line; net_.isSegment(node); node = net_.next(node)) {
                net_.index();
                walked_ = net_.order(node);
                examine(node, net_.isBent(node));
            }
        }
        settle({});
    }
    void settle(const std::vector<Id>& moved) {
        walked_ = std::numeric_limits<quint64>::max();
        bent_.insert(bent_.end(), moved.begin(), moved.end());
        while (!bent_.empty()) {
            const Id segment = bent_.back();
            bent_.pop_back();
            constexpr std::size_t now = 256; // now and then
            if (watch_ && bent_.size() % now == 0)
                watch_(what_, net_.code(segment), 1);
            net_.index();
            if (net_.isSegment(segment))
                examine(segment, true);
        }
    }

private:
    void examine(Id own, bool all) {
        for (bool again = true; again; all = true) {
            again = false;
            const Node end = net_.at(net_.next(own));
            const auto found = [&](Id other) {
                if (other != own && net_.takesPart(other))
                    net_.order(other) < net_.order(own) ? meet(other, own) : meet(own, other);
                return true;
            };
            net_.near(Box::of(net_.at(own), end), found, all ? 0 : net_.order(own));
            again = net_.at(net_.next(own)) != end; // it has got a node and is another segment now
        }
    }

    // `own` comes before `other`.
    void meet(Id own, Id other) {
        const Id ownEnd = net_.next(own), otherEnd = net_.next(other);
        if (other == ownEnd || own == otherEnd) // neighbours, which share that node
            return;
        const Node a = net_.at(own), b = net_.at(ownEnd), c = net_.at(other), d = net_.at(otherEnd);
        if (!Box::of(c, d).meets(Box::of(a, b)) || a == b || c == d)
            return;
        const auto split = [&](Id node) {
            if (net_.splitAt(node))
                note(node);
        };
        const bool atA = a == c || a == d, atB = b == c || b == d;
        if (atA || atB) {
            split(atA && !net_.isFirst(own) ? own : atB ? ownEnd : own);
            const bool atC = c == a || c == b, atD = d == a || d == b;
            split(atC && !net_.isFirst(other) ? other : atD ? otherEnd : other);
            return;
        }
        // Both on one side and farther away than a unit: nothing to do, and most are.
        const auto away = [way = PointD(b) - PointD(a), from = PointD(a)](PointD p) {
            return way.x * (p.y - from.y) - way.y * (p.x - from.x);
        };
        const double toC = away(c), toD = away(d), square = squareOf(a, b);
        if ((toC < 0) == (toD < 0) && toC * toC >= square && toD * toD >= square)
            return;
        const SegmentProjection pc = project(c, a, b), pd = project(d, a, b);
        if (pc.across == pd.across)
            return;
        const auto liesOn = [](const SegmentProjection& p) {
            return std::abs(p.across) < 1 && p.along < 0 && p.along > -p.length;
        };
        for (const Id node : {other, otherEnd})
            if (const SegmentProjection& p = node == other ? pc : pd; liesOn(p)) {
                const Node at = net_.at(node);
                split(node);
                cut(own, at);
                return;
            }
        if ((pc.across < 0) == (pd.across < 0) || pc.across == 0 || pd.across == 0)
            return;
        const double along = pc.along + (pd.along - pc.along) * pc.across / (pc.across - pd.across);
        if (along > 0 || along < -pc.length)
            return;
        if (along < 1 - pc.length || along > -1) {
            const Id node = along < 1 - pc.length ? ownEnd : own;
            cut(other, net_.at(node));
            split(node);
            return;
        }
        const Node at = RivMath::RoundCoord(PointD(a) + (along / pc.length) * (PointD(a) - PointD(b)));
        cut(other, at);
        cut(own, at);
    }

    void cut(Id segment, Node at) {
        const bool bends = at != net_.at(segment) && at != net_.at(net_.next(segment));
        const Id rest = net_.split(segment, at);
        if (rest == LineNet::none)
            return;
        note(rest);
        for (const Id half : {segment, rest})
            if (bends && net_.order(half) < walked_)
                bent_.push_back(half);
            else if (bends)
                net_.setBent(half);
    }

    void note(Id node) {
        if (changed_)
            changed_(net_.code(node));
    }

    LineNet& net_;
    const Changed& changed_;
    const Watch& watch_;
    const char16_t* const what_;
    quint64 walked_ = 0;   // where the walk stands
    std::vector<Id> bent_; // behind it
};

} // namespace

void SplitAtCrossings(LineNet& net, const Changed& changed, const Watch& watch) {
    net.index();
    CrossingSplitter(net, changed, watch, u"Korsade linje..").run();
}

void SplitWhereMoved(LineNet& net, const std::vector<Id>& segments, const Changed& changed, const Watch& watch) {
    net.index();
    CrossingSplitter(net, changed, watch, u"Ansluter..").settle(segments);
}

// ---- where lines end on others ----

std::optional<EndOn> endOn(Node end, Node inner, Node a, Node b, const EndPara& para) {
    if (a == end || b == end)
        return EndOn{end, 0};
    const int r = para.endDistance;
    const SegmentProjection e = project(end, a, b);
    double distance = std::abs(std::nearbyint(e.across));
    if (distance > r)
        return std::nullopt;
    const SegmentProjection n = project(inner, a, b);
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
        distance = std::nearbyint(RivMath::DistanceInt(end, vertex));
        return distance > r ? std::nullopt : std::optional(EndOn{vertex, distance});
    }
    const Node at = RivMath::RoundCoord(PointD(a) + (along / e.length) * (PointD(a) - PointD(b)));
    const double toA = RivMath::DistanceInt(at, a), toB = RivMath::DistanceInt(at, b);
    const Node nearer = toB < toA ? b : a;
    const bool take = toA != toB && std::min(toA, toB) <= para.vertexDistance && RivMath::DistanceInt(end, nearer) <= r;
    return EndOn{take ? nearer : at, distance};
}

namespace {

struct Hit {
    Id segment = LineNet::none;
    Node at;
    double distance = 0;
};

class EndSplitter {
public:
    EndSplitter(LineNet& net, const EndPara& para, const Changed& changed)
        : net_(net), para_(para), changed_(changed), tooShort_(net.size()) {
        constexpr double rounding = 2;
        for (Id line = net.firstLine(); line != LineNet::none; line = net.nextLine(line)) {
            double length = 0;
            for (Id node = line; net.isSegment(node); node = net.next(node))
                length += RivMath::DistanceInt(net.at(node), net.at(net.next(node)));
            if (length + rounding < 2.0 * para.endDistance)
                for (Id node = line; net.isSegment(node); node = net.next(node))
                    tooShort_[node] = true;
        }
    }

    void splitAt(Id end) {
        const Id inner = net_.isFirst(end) ? net_.next(end) : net_.previous(end);
        if (inner == LineNet::none)
            return;
        end_ = end;
        inner_ = inner;
        at_ = net_.at(end);
        innerAt_ = net_.at(inner);
        const int r = para_.endDistance;
        window_ = {at_.x - r, at_.y - r, at_.x + r, at_.y + r};
        walked_ = 0;
        net_.near(window_, [&](Id segment) {
            if (!(segment < tooShort_.size() && tooShort_[segment]) && net_.order(segment) >= walked_ &&
                net_.takesPart(segment))
                walk(segment);
            return true;
        });
    }

    std::vector<Id> bent; // segments

private:
    // From a segment that is near on along its line. Neighbouring segments that are hit hold one place, the nearest.
    void walk(Id segment) {
        std::optional<Hit> held;
        while (segment != LineNet::none && net_.isSegment(segment)) {
            walked_ = net_.order(segment) + 1;
            const Id next = net_.next(segment);
            const bool last = net_.isLast(next), near = Box::of(net_.at(segment), net_.at(next)).meets(window_);
            std::optional<Hit> hit = near ? test(segment) : std::nullopt;
            if (hit && held && held->distance < hit->distance)
                hit.reset();
            else if (hit)
                held = hit;
            if (held && (!hit || last)) {
                const Id rest = apply(*held);
                held.reset();
                if (rest != LineNet::none) { // a line of its own, which comes next
                    segment = rest;
                    continue;
                }
            }
            if (!near)
                return;
            segment = next;
        }
    }

    std::optional<Hit> test(Id segment) const {
        const Id next = net_.next(segment);
        for (const Id own : {end_, inner_})
            if (segment == own || next == own)
                return std::nullopt;
        const Node a = net_.at(segment), b = net_.at(next);
        if (a == at_ || b == at_)
            return Hit{segment, at_, 0};
        if (a == b || liesAside(at_, a, b, para_.endDistance + 1))
            return std::nullopt;
        const auto hit = endOn(at_, innerAt_, a, b, para_);
        return hit ? std::optional(Hit{segment, hit->at, hit->distance}) : std::nullopt;
    }

    // Not so near an end of the line that only a stump would be left.
    bool roomBeside(Id node, Node from, bool forward, int room) const {
        double length = 0;
        for (; node != LineNet::none && length < room; node = forward ? net_.next(node) : net_.previous(node)) {
            length += RivMath::DistanceInt(from, net_.at(node));
            from = net_.at(node);
        }
        return length >= room;
    }

    Id apply(const Hit& hit) {
        const Id next = net_.next(hit.segment);
        if ((hit.at == net_.at(hit.segment) && net_.isFirst(hit.segment)) ||
            (hit.at == net_.at(next) && net_.isLast(next)))
            return LineNet::none;
        if (!roomBeside(hit.segment, hit.at, false, para_.endDistance) ||
            !roomBeside(next, hit.at, true, para_.endDistance))
            return LineNet::none;
        const bool bends = hit.at != net_.at(hit.segment) && hit.at != net_.at(next);
        const Id rest = net_.split(hit.segment, hit.at);
        if (rest == LineNet::none)
            return rest;
        if (bends)
            bent.insert(bent.end(), {hit.segment, rest});
        if (changed_)
            changed_(net_.code(rest));
        return rest;
    }

    LineNet& net_;
    const EndPara& para_;
    const Changed& changed_;
    std::vector<bool> tooShort_; // by segment: no place on its line is far enough from both ends
    Id end_ = 0, inner_ = 0;
    Node at_, innerAt_;
    Box window_;
    quint64 walked_ = 0; // segments before are done with
};

} // namespace

std::vector<Id> SplitAtLineEnds(LineNet& net, const EndPara& para, const Changed& changed, const Watch& watch) {
    net.index();
    EndSplitter splitter(net, para, changed);
    for (Id line = net.firstLine(); line != LineNet::none; line = net.nextLine(line)) {
        if (watch)
            watch(u"Delar vid linjeslut..", net.code(line), net.passed(line));
        for (const bool first : {true, false}) {
            net.index();
            splitter.splitAt(first ? line : net.last(line));
        }
    }
    return std::move(splitter.bent);
}

} // namespace Kontr1

#include "maplib/geometry/Kontr2.h"

#include "maplib/geom/LinePieces.h"
#include "maplib/geom/RivMath.h"

namespace Kontr2 {

quint32 Neighbours::add(const Nodes& line, const AttributeRecords* says) {
    const quint32 number = quint32(gone_.size());
    gone_.push_back(false);
    says_.push_back(says);
    NodeEdit::eachSegment(line, [&](Node a, Node b, bool) {
        const quint32 segment = segments_.push({a, b, number});
        index_.add({segment, segment, a, b});
    });
    return number;
}

void Neighbours::remove(quint32 line) {
    gone_[line] = true;
}

namespace {

struct Stretch {
    double from, to;
};

// Pieces of a unit and less are not worth a line.
void cover(std::vector<Stretch>& open, Stretch covered, double length) {
    constexpr double least = 1;
    std::vector<Stretch> left;
    for (const Stretch& stretch : open) {
        const Stretch before{stretch.from, std::min(stretch.to, covered.from)},
            after{std::max(stretch.from, covered.to), stretch.to};
        for (const Stretch& rest : {before, after})
            if (rest.to - rest.from > least && rest.from < length - least)
                left.push_back(rest);
    }
    open = std::move(left);
}

} // namespace

class OverlapCutter {
public:
    OverlapCutter(double tolerance, const Neighbours& others, quint32 own, const AttributeRecords& says)
        : tolerance_(tolerance), others_(others), own_(own), says_(says), any_(saysNothing(says)) {}

    void add(Node a, Node b, bool up) {
        const double length = RivMath::DistanceInt(a, b);
        if (tolerance_ > 0 && length == 0)
            return;
        const RivMath::Frame frame(a, b);
        std::vector<Stretch> open{{0, length}};
        bool whole = true; // nothing of it is covered
        const int reach = int(std::ceil(tolerance_));
        const Box box = Box::of(a, b);
        others_.index_.near({box.x0 - reach, box.y0 - reach, box.x1 + reach, box.y1 + reach},
                            [&](const SegmentIndex::Entry& entry) {
                                const auto& other = others_.segments_[entry.id];
                                if (other.line == own_ || others_.gone_[other.line] || !counts(other.line))
                                    return true;
                                if ((other.a == a && other.b == b) || (other.a == b && other.b == a)) {
                                    open.clear();
                                    whole = false;
                                } else if (const auto covered = coveredBy(frame, length, other.a, other.b)) {
                                    cover(open, *covered, length);
                                    whole = false;
                                }
                                return !open.empty();
                            });
        covered_ |= !whole;
        if (whole)
            return pieces_.add(a, b, up);
        const auto at = [&](double along) {
            return along <= 0 ? a : along >= length ? b : RivMath::RoundCoord(frame.FrameToWorld({along, 0}));
        };
        for (const Stretch& stretch : open)
            if (const Node from = at(stretch.from), to = at(stretch.to); from != to)
                pieces_.add(from, to, up);
    }

    std::optional<std::vector<Nodes>> take() {
        if (!covered_)
            return std::nullopt;
        std::vector<Nodes> pieces = pieces_.take();
        // The start of a ring does not split a piece.
        if (pieces.size() > 1 && pieces.back().back() == pieces.front().front()) {
            NodeEdit::Joiner joiner;
            joiner.add(pieces.back());
            joiner.add(pieces.front());
            pieces.back() = joiner.take();
            pieces.erase(pieces.begin());
        }
        return pieces;
    }

private:
    bool counts(quint32 other) const { return any_ || (others_.says_[other] && saysAll(*others_.says_[other], says_)); }

    // Where the segment from p to q lies beside that of the frame, less than 45 degrees to it.
    std::optional<Stretch> coveredBy(const RivMath::Frame& frame, double length, Node from, Node to) const {
        if (tolerance_ <= 0)
            return std::nullopt;
        PointD p = frame.WorldToFrame(from), q = frame.WorldToFrame(to);
        if (p.x > q.x)
            std::swap(p, q);
        if (p.x == q.x || q.x <= 1 || p.x >= length - 1 || (p.y > tolerance_ && q.y > tolerance_) ||
            (p.y < -tolerance_ && q.y < -tolerance_))
            return std::nullopt;
        const double slope = (q.y - p.y) / (q.x - p.x);
        const Stretch covered{std::max(p.x, 0.0), std::min(q.x, length)};
        const double y0 = p.y + slope * (covered.from - p.x), y1 = p.y + slope * (covered.to - p.x),
                     along = covered.to - covered.from;
        constexpr double least = 2;
        if (along <= least || std::abs(y0) > tolerance_ || std::abs(y1) > tolerance_ || along <= std::abs(y1 - y0))
            return std::nullopt;
        return covered;
    }

    double tolerance_;
    const Neighbours& others_;
    quint32 own_;
    const AttributeRecords& says_;
    const bool any_;
    NodeEdit::Pieces pieces_;
    bool covered_ = false;
};

std::optional<std::vector<Nodes>> CutOverlaps(const Nodes& line, double tolerance, const Neighbours& others,
                                              quint32 own, const AttributeRecords& says) {
    OverlapCutter cutter(tolerance, others, own, says);
    NodeEdit::eachSegment(line, [&](Node a, Node b, bool up) { cutter.add(a, b, up); });
    return cutter.take();
}

} // namespace Kontr2

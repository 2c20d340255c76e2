#include "maplib/store/Filtrera.h"

#include "maplib/geom/RivMath.h"

#include <numbers>

namespace Filtrera {

namespace {

enum class Verdict { Keep, Remove, Spike };

// The walk over a line's nodes; removed ones are only marked until its end.
class Pass {
public:
    Pass(NodeList& nodes, const TFilterPara& para) : nodes_(nodes), para_(para), kept_(size_t(nodes.size()), true) {}

    void run() {
        for (int p1 = 0; p1 >= 0;) {
            const int p2 = next(p1), p3 = p2 < 0 ? -1 : next(p2);
            if (p3 < 0)
                break;
            // Nodes beside a marker stay.
            if (const int marker = nodes_[p1].isMarker()   ? p1
                                   : nodes_[p2].isMarker() ? p2
                                   : nodes_[p3].isMarker() ? p3
                                                           : -1;
                marker >= 0) {
                p1 = next(marker);
                offset_ = 0;
                continue;
            }
            switch (test(nodes_[p1], nodes_[p2], nodes_[p3])) {
            case Verdict::Keep:
                p1 = p2;
                break;
            case Verdict::Spike:
                kept_[size_t(p2)] = false;
                if (const int before = previous(p1); before >= 0)
                    p1 = before;
                break;
            case Verdict::Remove:
                kept_[size_t(p2)] = false;
                break;
            }
        }
        nodes_.keep(kept_);
        close();
    }

private:
    int next(int i) const {
        while (++i < nodes_.size())
            if (kept_[size_t(i)])
                return i;
        return -1;
    }
    int previous(int i) const {
        while (--i >= 0)
            if (kept_[size_t(i)])
                return i;
        return -1;
    }

    Verdict test(Node p1, Node p2, Node p3) {
        const double d12 = RivMath::DistanceInt(p1, p2), d13 = RivMath::DistanceInt(p1, p3);
        const double a = RivMath::Bearing(p1, p2), b = RivMath::Bearing(p1, p3);
        if (para_.method == TFilterPara::Jenks) {
            double turn = std::abs(a - RivMath::Bearing(p2, p3)) * 180 / std::numbers::pi;
            if (turn > 270)
                turn = std::abs(turn - 360);
            return d12 >= para_.tolerance1 && d13 >= para_.tolerance2 && turn >= para_.angleLimit ? Verdict::Keep
                                                                                                  : Verdict::Remove;
        }
        if (spike(p1, p2, p3, d12))
            return Verdict::Spike;
        offset_ = (para_.addDistances ? offset_ : 0) + std::sin(a - b) * d12;
        if (std::abs(offset_) <= para_.tolerance1)
            return Verdict::Remove;
        offset_ = 0;
        return Verdict::Keep;
    }

    // Both legs, cut to the shorter one's length, end close to each other.
    bool spike(Node p1, Node p2, Node p3, double d12) const {
        const double d23 = RivMath::DistanceInt(p2, p3), leg = std::min(d12, d23);
        const Node a = d12 > leg ? RivMath::PointAlongInt(p2, p1, d12, leg) : p1;
        const Node b = d23 > leg ? RivMath::PointAlongInt(p2, p3, d23, leg) : p3;
        const double width = RivMath::DistanceInt(a, b);
        return width < para_.tolerance2 && 2 * leg > width + 2;
    }

    // The node that closes a ring is tested as well; without it the ring begins at its second node.
    void close() {
        for (Verdict verdict = Verdict::Spike; verdict == Verdict::Spike;) {
            const int last = nodes_.size() - 1;
            if (last < 3 || nodes_[0] != nodes_[last] || nodes_[1].isMarker() || nodes_[last - 1].isMarker())
                return;
            verdict = test(nodes_[last - 1], nodes_[last], nodes_[1]);
            if (verdict == Verdict::Keep)
                return;
            nodes_.erase(0);
            nodes_.set(nodes_.size() - 1, nodes_[0]);
        }
    }

    NodeList& nodes_;
    const TFilterPara& para_;
    std::vector<bool> kept_;
    double offset_ = 0; // of removed nodes from the chord, added up
};

struct Farthest {
    size_t node = 0;
    double distance = -1;
};

Farthest farthest(const Nodes& nodes, size_t from, size_t to) {
    Farthest best{from, -1};
    const double c = RivMath::Bearing(nodes[from], nodes[to]);
    for (size_t i = from + 1; i <= to; ++i) {
        const double distance = std::abs(std::sin(c - RivMath::Bearing(nodes[from], nodes[i]))) *
                                RivMath::DistanceInt(nodes[from], nodes[i]);
        if (distance > best.distance)
            best = {i, distance};
    }
    return best;
}

// Appends what stays of real nodes after the first one; the last stays.
void douglasStretch(const Nodes& nodes, const TFilterPara& para, Nodes& result) {
    const size_t last = nodes.size() - 1;
    std::vector<size_t> ends{last};
    for (size_t anchor = 0; anchor < last;) {
        size_t end = last;
        if (!para.addDistances) {
            end = ends.back();
            ends.pop_back();
        }
        for (Farthest f; end > anchor + 1 && (f = farthest(nodes, anchor, end)).distance >= para.tolerance1 / 2;) {
            ends.push_back(end);
            end = f.node;
        }
        result.push_back(nodes[end]);
        anchor = end;
    }
}

} // namespace

void filterPass(NodeList& nodes, const TFilterPara& para) {
    if (nodes.size() > 2)
        Pass(nodes, para).run();
}

Nodes douglasPeucker(const Nodes& nodes, const TFilterPara& para) {
    // Nodes that carry markers stay, with their markers.
    Nodes result, stretch;
    for (size_t i = 0; i < nodes.size(); ++i) {
        stretch.push_back(nodes[i]);
        if (nodes[i].isMarker() || result.empty()) {
            result.push_back(nodes[i]);
            if (nodes[i].isMarker())
                stretch.pop_back();
        } else if (i + 1 == nodes.size() || nodes[i + 1].isMarker()) {
            douglasStretch(stretch, para, result);
            stretch = {nodes[i]};
        }
    }
    return result;
}

void filter(Nodes& nodes, const TFilterPara& para, bool ring) {
    if (para.method != TFilterPara::Douglas) {
        NodeList list(nodes);
        filterPass(list, para);
    } else if (!ring) {
        nodes = douglasPeucker(nodes, para);
    }
}

} // namespace Filtrera

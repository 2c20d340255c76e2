#include "maplib/store/AreaShapes.h"

#include "maplib/geom/NodeEdit.h"
#include "maplib/geom/RivMath.h"

#include <polyclipping/clipper.hpp>

#include <cmath>

namespace AreaShapes {

namespace {

Box boxOf(const Nodes& nodes) {
    Box box;
    for (Node node : nodes)
        box.add(node);
    return box;
}

Box boxOf(const Rings& rings) {
    return rings.empty() ? Box{} : boxOf(rings.front());
}

Box grown(Box box, int margin) {
    return {box.x0 - margin, box.y0 - margin, box.x1 + margin, box.y1 + margin};
}

template <class Visit> void eachSegment(const Rings& rings, Visit visit) {
    for (const Nodes& ring : rings)
        for (size_t i = 0; i + 1 < ring.size(); ++i)
            visit(ring[i], ring[i + 1]);
}

// Where a segment passes a height. One that ends there counts as ending just above it.
std::optional<double> passes(double y, Node a, Node b) {
    if ((a.y > y) == (b.y > y))
        return std::nullopt;
    return (y - a.y) / (double(b.y) - a.y) * (double(b.x) - a.x) + a.x;
}

bool crossesRightOf(Node at, Node a, Node b) {
    const auto x = passes(at.y, a, b);
    return x && std::nearbyint(*x) >= at.x;
}

bool insideExact(const Rings& rings, PointD p) {
    bool odd = false;
    eachSegment(rings, [&](Node a, Node b) {
        if (const auto x = passes(p.y, a, b))
            odd ^= *x >= p.x;
    });
    return odd;
}

// Decided by a node that does not lie on the other ring.
bool ringInside(const Ring& ring, const Ring& outer) {
    const Box& box = outer.box();
    for (const Node node : ring.nodes) {
        if (node.isMarker())
            continue;
        if (!box.contains(node))
            return false;
        bool odd = false, on = false;
        const Node* last = nullptr;
        for (const Node& next : outer.nodes) {
            if (next.isMarker())
                continue;
            if (last) {
                odd ^= crossesRightOf(node, *last, next);
                on |= Box::of(*last, next).contains(node) && RivMath::FootOn(node, *last, next).distance == 0;
            }
            last = &next;
        }
        if (!on)
            return odd;
    }
    return true;
}

} // namespace

Rings ringsOf(const Area& area) {
    Rings rings;
    for (const Ring& ring : area.rings) {
        rings.emplace_back();
        std::copy_if(ring.nodes.begin(), ring.nodes.end(), std::back_inserter(rings.back()),
                     [](Node n) { return !n.isMarker(); });
    }
    return rings;
}

std::vector<qint32> crossings(const Rings& rings, qint32 y) {
    std::vector<qint32> xs;
    eachSegment(rings, [&](Node a, Node b) {
        if (const auto x = passes(y, a, b))
            xs.push_back(qint32(std::nearbyint(*x)));
    });
    std::sort(xs.begin(), xs.end());
    // In and out at one place is a touch.
    std::vector<qint32> result;
    for (qint32 x : xs)
        if (!result.empty() && result.back() == x)
            result.pop_back();
        else
            result.push_back(x);
    return result;
}

bool inside(const Rings& rings, Node at) {
    bool odd = false;
    eachSegment(rings, [&](Node a, Node b) { odd ^= crossesRightOf(at, a, b); });
    return odd;
}

bool inside(const Area& area, Node at) {
    bool odd = false;
    for (const Ring& ring : area.rings) {
        const Node* last = nullptr;
        for (const Node& node : ring.nodes)
            if (!node.isMarker()) {
                odd ^= last && crossesRightOf(at, *last, node);
                last = &node;
            }
    }
    return odd;
}

double distanceToBoundary(const Rings& rings, Node at) {
    double best = std::numeric_limits<double>::max();
    eachSegment(rings, [&](Node a, Node b) { best = std::min(best, RivMath::FootOn(at, a, b).distance); });
    return best;
}

// ---- label points ----

namespace {

struct Stretch {
    qint32 from = 0, to = 0;
};

// The k-th stretch that all three lines have in common; a line with fewer uses its first.
std::optional<Stretch> commonStretch(const std::array<std::vector<qint32>, 3>& lines, size_t k) {
    Stretch common{std::numeric_limits<qint32>::min(), std::numeric_limits<qint32>::max()};
    bool any = false;
    for (const auto& xs : lines) {
        if (xs.size() < 2)
            return std::nullopt;
        const bool has = 2 * k + 1 < xs.size();
        any |= has;
        const size_t i = has ? 2 * k : 0;
        common.from = std::max(common.from, xs[i]);
        common.to = std::min(common.to, xs[i + 1]);
    }
    return any ? std::optional(common) : std::nullopt;
}

std::optional<Node> roomAtHeight(const Rings& rings, qint32 y) {
    const std::array lines{crossings(rings, y - 1), crossings(rings, y), crossings(rings, y + 1)};
    for (size_t k = 0; const auto common = commonStretch(lines, k); ++k) {
        if (common->to - common->from <= 3)
            continue;
        const Node at{common->from + (common->to - common->from) / 2, y};
        const bool above = inside(rings, {at.x, y - 2}), below = inside(rings, {at.x, y + 2});
        return Node{at.x, above == below ? y : above ? y - 1 : y + 1};
    }
    return std::nullopt;
}

bool hasRoom(const Rings& rings, Node at) {
    for (qint32 y : {at.y - 1, at.y, at.y + 1}) {
        const auto xs = crossings(rings, y);
        bool in = false;
        for (size_t i = 0; i + 1 < xs.size(); i += 2)
            in |= at.x >= xs[i] && at.x <= xs[i + 1];
        if (!in)
            return false;
    }
    return true;
}

} // namespace

std::optional<Node> innerPoint(const Rings& rings, std::optional<Node> given) {
    if (rings.empty() || rings.front().size() < 3)
        return std::nullopt;
    if (given && hasRoom(rings, *given))
        return given;
    const Box box = boxOf(rings);
    const qint32 middle = qint32((qint64(box.y0) + box.y1) >> 1);
    if (const auto at = roomAtHeight(rings, middle))
        return at;
    // Farther from the middle the heights are tried less densely, so that a large thin area takes no time.
    for (qint32 d = 1; middle - d > box.y0 && middle + d < box.y1; d += 1 + d / 256)
        for (qint32 y : {middle - d, middle + d})
            if (const auto at = roomAtHeight(rings, y))
                return at;
    return std::nullopt;
}

// ---- regrouping ----

namespace {

qint64 width(const Ring& ring) {
    return ring.box().empty() ? -1 : qint64(ring.box().x1) - ring.box().x0;
}

void group(std::vector<Ring> rings, std::vector<std::vector<Ring>>& areas) {
    const size_t own = areas.size();
    areas.emplace_back();
    areas[own].push_back(std::move(rings.front()));
    rings.erase(rings.begin());
    while (!rings.empty()) {
        // The widest that is left, with what lies inside it. Inside a hole lie other areas.
        std::vector<Ring> next;
        next.push_back(std::move(rings.front()));
        rings.erase(rings.begin());
        const bool hole = ringInside(next.front(), areas[own].front());
        for (size_t i = 0; i < rings.size();)
            if (ringInside(rings[i], next.front())) {
                next.push_back(std::move(rings[i]));
                rings.erase(rings.begin() + qsizetype(i));
            } else {
                ++i;
            }
        if (hole) {
            areas[own].push_back(std::move(next.front()));
            next.erase(next.begin());
        }
        if (!next.empty())
            group(std::move(next), areas);
    }
}

} // namespace

void widestFirst(std::vector<Ring>& rings) {
    const auto widest =
        std::max_element(rings.begin(), rings.end(), [](const Ring& a, const Ring& b) { return width(a) < width(b); });
    if (widest != rings.end())
        std::rotate(rings.begin(), widest, widest + 1);
}

std::vector<std::vector<Ring>> regroup(std::vector<Ring> rings) {
    std::erase_if(rings, [](const Ring& ring) { return ring.nodes.size() < 3; });
    std::vector<std::vector<Ring>> areas;
    if (rings.empty())
        return areas;
    std::stable_sort(rings.begin(), rings.end(), [](const Ring& a, const Ring& b) { return width(a) > width(b); });
    group(std::move(rings), areas);
    return areas;
}

// ---- clipping a line ----

namespace {

// Does the stretch from p to q run along a boundary? Nearly parallel to it and nowhere farther than the tolerance.
bool alongBoundary(const std::vector<Segment>& boundary, PointD p, PointD q) {
    const PointD middle = 0.5 * (p + q), way = q - p;
    for (const Segment& s : boundary) {
        const PointD ab = s.b - s.a;
        const double across = std::abs(way.x * ab.y - way.y * ab.x), along = std::abs(way.x * ab.x + way.y * ab.y);
        if (across < 0.5 * along && RivMath::FootOn(middle, s.a, s.b).distance <= nearBoundary)
            return true;
    }
    return false;
}

class Pieces {
public:
    void start(PointD at, bool up) {
        nodes_ = {RivMath::RoundCoord(at)};
        if (up)
            nodes_.push_back({0, Node::gapMarker});
    }
    void add(Node node) {
        if (nodes_.back() != node)
            nodes_.push_back(node);
    }
    void finish(PointD at, std::vector<Nodes>& pieces) {
        const Node end = RivMath::RoundCoord(at);
        const int last = NodeEdit::previousReal(nodes_, int(nodes_.size()));
        if (nodes_[size_t(last)] == end)
            nodes_.resize(size_t(last) + 1);
        else
            nodes_.push_back(end);
        const Box box = boxOf(nodes_);
        const bool tiny = nodes_.size() == 2 && box.x1 - box.x0 <= nearBoundary && box.y1 - box.y0 <= nearBoundary;
        if (nodes_.size() > 1 && !tiny)
            pieces.push_back(std::move(nodes_));
        nodes_.clear();
    }

private:
    Nodes nodes_;
};

} // namespace

ClippedLine clipLine(const Nodes& line, const Rings& rings, Side edge) {
    ClippedLine result;
    Pieces piece;
    std::optional<bool> side; // of the piece that is being built
    bool up = false;
    std::vector<Segment> boundary;
    std::vector<double> breaks;
    for (int i = 0, next; (next = NodeEdit::nextReal(line, i)) >= 0; i = next) {
        const PointD a = line[size_t(i)], b = line[size_t(next)], way = b - a;
        const double square = way.x * way.x + way.y * way.y;
        for (int m = i + 1; m < next; ++m)
            up ^= line[size_t(m)].y == Node::gapMarker;
        if (square == 0)
            continue;
        const Box box = grown(Box::of(line[size_t(i)], line[size_t(next)]), nearBoundary + 1);
        // The side can change where the segment crosses a boundary and where one begins or ends to run beside it.
        boundary.clear();
        breaks = {0, 1};
        eachSegment(rings, [&](Node c, Node d) {
            if (!Box::of(c, d).meets(box))
                return;
            boundary.push_back({c, d});
            const PointD cd = PointD(d) - PointD(c), ac = PointD(c) - a;
            const double det = way.x * cd.y - way.y * cd.x;
            if (det != 0) {
                const double t = (ac.x * cd.y - ac.y * cd.x) / det, u = (ac.x * way.y - ac.y * way.x) / det;
                if (t > 0 && t < 1 && u >= 0 && u <= 1)
                    breaks.push_back(t);
            }
            for (Node end : {c, d})
                if (const RivMath::Foot f = RivMath::FootOn(end, a, b);
                    f.distance <= nearBoundary && f.along > 0 && f.along < 1)
                    breaks.push_back(f.along);
        });
        std::sort(breaks.begin(), breaks.end());
        for (size_t k = 0; k + 1 < breaks.size(); ++k) {
            const PointD p = a + breaks[k] * way, q = a + breaks[k + 1] * way;
            if (RivMath::Distance(p, q) < 0.5 && breaks.size() > 2)
                continue;
            const bool in = alongBoundary(boundary, p, q) ? edge == Side::Inside : insideExact(rings, 0.5 * (p + q));
            if (side != in) {
                if (side)
                    piece.finish(p, *side ? result.inside : result.outside);
                piece.start(p, up);
                side = in;
            }
        }
        piece.add(line[size_t(next)]);
        for (size_t m = size_t(next) + 1; m < line.size() && line[m].isMarker(); ++m)
            if (line[m].y == Node::gapMarker)
                piece.add(line[m]);
    }
    if (side)
        piece.finish(line[size_t(NodeEdit::previousReal(line, int(line.size())))],
                     *side ? result.inside : result.outside);
    if (result.outside.empty() && !result.inside.empty())
        result.side = Side::Inside;
    else if (!result.outside.empty() && !result.inside.empty())
        result.side = Side::Across;
    return result;
}

// ---- cutting and joining areas ----

namespace {

using ClipperLib::Path;
using ClipperLib::Paths;

Path toPath(const Nodes& ring) {
    Path path;
    for (size_t i = 0; i + 1 < ring.size(); ++i)
        path.emplace_back(ring[i].x, ring[i].y);
    return path;
}

Nodes toRing(const Path& path) {
    Nodes ring;
    for (const auto& p : path)
        if (const Node node{qint32(p.X), qint32(p.Y)}; ring.empty() || ring.back() != node)
            ring.push_back(node);
    if (!ring.empty() && !NodeEdit::closed(ring))
        ring.push_back(ring.front());
    return ring;
}

// Thinner than the tolerance everywhere: the trace of a boundary that was digitised twice.
bool sliver(const Path& path) {
    Path outer = path;
    if (!ClipperLib::Orientation(outer))
        ClipperLib::ReversePath(outer);
    ClipperLib::ClipperOffset offset;
    offset.AddPath(outer, ClipperLib::jtMiter, ClipperLib::etClosedPolygon);
    Paths left;
    offset.Execute(left, -nearBoundary / 2.0);
    return left.empty();
}

void collect(const ClipperLib::PolyNode& node, std::vector<Rings>& areas) {
    for (const ClipperLib::PolyNode* outer : node.Childs) {
        const bool area = !sliver(outer->Contour);
        Rings rings{toRing(outer->Contour)};
        for (const ClipperLib::PolyNode* hole : outer->Childs) {
            if (!sliver(hole->Contour))
                rings.push_back(toRing(hole->Contour));
            collect(*hole, areas);
        }
        if (area && rings.front().size() > 3)
            areas.push_back(std::move(rings));
    }
}

bool combine(ClipperLib::ClipType type, const Rings& a, const Rings& b, std::vector<Rings>& areas) {
    ClipperLib::Clipper clipper;
    clipper.PreserveCollinear(true); // neighbours share these nodes
    for (const Nodes& ring : a)
        clipper.AddPath(toPath(ring), ClipperLib::ptSubject, true);
    for (const Nodes& ring : b)
        clipper.AddPath(toPath(ring), ClipperLib::ptClip, true);
    ClipperLib::PolyTree tree;
    if (!clipper.Execute(type, tree, ClipperLib::pftEvenOdd, ClipperLib::pftEvenOdd))
        return false;
    collect(tree, areas);
    return true;
}

// `rings` with its boundary laid on that of `to` wherever it runs within the tolerance, node on node.
Rings aligned(const Rings& rings, const Rings& to) {
    const Box near = grown(boxOf(to), nearBoundary), own = grown(boxOf(rings), nearBoundary);
    std::vector<std::pair<Node, Node>> edges;
    eachSegment(to, [&](Node a, Node b) {
        if (Box::of(a, b).meets(own))
            edges.emplace_back(a, b);
    });
    const auto snapped = [&](Node node) {
        if (!near.contains(node))
            return node;
        double nearest = nearBoundary;
        Node best = node;
        for (const auto& [a, b] : edges)
            if (const double d = RivMath::DistanceInt(node, a); d <= nearest) {
                nearest = d;
                best = a;
            }
        if (best != node || nearest == 0)
            return best;
        for (const auto& [a, b] : edges) {
            if (node.x < std::min(a.x, b.x) - nearBoundary || node.x > std::max(a.x, b.x) + nearBoundary)
                continue;
            if (const RivMath::Foot f = RivMath::FootOn(node, a, b); f.distance <= nearest) {
                nearest = f.distance;
                best = RivMath::RoundCoord(PointD(a) + f.along * (PointD(b) - PointD(a)));
            }
        }
        return best;
    };
    Rings result;
    for (const Nodes& ring : rings) {
        Nodes moved;
        for (Node node : ring)
            moved.push_back(snapped(node));
        Nodes full;
        for (size_t i = 0; i + 1 < moved.size(); ++i) {
            const Node a = moved[i], b = moved[i + 1];
            full.push_back(a);
            const Box box = grown(Box::of(a, b), nearBoundary);
            // Corners of the other boundary that this edge passes by.
            std::vector<std::pair<double, Node>> passed;
            if (near.meets(box))
                for (const auto& [corner, end] : edges)
                    if (box.contains(corner) && corner != a && corner != b)
                        if (const RivMath::Foot f = RivMath::FootOn(corner, a, b);
                            f.distance <= nearBoundary && f.along > 0 && f.along < 1)
                            passed.emplace_back(f.along, corner);
            std::sort(passed.begin(), passed.end(), [](const auto& p, const auto& q) { return p.first < q.first; });
            for (const auto& [along, corner] : passed)
                if (full.back() != corner)
                    full.push_back(corner);
        }
        if (!full.empty())
            full.push_back(full.front());
        result.push_back(std::move(full));
    }
    return result;
}

} // namespace

CutAreas cut(const Rings& area, const Rings& by) {
    CutAreas result;
    if (area.empty() || by.empty())
        return result;
    const Rings tool = aligned(by, area);
    result.ok = combine(ClipperLib::ctIntersection, area, tool, result.inside) &&
                combine(ClipperLib::ctDifference, area, tool, result.outside);
    if (result.inside.empty())
        result.side = Side::Outside;
    else
        result.side = result.outside.empty() ? Side::Inside : Side::Across;
    return result;
}

std::optional<std::vector<Rings>> cutToBox(const Rings& area, const Box& box) {
    const Rings edge{{{box.x0, box.y0}, {box.x1, box.y0}, {box.x1, box.y1}, {box.x0, box.y1}, {box.x0, box.y0}}};
    std::vector<Rings> pieces;
    return combine(ClipperLib::ctIntersection, area, edge, pieces) ? std::optional(std::move(pieces)) : std::nullopt;
}

std::optional<Rings> merge(const Rings& a, const Rings& b) {
    if (a.empty() || b.empty() || !grown(boxOf(a), nearBoundary).meets(boxOf(b)))
        return std::nullopt;
    std::vector<Rings> areas;
    if (!combine(ClipperLib::ctUnion, a, aligned(b, a), areas) || areas.size() != 1)
        return std::nullopt;
    return areas.front();
}

// ---- back to areas ----

// An anchor outside its area gets a place inside, and the label's flags say that it was moved.
static void placeAnchor(Area& area) {
    for (TAttriRec& record : area.attributes) {
        if (inside(area, record.anchor))
            continue;
        const Rings rings = ringsOf(area);
        if (record.style[0] <= 30)
            record.style[0] += 32;
        record.anchor = innerPoint(rings).value_or(rings.front().front());
    }
}

static Area toArea(const Rings& rings, const AttributeRecords& attributes) {
    Area area;
    for (const Nodes& ring : rings)
        area.rings.emplace_back(ring);
    area.attributes = attributes;
    return area;
}

std::vector<Area> areasOf(const std::vector<Rings>& pieces, const AttributeRecords& attributes) {
    std::vector<Area> areas;
    for (const Rings& rings : pieces) {
        areas.push_back(toArea(rings, attributes));
        placeAnchor(areas.back());
    }
    // One of them goes on as the area that was: its label counts as placed.
    const auto holdsAnchor = [&](const Area& area) {
        return attributes.empty() || area.attributes.front().anchor == attributes.front().anchor;
    };
    if (!areas.empty() && std::none_of(areas.begin(), areas.end(), holdsAnchor))
        for (size_t i = 0; i < attributes.size(); ++i)
            areas.front().attributes[i].style[0] = attributes[i].style[0];
    return areas;
}

} // namespace AreaShapes

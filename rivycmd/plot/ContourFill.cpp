#include "rivycmd/plot/ContourFill.h"

#include "maplib/draw/ScanLines.h"
#include "rivycmd/plot/Plotface.h"

#include <polyclipping/clipper.hpp>

namespace {

using ClipperLib::IntPoint;
using ClipperLib::Path;
using ClipperLib::Paths;

constexpr double micrometre = 0.001; // mm: what the figures here count

// The strokes of an area from its boundary inward. Each covers the ground up to the next one, so an area narrower than
// that is done. What no further stroke fits in is hatched with the pen of the last one.
struct Stroke {
    double inset, pen, spacing; // micrometres; the spacing is that of a hatch
};
constexpr Stroke strokes[]{{80, 254, 224},    {208, 508, 478},    {464, 1016, 986},
                           {976, 2032, 2002}, {2000, 2032, 2002}, {3024, 5080, 5050}};
constexpr double core = 5584; // inset of what the last one leaves
constexpr std::size_t levels = std::size(strokes);

PointD millimetres(const IntPoint& p) {
    return PointD(double(p.X), double(p.Y)) * micrometre;
}

// Without the points that lie within `tolerance` of the line between their neighbours.
Path thinned(const Path& ring, double tolerance) {
    Path kept;
    for (std::size_t i = 0; i < ring.size(); ++i) {
        const IntPoint &b = ring[i], &c = ring[i + 1 < ring.size() ? i + 1 : 0];
        if (kept.empty()) {
            kept.push_back(b);
            continue;
        }
        const IntPoint& a = kept.back();
        const double x = double(c.X - a.X), y = double(c.Y - a.Y), length = std::hypot(x, y), bx = double(b.X - a.X),
                     by = double(b.Y - a.Y);
        const bool between = bx * x + by * y >= 0 && std::hypot(bx, by) <= length + tolerance;
        // Short steps only: a bend that is passed over at every point would be lost.
        constexpr double reach = 1500;
        if (!between || length > reach || std::abs(bx * y - by * x) > tolerance * length)
            kept.push_back(b);
    }
    return kept;
}

// Each an outer ring with its holes.
std::vector<Paths> partsOf(const ClipperLib::PolyTree& tree) {
    std::vector<Paths> all;
    for (const ClipperLib::PolyNode* node = tree.GetFirst(); node; node = node->GetNext()) {
        if (node->IsHole())
            continue;
        all.push_back({node->Contour});
        for (const ClipperLib::PolyNode* hole : node->Childs)
            all.back().push_back(hole->Contour);
    }
    return all;
}

// The area as far as it lies in the window.
std::vector<Paths> parts(const Paths& rings, const Segment* window = nullptr) {
    ClipperLib::Clipper clipper;
    clipper.AddPaths(rings, ClipperLib::ptSubject, true);
    if (window) {
        const auto at = [](double x, double y) {
            return IntPoint(std::llround(x / micrometre), std::llround(y / micrometre));
        };
        const auto& [a, b] = *window;
        clipper.AddPath({at(a.x, a.y), at(b.x, a.y), at(b.x, b.y), at(a.x, b.y)}, ClipperLib::ptClip, true);
    }
    ClipperLib::PolyTree tree;
    clipper.Execute(window ? ClipperLib::ctIntersection : ClipperLib::ctUnion, tree, ClipperLib::pftEvenOdd,
                    ClipperLib::pftEvenOdd);
    return partsOf(tree);
}

std::vector<Paths> inset(const Paths& area, double by) {
    ClipperLib::ClipperOffset offset;
    for (const Path& ring : area)
        offset.AddPath(thinned(ring, std::abs(by) / 16), ClipperLib::jtMiter, ClipperLib::etClosedPolygon);
    ClipperLib::PolyTree tree;
    offset.Execute(tree, -by);
    return partsOf(tree);
}

void setPen(double width) {
    Plotface::SetLineWidth(width * micrometre);
}

void stroke(const Paths& area) {
    for (const Path& ring : area) {
        Plotface::MoveTo(millimetres(ring.front()));
        for (std::size_t i = 1; i < ring.size(); ++i)
            Plotface::LineTo(millimetres(ring[i]));
        Plotface::LineTo(millimetres(ring.front()));
    }
}

// Strokes along the longer side. Neighbours whose ends lie side by side are joined, so that the pen goes to and fro.
void hatch(const Paths& area, double spacing) {
    ClipperLib::IntPoint least = area[0][0], greatest = least;
    for (const IntPoint& p : area[0]) {
        least = {std::min(least.X, p.X), std::min(least.Y, p.Y)};
        greatest = {std::max(greatest.X, p.X), std::max(greatest.Y, p.Y)};
    }
    const double width = double(greatest.X - least.X), height = double(greatest.Y - least.Y);
    const bool tall = height > width;
    const double across = std::min(width, height);
    constexpr double mostRows = 100'000; // no paper is that large
    spacing = std::max(spacing, across / mostRows);
    const double first = double(tall ? least.X : least.Y) + std::min(spacing, across) / 2;
    ScanLines lines;
    for (const Path& ring : area) {
        std::vector<QPointF> points;
        for (const IntPoint& p : ring)
            points.emplace_back(double(tall ? p.Y : p.X), (double(tall ? p.X : p.Y) - first) / spacing);
        lines.addRing(points);
    }
    struct Interval {
        double from, to;
    };
    std::vector<std::pair<int, std::vector<Interval>>> rows;
    lines.rows(-1, qint32(across / spacing) + 2, [&](qint32 row, const double* x, const double* last) {
        rows.push_back({row, {}});
        for (; x + 1 < last; x += 2)
            if (x[1] - x[0] >= 1)
                rows.back().second.push_back({x[0], x[1]});
    });
    const auto point = [&](double along, int row) {
        const double place = row * spacing + first;
        return (tall ? PointD(place, along) : PointD(along, place)) * micrometre;
    };
    // One interval of each line at a time, there and back again.
    bool left = true;
    for (std::size_t pass = 0; left; ++pass) {
        left = false;
        std::optional<std::pair<double, int>> at; // where the pen is
        for (std::size_t i = 0; i < rows.size(); ++i) {
            const auto& [row, intervals] = rows[pass % 2 ? rows.size() - 1 - i : i];
            if (pass >= intervals.size()) {
                at.reset();
                continue;
            }
            left |= pass + 1 < intervals.size();
            auto [from, to] = intervals[pass];
            if (at && std::abs(at->first - to) < std::abs(at->first - from))
                std::swap(from, to);
            const bool joined = at && std::abs(at->second - row) == 1 && std::abs(at->first - from) <= spacing;
            joined ? Plotface::LineTo(point(from, row)) : Plotface::MoveTo(point(from, row));
            Plotface::LineTo(point(to, row));
            at = {to, row};
        }
    }
}

// `area` lies at the inset of `level`; the strokes before it have covered what is around it. A hatch begins at the
// stroke before, so that nothing stays open between its ends and a slanting boundary.
void fillInside(const Paths& area, std::size_t level) {
    const bool last = level + 1 == levels;
    const std::vector<Paths> inner = inset(area, (last ? core : strokes[level + 1].inset) - strokes[level].inset);
    if (inner.empty() && level > 0) {
        const Stroke& before = strokes[level - 1];
        setPen(before.pen);
        for (const Paths& part : inset(area, before.inset - strokes[level].inset))
            hatch(part, before.spacing);
        return;
    }
    setPen(strokes[level].pen);
    stroke(area);
    if (last)
        hatch(area, strokes[level].spacing);
    else
        for (const Paths& part : inner)
            fillInside(part, level + 1);
}

class PenScope {
public:
    PenScope() {
        Plotface::SetLineCap(1);
        Plotface::SetLineJoin(1);
    }
    ~PenScope() {
        Plotface::SetLineWidth(width_);
        Plotface::SetLineCap(cap_);
        Plotface::SetLineJoin(join_);
    }
    PenScope(const PenScope&) = delete;
    PenScope& operator=(const PenScope&) = delete;

private:
    const double width_ = Plotface::pen().width.value;
    const int cap_ = Plotface::pen().cap.value, join_ = Plotface::pen().join.value;
};

std::vector<Paths> areas(const ContourFill::Rings& rings, const Segment& window) {
    Paths all;
    bool outside = false;
    for (const std::vector<PointD>& ring : rings) {
        Path path;
        for (const PointD p : ring) {
            path.emplace_back(std::llround(p.x / micrometre), std::llround(p.y / micrometre));
            outside |= !Plotface::InClipWindow(p);
        }
        if (path.size() >= 3)
            all.push_back(std::move(path));
    }
    return all.empty() ? std::vector<Paths>() : parts(all, outside ? &window : nullptr);
}

} // namespace

void ContourFill::Fill(const Rings& rings, const Segment& window) {
    const PenScope pen;
    for (const Paths& area : areas(rings, window)) {
        const std::vector<Paths> inner = inset(area, strokes[0].inset);
        if (inner.empty()) {
            setPen(strokes[0].pen);
            stroke(area);
            hatch(area, strokes[0].spacing);
        }
        for (const Paths& part : inner)
            fillInside(part, 0);
    }
}

void ContourFill::Hatch(const Rings& rings, const Segment& window, double spacing) {
    const PenScope pen;
    for (const Paths& area : areas(rings, window))
        hatch(area, spacing / micrometre);
}

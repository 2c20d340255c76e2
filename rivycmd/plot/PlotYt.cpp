#include "rivycmd/plot/PlotYt.h"

#include "rivycmd/plot/ContourFill.h"
#include "rivycmd/plot/Plotface.h"

#include <vector>

namespace {

using Ring = std::vector<PointD>;

// The ring cut at one side of the window: x (or y) at `edge`, `sign` 1 keeps what is greater. Where it leaves the
// window it runs along the edge, which the even-odd rule of the fill does not see.
Ring cut(const Ring& ring, double PointD::*axis, double edge, int sign) {
    Ring kept;
    const auto inside = [&](PointD p) { return (p.*axis - edge) * sign >= 0; };
    for (size_t i = 0; i < ring.size(); ++i) {
        const PointD a = ring[i ? i - 1 : ring.size() - 1], b = ring[i];
        if (inside(a) != inside(b)) {
            PointD crossing = a + (b - a) * ((edge - a.*axis) / (b.*axis - a.*axis));
            crossing.*axis = edge;
            kept.push_back(crossing);
        }
        if (inside(b))
            kept.push_back(b);
    }
    return kept;
}

Ring clipped(const Ring& ring) {
    const Plotface::State& s = Plotface::state();
    if (std::all_of(ring.begin(), ring.end(), Plotface::InClipWindow))
        return ring;
    Ring kept = cut(ring, &PointD::x, s.clipLeast.x, 1);
    kept = cut(kept, &PointD::x, s.clipGreatest.x, -1);
    kept = cut(kept, &PointD::y, s.clipLeast.y, 1);
    return cut(kept, &PointD::y, s.clipGreatest.y, -1);
}

void fill(const std::vector<Ring>& rings) {
    Plotface::State& s = Plotface::state();
    if (!s.driver)
        return;
    s.driver->StrokePath();
    const Segment window{s.clipLeast, s.clipGreatest};
    const AnvParaType& para = s.para;
    if (para.format == AnvParaType::HpGl && !para.hpgl2) {
        constexpr double spacing = 0.3; // mm
        return ContourFill::Hatch(rings, window, spacing);
    }
    size_t points = 0;
    for (const Ring& ring : rings)
        points += ring.size();
    if (points >= size_t(para.maxPoints))
        return ContourFill::Fill(rings, window);
    s.filling = true;
    bool any = false;
    for (const Ring& whole : rings) {
        const Ring ring = clipped(whole);
        if (ring.size() < 3)
            continue;
        Plotface::MoveTo(ring.front());
        for (size_t i = 1; i < ring.size(); ++i)
            Plotface::LineTo(ring[i]);
        Plotface::LineTo(ring.front());
        any = true;
    }
    if (any)
        Plotface::FillPath();
    s.filling = false;
}

} // namespace

void PlotYt::FillHook(PolygonOp op, double x, double y) {
    static std::vector<Ring> rings;
    if (op == PolygonOp::Fill) {
        fill(rings);
        rings.clear();
        return;
    }
    if (op == PolygonOp::OuterStart)
        rings.clear();
    if (op != PolygonOp::Node || rings.empty())
        rings.emplace_back();
    const PointD p = PointD(x, y) * Plotface::state().mmPerUnit;
    constexpr double micrometre = 0.001;
    Ring& ring = rings.back();
    if (ring.empty() || std::abs(p.x - ring.back().x) >= micrometre || std::abs(p.y - ring.back().y) >= micrometre)
        ring.push_back(p);
}

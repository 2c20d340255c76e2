#include "maplib/draw/RitaYta.h"

#include "maplib/draw/RitaLinj.h"
#include "maplib/draw/RitaText.h"
#include "maplib/draw/ScanLines.h"
#include "maplib/draw/StreckAn.h"
#include "maplib/state/RivData.h"
#include "maplib/store/MapStore.h"
#include "maplib/symbology/LagraMan.h"

#include <QPolygonF>
#include <cmath>

namespace RitaYta {

State& state() {
    thread_local State only;
    return only;
}

namespace {

void setColor(const TManerPen& pen) {
    Grafikli::SetColor(pen.Color, pen.Cmyk);
    Grafikli::SetOverprint(pen.Overprint);
}

void setStroke(const TManerPen& pen) {
    Grafikli::SetLineWidthMm(pen.Width * RivData::SymbolFactors()[2]);
    Grafikli::SetLineCap(pen.Cap);
    Grafikli::SetLineJoin(pen.Join);
}

Grafikli::Rings ringsOf(const Area& area) {
    Grafikli::Rings rings;
    rings.reserve(area.rings.size());
    for (const Ring& ring : area.rings) {
        auto& nodes = rings.emplace_back();
        nodes.reserve(ring.nodes.size());
        for (const Node& node : ring.nodes)
            if (!node.isMarker())
                nodes.emplace_back(node.x, node.y);
    }
    return rings;
}

bool inView(const Box& box) {
    const auto window = Grafikli::Shows().window;
    if (!window)
        return true;
    const double border = state().style.Pen[2].Width * RivData::SymbolFactors()[2] / RivData::UnitMm();
    const double reach = border + 2 * Grafikli::GetScale(); // its smooth edge is a pixel wider
    return box.x1 + reach >= window->x0 && box.x0 - reach <= window->x1 && box.y1 + reach >= window->y0 &&
           box.y0 - reach <= window->y1;
}

// ---- hatch ----

// Hatch lines are level lines y = k * spacing of a frame of their own: the map seen along its diagonals, then with its
// axes swapped.
struct Frame {
    bool swap, diagonal;
    QPointF turned(QPointF p) const { // its own inverse
        return diagonal ? QPointF((p.x() + p.y()) * M_SQRT1_2, (p.x() - p.y()) * M_SQRT1_2) : p;
    }
    QPointF swapped(QPointF p) const { return swap ? QPointF(p.y(), p.x()) : p; }
    QPointF operator()(QPointF p) const { return swapped(turned(p)); }
    QPointF back(QPointF p) const { return turned(swapped(p)); }
};

// The rows and columns of the hatch mask, counted outward from the map's origin.
int maskIndex(double k, int count) {
    const int index = int(std::fmod(std::abs(std::trunc(k)), count));
    return k < 0 ? count - 1 - index : index;
}

void hatch(const Grafikli::Rings& rings, bool swap, bool diagonal) {
    const TManerDef& style = state().style;
    const int count = style.HatchCount, rowBytes = (count + 7) / 8;
    const double spacing = style.HatchSpacing / RivData::UnitMm() * RivData::SymbolFactors()[2];
    const Visible shows = Grafikli::Shows();
    if (count <= 0 || !(spacing >= shows.finest) || int(style.HatchMask.size()) < count * rowBytes)
        return;
    const Frame frame{swap, diagonal};
    auto bit = [&](int row, int column) { return style.HatchMask[row * rowBytes + column / 8] >> (column % 8) & 1; };

    ScanLines scan;                                                // in the frame, with y in spacings
    double top = 1e18, bottom = -1e18, left = 1e18, right = -1e18; // x in spacings too
    std::vector<QPointF> nodes;
    for (const auto& ring : rings) {
        nodes.clear();
        for (QPointF p : ring) {
            p = frame(p);
            nodes.emplace_back(p.x(), p.y() / spacing);
            top = std::min(top, nodes.back().y());
            bottom = std::max(bottom, nodes.back().y());
            left = std::min(left, p.x() / spacing);
            right = std::max(right, p.x() / spacing);
        }
        scan.addRing(nodes);
    }
    if (shows.window) {
        const Box& w = *shows.window;
        QPolygonF corners;
        for (QPointF corner : {QPointF(w.x0, w.y0), QPointF(w.x1, w.y0), QPointF(w.x0, w.y1), QPointF(w.x1, w.y1)})
            corners += frame(corner) / spacing;
        const QRectF seen = corners.boundingRect().adjusted(-1, -1, 1, 1);
        top = std::max(top, seen.top());
        bottom = std::min(bottom, seen.bottom());
        left = std::max(left, seen.left());
        right = std::min(right, seen.right());
    }
    if (!(top <= bottom && left <= right) || std::abs(top) > 2e9 || std::abs(bottom) > 2e9)
        return;
    // A plot of a map with one object far away would never end.
    constexpr double mostLines = 1e6, mostDots = 1e8;
    if (bottom - top > mostLines || (style.HatchDots && (bottom - top) * (right - left) > mostDots)) {
        Grafikli::Missing(QStringLiteral("Ytan är för stor för sitt mönster."));
        return;
    }

    scan.rows(qint32(std::floor(top)), qint32(std::ceil(bottom)), [&](qint32 k, const double* x, const double* end) {
        const int row = maskIndex(k, count);
        bool any = false;
        for (int column = 0; column < count; ++column)
            any = any || bit(row, column);
        if (!any)
            return;
        const double y = k * spacing;
        auto stroke = [&](double from, double to) {
            const QPointF a = frame.back({from, y}), b = frame.back({to, y});
            Grafikli::MoveToReal(a.x(), a.y());
            Grafikli::LineToReal(b.x(), b.y());
        };
        for (; x + 1 < end; x += 2) {
            if (!style.HatchDots) {
                stroke(x[0], x[1]);
                continue;
            }
            // Neighbouring dots run together into one stroke.
            const qint64 last = qint64(std::floor(std::min(x[1] / spacing, right)));
            for (qint64 c = qint64(std::ceil(std::max(x[0] / spacing, left))); c <= last; ++c) {
                if (!bit(row, maskIndex(double(c), count)))
                    continue;
                const qint64 first = c;
                while (c < last && bit(row, maskIndex(double(c + 1), count)))
                    ++c;
                if (c > first) {
                    stroke(double(first) * spacing, double(c) * spacing);
                } else {
                    const QPointF dot = frame.back({double(c) * spacing, y});
                    Grafikli::DrawDot(dot.x(), dot.y());
                }
            }
        }
    });
}

void drawHatch(const Grafikli::Rings& rings) {
    switch (state().style.HatchKind) {
    case 0:
        return hatch(rings, false, false);
    case 1:
        return hatch(rings, true, false);
    case 2:
        hatch(rings, false, false);
        return hatch(rings, true, false);
    case 3:
        return hatch(rings, false, true);
    case 4:
        return hatch(rings, true, true);
    case 5:
        hatch(rings, false, true);
        return hatch(rings, true, true);
    }
}

void drawBorder(const Grafikli::Rings& rings) {
    for (const auto& ring : rings) {
        if (ring.empty())
            continue;
        Grafikli::MoveToReal(ring.front().x(), ring.front().y());
        for (size_t i = 1; i < ring.size(); ++i)
            Grafikli::LineToReal(ring[i].x(), ring[i].y());
    }
}

// `hole`: the rings are a hole that is drawn by erasing, but its border is drawn.
void drawParts(const Grafikli::Rings& rings, bool hole) {
    const State& s = state();
    const TManerDef& style = s.style;
    for (const auto& ring : rings) {
        if (ring.empty()) {
            Grafikli::Missing(QStringLiteral("Yt fel "));
            return;
        }
    }
    const bool all = s.part == Part::All;
    if (s.hatches) {
        if (style.Underlay && (all || s.part == Part::Underlay)) {
            if (all) {
                setColor(style.Pen[1]);
                Grafikli::SetFillColors(-1, 0);
            }
            Grafikli::FillPolygon(rings);
            if (all)
                setColor(style.Pen[0]);
        }
        if (all || s.part == Part::Fill) {
            if (all)
                setStroke(style.Pen[0]);
            drawHatch(rings);
        }
    } else if (all || s.part == Part::Fill) {
        if (all)
            Grafikli::SetColorPair(style.Pen[0].Color, style.Pen[1].Color);
        Grafikli::FillPolygon(rings, s.rows);
    }
    if (!style.Border || !(all || s.part == Part::Border))
        return;
    const int mode = Grafikli::GetPenMode();
    if (hole && mode == 0)
        Grafikli::SetPenMode(1);
    if (all) {
        setColor(style.Pen[2]);
        setStroke(style.Pen[2]);
    }
    drawBorder(rings);
    if (all)
        setColor(style.Pen[0]);
    if (hole && mode == 0)
        Grafikli::SetPenMode(mode);
}

} // namespace

void SetAreaStyle(const TManerDef& definition, int part) {
    State& s = state();
    if (&definition != &s.style)
        s.style = definition;
    const TManerDef& style = s.style;
    const bool cmyk = Grafikli::state().cmyk;
    s.rows = Grafikli::solidRows;
    if (!cmyk && style.PatternKind == 8 && style.Pattern.size() >= 8)
        std::copy_n(style.Pattern.begin(), 8, s.rows.begin());
    else if (!cmyk)
        s.rows.fill(3);
    s.hatches = (s.hatchAsLines || cmyk) && style.HatchLines;
    if (s.hatches) {
        setStroke(style.Pen[0]);
        if (part == 0 && style.Pen[1].Color != 0)
            s.rows.fill(0);
        else if (part == 1)
            s.rows = Grafikli::solidRows;
    }
    if (part < 0 || part > 2)
        return;
    setColor(style.Pen[part]);
    if (part == 2)
        setStroke(style.Pen[2]);
    else if (!s.hatches && part == 0)
        Grafikli::SetColorPair(style.Pen[0].Color, style.Pen[1].Color);
}

void SelectAreaCode(int code) {
    if (const TManerDef* definition = LagraMan::GetDefinition(ObjectType::Area, code))
        SetAreaStyle(*definition, 0);
}

void DrawArea(const Area& area) {
    if (!area.rings.empty() && inView(area.box()))
        drawParts(ringsOf(area), false);
}

void DrawAreaCode(int code, int part, bool allParts) {
    State& s = state();
    if (allParts)
        SelectAreaCode(code);
    else if (part == 1 && !s.hatches)
        return;
    s.part = allParts ? Part::All : part == 2 ? Part::Border : part == 1 ? Part::Underlay : Part::Fill;
    for (const Area& area : mapStore().areas(code))
        DrawArea(area);
    s.part = Part::All;
}

double AreaByScanlines(const Area& area) {
    ScanLines scan;
    double polygon = 0; // the same by the polygon formula, for areas of too many rows
    const Grafikli::Rings rings = ringsOf(area);
    for (size_t r = 0; r < rings.size(); ++r) {
        const auto& ring = rings[r];
        if (ring.empty())
            return 0;
        scan.addRing(ring);
        double twice = 0;
        for (size_t i = 0; i < ring.size(); ++i) {
            const QPointF &a = ring[i], &b = ring[i + 1 < ring.size() ? i + 1 : 0];
            twice += (a.x() - ring[0].x()) * (b.y() - ring[0].y()) - (b.x() - ring[0].x()) * (a.y() - ring[0].y());
        }
        polygon += (r == 0 ? 1 : -1) * std::abs(twice) / 2;
    }
    if (rings.empty())
        return 0;
    if (scan.crossings() > 2e7)
        return polygon;
    double sum = 0;
    const Box& box = area.box();
    scan.rows(box.y0, box.y1, [&](qint32, const double* x, const double* end) {
        for (; x + 1 < end; x += 2)
            sum += std::nearbyint(x[1]) - std::nearbyint(x[0]);
    });
    return sum;
}

void DrawAreaSample(const TManerDef& definition, qint32 x0, qint32 y0, qint32 x1, qint32 y1) {
    SetAreaStyle(definition, 0);
    const TManerDef& style = state().style;
    const Grafikli::Rings frame{{QPointF(x0, y0), QPointF(x1, y0), QPointF(x1, y1), QPointF(x0, y1), QPointF(x0, y0)}};
    if (Grafikli::state().cmyk) {
        drawParts(frame, false);
        return;
    }
    if (state().hatches && style.PatternKind == 8 && style.Pattern.size() >= 8)
        std::copy_n(style.Pattern.begin(), 8, state().rows.begin());
    Grafikli::SetColorPair(style.Pen[0].Color, style.Pen[1].Color);
    Grafikli::FillPolygon(frame, state().rows);
    if (style.Border) {
        SetAreaStyle(definition, 2);
        drawBorder(frame);
    }
}

} // namespace RitaYta

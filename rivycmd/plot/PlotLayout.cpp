#include "rivycmd/plot/PlotLayout.h"

#include "maplib/draw/Grafikli.h"
#include "maplib/draw/RitaText.h"
#include "maplib/draw/StateScope.h"
#include "maplib/state/Meny.h"
#include "maplib/state/RivData.h"
#include "maplib/symbology/LagraMan.h"
#include "platform/base/Numbers.h"
#include "rivycmd/plot/PlotError.h"
#include "rivycmd/plot/Plotface.h"

#include <cmath>

using Plotface::para;

namespace {

constexpr double thin = 0.1; // mm, of all lines but the frame's
constexpr Cmyk black{0, 0, 0, 100};
constexpr int layoutPen = 7;
enum Alignment { TopLeft = 1, BaseLeft = 7, BaseCentre = 8 };

// Points are map units, lengths millimetres on the finished paper.
double units(double mm) {
    const Plotface::State& s = Plotface::state();
    return mm / (s.mmPerUnit * s.postScriptRatio);
}
double ofMap(double mm) { // as the drawing layer counts them: at the map's scale
    return units(mm) * RivData::UnitMm();
}

void stroke(PointD a, PointD b) {
    Grafikli::MoveToReal(a.x, a.y);
    Grafikli::LineToReal(b.x, b.y);
}

void setPen(double mm, const Cmyk& colour, int number, int cap) {
    Grafikli::SetLineWidthMm(ofMap(mm));
    Grafikli::SetLineCap(cap);
    Grafikli::SetLineJoin(0);
    Grafikli::SetColor(7, colour);
    Plotface::SetPenNumber(number);
}

// The map's text code 0 lends its font, and has its own look again afterwards.
class LayoutText {
public:
    LayoutText(const QString& text, double heightMm, const Cmyk& colour)
        : definition_(*LagraMan::GetDefinition(ObjectType::Text, 0)), before_(definition_), colour_(colour) {
        definition_.Height = float(ofMap(heightMm));
        definition_.Font = QStringLiteral("0");
        definition_.Italic = definition_.Bold = definition_.Underline = definition_.StylePrefix = false;
        definition_.LineBreak = '\0';
        text_.placement.text = text.left(LagraTxt::maxText);
    }
    ~LayoutText() { definition_ = before_; }
    LayoutText(const LayoutText&) = delete;
    LayoutText& operator=(const LayoutText&) = delete;

    double width() const { return RitaText::TextWidth(text_, text_.placement.text); }
    void draw(PointD at, bool upright, Alignment alignment) const {
        constexpr int far = 1000;
        const Node place = RivMath::RoundCoord(at);
        MapText text = text_;
        RitaText::SetTextPlacement(text, place, upright ? Node{place.x + far, place.y} : Node{place.x, place.y - far},
                                   !upright, false, false, alignment);
        setPen(thin, colour_, layoutPen, 1);
        RitaText::DrawTextPlain(text);
    }

private:
    MapText text_;
    TManerDef& definition_;
    const TManerDef before_;
    const Cmyk colour_;
};

// Multiples of `step` metres from one place on the ground to another.
std::vector<double> multiples(double from, double to, double step) {
    constexpr double rounding = 0.01; // m
    std::vector<double> all;
    for (double i = std::ceil((std::min(from, to) - rounding) / step); i * step <= std::max(from, to) + rounding; ++i)
        all.push_back(i * step);
    return all;
}

struct Grid { // metres on the ground
    std::vector<double> east, north;
};
Grid gridOf(const MapRect& window, double step) {
    const PointD a = RivData::ToWorld({window.x0, window.y0}), b = RivData::ToWorld({window.x1, window.y1});
    return {multiples(a.x, b.x, step), multiples(a.y, b.y, step)};
}
double xOf(double east) {
    return RivData::ToInternal({east, 0}).x;
}
double yOf(double north) {
    return RivData::ToInternal({0, north}).y;
}

MapRect widened(const MapRect& rect, double by) {
    return {rect.x0 - by, rect.y0 - by, rect.x1 + by, rect.y1 + by};
}

// Strokes with flat ends that reach over the corners: those are square in every format.
void drawFrame(const MapRect& f) {
    setPen(para().frameWidth, para().frameColour, para().framePen, 0);
    const double half = units(para().frameWidth) / 2, corner = units(para().frameCorner);
    const auto side = [&](PointD a, PointD b) {
        const PointD along = (b - a) * (1 / std::max(RivMath::Distance(a, b), 1e-9)), over = along * half;
        if (!para().frameCornersOnly)
            return stroke(a - over, b + over);
        stroke(a - over, a + along * corner);
        stroke(b + over, b - along * corner);
    };
    side({f.x0, f.y0}, {f.x1, f.y0});
    side({f.x1, f.y0}, {f.x1, f.y1});
    side({f.x1, f.y1}, {f.x0, f.y1});
    side({f.x0, f.y1}, {f.x0, f.y0});
}

void drawTicks(const MapRect& f) {
    const double half = units(para().frameWidth) / 2, beside = units(0.5), base = half * 0.75;
    const Grid grid = gridOf(Plotface::state().window, 1000);
    const auto label = [&](double metres, PointD at, bool upright, double room) {
        const LayoutText text(Numbers::formatFixed(metres / 1000, 0), 0.75 * para().frameWidth, para().tickColour);
        if (text.width() <= room)
            text.draw(at, upright, BaseLeft);
    };
    const auto pen = [] { setPen(thin, para().tickColour, para().tickPen, 0); };
    for (const double east : grid.east)
        for (const double y : {f.y0, f.y1}) {
            const double x = xOf(east);
            pen();
            stroke({x, y - half}, {x, y + half});
            label(east, {x + beside, y + base}, true, f.x1 - x - beside);
        }
    for (const double north : grid.north)
        for (const double x : {f.x0, f.x1}) {
            const double y = yOf(north);
            pen();
            stroke({x - half, y}, {x + half, y});
            label(north, {x + base, y - beside}, false, y - beside - f.y0);
        }
}

void drawCrosses(const MapRect& window, const MapRect& paper) {
    const Grid grid = gridOf(window, para().crossSpacing);
    setPen(thin, black, layoutPen, 0);
    if (para().crossSize > para().crossSpacing * 1000 / para().scale) {
        for (const double east : grid.east)
            stroke({xOf(east), window.y0}, {xOf(east), window.y1});
        for (const double north : grid.north)
            stroke({window.x0, yOf(north)}, {window.x1, yOf(north)});
    } else {
        const double arm = units(para().crossSize) / 2;
        const auto inside = [&](PointD a, PointD b) {
            if (Segment s{a, b}; RivMath::ClipSegment(s, {window.x0, window.y0}, {window.x1, window.y1}))
                stroke(s.a, s.b);
        };
        for (const double north : grid.north) {
            if (Meny::AbortRequested())
                throw PlotError(QStringLiteral("Plottningen avbröts"));
            for (const double east : grid.east) {
                const PointD at(xOf(east), yOf(north));
                inside(at - PointD(arm, 0), at + PointD(arm, 0));
                inside(at - PointD(0, arm), at + PointD(0, arm));
            }
        }
    }
    if (!para().crossLabels)
        return;
    constexpr double height = 3;
    const double left = paper.x0 + units(7 + para().margin),
                 top = paper.y0 + units(4 + height + para().margin + (para().title.isEmpty() ? 0 : 10));
    std::optional<double> before; // one that would run into its neighbour is left out
    const auto label = [&](double metres, double at, double from, double to, const auto& place) {
        const LayoutText text(Numbers::formatFixed(metres, 0), height, black);
        const double width = text.width();
        if (width >= to - from)
            return;
        at = std::clamp(at, from + width / 2, to - width / 2);
        if (before && std::abs(at - *before) < width + units(1))
            return;
        before = at;
        place(text, at);
    };
    for (const double north : grid.north)
        label(north, yOf(north), window.y0, window.y1, [&](const LayoutText& text, double y) {
            text.draw({left, y}, false, BaseCentre);
        });
    before.reset();
    for (const double east : grid.east)
        label(east, xOf(east), window.x0, window.x1, [&](const LayoutText& text, double x) {
            text.draw({x, top}, true, BaseCentre);
        });
}

void drawTitle(const QString& name, const MapRect& paper) {
    const bool postScript = para().format == AnvParaType::PostScript;
    const LayoutText text(name + u' ' + para().title, postScript ? 1.5 : 5, black);
    text.draw({paper.x0 + units(6 + para().margin), paper.y0 + units((postScript ? 4 : 3) + para().margin)}, true,
              TopLeft);
}

void drawMarks(const MapRect& paper) {
    setPen(thin, black, layoutPen, 0);
    const double arm = units(3);
    const MapRect at = widened(paper, -units(4 + para().margin));
    for (const double x : {at.x0, at.x1})
        for (const double y : {at.y0, at.y1}) {
            stroke({x - arm, y}, {x + arm, y});
            stroke({x, y - arm}, {x, y + arm});
        }
}

} // namespace

void PlotLayout::Check() {
    constexpr double closest = 0.1; // mm
    if (para().crosses && para().crossSpacing * 1000 / para().scale < closest)
        throw PlotError(QStringLiteral("Kryssen ligger tätare än 0,1 mm på pappret."));
}

void PlotLayout::Draw(const QString& name) {
    Plotface::State& s = Plotface::state();
    if (s.driver)
        s.driver->BeginLayout();
    const bool clipping = std::exchange(s.clipping, false);
    const double k = s.mmPerUnit;
    const MapRect paper{s.paper.x0 / k, s.paper.y0 / k, s.paper.x1 / k, s.paper.y1 / k};
    Plotface::SetGrey(100);
    Grafikli::SetOverprint(false);
    if (para().frame) {
        const MapRect frame = widened(s.window, units(para().frameOffset));
        drawFrame(frame);
        if (para().ticks)
            drawTicks(frame);
    }
    if (para().crosses)
        drawCrosses(s.window, paper);
    if (!para().title.isEmpty())
        drawTitle(name, paper);
    if (para().registrationMarks)
        drawMarks(paper);
    if (s.driver)
        s.driver->StrokePath();
    s.clipping = clipping;
}

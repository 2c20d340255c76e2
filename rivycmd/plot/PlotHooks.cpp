#include "rivycmd/plot/PlotHooks.h"

#include "maplib/draw/DrawFonts.h"
#include "maplib/draw/Grafikli.h"
#include "rivycmd/plot/PlotYt.h"
#include "rivycmd/plot/Plotface.h"

#include <cmath>

namespace {

constexpr double fillPen = 0.1; // mm, around filled figures

PointD paper(double x, double y) {
    return PointD(x, y) * Plotface::state().mmPerUnit;
}
PointD paper(QPointF p) {
    return paper(p.x(), p.y());
}

// Letters that the map's own strokes lack, for devices without fonts. A pen that cannot fill goes round them.
void fillLetters(const TextRun& run) {
    constexpr double fine = 1000;
    const QPointF along = run.baseRight - run.baseLeft, up = run.topLeft - run.baseLeft;
    const double em = std::hypot(up.x(), up.y()) * DrawFonts::emOfHeight / fine;
    const QTransform toMap = QTransform()
                                 .translate(run.baseLeft.x(), run.baseLeft.y())
                                 .rotateRadians(std::atan2(along.y(), along.x()))
                                 .scale(em, em);
    Grafikli::Rings rings;
    for (const QPolygonF& letter :
         DrawFonts::outline({run.fontName, run.italic, run.bold}, run.text, fine).toSubpathPolygons()) {
        const QPolygonF ring = toMap.map(letter);
        rings.emplace_back(ring.begin(), ring.end());
    }
    if (Plotface::para().hpgl2)
        return Grafikli::FillPolygon(rings);
    for (const auto& ring : rings) {
        Grafikli::MoveToReal(ring.front().x(), ring.front().y());
        for (const QPointF& p : ring)
            Grafikli::LineToReal(p.x(), p.y());
    }
}

PlotText placed(const TextRun& run) {
    return {run.text,
            run.font + (run.italic ? 1000 : 0) + (run.bold ? 2000 : 0),
            run.fontName,
            paper(run.topLeft),
            paper(run.baseLeft),
            paper(run.baseRight),
            run.outlineMm * Plotface::state().scaleFactor};
}

} // namespace

Visible PlotHooks::Shows() const {
    constexpr double finestMm = 0.01; // on the paper
    const Plotface::State& s = Plotface::state();
    Box window;
    window.add(RivMath::RoundCoord(PointD(s.window.x0, s.window.y0)));
    window.add(RivMath::RoundCoord(PointD(s.window.x1, s.window.y1)));
    return {window, finestMm / (s.mmPerUnit * s.postScriptRatio)};
}

void PlotHooks::MoveTo(double x, double y) {
    Plotface::MoveTo(paper(x, y));
}
void PlotHooks::LineTo(double x, double y) {
    Plotface::LineTo(paper(x, y));
}
void PlotHooks::Dot(double x, double y) {
    const int cap = Plotface::pen().cap.value;
    Plotface::SetLineCap(1); // a dot with flat ends would not be seen
    Plotface::PenTo(TPlotDriver::Dot, paper(x, y));
    Plotface::SetLineCap(cap);
}
void PlotHooks::LineWidth(double mm) {
    Plotface::SetLineWidth(mm * Plotface::state().scaleFactor);
}
void PlotHooks::Color(const Cmyk& cmyk) {
    Plotface::SetCmyk(cmyk);
}
void PlotHooks::Overprint(bool overprint) {
    Plotface::SetOverprint(overprint);
}
void PlotHooks::LineCap(int cap) {
    Plotface::SetLineCap(cap);
}
void PlotHooks::LineJoin(int join) {
    Plotface::SetLineJoin(join);
}
void PlotHooks::Text(const TextRun& run) {
    if (Plotface::para().format == AnvParaType::HpGl)
        return fillLetters(run);
    Plotface::PlotText(placed(run), false);
}
void PlotHooks::WideText(const TextRun& run) {
    if (Plotface::para().format == AnvParaType::HpGl)
        return fillLetters(run);
    Plotface::PlotText(placed(run), true);
}
void PlotHooks::Glyph(const GlyphRun& run) {
    Grafikli::FillPolygon(Grafikli::GlyphOutline(run));
}
void PlotHooks::Polygon(PolygonOp op, double x, double y) {
    PlotYt::FillHook(op, x, y);
}

void PlotHooks::Circle(bool filled, double x, double y, double radius) {
    const PointD centre = paper(x, y), top = paper(x, y - radius);
    // A circle that the window's edge cuts is left out whole.
    for (const PointD side : {top, paper(x, y + radius), paper(x - radius, y), paper(x + radius, y)})
        if (Plotface::state().clipping && !Plotface::InClipWindow(side))
            return;
    Plotface::State& s = Plotface::state();
    if (filled && s.para.format == AnvParaType::HpGl && !s.para.hpgl2) { // the pen goes to and fro in it
        constexpr int corners = 24;
        for (int i = 0; i < corners; ++i) {
            const double angle = 2 * M_PI * i / corners;
            PlotYt::FillHook(i ? PolygonOp::Node : PolygonOp::OuterStart, x + radius * std::cos(angle),
                             y + radius * std::sin(angle));
        }
        return PlotYt::FillHook(PolygonOp::Fill, 0, 0);
    }
    if (filled && s.driver) {
        s.driver->StrokePath();
        Plotface::SetLineWidth(fillPen);
    }
    s.filling = filled;
    Plotface::MoveTo(top);
    Plotface::ArcTo(top, centre);
    if (filled)
        Plotface::FillPath();
    s.filling = false;
}

void PlotHooks::Quad(bool filled, const std::array<QPointF, 4>& corners) {
    if (filled) { // cut at the window's edge like every area
        PolygonOp op = PolygonOp::OuterStart;
        for (const QPointF& corner : corners) {
            PlotYt::FillHook(op, corner.x(), corner.y());
            op = PolygonOp::Node;
        }
        return PlotYt::FillHook(PolygonOp::Fill, 0, 0);
    }
    Plotface::MoveTo(paper(corners[3]));
    for (const int i : {2, 1, 0, 3})
        Plotface::LineTo(paper(corners[i]));
}

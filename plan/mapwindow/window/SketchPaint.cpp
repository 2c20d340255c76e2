// Sketches and rubber bands on the screen.
#include "maplib/draw/DrawingScope.h"
#include "maplib/draw/Surface.h"
#include "maplib/state/RivData.h"
#include "plan/mapedit/view/Graf.h"
#include "plan/mapwindow/window/MapUser.h"

#include <QPainter>

namespace {

// Draws what a sketch holds with the map's own rasteriser.
class OnPicture : public OutputDriver {
public:
    void MoveTo(double x, double y) override { Grafikli::MoveToReal(x, y); }
    void LineTo(double x, double y) override { Grafikli::LineToReal(x, y); }
    void Dot(double x, double y) override { Grafikli::DrawDot(x, y); }
    void LineWidth(double mm) override { Grafikli::SetLineWidthMm(mm); }
    void Color(const Cmyk& cmyk) override { Grafikli::SetColor(0, cmyk); }
    void LineCap(int cap) override { Grafikli::SetLineCap(cap); }
    void LineJoin(int join) override { Grafikli::SetLineJoin(join); }
    void Text(const TextRun& run) override { Grafikli::TextOut(run); }
    void WideText(const TextRun& run) override { Grafikli::WideTextOut(run); }
    void Glyph(const GlyphRun& run) override { Grafikli::GlyphOut(run); }
    void Polygon(PolygonOp op, double x, double y) override {
        if (op == PolygonOp::Fill) {
            Grafikli::FillPolygon(std::exchange(rings_, {}));
            return;
        }
        if (op != PolygonOp::Node || rings_.empty())
            rings_.emplace_back();
        rings_.back().emplace_back(x, y);
    }
    void Circle(bool filled, double x, double y, double radius) override { Grafikli::DrawCircle(filled, x, y, radius); }
    void Quad(bool filled, const std::array<QPointF, 4>& corners) override { Grafikli::DrawQuad(filled, corners); }

private:
    Grafikli::Rings rings_;
};

// Where a sketch lies, in map units.
class Extent : public OutputDriver {
public:
    Box box;
    void MoveTo(double x, double y) override { add(x, y); }
    void LineTo(double x, double y) override { add(x, y); }
    void Dot(double x, double y) override { add(x, y); }
    void LineWidth(double mm) override { width_ = mm / RivData::UnitMm(); }
    void Text(const TextRun& run) override {
        const double height = run.heightMm / RivData::UnitMm();
        for (const QPointF& at : {run.topLeft, run.baseLeft, run.baseRight})
            add(at.x(), at.y(), 2 * height);
    }
    void WideText(const TextRun& run) override { Text(run); }
    void Glyph(const GlyphRun& run) override { add(run.centre.x(), run.centre.y(), 2 * run.height); }
    void Polygon(PolygonOp op, double x, double y) override {
        if (op != PolygonOp::Fill)
            add(x, y);
    }
    void Circle(bool, double x, double y, double radius) override { add(x, y, radius); }
    void Quad(bool, const std::array<QPointF, 4>& corners) override {
        for (const QPointF& at : corners)
            add(at.x(), at.y());
    }

private:
    void add(double x, double y, double around = 0) {
        around += width_;
        box.add(RivMath::RoundCoord(PointD(x - around, y - around)));
        box.add(RivMath::RoundCoord(PointD(x + around, y + around)));
    }
    double width_ = 0;
};

} // namespace

void paintSketch(QPainter& painter, const Sketch& sketch, const Graf& graf) {
    Extent extent;
    sketch.replay(extent);
    if (extent.box.empty())
        return;
    constexpr int margin = 3; // pixels
    const double ratio = painter.device()->devicePixelRatioF(), units = graf.unitsPerPixel() / ratio;
    const QRectF place = graf.onScreen(extent.box);
    QRect seen = place.adjusted(-margin, -margin, margin, margin).toAlignedRect() & QRect({}, graf.window());
    if (graf.hasPicture()) // beyond the map lies the window's own ground
        seen &= graf.onScreen(graf.rectangle()).toRect();
    if (seen.isEmpty())
        return;
    // On a copy of the map that lies there: fills and soft edges come out as they will in the map.
    Surface picture(int(std::ceil(seen.width() * ratio)), int(std::ceil(seen.height() * ratio)));
    {
        QPainter& map = picture.painter();
        map.save();
        map.scale(ratio, ratio);
        map.translate(-seen.topLeft());
        graf.paint(map);
        map.restore();
    }
    const DrawingScope keep;
    const QPointF corner = graf.toMap(seen.topLeft());
    Grafikli::SetDriver(nullptr);
    Grafikli::SetCanvas(&picture);
    Grafikli::SetViewReal(true, 0, 0, picture.width() - 1, picture.height() - 1, units, qint32(std::lround(corner.x())),
                          qint32(std::lround(corner.y())));
    constexpr size_t quick = 150; // a smooth stroke costs thirty times a plain one; larger things couldn't follow
    Grafikli::SetSmooth(sketch.size() <= quick);
    OnPicture on;
    sketch.replay(on);
    GrafBuff::FlushJoin();
    painter.drawImage(QRectF(seen), picture.image(), QRectF(QPointF(), QSizeF(seen.size()) * ratio));
}

void paintBand(QPainter& painter, const RubberBand& band, Node pointer, const Graf& graf) {
    const auto at = [&](Node node) { return graf.WindowToScreen(node); };
    QPolygonF line;
    switch (band.kind) {
    case RubberBand::None:
        return;
    case RubberBand::Line:
        line << at(band.anchor) << at(pointer);
        break;
    case RubberBand::Rectangle:
        line = QPolygonF(QRectF(at(band.anchor), at(pointer)).normalized());
        break;
    case RubberBand::Figure:
        for (const Node& node : band.figure)
            line << at({pointer.x + node.x, pointer.y + node.y});
        break;
    }
    // Seen on dark and on light ground.
    for (const auto& [colour, width] :
         {std::pair(QColor(255, 255, 255, 200), 3.0), std::pair(QColor(20, 20, 20), 1.0)}) {
        painter.setPen(QPen(colour, width));
        painter.drawPolyline(line);
    }
}

#include "maplib/draw/PainterDriver.h"

#include "maplib/draw/DrawFonts.h"
#include "maplib/draw/Grafikli.h"
#include "maplib/state/RivData.h"

#include <QPainter>
#include <QTransform>
#include <cmath>

PainterDriver::PainterDriver(QPainter& painter, const Place& place) : painter_(painter), place_(place) {
    pen_.setCapStyle(Qt::RoundCap);
    pen_.setJoinStyle(Qt::RoundJoin);
    painter_.setRenderHint(QPainter::Antialiasing);
}

PainterDriver::~PainterDriver() {
    stroke();
}

double PainterDriver::pixels(double mm) const {
    return mm / RivData::UnitMm() / place_.unitsPerPixel;
}

void PainterDriver::stroke() {
    if (!line_.isEmpty())
        painter_.strokePath(line_, pen_);
    line_.clear();
}

void PainterDriver::MoveTo(double x, double y) {
    stroke();
    line_.moveTo(at(x, y));
}

void PainterDriver::LineTo(double x, double y) {
    line_.lineTo(at(x, y));
}

void PainterDriver::Dot(double x, double y) {
    Circle(true, x, y, pen_.widthF() / 2 * place_.unitsPerPixel);
}

void PainterDriver::LineWidth(double mm) {
    stroke();
    pen_.setWidthF(pixels(mm)); // 0 is the finest line of the device
}

void PainterDriver::Color(const Cmyk& cmyk) {
    stroke();
    pen_.setColor(QColor::fromRgb(Grafikli::CmykToRgb(cmyk)));
}

void PainterDriver::LineCap(int cap) {
    stroke();
    pen_.setCapStyle(cap == 0 ? Qt::FlatCap : cap == 1 ? Qt::RoundCap : Qt::SquareCap);
}

void PainterDriver::LineJoin(int join) {
    stroke();
    pen_.setJoinStyle(join == 0 ? Qt::MiterJoin : join == 1 ? Qt::RoundJoin : Qt::BevelJoin);
}

void PainterDriver::paint(bool filled, const QPainterPath& path) {
    stroke();
    if (filled)
        painter_.fillPath(path, pen_.color());
    else
        painter_.strokePath(path, pen_);
}

void PainterDriver::Text(const TextRun& run) {
    const QPointF along = run.baseRight - run.baseLeft;
    const double em = pixels(run.heightMm) * DrawFonts::emOfHeight;
    const QPointF start = at(run.baseLeft.x(), run.baseLeft.y());
    const QPainterPath letters = QTransform()
                                     .translate(start.x(), start.y())
                                     .rotateRadians(along.isNull() ? 0 : std::atan2(along.y(), along.x()))
                                     .map(DrawFonts::outline({run.fontName, run.italic, run.bold}, run.text, em));
    paint(true, letters);
    if (run.outlineMm > 0)
        painter_.strokePath(letters,
                            QPen(pen_.color(), pixels(run.outlineMm), Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
}

void PainterDriver::Glyph(const GlyphRun& run) {
    QPainterPath letter;
    for (const auto& ring : Grafikli::GlyphOutline(run)) {
        QPolygonF polygon;
        for (const QPointF& p : ring)
            polygon << at(p.x(), p.y());
        letter.addPolygon(polygon);
    }
    paint(true, letter);
}

void PainterDriver::Polygon(PolygonOp op, double x, double y) {
    switch (op) {
    case PolygonOp::OuterStart:
        area_ = {};
        area_.moveTo(at(x, y));
        break;
    case PolygonOp::HoleStart:
        area_.closeSubpath();
        area_.moveTo(at(x, y));
        break;
    case PolygonOp::Node:
        area_.lineTo(at(x, y));
        break;
    case PolygonOp::Fill:
        area_.closeSubpath();
        painter_.setRenderHint(QPainter::Antialiasing, false); // neighbours share their boundary
        paint(true, area_);
        painter_.setRenderHint(QPainter::Antialiasing);
        area_ = {};
    }
}

void PainterDriver::Circle(bool filled, double x, double y, double radius) {
    QPainterPath circle;
    circle.addEllipse(at(x, y), radius / place_.unitsPerPixel, radius / place_.unitsPerPixel);
    paint(filled, circle);
}

void PainterDriver::Quad(bool filled, const std::array<QPointF, 4>& corners) {
    QPolygonF polygon;
    for (const QPointF& corner : corners)
        polygon << at(corner.x(), corner.y());
    polygon << polygon.first();
    QPainterPath path;
    path.addPolygon(polygon);
    paint(filled, path);
}

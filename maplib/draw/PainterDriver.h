// Draws a map on a QPainter: paper, a PDF, or over the map window. Widths and letters are as large as the map says,
// whatever the device's pixels are.
//
//     PainterDriver page(painter, {unitsPerPixel, origin, rectangle});
//     Grafikli::SetDriver(&page);
//     Uppritni::DrawObjects(true, goOn);
#pragma once

#include "maplib/draw/OutputDriver.h"

#include <QPainterPath>
#include <QPen>

class QPainter;

class PainterDriver : public OutputDriver {
public:
    struct Place {
        double unitsPerPixel = 1;       // of the painter's own coordinates
        QPointF origin;                 // the map point on (0, 0)
        std::optional<Box> window = {}; // what is seen, in map units
    };
    PainterDriver(QPainter& painter, const Place& place);
    ~PainterDriver() override; // the last line

    Visible Shows() const override { return {place_.window, place_.unitsPerPixel / 4}; }
    void MoveTo(double x, double y) override;
    void LineTo(double x, double y) override;
    void Dot(double x, double y) override;
    void LineWidth(double mm) override;
    void Color(const Cmyk& cmyk) override;
    void LineCap(int cap) override;
    void LineJoin(int join) override;
    void Text(const TextRun& run) override;
    void WideText(const TextRun& run) override { Text(run); }
    void Glyph(const GlyphRun& run) override;
    void Polygon(PolygonOp op, double x, double y) override;
    void Circle(bool filled, double x, double y, double radius) override;
    void Quad(bool filled, const std::array<QPointF, 4>& corners) override;

private:
    QPointF at(double x, double y) const { return (QPointF(x, y) - place_.origin) / place_.unitsPerPixel; }
    double pixels(double mm) const;
    void stroke(); // the line so far
    void paint(bool filled, const QPainterPath& path);

    QPainter& painter_;
    const Place place_;
    QPen pen_;
    QPainterPath line_, area_;
};

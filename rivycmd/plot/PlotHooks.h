// The drawing layer's output while a plot is made on a device that gets strokes, fills and texts: from map units to
// the plot layer's millimetres.
#pragma once

#include "maplib/draw/OutputDriver.h"

class PlotHooks : public OutputDriver {
public:
    Visible Shows() const override;
    void MoveTo(double x, double y) override;
    void LineTo(double x, double y) override;
    void Dot(double x, double y) override;
    void LineWidth(double mm) override;
    void Color(const Cmyk& cmyk) override;
    void Overprint(bool overprint) override;
    void LineCap(int cap) override;
    void LineJoin(int join) override;
    void Text(const TextRun& run) override;
    void WideText(const TextRun& run) override;
    void Glyph(const GlyphRun& run) override;
    void Polygon(PolygonOp op, double x, double y) override;
    void Circle(bool filled, double x, double y, double radius) override;
    void Quad(bool filled, const std::array<QPointF, 4>& corners) override;
};

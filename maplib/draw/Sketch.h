// A drawing kept as what it is made of: the strokes, fills and letters of the calls that draw the map, to be drawn
// again wherever it is wanted. Tools show what they are about to make with it:
//
//     io.show(Sketch([&] { RitaLinj::SelectLineCode(code); RitaLinj::DrawLine(line); }));
#pragma once

#include "maplib/draw/OutputDriver.h"

#include <functional>
#include <vector>

class Sketch : public OutputDriver {
public:
    Sketch() = default;
    explicit Sketch(const std::function<void()>& draw); // what the drawing units had chosen is as before afterwards
    void replay(OutputDriver& to) const;
    bool empty() const { return calls_.empty(); }
    size_t size() const { return calls_.size(); } // calls

    Visible Shows() const override { return shows_; }
    void MoveTo(double x, double y) override;
    void LineTo(double x, double y) override;
    void Dot(double x, double y) override;
    void LineWidth(double mm) override;
    void Color(const Cmyk& cmyk) override;
    void Overprint(bool on) override;
    void LineCap(int cap) override;
    void LineJoin(int join) override;
    void Text(const TextRun& run) override;
    void WideText(const TextRun& run) override;
    void Glyph(const GlyphRun& run) override;
    void Polygon(PolygonOp op, double x, double y) override;
    void Circle(bool filled, double x, double y, double radius) override;
    void Quad(bool filled, const std::array<QPointF, 4>& corners) override;

private:
    Visible shows_;
    std::vector<std::function<void(OutputDriver&)>> calls_;
};

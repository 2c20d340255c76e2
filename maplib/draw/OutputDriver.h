// Where drawing goes when it does not go to a bitmap: plots, exports and recordings override what they need and hand
// the object to Grafikli::SetDriver. What is not overridden does nothing.
//
// Coordinates are map units as reals, unclipped: x grows east, y grows south. Widths and text heights are millimetres
// on the map, colours are percentages as the symbology has them (a negative value: not set, counts as 0).
#pragma once

#include "maplib/geom/Node.h"

#include <QPointF>
#include <QString>
#include <array>
#include <optional>

using Cmyk = std::array<qint8, 4>; // cyan, magenta, yellow, black

// What a path is made of; areas with holes are several rings filled by the even-odd rule.
enum class PolygonOp {
    OuterStart = 0, // first node of the outer ring
    Node = 1,       // next node of the ring
    HoleStart = 2,  // first node of a further ring
    Fill = 3        // close all rings and fill; the point is 0, 0
};

// A run of letters on one straight base line.
struct TextRun {
    QString text;
    bool italic = false, bold = false;
    QPointF topLeft, baseLeft, baseRight; // baseLeft is the insertion point
    double heightMm = 0;
    int font = 0; // font number of the symbology, 0..9
    QString fontName;
    double outlineMm = 0; // above 0: the letters' outlines with so wide a pen, which the letters will cover
};

// One character of a symbol font, placed by its middle.
struct GlyphRun {
    char32_t code = 0;
    QString fontName;
    QPointF baseStart, baseEnd, centre;
    double height = 0; // map units
};

// What can be seen where something is drawn, in map units: patterns stop there.
struct Visible {
    std::optional<Box> window = {}; // none: everything
    double finest = 0;              // what is smaller is not seen
};

class OutputDriver {
public:
    virtual ~OutputDriver() = default;

    virtual Visible Shows() const { return {}; } // of what it gets

    virtual void MoveTo(double /*x*/, double /*y*/) {}
    virtual void LineTo(double /*x*/, double /*y*/) {}
    virtual void Dot(double /*x*/, double /*y*/) {} // round, as wide as the pen
    virtual void LineWidth(double /*mm*/) {}
    virtual void Color(const Cmyk&) {}
    virtual void Overprint(bool) {}
    virtual void LineCap(int /*0 butt, 1 round, 2 square*/) {}
    virtual void LineJoin(int /*0 miter, 1 round, 2 bevel*/) {}
    virtual void Text(const TextRun&) {}
    virtual void WideText(const TextRun&) {} // the text holds letters given by their codes
    virtual void Glyph(const GlyphRun&) {}
    virtual void Polygon(PolygonOp, double /*x*/, double /*y*/) {}
    virtual void Circle(bool /*filled*/, double /*x*/, double /*y*/, double /*radius*/) {}
    virtual void Quad(bool /*filled*/, const std::array<QPointF, 4>& /*corners*/) {}
};

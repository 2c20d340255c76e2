// Closed figures: circles, ellipses, straight sides and arcs mixed, and sides that meet at right angles.
#pragma once

#include "maplib/Codes.h"
#include "maplib/geom/RivMath.h"

class ToolIo;

namespace Figures {

Nodes circle(PointD centre, double radius); // closed, at most 60 sides
// From a to b and through c: two halves that meet on the line through c across ab. `symmetric`: they meet in the
// middle.
Nodes ellipse(PointD a, PointD b, PointD c, bool symmetric);

// How small a figure may be to be seen: drawn smaller than three pixels it becomes as large as its pen asks for.
struct Smallest {
    double pixel = 1; // map units
    double pen = 0.1; // mm
    bool area = false;
    double unitMm = 0.03;
    double radius(double wanted) const;
    void ellipse(PointD& a, PointD& b, PointD& c) const;
};

// From the first place on: the user goes on until the figure stands or is given up.
void circleAndArcs(ToolIo& io, ObjectType type, int code, Node from); // "Sluten linje, Cirkel"
void rightAngled(ToolIo& io, ObjectType type, int code, Node from);   // "Vinkelrätt AUTO"

} // namespace Figures

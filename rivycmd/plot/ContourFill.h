// Areas that a pen must fill: along their inside in ever wider strokes, and to and fro over what is left. For pen
// plotters, and for areas with more points than a device takes in one path.
#pragma once

#include "maplib/geom/RivMath.h"

#include <vector>

namespace ContourFill {

// Rings in millimetres on the paper, filled by the even-odd rule. The strokes go through Plotface, whose pen is as it
// was afterwards; `window` is where they may lie, two opposite corners.
using Rings = std::vector<std::vector<PointD>>;
void Fill(const Rings& rings, const Segment& window);
// Parallel strokes with the pen that is in force, `spacing` mm apart.
void Hatch(const Rings& rings, const Segment& window, double spacing);

} // namespace ContourFill

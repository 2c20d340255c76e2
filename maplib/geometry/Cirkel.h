// Smooth curves in place of a line's corners. Lengths are internal map units.
#pragma once

#include "maplib/geom/Node.h"

#include <optional>

namespace Cirkel {

enum class Curve { Arcs = 1, Spline = 2 }; // through the nodes; near them

// The line with curves, as few nodes as they need. What lies in a gap stays straight; dash markers go. A line of fewer
// than three nodes stays as it is.
Nodes Smooth(const Nodes& line, Curve curve);

// The curve through two or more places. One beyond an end gives its direction there.
Nodes Through(Nodes places, std::optional<Node> before = {}, std::optional<Node> after = {});

} // namespace Cirkel

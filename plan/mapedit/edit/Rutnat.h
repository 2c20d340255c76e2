// The grid over the map, of the user's settings, and places drawn to it.
#pragma once

#include "maplib/geom/Node.h"

namespace Rutnat {

// Over the picture that Grafikli draws on, after the map: lines, or one dot a corner where they would be too close.
// Nothing when the grid is off, has no cells or is too fine to be seen.
void draw();
Node snapped(Node at); // as it is unless the grid is on and locked

} // namespace Rutnat

// Operations on all that the map holds.
#pragma once

#include "maplib/geom/Node.h"

namespace BlockLib {

// What the map's objects cover, in internal units; empty() for an empty map. `withWidths`: lines as wide as they are
// drawn.
Box MapExtent(bool withWidths);

} // namespace BlockLib

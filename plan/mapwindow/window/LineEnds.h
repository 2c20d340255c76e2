// Flags at the ends of neighbouring sheets' lines, where those of the open sheet are to go on. They are lines of the
// transfer code: tools find and follow them, and no map file ever holds them.
#pragma once

#include "maplib/geom/Node.h"

namespace LineEnds {

bool mark(const Nodes& ends); // in place of those that are there; false after a message: there is no transfer code
void clear();

} // namespace LineEnds

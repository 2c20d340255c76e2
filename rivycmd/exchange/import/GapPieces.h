// The gaps of lines, which other programs keep as lines of their own: each goes back between the two lines that it
// joins, behind a gap marker. Places are internal map units; ends that lie within one unit of each other meet.
#pragma once

#include "maplib/store/MapObjects.h"

namespace GapPieces {

// What is left of `lines` after the joining; pieces that meet none of them are lines like the others.
std::vector<Line> join(std::vector<Line> lines, std::vector<Nodes> pieces);

} // namespace GapPieces

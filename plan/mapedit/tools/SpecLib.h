// Work on all that lies in a rectangle or in an area, and symbols that are drawn by a few places: shooting range,
// sports ground, dam.
#pragma once

#include "maplib/draw/ToolIo.h"
#include "maplib/geometry/BlockLib.h"

namespace SpecLib {

struct BlockWork {
    BlockLib::Block block;                     // its kind, and what that wants beside places
    std::function<bool(BlockLib::Block&)> ask; // of the user, before each run; false: no more. None: one run
};
// One pass: the block is pointed out, then worked on. False, here and below: the user has had enough.
bool Blocks(ToolIo& io, const BlockWork& work);
// False after a message: it has no room, or the map may not be changed.
bool run(BlockLib::Block block);

// Pairs of places, "from here to there", in metres of the grid; from one on.
enum class Pointed { All, Menu, GivenUp };
Pointed controlPoints(ToolIo& io, TPassPunkter& pairs, int first, int count);

bool ShootingRange(ToolIo& io);
bool SportsGround(ToolIo& io);
bool Dam(ToolIo& io); // of the current line code

} // namespace SpecLib

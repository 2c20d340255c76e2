// How a sheet of the sheet index lies on a rectangle of the world.
#pragma once

#include "maplib/state/RivData.h"

namespace Filbibli {

// Gives the sheet the steps and step length that cover a width and height in mm on the map. `memory` (1, 2 or 4) limits
// how many steps it may have.
void FitSheetSize(TDelbladRec& sheet, double width, double height, double unitMm, int memory);

// Defines a sheet of the current map, rows and columns 1..10. False, and nothing changed, for an empty rectangle or one
// outside of what coordinates can reach.
bool DefineSheet(int row, int column, int step, const RivData::WorldRect& rect);

} // namespace Filbibli

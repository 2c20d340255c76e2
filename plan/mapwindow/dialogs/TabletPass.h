// Fitting the tablet by pointing: places of the paper map that lies on it, and the same places in the map window.
#pragma once

#include "maplib/draw/ToolIo.h"

namespace TabletPass {

// From a point, or from the sheet's corners, to the window "Inpassning"; without either the window alone.
enum class Begin { Pointing, SheetCorners, Window };
void run(ToolIo& io, Begin begin);
void fitMenu(ToolIo& io); // a printed menu that lies elsewhere on the tablet

// The fit that follows what the map window shows.
bool followsWindow();
void followWindow();   // from now on
void windowHasMoved(); // recomputes it, if it is in use

void ShowMenu(); // "Inpassning": all of this to choose from

} // namespace TabletPass

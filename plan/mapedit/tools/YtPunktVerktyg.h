// "Börja med ytpunkt": an area made of the lines round a place. The user may choose the way at crossings, mend a line
// that ends too early, and agree to the area.
#pragma once

#include "maplib/geometry/AreaFromPoint.h"

#include <functional>

class ToolIo;

namespace YtPunkt {

Parameters& parameters(); // of the user, while the program runs
// Asks for other parameters; a window's. Without one tools don't offer it.
std::function<void(Parameters&)>& askParameters();

void MakeArea(ToolIo& io, int code, Node at);

} // namespace YtPunkt

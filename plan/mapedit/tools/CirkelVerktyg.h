// Curves that the user draws: the interactive half of the unit Cirkel.
#pragma once

#include "maplib/draw/ToolIo.h"

#include <functional>

namespace Cirkel {

// "Båge": a smooth curve on from the line's last node through the places that the user points at; `first` has been
// given. "Båge följa" goes on free-hand. The line has grown by the curve; the input that ended it is returned. `show`
// gets the line as it would be.
ToolInput ArcThroughPoints(ToolIo& io, Nodes& line, Node first, const std::function<void(const Nodes&)>& show);

} // namespace Cirkel

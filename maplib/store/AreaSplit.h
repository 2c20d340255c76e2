// An area divided along a line. The line may begin and end outside the area.
#pragma once

#include "maplib/store/AreaShapes.h"

namespace AreaShapes {

// The parts, each with its outer ring first; one when the line does not lead from boundary to boundary. A line from a
// hole to the same hole parts what lies between off. A part's boundary along the line has the line's nodes.
std::vector<Rings> split(const Rings& area, const Nodes& line);

// The nodes of a line with another one where it lies on a segment; nothing when it is there already or not on the line.
std::optional<Nodes> withNode(const Nodes& line, Node node);

} // namespace AreaShapes

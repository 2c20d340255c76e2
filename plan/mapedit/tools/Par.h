// "Parallella": double lines along a centre that the user draws, lines or an area beside a line that is there, and two
// lines joined. Each of the four settings has a width of its own (ToolState::parallels).
#pragma once

#include "maplib/Codes.h"

class ToolIo;

namespace Par {
void ParallelLines(ToolIo& io, ObjectType type, int code, int setting); // one pass; setting 0..3
} // namespace Par

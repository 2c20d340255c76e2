// Small work on lines that are there: strokes across them, gaps, symbols turned to the other side.
#pragma once

#include "maplib/Codes.h"

class ToolIo;

namespace YtLib {
void Strokes(ToolIo& io, ObjectType type, int code); // "Vinkelstreck"
void ChangeLook(ToolIo& io, int code);               // "Maner ändra"
} // namespace YtLib

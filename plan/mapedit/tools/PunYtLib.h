// Objects that get another code, are drawn once more, or come into being with code and attributes.
#pragma once

#include "maplib/draw/ToolIo.h"

#include <functional>
#include <optional>

namespace PunYtLib {

void ChangePointCode(ToolIo& io, int code); // "Byt ut" for points; lines and areas: YtLib::ChangeCode
void DrawAgain(ToolIo& io, int code);       // "Fyll i": a picked point, line or area
void CodeAreas(ToolIo& io, int code);       // "Skapa och kodsätt"

} // namespace PunYtLib

// Which code an object of a given one is to have; -1: it goes. Nothing when the user gives it up. A window's; without
// one tools don't offer it.
using AskCode = std::function<std::optional<int>(ObjectType type, int from, int to)>;
inline AskCode askCode;

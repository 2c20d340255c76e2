// Points: placed straight or turned, on a line or several in a row; moved, turned and deleted.
#pragma once

class ToolIo;

namespace PunktLib {
void PlacePoints(ToolIo& io, int code); // "Normalt"
} // namespace PunktLib

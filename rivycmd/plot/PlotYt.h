// Filled areas: as one path where the device takes it, else stroke by stroke (ContourFill.h).
#pragma once

#include "maplib/draw/OutputDriver.h"

namespace PlotYt {
// Collects an area point by point, in map units, and fills what of it lies in the plot's window.
void FillHook(PolygonOp op, double x, double y);
} // namespace PlotYt

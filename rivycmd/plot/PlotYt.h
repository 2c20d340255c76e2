// Filled areas on the devices that fill a path by themselves.
#pragma once

#include "maplib/draw/OutputDriver.h"

namespace PlotYt {
// Collects an area point by point, in map units, and fills what of it lies in the plot's window.
void FillHook(PolygonOp op, double x, double y);
} // namespace PlotYt

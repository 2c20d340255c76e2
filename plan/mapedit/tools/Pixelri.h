// Areas found in the picture of the boundaries round what the map window shows: their outlines become new areas, or
// they are painted over the map.
#pragma once

#include "maplib/draw/ToolIo.h"
#include "maplib/store/MapStore.h"
#include "plan/mapedit/tools/BoundaryPicture.h"

#include <QImage>

namespace Pixelri {

std::optional<int> BoundaryCode(); // the first line code that bounds areas
// The lines of all codes that bound areas, at the window's scale. Later changes of the map are not in it.
BoundaryPicture PrepareBitmaps();

// What lies round a place, when the user agrees. Lines may be mended meanwhile, in the map and in the picture.
struct Generated {
    Nodes ring;       // of a new area; empty: there is none
    Ref<Area> around; // in which the ring is a hole; none: an area of its own
    LineRef unwanted; // a ring that runs there already, and is to go instead
};
Generated GenerateArea(ToolIo& io, BoundaryPicture& picture, int code, Node at);

// Points of a code mark the areas of the same area code. Painted areas lie over the map until it is drawn anew; the
// map itself stays as it is.
bool FillAreas(ToolIo& io); // one pass: the area round a point that the user picks; false: the user leaves
void FillAllAreas();        // of one code or all; tells how many could not be filled

} // namespace Pixelri

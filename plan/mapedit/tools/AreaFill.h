// The region round a place in the picture of the boundaries, as rows of pixels to be painted. Islands stay free.
#pragma once

#include "plan/mapedit/tools/BoundaryPicture.h"

#include <QString>
#include <functional>

struct PixelRow {
    int y = 0, x0 = 0, x1 = 0; // both ends included
};

struct AreaFill {
    std::vector<PixelRow> rows;
    QString error; // the place lies on a line, or there is none to one side of it
    char leak = 0; // a letter when the region is open to the picture's edge; it tells where that was found
    bool stopped = false;

    bool whole() const { return error.isEmpty() && !leak && !stopped; }
};

// With `strict` an open region is given up at the first leak; otherwise what is closed of it is filled. `stop` is asked
// now and then.
AreaFill fillArea(const BoundaryPicture& picture, Node inside, bool strict, const std::function<bool()>& stop = {});

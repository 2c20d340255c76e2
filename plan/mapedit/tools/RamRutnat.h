// Frames a map: a line round it with rounded corners and the kilometres of the grid, meridians, grid lines, and letters
// and figures for their columns and rows. What is made are plain lines and texts of the open map.
#pragma once

#include "maplib/geom/Node.h"
#include "maplib/geom/Projection.h"

#include <QString>

namespace RamRutnat {

struct Settings { // lengths in mm on the map
    bool frame = false;
    int frameCode = 96;
    double radius = 0; // of the corners
    bool kilometres = false;
    int kilometreText = 2, tickCode = 30;

    bool meridians = false, rows = false;
    int lineCode = 0;
    double columnWidth = 33, rowHeight = 33;
    double angle = 0;     // degrees, clockwise
    bool byCount = false; // widths follow from the numbers of columns and rows
    int columnCount = 3, rowCount = 5;

    bool labels = false;
    int labelCode = 0;
    double labelHeight = -1; // not positive: the code's own
    double above = 1, beside = 1;
    QChar firstDigit = u'1', firstLetter = u'A';
    bool alsoBelow = false, digitsDown = true;
};
Settings& settings(); // for the whole run of the program

// `aroundObjects`: the extent is what the objects cover, and the frame runs just outside. `within`: the drawing area.
// The reason when the frame has no room; nothing is made then.
QString draw(const Settings& settings, Box extent, const Box& within, bool aroundObjects);

QString labelAfter(const QString& label); // "A" gives "B", "9" gives "10"
// Degrees from the grid's north to the meridian.
double MeridianConvergence(PointD place, const TProjektion& grid);

} // namespace RamRutnat

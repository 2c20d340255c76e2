// Sheets of the economic map, from a point in RT 90 in metres.
#pragma once

#include <QString>

namespace MapSheet {

// "5F 9a": the square of 50 km, counted northwards from 1 and eastwards from A, and in it the sheet of 5 km, 0 to 9
// northwards and a to j eastwards. Empty outside the map.
QString economic(int easting, int northing);

} // namespace MapSheet

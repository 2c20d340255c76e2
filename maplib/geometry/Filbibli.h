// How a sheet of the sheet index lies on a rectangle of the world, and sheets of other maps as this one sees them.
#pragma once

#include "maplib/state/RivData.h"
#include "maplib/store/KarFile.h"

#include <optional>

namespace Filbibli {

// Gives the sheet the steps and step length that cover a width and height in mm on the map. `memory` (1, 2 or 4) limits
// how many steps it may have.
void FitSheetSize(TDelbladRec& sheet, double width, double height, double unitMm, int memory);

// Defines a sheet of the current map, rows and columns 1..10. False, and nothing changed, for an empty rectangle or one
// outside of what coordinates can reach.
bool DefineSheet(int row, int column, int step, const RivData::WorldRect& rect);

// Another map beside the current one, which stays as it is.
struct OtherMap {
    QString project, name;
    MapState map;                                                // its sheet index
    std::array<bool, MapState::rows * MapState::columns> near{}; // sheets that lie in the rectangle or touch it
    double scale = 1;
    Node shift{0, 0}; // its places times the scale and moved by this are those of the current map
};
// The sheets of a map that lie in a rectangle of the world, or touch it. Without one `why` says what is wrong.
std::optional<OtherMap> MatchOtherMap(const QString& project, const QString& map, const RivData::WorldRect& rect,
                                      QString& why);
// A sheet's objects in its own map's units; a sheet without a file is empty. Nothing after a failure.
std::optional<MapContents> ReadFromOtherMap(const OtherMap& other, int row, int column, QString& why);

} // namespace Filbibli

// CREATE_MAP_RASTER: 'P ORTO' C:\Orto        cuts the pictures of a list (or of a folder) into tiles for the map
#pragma once

#include <QString>

struct TRasterCache;

namespace InsRaster {
bool Valid(const TRasterCache& cache); // tiles can be made with these values
// Of the current map, into its folder or another. What went wrong, empty when it is done.
QString CreateMapRaster(const QString& spec, const QString& sourceFolder, const QString& targetFolder);
void EditRasterSettings(); // a window for the lists of pictures, and for the current map's tiles
} // namespace InsRaster

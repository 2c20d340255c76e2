// What lies under the map in its window: one picture with its place, or the tiles that were made for the map. Kept in
// the map's KART.INI as "Raster=A- ; Flygbild.jgw ;" or "Raster=AC ; ".
#pragma once

#include "maplib/draw/MapPicture.h"
#include "maplib/draw/RasterUtil.h"

#include <QString>

struct TRasterInfo {
    bool active = false;                        // from the opening of the map on
    bool fitted = false;                        // tiles made for a map
    QString file;                               // a picture or its world file, from the map's folder
    QString folder;                             // of the map whose tiles are shown; empty: the open one
    double west = 0, north = 0, resolution = 0; // metres; of a picture without world file

    friend bool operator==(const TRasterInfo&, const TRasterInfo&) = default;
};

namespace RasterBackground {

TRasterInfo& current(); // of the open map; read from its KART.INI when another map has come
TRasterInfo ParseRasterSetting(const QString& line);
QString SettingsText(const TRasterInfo& info);
bool exists(const QString& file);       // a picture or world file, from the map's folder
QString fault(const TRasterInfo& info); // why nothing can be shown; empty: all is there
QString fault();                        // of what the open map should have under it

// The single picture and where it lies, whatever says it; nothing when it can't be shown.
std::optional<TOneFile> placed(const TRasterInfo& info);

// Paints it on a thread of its own; nothing when there is none.
MapPicture::Paint paint();

} // namespace RasterBackground

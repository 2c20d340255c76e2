// Pictures under the map: scanned maps and orthophotos with their world files, and the tiles that are cut from them for
// one map. Tiles have up to three levels and lie in the map's folder with their index RASTER.DAT. Places are metres of
// the map's grid, resolutions metres a pixel.
#pragma once

#include "maplib/state/RivData.h"

#include <QDate>
#include <QString>
#include <array>
#include <optional>
#include <vector>

enum class RasterLevel { High = 0, Overview = 1, Detail = 2 };

struct TRasterCache {
    QString name; // of the list of pictures that the tiles were made from
    std::array<double, 3> resolution{25, 5, 1};
    double minDetail = 2;                  // coarser views show the overview level
    int megaPixels = 1, memoryPixels = 25; // of a tile, and of those held while drawing; millions
    std::array<std::vector<RivData::WorldRect>, 3> tiles;

    const std::vector<RivData::WorldRect>& of(RasterLevel level) const { return tiles[size_t(level)]; }
};

// A picture with its place.
struct TOneFile {
    QString name; // of the picture
    QDate date;
    double west = 0, north = 0, pixelX = 1, pixelY = 1;
    int width = 0, height = 0; // pixels

    RivData::WorldRect extent() const { return {west, north - height * pixelY, west + width * pixelX, north}; }
};

namespace RasterUtil {

// By a world file "*.jgw" or "*.bpw"; the picture lies beside it. Nothing, and why, when either is missing or wrong.
std::optional<TOneFile> ReadWorldFile(const QString& worldFile, QString& why);
bool WriteWorldFile(const QString& picture, double pixel, double north, double west);

inline const QString indexName = QStringLiteral("RASTER.DAT");
// Nothing when the folder has no index or it is damaged.
std::optional<TRasterCache> ReadRasterDat(const QString& folder);
bool WriteRasterDat(const QString& folder, const TRasterCache& cache);
QString TileFileName(const QString& folder, RasterLevel level, int index); // "RivO12.jpg"

} // namespace RasterUtil

// The pictures that a map's tiles are made from, and the making. Its file has the kind "Ir".
class TFileList {
public:
    std::vector<TOneFile> files;
    TRasterCache cache;

    // Lines that are wrong are left out, and `why` names the last one. False when the file cannot be read.
    bool LoadFromFile(const QString& file, QString& why);
    bool SaveToFile(const QString& file) const;
    // Adds a picture, or brings it up to date: `added` tells which.
    bool AddRaster(const QString& worldFile, bool& added, QString& why);
    int ScanWorldFiles(const QString& folder, QString& why); // all of a folder; gives the number of those that failed
    TOneFile* FindFile(const QString& name);                 // whatever its case
    enum Column { Name, Date, West, North, Pixel, Width, Height };
    void SortBy(Column column, bool ascending);
    QString CellText(Column column, int index) const;

    void ComputeLevels(const RivData::WorldRect& area); // plans the tiles
    // Makes the planned tiles and their index. The old ones stay until all new ones are there. False, and why, when
    // something is wrong or the user has stopped it.
    bool BuildCache(const QString& folder, QString& why, bool withWorldFiles);
    static void DeleteCache(const QString& folder);
};

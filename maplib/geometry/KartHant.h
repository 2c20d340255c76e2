// Picture archives (*.LIB): pieces of map that were stored to be pasted elsewhere. A file holds the extent of what it
// has, four 16-bit numbers in map units, and then what a map file holds.
#pragma once

#include "maplib/Codes.h"
#include "maplib/geom/Node.h"

#include <QString>
#include <optional>

namespace KartHant {

// Nothing when the file is missing or cut, or its extent is none.
std::optional<Box> ReadArchiveExtent(const QString& file);
// Puts the archive's north-west corner at a place of the open map, `scale` times as large. The map is not changed, and
// the reason comes back, when the picture would reach beyond `limit` or can't be read.
QString PasteFromArchive(const QString& file, Node at, Node limit, double scale);
// Writes what the open map has in a rectangle, cut at its edges; the map stays as it is. Empty, or why nothing could be
// written.
QString SaveRectAsKarta(const QString& file, Box rectangle);

// ---- plot logs: text files that say, line by line, which codes are drawn, in which symbology's look, into which
// output file and layer ----
//
//     FIL=Karta            an output file; LAGER=Vägar: a layer
//     P12(N-2)             points of code 12 in their look of level -2
//     Y7(3) - 0.5          areas of code 7 as code 3, its colour kept ("-"), lines 0.5 mm wide
//     TB4 0:0:0:100        a frame round the texts of code 4, black

// What a plot run does with a log's lines; without one the codes are drawn on the target in force.
class PlotLogHooks {
public:
    virtual ~PlotLogHooks() = default;
    virtual void grey(int percent) = 0;                          // of logs without CMYK colours
    virtual void screen(int frequency, int angle, int spot) = 0; // 9999: as it was
    virtual void file(const QString& name) = 0;
    virtual void layer(const QString& name) = 0;
    virtual bool raster(const QString& line, bool onlyCheck) = 0;
    virtual void draw(ObjectType type, int code, int part); // in the look that is set
    // Whether the lines that come now are drawn: who makes one file after the other reads the log for each.
    virtual bool draws() const { return true; }
};

// Is the log right, and does it name every code that the map has objects of? Says what is missing, and asks whether to
// go on; with `quiet` only mistakes are said.
bool CheckPlotLog(const QString& file, bool cmyk, bool quiet);
// Lines that are wrong are said and passed over. False when the file cannot be read.
bool DrawPlotLog(const QString& file, bool cmyk, PlotLogHooks* hooks = nullptr);

} // namespace KartHant

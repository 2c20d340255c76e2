// Turns the loaded map into output files: a film is one file, the whole map in colours or what one colour prints. Large
// plots fall into pages. What the map draws reaches the plot layer as an output driver of the drawing layer; pictures
// let it draw on their bitmap. All errors are PlotErrors.
#pragma once

#include "maplib/symbology/Maner.h"
#include "rivycmd/plot/AnvParaType.h"

#include <QList>
#include <QRgb>
#include <vector>

namespace PlotHant {

// Does the run have what it needs: folder, init files, a format that is built? Makes the folder.
void PreparePlot();

struct Page {
    MapRect window; // map units
    QString suffix; // of the file names, "" for a plot of one page
};
std::vector<Page> PreparePages(const MapRect& whole);

// How the window lies on the paper, into Plotface::state(). The rule for upright plots is applied to `whole`.
void ComputeTransform(const MapRect& window, const MapRect& whole);
// Of the output file, in millimetres on paper.
struct Size {
    double width = 0, height = 0;
};
Size OutputSize();

// Plots the page that ComputeTransform has set. Without `allFilms` the user is asked about each film.
void PlotFilms(const Page& page, bool allFilms);

// The same with the files and codes that the run's plot log names.
void PlotViaLog(const Page& page);

// The colours that the map is drawn with, white first: at most 256.
QList<QRgb> RasterPalette();

} // namespace PlotHant

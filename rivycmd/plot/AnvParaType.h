// What a plot is to be: everything that its settings file says. PlotKomm reads and writes it by one table of keys.
// Lengths are millimetres on the paper, colours are percent of cyan, magenta, yellow and black.
#pragma once

#include "maplib/definitions/Extent.h"
#include "maplib/definitions/SheetSelection.h"
#include "maplib/draw/OutputDriver.h"

#include <QString>
#include <array>

struct AnvParaType {
    enum Format { HpGl, PostScript, Metafile, Raster, Illustrator };
    // Films are files of their own: one for each of the four process colours, or one for each colour group.
    enum Colours { BlackAndWhite, Colour, FourFilms, GroupFilms };
    enum Image { Bmp, Jpeg, Gif, Tiff };
    // RuleS: upright unless the plot is wider than high; RuleL: upright when it is.
    enum Upright { Turned, AlwaysUpright, RuleS, RuleL };
    enum PageSize { Unset, SetPageParams, Xerox, PageDevice };

    // #FORMAT
    int format = PostScript, colours = Colour, image = Bmp;
    bool hpgl2 = false;
    bool centred = false; // HP-GL: the paper's middle is the origin
    double offsetX = 0, offsetY = 0;
    double maxWidth = 0, maxHeight = 0; // 0: none
    double margin = 0;
    bool pages = false;
    double overlap = 0; // of pages
    int upright = RuleS;
    QString startInitFile, endInitFile;
    bool crossStrokes = true;                        // on wide lines that a pen draws
    bool boldStandNumbers = false;                   // kept, without effect
    int screenFrequency = 90;                        // lines per inch
    std::array<int, 4> screenAngles{45, 15, 90, 35}; // degrees, of films 1 to 4
    int screenSpot = 0;                              // 0 dot, 1 ellipse, 2 line
    int maxPoints = 200;                             // of one path
    bool setScreen = true, negative = false, overprint = false;
    bool preview = false; // kept, without effect
    int pageSize = Unset;
    double pixelMm = 0.1;
    int bitsPerPixel = 8;
    int smoothing = 0; // every pixel is the mean of (smoothing + 1)² drawn ones
    int jpegQuality = 90;
    bool jpegProgressive = true;

    // #LAYOUT
    QString title;
    bool registrationMarks = false;
    bool frame = false;
    double frameOffset = 0, frameWidth = 0.1;
    int framePen = 7;
    Cmyk frameColour{0, 0, 0, 100};
    bool frameCornersOnly = false;
    double frameCorner = 10;
    bool ticks = false; // a stroke at every kilometre of the frame
    int tickPen = 3;
    Cmyk tickColour{25, 70, 100, 0};
    bool crosses = false;
    double crossSize = 10, crossSpacing = 1000; // spacing in metres on the ground
    bool crossLabels = false;

    // #FONTER: PostScript names by font number and style (plain, italic, bold, both); empty: the map's own
    std::array<std::array<QString, 4>, 10> fonts;
    int namedFont = 0, namedStyle = 0; // that the next FONTNAMN names
    bool letterByLetter = false;

    // #KARTA
    QString map = QStringLiteral("%ACTBASKAT%"); // as an editor has it; a run goes to the map that it reads
    TDelbladUrval sheets;
    double scale = 10000;                        // the plot's denominator
    std::array<double, 3> symbolScales{1, 1, 1}; // points, line widths, areas
    QString maner;                               // level spec, empty: the map's own

    // #UTKORNING
    TUtbredning extent = wholeMap();
    double splitMegabytes = 0; // 0: one file
    bool viaPlotLog = false;
    QString plotLog;
    bool toFile = true;
    QString folder = QStringLiteral("PLOTFILE"), printer;
    QString name; // of the files and the title, empty: the map's
    int copies = 1;
    bool rotatedTexts = true; // of pictures; the window's own

    static TUtbredning wholeMap() {
        TUtbredning extent;
        extent.runLetter = 'P';
        extent.kind = 'M';
        return extent;
    }
    bool films() const { return colours == FourFilms || colours == GroupFilms; }
};

// What the map window's picture is made of: the open sheet alone, several sheets of the map, what a plot log names, or
// the lines of a draw list, each with a map, sheets, codes and a plot log of its own. Other maps can lie over all of
// them. Every mode gives a list of layers, which the window has drawn behind; the open map is never touched.
#pragma once

#include "maplib/definitions/SheetSelection.h"
#include "maplib/draw/MapPicture.h"
#include "maplib/project/ProjUtil.h"

#include <optional>

namespace RedrawModes {

enum Mode : quint8 { OpenSheet, Sheets, PlotLog, DrawList };
Mode mode();
void setMode(Mode mode);

struct OtherMap {
    QString projectFolder, map;
    std::vector<ProjUtil::SheetNumber> sheets;
};
struct KeptSheet { // as it was when the user left it
    ProjUtil::SheetNumber sheet;
    MapLayer layer;
};
struct Settings {
    bool layered = true;         // sheet by sheet in their order; else all as one map
    QString plotLog, drawList;   // specs of settings files; empty: the map's own
    std::vector<OtherMap> over;  // drawn last
    std::vector<KeptSheet> kept; // of `keptFrom`, beneath
    QString keptFrom;            // the map's folder
    bool keptOnly = false;       // until the next "Uppdatera bildskärm", as a mode chosen for once:
    std::optional<Mode> before;  // what then holds again
};
Settings& settings();

std::vector<MapLayer> layers(bool areas);
void keepOpenSheet(bool areas); // in the pictures of the sheets that are opened after it
void endTemporary();            // "Uppdatera bildskärm"
QString status(bool areas);     // "Flera delblad uppritade.  Utan ytor."

// A line of a draw list: "KAR ; Norra ; 0101,0102 ; NL5 ; P Svart".
struct Line {
    QString projectFolder, map; // empty: the open one
    TDelbladUrval sheets;
    QString codes;   // as the line has them; empty: those that are seen
    QString plotLog; // spec; empty: the symbology's order
};
std::optional<Line> ParseRedrawSpec(const QString& line);
QString PlotLogLineToSpec(const QString& line); // words between blanks, without ";"

// Where lines end in the drawing area: of the map's other sheets, or of another map. Those of the open one may go on
// there.
Nodes lineEnds();
Nodes lineEnds(const OtherMap& map);

} // namespace RedrawModes

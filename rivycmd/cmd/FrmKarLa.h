// Making a new map: its parameters, their text form in settings files, and the folder with the first sheet.
#pragma once

#include "maplib/state/RivData.h"

#include <optional>

struct TSkapaKartaPara {
    QString name;              // of the map and its folder
    RivData::WorldRect extent; // metres; kilometres in the text
    double unitMm = 0.03;      // millimetres on the map a coordinate unit
    double printScale = 15000, inputScale = 10000;
    double pointScale = 1, lineScale = 1, lineWidthScale = 1, areaScale = 1; // of the symbology
    bool wide = false;                                                       // 32-bit coordinates
    TProjektion projection;

    double unitGround() const { return unitMm * printScale / 1000; } // metres on the ground a coordinate unit
};

namespace FrmKarLa {

// "Norra ; 15000 ; 10000 ; 0.03 ; 1350 ; 1353 ; 6200 ; 6203 ; 1 ; 1 ; 1 ; 1 ; 16": name, print and input scale, unit,
// west, east, south, north, then what may be left out: scales of points, lines, line widths and areas, 32 or 16 bits,
// and the projection (else the active map's, or SWEREF 99 TM where the west side can only be of that grid).
std::optional<TSkapaKartaPara> ParseSkapaKartaPara(const QString& text);
QString BuildSkapaKartaText(const TSkapaKartaPara& para);

struct Origin {
    enum Problem { Fits, TooSmall, TooFine } problem = Fits;
    int range = 32; // 64: the origin lies inside the map, so that 16-bit coordinates reach twice as far
    PointD at;      // world place of coordinate 0, 0
};
Origin ComputeOrigin(const TSkapaKartaPara& para);

// Makes the map and its sheet 0101 and makes it the active map. `message` says what went wrong; a map may have been
// made all the same.
bool CreateMap(const TSkapaKartaPara& para, QString& message);
bool WriteKartIni(const QString& title); // of the active map

bool MapExists(const QString& name); // in the active project
bool MapIsNew(const QString& name);  // one sheet, no extracts, and no object yet: nothing is lost with it
bool RemoveMap(const QString& name); // its own files; what else its folder holds stays
// Moves a map's own files to "~NAME" beside it, or to "~NAME2" ...; what else its folder holds stays. False when one
// cannot be moved.
bool PutMapAside(const QString& name);

} // namespace FrmKarLa

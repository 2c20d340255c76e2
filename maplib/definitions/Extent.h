// The rectangle that a run works inside: how it is chosen, its settings line "KapRekt: ", and what it comes to in the
// current map. The window that edits it is elsewhere.
#pragma once

#include "maplib/geom/RivMath.h"

#include <QString>

struct TUtbredning {
    char runLetter = 'K'; // the owner's; 'P' (plot) uses the kinds M and U in place of B and '-'
    // B the sheet, '-' as the run before, E a named extract, I the sheet's fitting rectangle, K coordinates, A as given
    // in the drawing program; plot runs: M whole with line widths, U whole without.
    char kind = 'B';
    QString extract;                                 // kind E
    int row = 1, column = 1;                         // kind I; 0 is the current sheet's
    double west = 0, east = 0, south = 0, north = 0; // kind K, metres in the map's grid

    friend bool operator==(const TUtbredning&, const TUtbredning&) = default;
};

// A rectangle in internal map units. y grows southward: y0 is the northern edge.
struct MapRect {
    double x0 = 0, y0 = 0, x1 = 0, y1 = 0;
    friend bool operator==(const MapRect&, const MapRect&) = default;
};

namespace FrmUtbre {

// One value of a KAPREKT line, numbered from 1; the interpreter calls this until no more are wanted.
struct ValueResult {
    bool ok = true;
    bool wantsMore = false;
    bool mayEnd = false; // with wantsMore: or the line ends here
};
ValueResult ParseKapRekt(const QString& value, int number, TUtbredning& extent);

// "KapRekt: K 6.5000 7.2500 ..." with coordinates in kilometres.
QString KapRektText(const TUtbredning& extent);

QString KapRektName(const TUtbredning& extent); // for people: "Hela - inkl linjebredder"

struct KapRect {
    MapRect rect;  // the current sheet's when there is an error
    QString error; // empty when all is well
};
// Kind '-' means the extent of the call before this one, in the whole program run.
KapRect ComputeKapRect(const TUtbredning& extent);
QString CheckKapRect(const TUtbredning& extent); // only the error

} // namespace FrmUtbre

// Drawing files: legends and other fixed drawings as text, in millimetres on the printed map. The first line says where
// in the map the drawing lies, as world coordinates of two opposite corners; each other line is one object.
//
//     Placering=1452450.000;6346400.000;1453150.000;6345100.000
//     3 5 T0F3.5 Skogsmark      a text of code 0, bold, 3.5 mm high, 3 mm to the right and 5 mm down
//     45 10 Y101 8.3 5.3        an area of code 101, 8.3 mm wide and 5.3 mm high
//     45 10 R1 8.3 5.3          the same rectangle as a line of code 1
//     0 20 L2 50 20             a line of code 2 to 50, 20
//     5 30 S12                  a point symbol
//     5 40 Fnorrpil 0.5         a piece of map from the picture archive, half as large
//
// Nothing here draws on a screen: whoever shows the map draws `changed` anew.
#pragma once

#include "maplib/state/RivData.h"

#include <QString>
#include <optional>

namespace FrmLegen {

// Clear takes away everything in the placement but what carries attributes (stands, named places).
enum class Run { Measure, Clear, Create, ClearAndCreate };

struct Drawn {
    bool any = false;     // the file has objects
    bool outside = false; // some of them have no room in the placement
    Box extent;           // the placement; Measure: what the drawing covers when its corner lies at 0, 0
    Box changed;          // map units
    QString error;        // for people. What was drawn before it stays.
};
Drawn ReadDrawingFile(const QString& file, Run run);
// The same; an error is shown.
Drawn RitaFranFil(const QString& file, Run run);
// The batch command: mode "R" clears the placement only, "L" draws only, any other does both. A plain name lies in the
// open map's folder. The message is empty when all went well.
QString DrawFromFile(const QString& file, const QString& mode);

std::optional<Box> ParsePlacement(const QString& line, const MapState& map = RivData::map());
std::optional<Box> ReadPlacement(const QString& file, const MapState& map = RivData::map());
QString PlacementLine(const Box& placement);
// Gives the file the placement in place of the one it had; makes the file when it is missing. Else the reason.
QString WritePlacement(const QString& file, const Box& placement);

// Map texts that show something of the property carry its name between "%" as their register text. All that a macro
// names get the value; their register text becomes the macro and the caption, when there is one.
struct Replaced {
    int count = 0;
    Box changed;
};
Replaced ReplaceTextMacro(const QString& macro, const QString& caption, const QString& value);

} // namespace FrmLegen

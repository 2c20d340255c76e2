// Areas: a solid or patterned fill, hatch lines over an optional underlay, and a border. The pattern of 8 x 8 pixels is
// for screens with few colours; where colours come as percentages the fill is solid and hatches are lines.
#pragma once

#include "maplib/draw/Grafikli.h"
#include "maplib/store/MapObjects.h"
#include "maplib/symbology/Maner.h"

namespace RitaYta {

enum class Part { All, Fill, Underlay, Border };

struct State {
    TManerDef style{ObjectType::Area};
    Grafikli::FillRows rows = Grafikli::solidRows;
    bool hatchAsLines = true; // a choice of the output; see lines()
    bool hatches = false;     // the style's hatch is drawn as lines
    Part part = Part::All;
};
State& state();

void SetAreaStyle(const TManerDef& definition, int part); // 0 fill, 1 underlay, 2 border: whose pen is set
void SelectAreaCode(int code);

void DrawArea(const Area& area); // in the style set before
void DrawAreaCode(int code, int part, bool allParts);

double AreaByScanlines(const Area& area); // square map units, one row each

void DrawAreaSample(const TManerDef& definition, qint32 x0, qint32 y0, qint32 x1, qint32 y1); // map units

} // namespace RitaYta

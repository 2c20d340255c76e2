// Point symbols: up to three drawings of lines, dots and filled rings, one for each pen, turned toward the point's
// direction. The same drawer serves symbols along lines and around texts.
#pragma once

#include "maplib/geom/RivMath.h"
#include "maplib/store/MapObjects.h"
#include "maplib/symbology/Maner.h"

#include <array>

namespace RitaPunk {

enum class Fill { Normal, FillsOnly, OutlinesOnly };

struct State {
    std::array<TManerPen, 3> pen;
    std::array<Nodes, 3> drawing;
    int part = 0;     // the drawing that single-part drawing shows
    double scale = 1; // map units a drawing unit of 0.05 mm
    bool turned = false;
    double cosine = 1, sine = 0;
    bool singlePart = false;
};
State& state();

void SetPointStyle(const TManerDef& definition, int part); // part -1: no pen is set
void SetDirection(PointD from, PointD towards);
void SetDirection(const PointObject& point); // not turned when it has none

void DrawPointSymbol(PointD at);
void DrawPointSymbolOfCode(int code, PointD at);
void DrawPointCode(int code, int part, bool allParts);
// In the pen that is set, fills or outlines alone; `size` takes the place of the point factor of the map.
void DrawSymbolScaled(PointD at, Node towards, Fill fill, double size, const TManerDef& definition);
// Any drawing; `scale` is map units a drawing unit.
void DrawGlyphSymbol(PointD at, Node towards, Fill fill, const Nodes& drawing, double scale);

// Widens the box by the code's symbol.
void PointSymbolExtent(int code, const PointObject& point, Box& box);
struct Size {
    qint32 width = 1, height = 1;
};
Size SymbolSize(int code);                   // map units, with the pens
bool SymbolInView(Node at, const Box& view); // the point or any node of what is to be drawn

} // namespace RitaPunk

// The drawing of a point symbol apart from its nodes' encoding (TManerDef::PointDrawing): lines, dots and filled areas,
// one list a pen. They can be fetched from a letter of a font or from a picture archive, and kept in one.
#pragma once

#include "maplib/geom/RivMath.h"
#include "maplib/symbology/Maner.h"

#include <optional>

namespace SymbolDrawing {

struct Shape {
    enum Kind { Line, Dot, Area } kind = Line;
    std::vector<std::vector<PointD>> parts; // of an area: its outer ring, then its holes
};
using Shapes = std::array<std::vector<Shape>, 3>; // by pen
using Drawing = std::array<Nodes, 3>;

Shapes shapes(const Drawing& drawing);
Drawing moved(const Drawing& drawing, Node by);
Box extent(const Drawing& drawing); // in drawing units of 0.05 mm; empty() without any node

// A letter as its font has it, in pixels of a height; y grows downward from the top of its cell.
struct Letter {
    QString font;
    int character = -1;
    int height = 500, ascent = 0, width = 0;
    Node offset; // from the symbol's point to the upper left corner of the cell
};
enum Insertion { Middle, FontMiddle, Top, BaseLine, Bottom }; // where in a letter the symbol's point lies

// Shapes into a drawing. An error says why they cannot become one; `drawing` is as it was then.
struct Fitted {
    Drawing drawing;
    Node offset; // of the shapes' origin
    QString error;
};
Fitted fit(const Shapes& shapes, Insertion insertion, const Letter& letter, double divisor);

// Also completes the letter's measures. Empty shapes: the font has no outline for it.
Shapes letterShapes(Letter& letter);

Fitted readArchive(const QString& file);                           // *.LIB
QString writeArchive(const QString& file, const Drawing& drawing); // empty, or why it could not be written

} // namespace SymbolDrawing

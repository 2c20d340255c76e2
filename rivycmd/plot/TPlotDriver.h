// What one output format does. Plotface calls it with points in device coordinates (x to the right, y upward) that are
// clipped already, and keeps the pen that it draws with: see Plotface::pen().
#pragma once

#include "maplib/geom/RivMath.h"

#include <QString>
#include <optional>

// Of a whole output file, in millimetres; a PostScript file counts them at the map's scale.
struct PlotSheet {
    double offsetX = 0, offsetY = 0, width = 0, height = 0;
};

struct PlotText {
    QString text;
    int styleCode = 0; // font number, + 1000 italic, + 2000 bold, + 3000 both
    QString fontName;
    PointD topLeft, baseLeft, baseRight;
    double outline = 0;                 // above 0: the letters' outlines, with a pen of so many millimetres
    std::optional<Segment> window = {}; // reaches over it and is to be cut there: two opposite corners
};

class TPlotDriver {
public:
    enum Step { Draw, Move, Dot };

    virtual ~TPlotDriver() = default; // without EndPlot: the output goes away

    virtual void BeginPlot(const QString& name, const PlotSheet& sheet) = 0;
    virtual void EndPlot() = 0;
    virtual void PenTo(Step step, PointD p) = 0;
    virtual void StrokePath() = 0;
    virtual void ArcTo(PointD end, PointD centre) = 0; // clockwise from where the pen is
    virtual void DrawText(const PlotText& text) = 0;
    virtual void DrawWideText(const PlotText& text) = 0; // letters beyond code page 1252
    virtual void FillPath() = 0;
    virtual bool CutsTexts() const { return false; } // at a text's window; else one that reaches over it is left out

    virtual void NewLayer(const QString& /*line*/) {} // what a plot log has behind "LAGER="

    // The map is drawn. What follows may stand beside it.
    virtual void BeginLayout() {}

    // A picture that is drawn in bands wants all that was drawn since BeginPlot again, until this is false.
    virtual bool NextBand() { return false; }
};

// The one drawing layer of the map library. Styled lines, areas, points, texts and symbols draw through it with map
// coordinates; it sends them to a bitmap (Surface) or to an output driver in real map units.
//
// There is one state a thread, so that several may draw strips of one picture. Who changes it for a time puts
// `Grafikli::Scope keep;` first: view, pen, colours, canvas, modes and driver are then as before at the end of the
// block, also after an error. Who draws whole objects takes a DrawingScope.
#pragma once

#include "maplib/draw/GrafBuff.h"
#include "maplib/draw/OutputDriver.h"
#include "maplib/geom/Node.h"

#include <QRgb>
#include <QStringList>
#include <functional>
#include <vector>

class Surface;

namespace Grafikli {

struct View {
    bool clip = false;                         // clip lines to the view
    qint32 px0 = 0, py0 = 0, px1 = 0, py1 = 0; // the pixels that the view covers
    qint32 scale = 1;                          // map units a pixel, at least 1
    double realScale = 1;
    bool real = false;     // realScale counts, not scale
    qint32 ox = 0, oy = 0; // the map point on pixel (0, 0)
    Box rect;              // the pixels' rectangle in map units
};

struct State {
    Surface* canvas = nullptr;
    bool bitmap = false;            // a canvas was set, not only attached
    OutputDriver* driver = nullptr; // driver mode is on when there is one
    View view;
    qint32 x = 0, y = 0; // current point: map units when the view clips, else pixels
    QPointF exact;       // the same point in map units, unrounded
    int lineWidth = 0;   // pixels
    int lineCap = 1;
    int penMode = 0;
    bool cmyk = true; // colours come from the percentages, not from the colour numbers
    QRgb color = 0xff000000u, foreground = 0xff000000u, background = 0xff000000u;
    QRgb brush = 0xff000000u;
    bool hasBrush = false;
    bool refreshAtOnce = false;    // show every object as soon as it is drawn
    std::function<void()> refresh; // copies the bitmap to the map window
    QString fontName;
    bool italic = false, bold = false;
    double fontHeight = 0; // map units, the height of the capitals' cell as texts count it
};

// What is in force now; for reading, and for the few switches that have no function of their own.
State& state();

class Scope {
public:
    Scope();
    ~Scope();
    Scope(const Scope&) = delete;
    Scope& operator=(const Scope&) = delete;

private:
    State kept_;
    GrafBuff::State pen_;
};

// View
void SetView(bool clip, qint32 px0, qint32 py0, qint32 px1, qint32 py1, qint32 scale, qint32 ox, qint32 oy);
void SetViewReal(bool clip, qint32 px0, qint32 py0, qint32 px1, qint32 py1, double scale, qint32 ox, qint32 oy);
double GetScale();
bool InView(qint32 x, qint32 y);
bool InView(const Box& box); // any part of it
void WorldToPixel(qint32& x, qint32& y);

// Targets
void SetCanvas(Surface* canvas); // none: nullptr. Also sets width 1 and draw mode
void AttachCanvas(Surface* canvas, bool attach);
void SetDriver(OutputDriver* driver); // not owned; nullptr ends driver mode
OutputDriver& Driver();               // the one in force, or one that does nothing
bool DriverMode();                    // drawing goes to a driver
Visible Shows();                      // what the target shows
// Smooth lines and letters for pictures that people look at. Exact drawing is the default.
void SetSmooth(bool smooth);
void RefreshWindow(); // when every object is to be shown at once

// Pen
void SetPenMode(int mode); // 0 erase, 1 draw, 2 and 3 highlight: drawing twice restores the picture
int GetPenMode();
// Thinned at coarse scales unless widths are exact. `stroke` is the unrounded width for smooth lines, 0: the same.
void SetLineWidth(int pixels, double stroke = 0);
void SetLineWidthMm(double mm);
void SetLineCap(int cap);
void SetLineJoin(int join);
void SetOverprint(bool overprint);
void SetColor(int number, const Cmyk& cmyk);
void SetColorPair(int foreground, int background);
void SetColorNumber(int number);
void SetFillColors(int foreground, int background); // a negative foreground: the current colour
QRgb ColorNumberToRgb(int number);
QRgb CmykToRgb(const Cmyk& cmyk);

// Lines
void MoveTo(qint32 x, qint32 y);
void LineTo(qint32 x, qint32 y);
void MoveToReal(double x, double y);
void LineToReal(double x, double y);

// Figures
void DrawDot(double x, double y);                // round, as wide as the pen
void DrawDisc(qint32 x, qint32 y, int diameter); // pixels
void DrawDiscThinned(qint32 x, qint32 y, int diameter);
void DrawCircle(bool filled, double x, double y, double radius);
void DrawQuad(bool filled, const std::array<QPointF, 4>& corners);
void PatternSpan(qint32 x0, qint32 y, qint32 x1, quint8 pattern); // pixels; bit 0 is the leftmost of eight

// Rings in map units, filled by the even-odd rule; the outer ring first. A driver gets a path. On the bitmap row y
// takes rows[y mod 8]; neighbours that share a boundary share no pixel of a solid fill and leave none between them.
using Rings = std::vector<std::vector<QPointF>>;
using FillRows = std::array<quint8, 8>;
constexpr FillRows solidRows{255, 255, 255, 255, 255, 255, 255, 255};
void FillPolygon(const Rings& rings, const FillRows& rows = solidRows);
void FillFigure(const Rings& rings); // solid, for symbols: nothing meets their edges, so they may be smooth

// Texts
void SetTextFont(bool italic, bool bold, const QString& name, double height);
void TextOut(const TextRun& run);
void WideTextOut(const TextRun& run);
void GlyphOut(const GlyphRun& run);
Rings GlyphOutline(const GlyphRun& run); // map units, for drivers without that font
void TextOutline(const TextRun& run);    // on the bitmap: a border around the letters, for a text to stand out

// Something the drawing had to do without: a font, a symbol, a code. Said once a redraw, in the status line or the
// run's report, never in a box. Only the program's first thread speaks: others hand on what they took.
void Missing(const QString& what);
QStringList TakeMissing(); // of this thread, and begins anew

} // namespace Grafikli

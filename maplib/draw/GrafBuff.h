// Lines of any width on a Surface, made of one-pixel runs, with round joins and caps. Only the drawing layer
// (Grafikli) calls it, with pixel coordinates. When smoothing is on, strokes in draw mode are collected into whole
// polylines instead and painted in one piece, so that no seam shows where two segments meet.
#pragma once

#include <QPointF>
#include <QRect>
#include <QRgb>
#include <limits>
#include <vector>

class QPainter;
class Surface;

namespace GrafBuff {

struct State {
    static constexpr qint32 none = std::numeric_limits<qint32>::max();

    Surface* canvas = nullptr;
    int width = 1;     // pixels
    double stroke = 1; // the same unrounded, for smooth strokes
    int cap = 0;       // 1 round, any other value flat
    int join = 1;      // of smooth strokes: 0 miter, 1 round, 2 bevel
    int mode = 1;      // 0 erase, 1 draw, 2 and 3 highlight
    QRgb color = 0xff000000u;
    bool smooth = false;            // see Grafikli::SetSmooth
    QRect clip;                     // of smooth strokes and letters; null: the whole canvas
    qint32 joinX = none, joinY = 0; // end of the last wide segment, waiting for its cap or join
    qint32 sideX = 0, sideY = 0;    // how far that segment's outermost run lay from it
    std::vector<QPointF> polyline;  // smooth: what has been drawn since the last flush
    QPointF tail;                   // smooth: where it ends
    bool tailWaits = false;         // smooth: the end is too close to the last node to be one yet
};

State& state();

void SetCanvas(Surface* canvas);
// Each of these first draws what is pending.
void SetWidth(int pixels, double stroke = 0); // stroke 0: the same as pixels
void SetCap(int cap);
void SetJoin(int join);
void SetMode(int mode);
void SetColor(QRgb color);
void SetClip(const QRect& clip);
void RestoreInk(); // after somebody has drawn on the surface with an ink of his own
void ClipPainter(QPainter& painter);

void DrawWideLine(qint32 x0, qint32 y0, qint32 x1, qint32 y1);
// The same segment with its true ends; a pixel's middle has whole coordinates.
void DrawSmoothLine(QPointF from, QPointF to);
void PlotPixel(qint32 x, qint32 y);
void Run(qint32 x0, qint32 y0, qint32 x1, qint32 y1);
void Span(qint32 x0, qint32 y, qint32 x1);
void RoundJoin(qint32 x, qint32 y, int width);
void Disc(qint32 x, qint32 y, int radius);

void FlushJoin(); // draws the pending cap and strokes the collected polyline

} // namespace GrafBuff

#include "maplib/draw/GrafBuff.h"

#include "maplib/draw/Surface.h"

#include <QPainter>
#include <cmath>
#include <cstdlib>

namespace GrafBuff {

State& state() {
    thread_local State only;
    return only;
}

namespace {

bool strokesSmoothly() {
    return state().smooth && state().mode == 1;
}

// Smoothed lines leave grey fringes beside the pixels that they cover; erasing takes them too.
int exactWidth() {
    return state().smooth && state().mode == 0 ? state().width + 2 : state().width;
}

// Moves level and upright strokes onto whole pixels, so that frames, grids and houses keep sharp edges.
void standOnPixels(std::vector<QPointF>& line, double grid) {
    auto onGrid = [grid](double v) { return std::floor(v - grid + 0.5) + grid; };
    const QPointF start = line.front(), end = line.back();
    QPointF a = start;
    for (size_t i = 1; i < line.size(); ++i) {
        const QPointF b = line[i];
        if (a.x() == b.x() && a.y() != b.y())
            line[i - 1].rx() = line[i].rx() = onGrid(a.x());
        else if (a.y() == b.y() && a.x() != b.x())
            line[i - 1].ry() = line[i].ry() = onGrid(a.y());
        a = b;
    }
    if (start != end)
        return;
    if (line.back().x() != end.x()) // a ring's first node follows its last stroke too
        line.front().rx() = line.back().x();
    if (line.back().y() != end.y())
        line.front().ry() = line.back().y();
}

void strokePolyline() {
    State& s = state();
    if (s.polyline.empty())
        return;
    if (s.tailWaits)
        s.polyline.push_back(s.tail);
    s.tailWaits = false;
    std::vector<QPointF> line;
    line.swap(s.polyline);
    if (!s.canvas)
        return;
    QPainter& painter = s.canvas->painter();
    const auto cap = s.cap == 0 ? Qt::FlatCap : s.cap == 1 ? Qt::RoundCap : Qt::SquareCap;
    const auto join = s.join == 0 ? Qt::MiterJoin : s.join == 2 ? Qt::BevelJoin : Qt::RoundJoin;
    painter.setPen(QPen(QColor::fromRgb(s.color), s.stroke, Qt::SolidLine, cap, join));
    painter.setBrush(Qt::NoBrush);
    ClipPainter(painter);
    const bool closed = line.size() > 3 && line.front() == line.back();
    standOnPixels(line, int(std::lround(s.stroke)) % 2 ? 0.5 : 0.0);
    if (closed)
        painter.drawPolygon(line.data(), int(line.size()) - 1);
    else
        painter.drawPolyline(line.data(), int(line.size()));
    line.clear();
    s.polyline.swap(line); // its memory serves the next one
}

} // namespace

void RestoreInk() {
    const State& s = state();
    if (!s.canvas)
        return;
    if (s.mode > 1)
        s.canvas->setInvert();
    else
        s.canvas->setInk(s.mode == 0 ? 0xffffffffu : s.color);
}

void ClipPainter(QPainter& painter) {
    const State& s = state();
    const QRect image(0, 0, s.canvas->width(), s.canvas->height());
    if (!s.clip.isNull() && !s.clip.contains(image.adjusted(0, 0, -1, -1)))
        painter.setClipRect(s.clip);
    else if (painter.hasClipping())
        painter.setClipping(false);
}

void SetClip(const QRect& clip) {
    FlushJoin();
    state().clip = clip;
}

void SetCanvas(Surface* canvas) {
    FlushJoin();
    state().canvas = canvas;
    RestoreInk();
}

void SetWidth(int pixels, double stroke) {
    if (stroke <= 0)
        stroke = pixels;
    FlushJoin();
    state().width = pixels;
    state().stroke = stroke;
}

void SetCap(int cap) {
    FlushJoin();
    state().cap = cap;
}

void SetJoin(int join) {
    FlushJoin();
    state().join = join;
}

void SetMode(int mode) {
    FlushJoin();
    state().mode = mode;
    RestoreInk();
}

void SetColor(QRgb color) {
    FlushJoin();
    state().color = color;
    RestoreInk();
}

void PlotPixel(qint32 x, qint32 y) {
    if (state().canvas)
        state().canvas->pixel(x, y);
}

void Run(qint32 x0, qint32 y0, qint32 x1, qint32 y1) {
    if (state().canvas)
        state().canvas->run(x0, y0, x1, y1);
}

void Span(qint32 x0, qint32 y, qint32 x1) {
    if (state().canvas)
        state().canvas->span(x0, y, x1);
}

void RoundJoin(qint32 x, qint32 y, int n) {
    switch (n) {
    case 2:
    case 3:
        Span(x - 1, y, x + 1);
        Run(x, y - 1, x, y + 1);
        return;
    case 4:
        Span(x, y - 2, x + 1);
        Span(x - 1, y - 1, x + 2);
        Span(x - 1, y, x + 2);
        Span(x, y + 1, x + 1);
        return;
    case 5:
        Span(x, y - 2, x);
        Span(x - 1, y - 1, x + 1);
        Span(x - 2, y, x + 2);
        Span(x - 1, y + 1, x + 1);
        Span(x, y + 2, x);
        return;
    case 6:
        Span(x, y - 3, x);
        Span(x - 1, y - 2, x + 1);
        Span(x - 2, y - 1, x + 2);
        Span(x - 2, y, x + 3);
        Span(x - 1, y + 1, x + 2);
        Span(x, y + 2, x + 1);
        return;
    default:
        if (n <= 1)
            PlotPixel(x, y);
        else
            Disc(x, y, n / 2 - (n < 9 ? 1 : 0));
    }
}

void Disc(qint32 x, qint32 y, int radius) {
    Span(x - radius, y, x + radius);
    for (int m = radius, i = 1, c = 1; i <= m; ++i) {
        Span(x - m, y + i, x + m);
        Span(x - m, y - i, x + m);
        if (i == m)
            break;
        int t = 2 * i + c + 1;
        if (m < t) {
            Span(x - i, y + m, x + i);
            Span(x - i, y - m, x + i);
            t = c + 2 * i - 2 * m + 2;
            --m;
        }
        c = t;
    }
}

void DrawWideLine(qint32 x0, qint32 y0, qint32 x1, qint32 y1) {
    State& s = state();
    if (!s.canvas)
        return;
    if (strokesSmoothly())
        return DrawSmoothLine(QPointF(x0, y0), QPointF(x1, y1));
    const int n = exactWidth();
    const bool steep = std::llabs(qint64(x1) - x0) < std::llabs(qint64(y1) - y0);
    if (n < 4 || s.mode > 1) {
        Run(x0, y0, x1, y1);
        for (int i = 1; i < n; ++i) {
            const int offset = (i + 1) / 2 * (i % 2 ? 1 : -1);
            if (steep)
                Run(x0 + offset, y0, x1 + offset, y1);
            else
                Run(x0, y0 - offset, x1, y1 - offset);
        }
        return;
    }
    const bool joined = s.joinX == x0 && s.joinY == y0;
    if (x0 == x1 && y0 == y1 && joined)
        return; // nothing new, and the vertex still waits for its join

    if (!joined) {
        FlushJoin();
        if (s.cap == 1)
            RoundJoin(x0, y0, n);
    }

    // The walk: runs beside the centre run, stepping outward across the segment. A step never moves in both directions
    // at once, so that no pixel is left out between two slanted runs.
    Run(x0, y0, x1, y1);
    const qint64 dx = qint64(x1) - x0, dy = qint64(y1) - y0;
    const qint64 ux = std::llabs(dy), uy = std::llabs(dx); // across: (dy, -dx), with the segment taken left to right
    const bool leftward = dx < 0 || (dx == 0 && dy < 0);
    const int sx = (dy < 0) != leftward ? -1 : 1, sy = -1;
    const qint64 limit = qint64(n / 2) * (n / 2);
    qint32 ox = 0, oy = 0;
    auto pair = [&](bool both) {
        Run(x0 + ox, y0 + oy, x1 + ox, y1 + oy);
        if (both)
            Run(x0 - ox, y0 - oy, x1 - ox, y1 - oy);
    };
    if (n == 4) { // one pair and one run more
        (ux > uy ? ox : oy) = ux > uy ? sx : sy;
        pair(true);
        (ux > uy ? ox : oy) *= 2;
        pair(false);
    } else {
        while (qint64(ox) * ox + qint64(oy) * oy < limit) {
            // Whichever step stays closer to the line across.
            const double lean = double(std::abs(ox)) * double(uy) - double(std::abs(oy)) * double(ux);
            if (std::abs(lean + double(uy)) <= std::abs(lean - double(ux)))
                ox += sx;
            else
                oy += sy;
            pair(true);
        }
    }

    if (joined) {
        if (n == 5) { // the notch between the outermost runs of the two segments
            const bool same = qint64(s.sideX) * ox + qint64(s.sideY) * oy >= 0;
            const int side = same ? 1 : -1;
            Run(x0 + s.sideX * side, y0 + s.sideY * side, x0 + ox, y0 + oy);
            Run(x0 - s.sideX * side, y0 - s.sideY * side, x0 - ox, y0 - oy);
        } else {
            RoundJoin(x0, y0, n);
        }
    }
    s.joinX = dx || dy ? x1 : State::none;
    s.joinY = y1;
    s.sideX = ox;
    s.sideY = oy;
}

void DrawSmoothLine(QPointF from, QPointF to) {
    State& s = state();
    const QPointF centre(0.5, 0.5); // QPainter counts from the pixel's corner
    from += centre;
    to += centre;
    if (s.polyline.empty() || s.tail != from) {
        strokePolyline();
        s.polyline.push_back(from);
    }
    // Nodes closer than a third of a pixel add nothing but time; the last one is always drawn.
    const QPointF step = to - s.polyline.back();
    s.tail = to;
    s.tailWaits = s.polyline.size() > 1 && std::abs(step.x()) + std::abs(step.y()) < 0.35;
    if (!s.tailWaits)
        s.polyline.push_back(to);
}

void FlushJoin() {
    State& s = state();
    strokePolyline();
    if (s.joinX == State::none)
        return;
    const qint32 x = s.joinX;
    s.joinX = State::none;
    if (s.cap == 1 && exactWidth() > 3 && s.mode <= 1)
        RoundJoin(x, s.joinY, exactWidth());
}

} // namespace GrafBuff

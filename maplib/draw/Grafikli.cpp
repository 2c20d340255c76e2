#include "maplib/draw/Grafikli.h"

#include "maplib/draw/DrawFonts.h"
#include "maplib/draw/ScanLines.h"
#include "maplib/draw/Surface.h"
#include "maplib/geom/RivMath.h"
#include "maplib/state/RivData.h"
#include "platform/base/Log.h"
#include "platform/base/Messages.h"

#include <QCoreApplication>
#include <QPainter>
#include <QSet>
#include <QThread>
#include <algorithm>
#include <cmath>

namespace Grafikli {

State& state() {
    thread_local State only;
    return only;
}

namespace {

OutputDriver noDriver; // takes everything and does nothing

qint32 toInt(double value) { // to the nearest, halves to even, kept within the type
    return qint32(std::clamp(std::nearbyint(value), -2147483647.0, 2147483647.0));
}

QPointF toPixel(QPointF p) { // a pixel's middle has whole coordinates
    const View& v = state().view;
    return {(p.x() - v.ox) / v.realScale, (p.y() - v.oy) / v.realScale};
}

bool smoothly() {
    return GrafBuff::state().smooth && state().penMode == 1;
}

// The QPainter for figures and letters; lines waiting to be stroked come first.
QPainter& painterFor(QRgb color) {
    GrafBuff::FlushJoin();
    QPainter& painter = state().canvas->painter();
    painter.setRenderHint(QPainter::Antialiasing, smoothly());
    GrafBuff::ClipPainter(painter);
    painter.setPen(Qt::NoPen);
    painter.setBrush(QColor::fromRgb(color));
    return painter;
}

void donePainting(QPainter& painter) {
    painter.setClipping(false);
    painter.setRenderHint(QPainter::Antialiasing);
}

QRgb inkColor() {
    return state().penMode == 0 ? 0xffffffffu : state().color;
}

// Moves p along the line from q onto the edge of the view.
void clipEndpoint(qint32& x1, qint32& y1, qint32 x2, qint32 y2) {
    const Box& r = state().view.rect;
    if (x1 == x2) {
        y1 = std::clamp(y1, r.y0, std::max(r.y0, r.y1));
        return;
    }
    if (y1 == y2) {
        x1 = std::clamp(x1, r.x0, std::max(r.x0, r.x1));
        return;
    }
    const double k = (double(y1) - y2) / (double(x1) - x2);
    if (x1 < r.x0 || x1 > r.x1) {
        const qint32 bound = x1 < r.x0 ? r.x0 : r.x1;
        y1 = RivMath::RoundCoord(k * (double(bound) - x2) + y2);
        x1 = bound;
    }
    if (y1 < r.y0 || y1 > r.y1) {
        const qint32 bound = y1 < r.y0 ? r.y0 : r.y1;
        x1 = RivMath::RoundCoord((double(bound) - y2) / k + x2);
        y1 = bound;
    }
}

void smoothLine(QPointF from, QPointF to) {
    const QPointF a = toPixel(from), b = toPixel(to);
    Segment segment{{a.x(), a.y()}, {b.x(), b.y()}};
    const View& v = state().view;
    const double margin = GrafBuff::state().stroke + 2;
    const double x0 = v.clip ? v.px0 : 0, y0 = v.clip ? v.py0 : 0;
    const double x1 = v.clip ? v.px1 : state().canvas->width(), y1 = v.clip ? v.py1 : state().canvas->height();
    if (RivMath::ClipSegment(segment, {x0 - margin, y0 - margin}, {x1 + margin, y1 + margin}))
        GrafBuff::DrawSmoothLine({segment.a.x, segment.a.y}, {segment.b.x, segment.b.y});
}

} // namespace

Scope::Scope() : kept_(state()), pen_((GrafBuff::FlushJoin(), GrafBuff::state())) {}

Scope::~Scope() {
    GrafBuff::FlushJoin();
    state() = std::move(kept_);
    GrafBuff::state() = std::move(pen_);
    GrafBuff::SetColor(state().color); // the surface's ink
}

// ---- view ----

void SetView(bool clip, qint32 px0, qint32 py0, qint32 px1, qint32 py1, qint32 scale, qint32 ox, qint32 oy) {
    SetViewReal(clip, px0, py0, px1, py1, std::max(scale, 1), ox, oy);
    state().view.real = false;
}

void SetViewReal(bool clip, qint32 px0, qint32 py0, qint32 px1, qint32 py1, double scale, qint32 ox, qint32 oy) {
    GrafBuff::FlushJoin();
    if (!(scale > 0) || !std::isfinite(scale))
        scale = 1;
    View& v = state().view;
    v = {clip, px0, py0, px1, py1, std::max(toInt(scale), 1), scale, true, ox, oy, {}};
    auto edge = [scale](qint32 pixel, qint32 origin) { return toInt(std::nearbyint(pixel * scale) + origin); };
    v.rect.x0 = edge(px0, ox);
    v.rect.y0 = edge(py0, oy);
    v.rect.x1 = edge(px1, ox);
    v.rect.y1 = edge(py1, oy);
    GrafBuff::SetClip(clip ? QRect(QPoint(px0, py0), QPoint(px1, py1)) : QRect());
}

double GetScale() {
    return state().view.realScale;
}

bool InView(qint32 x, qint32 y) {
    return state().view.rect.contains({x, y});
}

bool InView(const Box& box) {
    return state().view.rect.meets(box);
}

void WorldToPixel(qint32& x, qint32& y) {
    const View& v = state().view;
    if (v.real) {
        x = toInt((double(x) - v.ox) / v.realScale);
        y = toInt((double(y) - v.oy) / v.realScale);
    } else {
        x = qint32((qint64(x) - v.ox) / v.scale);
        y = qint32((qint64(y) - v.oy) / v.scale);
    }
}

// ---- targets ----

void SetCanvas(Surface* canvas) {
    GrafBuff::SetCanvas(canvas);
    state().canvas = canvas;
    state().bitmap = canvas != nullptr;
    if (canvas) {
        SetLineWidth(1);
        SetPenMode(1);
    }
}

void AttachCanvas(Surface* canvas, bool attach) {
    if (attach && !state().canvas) {
        GrafBuff::SetCanvas(canvas);
        state().canvas = canvas;
    } else if (!attach && state().canvas == canvas && canvas) {
        GrafBuff::SetCanvas(nullptr);
        state().canvas = nullptr;
        state().bitmap = false;
    }
}

void SetDriver(OutputDriver* driver) {
    GrafBuff::FlushJoin();
    state().driver = driver;
}

OutputDriver& Driver() {
    return state().driver ? *state().driver : noDriver;
}

bool DriverMode() {
    return state().driver;
}

Visible Shows() {
    const State& s = state();
    if (!DriverMode())
        return {s.view.clip ? std::optional(s.view.rect) : std::nullopt, s.view.realScale / 2};
    constexpr double finestMm = 0.01;
    Visible shows = Driver().Shows();
    shows.finest = std::max(shows.finest, finestMm / RivData::UnitMm());
    return shows;
}

void SetSmooth(bool smooth) {
    GrafBuff::FlushJoin();
    GrafBuff::state().smooth = smooth;
}

void RefreshWindow() {
    if (!state().refreshAtOnce || !state().refresh)
        return;
    GrafBuff::FlushJoin();
    state().refresh();
}

// ---- pen ----

void SetPenMode(int mode) {
    if (!state().canvas)
        return;
    state().penMode = mode;
    GrafBuff::SetMode(mode);
}

int GetPenMode() {
    return state().penMode;
}

// Lines thinner than a pixel are drawn paler, down to where they could no longer be seen. Up to one and a half they are
// one: sharper, and many times as quick.
static double visibleStroke(double pixels) {
    return pixels > 1 && pixels < 1.5 ? 1 : std::max(pixels, 0.4);
}

void SetLineWidth(int pixels, double stroke) {
    const qint32 scale = state().view.scale;
    int width = pixels;
    if (!RivData::DrawOptions().widthsByMm && scale > 3)
        width = pixels - (scale - 2) / 2, stroke = 0;
    if (width > 1000)
        width = 1, stroke = 0;
    width = std::max(width, 1);
    if (state().canvas)
        GrafBuff::SetWidth(width, stroke > 0 ? visibleStroke(stroke) : width);
    state().lineWidth = width;
}

void SetLineWidthMm(double mm) {
    if (state().driver)
        state().driver->LineWidth(mm);
    if (!state().canvas)
        return;
    const double exact = mm / RivData::UnitMm() / state().view.realScale;
    int width = toInt(exact);
    const bool wide = width > 1000;
    if (width < 1 || wide)
        width = 1;
    GrafBuff::SetWidth(width, exact > 0 && !wide ? visibleStroke(exact) : 1);
    state().lineWidth = width;
}

void SetLineCap(int cap) {
    if (DriverMode())
        Driver().LineCap(cap);
    else if (state().canvas)
        GrafBuff::SetCap(cap);
    state().lineCap = cap;
}

void SetLineJoin(int join) {
    if (DriverMode())
        Driver().LineJoin(join);
    else if (state().canvas)
        GrafBuff::SetJoin(join);
}

void SetOverprint(bool overprint) {
    Driver().Overprint(overprint);
}

QRgb ColorNumberToRgb(int number) {
    static constexpr QRgb colors[] = {0xffffffff, 0xffffff00, 0xff800080, 0xffff0000,
                                      0xff00ffff, 0xff008000, 0xff0000ff, 0xff000000};
    return number >= 0 && number < 8 ? colors[number] : 0xff808080;
}

QRgb CmykToRgb(const Cmyk& inks) {
    Cmyk cmyk = inks;
    for (qint8& ink : cmyk)
        ink = std::max<qint8>(ink, 0); // not set
    if (cmyk == Cmyk{100, 0, 0, 0})
        return 0xff0000ff;
    auto level = [](qint8 percent) { return percent == 100 ? 255 : percent / 10 * 26; };
    const int black = level(cmyk[3]);
    auto channel = [&](int i) { return std::clamp(255 - level(cmyk[i]) - black, 0, 255); };
    return qRgb(channel(0), channel(1), channel(2));
}

void SetColor(int number, const Cmyk& cmyk) {
    State& s = state();
    s.color = s.cmyk ? CmykToRgb(cmyk) : ColorNumberToRgb(number);
    if (s.driver)
        s.driver->Color(cmyk);
    GrafBuff::SetColor(s.color);
    s.hasBrush = false;
}

void SetColorPair(int foreground, int background) {
    State& s = state();
    if (!s.cmyk)
        s.foreground = ColorNumberToRgb(foreground);
    s.background = ColorNumberToRgb(background);
    s.brush = s.cmyk ? s.color : s.foreground;
    s.hasBrush = true;
    GrafBuff::SetColor(s.brush);
}

void SetColorNumber(int number) {
    const bool cmyk = std::exchange(state().cmyk, false);
    SetColorPair(number, number);
    state().cmyk = cmyk;
}

void SetFillColors(int foreground, int background) {
    if (foreground >= 0) {
        SetColorPair(foreground, background);
        return;
    }
    state().brush = state().color;
    state().hasBrush = true;
}

// ---- lines ----

void MoveTo(qint32 x, qint32 y) {
    State& s = state();
    if (s.driver)
        return s.driver->MoveTo(x, y);
    s.exact = QPointF(x, y);
    if (!s.view.clip)
        WorldToPixel(x, y);
    s.x = x;
    s.y = y;
}

void LineTo(qint32 x, qint32 y) {
    State& s = state();
    if (s.driver)
        return s.driver->LineTo(x, y);
    if (s.canvas && smoothly()) {
        smoothLine(s.exact, QPointF(x, y));
        return MoveTo(x, y);
    }
    s.exact = QPointF(x, y);
    if (!s.view.clip) {
        WorldToPixel(x, y);
        if (s.canvas)
            GrafBuff::DrawWideLine(s.x, s.y, x, y);
        s.x = x;
        s.y = y;
        return;
    }
    qint32 x1 = s.x, y1 = s.y, x2 = x, y2 = y;
    s.x = x;
    s.y = y;
    if (!s.canvas)
        return;
    if (!InView(x1, y1) || !InView(x2, y2)) {
        clipEndpoint(x1, y1, x2, y2);
        clipEndpoint(x2, y2, x1, y1);
        if ((x1 == x2 && y1 == y2) || !InView(x1, y1) || !InView(x2, y2))
            return;
    }
    WorldToPixel(x1, y1);
    WorldToPixel(x2, y2);
    GrafBuff::DrawWideLine(x1, y1, x2, y2);
}

void MoveToReal(double x, double y) {
    State& s = state();
    if (s.driver)
        return s.driver->MoveTo(x, y);
    MoveTo(RivMath::RoundCoord(x), RivMath::RoundCoord(y));
    s.exact = QPointF(x, y);
}

void LineToReal(double x, double y) {
    State& s = state();
    if (s.driver)
        return s.driver->LineTo(x, y);
    if (s.canvas && smoothly()) {
        smoothLine(s.exact, QPointF(x, y));
        return MoveToReal(x, y);
    }
    LineTo(RivMath::RoundCoord(x), RivMath::RoundCoord(y));
}

// ---- figures ----

void DrawDisc(qint32 x, qint32 y, int diameter) {
    State& s = state();
    if (!s.canvas)
        return;
    const Box& r = s.view.rect;
    if (smoothly()) { // the painter cuts it at the edge of the view
        const QPointF centre = toPixel(QPointF(x, y)) + QPointF(0.5, 0.5);
        const double radius = std::max(diameter, 1) / 2.0, near = (radius + 1) * s.view.realScale;
        if (s.view.clip && (x + near < r.x0 || x - near > r.x1 || y + near < r.y0 || y - near > r.y1))
            return;
        QPainter& painter = painterFor(GrafBuff::state().color);
        painter.drawEllipse(centre, radius, radius);
        donePainting(painter);
        return;
    }
    const qint64 reach = qint64(diameter / 2) * s.view.scale;
    if (s.view.clip && (x - reach < r.x0 || x + reach > r.x1 || y - reach < r.y0 || y + reach > r.y1))
        return;
    GrafBuff::FlushJoin();
    WorldToPixel(x, y);
    const int radius = std::max(diameter, 0) / 2 + (GrafBuff::state().smooth && s.penMode == 0 ? 1 : 0);
    if (radius > 2)
        return GrafBuff::Disc(x, y, radius);
    GrafBuff::Span(x - radius, y, x + radius);
    if (radius == 0)
        return;
    GrafBuff::PlotPixel(x, y - radius);
    GrafBuff::PlotPixel(x, y + radius);
    if (radius == 2) {
        GrafBuff::Span(x - 1, y - 1, x + 1);
        GrafBuff::Span(x - 1, y + 1, x + 1);
    }
}

void DrawDiscThinned(qint32 x, qint32 y, int diameter) {
    const qint32 scale = state().view.scale;
    if (!RivData::DrawOptions().widthsByMm && scale > 3)
        diameter -= (scale - 2) / 2;
    DrawDisc(x, y, std::max(diameter, 1));
}

void DrawDot(double x, double y) {
    State& s = state();
    if (s.driver)
        s.driver->Dot(x, y);
    else
        DrawDisc(RivMath::RoundCoord(x), RivMath::RoundCoord(y), s.lineWidth);
}

void DrawCircle(bool filled, double x, double y, double radius) {
    if (DriverMode())
        return Driver().Circle(filled, x, y, radius);
    if (filled)
        return DrawDisc(RivMath::RoundCoord(x), RivMath::RoundCoord(y), toInt(2 * radius / GetScale()));
    if (!state().canvas)
        return;
    constexpr double most = 360;
    const double steps = std::min(4 * std::sqrt(std::max(radius, 0.0)), most);
    MoveToReal(x + radius, y);
    for (int i = 1; i <= int(steps); ++i) {
        const double angle = i * 2 * M_PI / steps;
        LineToReal(x + radius * std::cos(angle), y + radius * std::sin(angle));
    }
    LineToReal(x + radius, y);
}

void DrawQuad(bool filled, const std::array<QPointF, 4>& c) {
    if (DriverMode())
        return Driver().Quad(filled, c);
    State& s = state();
    if (!s.canvas)
        return;
    if (!filled) {
        MoveToReal(c[0].x(), c[0].y());
        for (int i : {1, 2, 3, 0})
            LineToReal(c[i].x(), c[i].y());
        return;
    }
    const double side = std::hypot(c[3].x() - c[0].x(), c[3].y() - c[0].y());
    if (!(side > 0))
        return;
    if (smoothly()) {
        std::array<QPointF, 4> corners;
        for (int i = 0; i < 4; ++i)
            corners[i] = toPixel(c[i]) + QPointF(0.5, 0.5);
        QPainter& painter = painterFor(GrafBuff::state().color);
        painter.drawPolygon(corners.data(), 4);
        donePainting(painter);
        return;
    }
    // A wide line with flat ends, from the middle of side 1-4 to that of side 2-3.
    const int width = s.lineWidth, cap = GrafBuff::state().cap;
    const double stroke = GrafBuff::state().stroke;
    GrafBuff::SetCap(0);
    GrafBuff::SetWidth(std::clamp(toInt(side / GetScale()), 1, 30000));
    const QPointF from = c[0] + (c[3] - c[0]) / 2;
    const double far = std::hypot(c[2].x() - c[1].x(), c[2].y() - c[1].y());
    const QPointF to = far > 0 ? c[1] + (c[2] - c[1]) * (side / 2 / far) : c[2];
    MoveToReal(from.x(), from.y());
    LineToReal(to.x(), to.y());
    GrafBuff::SetWidth(width, stroke);
    GrafBuff::SetCap(cap);
}

void PatternSpan(qint32 x0, qint32 y, qint32 x1, quint8 pattern) {
    State& s = state();
    if (!s.canvas || y < 0 || y >= s.canvas->height())
        return;
    const bool erase = s.penMode == 0;
    if (pattern == 255) {
        if (!erase && x0 >= x1)
            return;
        s.canvas->setInk(erase ? 0xffffffffu : s.hasBrush ? s.brush : s.color);
        s.canvas->span(x0, y, erase ? x1 : x1 - 1);
    } else {
        x0 = std::max(x0, 0);
        x1 = std::min(x1, s.canvas->width() - 1);
        const QRgb set = erase ? 0xffffffffu : s.foreground, clear = erase ? 0xffffffffu : s.background;
        const bool paintsClear = erase || clear != 0xffffffffu;
        for (; x0 <= x1; ++x0) {
            const bool bit = pattern >> (x0 & 7) & 1;
            if (!bit && !paintsClear)
                continue;
            s.canvas->setInk(bit ? set : clear);
            s.canvas->pixel(x0, y);
        }
    }
    GrafBuff::RestoreInk();
}

void FillPolygon(const Rings& rings, const FillRows& rows) {
    State& s = state();
    if (DriverMode()) {
        bool first = true;
        for (const auto& ring : rings) {
            if (ring.empty())
                continue;
            for (size_t i = 0; i < ring.size(); ++i)
                Driver().Polygon(i       ? PolygonOp::Node
                                 : first ? PolygonOp::OuterStart
                                         : PolygonOp::HoleStart,
                                 ring[i].x(), ring[i].y());
            first = false;
        }
        if (!first)
            Driver().Polygon(PolygonOp::Fill, 0, 0);
        return;
    }
    if (!s.canvas || rings.empty())
        return;
    GrafBuff::FlushJoin();

    const View& v = s.view;
    const qint32 top = std::max(v.clip ? v.py0 : 0, 0);
    const qint32 bottom = std::min(v.clip ? v.py1 : s.canvas->height() - 1, s.canvas->height() - 1);
    const qint32 left = std::max(v.clip ? v.px0 : 0, 0);
    const qint32 right = std::min(v.clip ? v.px1 + 1 : s.canvas->width(), s.canvas->width());
    if (top > bottom)
        return;

    // Exact drawing works on whole pixels, smooth drawing on the true boundary, which its border lines follow too.
    thread_local ScanLines scan; // kept for its memory, as the nodes are
    thread_local std::vector<QPointF> nodes;
    scan.clear();
    const bool exact = !GrafBuff::state().smooth;
    for (size_t r = 0; r < rings.size(); ++r) {
        nodes.clear();
        for (QPointF p : rings[r]) {
            if (exact) {
                qint32 x = RivMath::RoundCoord(p.x()), y = RivMath::RoundCoord(p.y());
                WorldToPixel(x, y);
                p = QPointF(x, y);
            } else {
                p = toPixel(p) + QPointF(0.5, 0);
            }
            if (nodes.empty() || nodes.back() != p)
                nodes.push_back(p);
        }
        if (nodes.size() > 1 && nodes.front() == nodes.back())
            nodes.pop_back();
        if (nodes.size() >= 3)
            scan.addRing(nodes);
        else if (r == 0)
            return;
    }
    scan.rows(top, bottom, [&](qint32 y, const double* x, const double* end) {
        const quint8 pattern = rows[y & 7];
        if (pattern == 0 && s.background == 0xffffffffu && s.penMode != 0)
            return;
        auto pixel = [&](double value) { return toInt(std::clamp<double>(value, left, right)); };
        for (; x + 1 < end; x += 2)
            PatternSpan(pixel(x[0]), y, pixel(x[1]), pattern);
    });
}

void FillFigure(const Rings& rings) {
    if (DriverMode() || !state().canvas || !smoothly())
        return FillPolygon(rings);
    QPainterPath path;
    for (const auto& ring : rings) {
        QPolygonF polygon;
        for (QPointF p : ring)
            polygon.append(toPixel(p) + QPointF(0.5, 0.5));
        path.addPolygon(polygon);
        path.closeSubpath();
    }
    QPainter& painter = painterFor(GrafBuff::state().color);
    painter.drawPath(path);
    donePainting(painter);
}

// ---- texts ----

void SetTextFont(bool italic, bool bold, const QString& name, double height) {
    State& s = state();
    s.italic = italic;
    s.bold = bold;
    s.fontName = name;
    s.fontHeight = height;
}

namespace {

thread_local double outline_ = 0; // pixels around the letters

// Letters with their base line starting at a map point; `em` in map units.
void paintLetters(const DrawFonts::Face& face, const QString& text, QPointF at, double em, double degrees) {
    State& s = state();
    const double pixels = em / s.view.realScale;
    if (!(pixels > 0.1) || pixels > 30000)
        return;
    const QPointF start = toPixel(at) + QPointF(0.5, 0.5);
    if (s.penMode > 1) { // letters that vanish when they are drawn again
        GrafBuff::FlushJoin();
        QPainter& painter = s.canvas->painter();
        painter.setRenderHint(QPainter::Antialiasing, false);
        painter.setCompositionMode(QPainter::RasterOp_NotSourceXorDestination);
        painter.setPen(Qt::NoPen);
        painter.setBrush(Qt::black);
        painter.drawPath(
            QTransform().translate(start.x(), start.y()).rotate(degrees).map(DrawFonts::outline(face, text, pixels)));
        painter.setCompositionMode(QPainter::CompositionMode_SourceOver);
        painter.setRenderHint(QPainter::Antialiasing);
        return;
    }
    const double fringe =
        s.penMode == 0 && GrafBuff::state().smooth ? 2 : 0; // erasing takes the letters' grey edge too
    const double pen = outline_ + fringe;
    const QTransform place = QTransform().translate(start.x(), start.y()).rotate(degrees);
    QPainter& painter = painterFor(inkColor());
    painter.drawPath(DrawFonts::shape(face, text, pixels, pen, place));
    donePainting(painter);
}

// Whether letters on a base line can be seen: the painter cuts them at the edge of the view.
bool lettersInView(QPointF from, QPointF to, double reach) {
    Box box;
    for (QPointF p : {from, to}) {
        box.add(RivMath::RoundCoord(PointD(p.x() - reach, p.y() - reach)));
        box.add(RivMath::RoundCoord(PointD(p.x() + reach, p.y() + reach)));
    }
    return InView(box);
}

void textOut(const TextRun& run, const DrawFonts::Face& face) {
    const double height = run.heightMm / RivData::UnitMm();
    if (!state().canvas || run.text.isEmpty() || !lettersInView(run.baseLeft, run.baseRight, 1.5 * height))
        return;
    const QPointF along = run.baseRight - run.baseLeft;
    const double degrees = along.isNull() ? 0 : std::atan2(along.y(), along.x()) * 180 / M_PI;
    paintLetters(face, run.text, run.baseLeft, height * DrawFonts::emOfHeight, degrees);
}

} // namespace

void TextOut(const TextRun& run) {
    if (DriverMode())
        return Driver().Text(run);
    textOut(run, {run.fontName, run.italic, run.bold});
}

void WideTextOut(const TextRun& run) {
    if (DriverMode())
        return Driver().WideText(run);
    textOut(run, {state().fontName, state().italic, state().bold});
}

void TextOutline(const TextRun& run) {
    State& s = state();
    if (DriverMode() || !s.canvas || s.penMode > 1)
        return;
    outline_ = run.outlineMm / RivData::UnitMm() / s.view.realScale;
    textOut(run, {run.fontName, run.italic, run.bold});
    outline_ = 0;
}

namespace {

// The letter's cell stands with the middle of its lower edge on the anchor.
struct GlyphPlace {
    QPointF anchor, start; // start: of the letter's base line
    double em, radians;
    DrawFonts::Face face;
    QString letter;

    explicit GlyphPlace(const GlyphRun& run)
        : em(run.height * DrawFonts::emOfHeight / DrawFonts::cellOfHeight), face{run.fontName},
          letter(QString::fromUcs4(&run.code, 1)) {
        const QPointF along = run.baseEnd - run.baseStart;
        anchor = along.y() == 0 ? QPointF(run.centre.x(), run.baseStart.y()) : (run.baseStart + run.baseEnd) / 2;
        radians = along.isNull() ? 0 : std::atan2(along.y(), along.x());
        const double back = DrawFonts::width(face, letter) * em / 2, up = DrawFonts::descent(face) * em;
        start = anchor + QPointF(-back * std::cos(radians) + up * std::sin(radians),
                                 -back * std::sin(radians) - up * std::cos(radians));
    }
};

} // namespace

void GlyphOut(const GlyphRun& run) {
    if (DriverMode())
        return Driver().Glyph(run);
    if (!state().canvas)
        return;
    const GlyphPlace place(run);
    if (lettersInView(place.start, place.anchor, 2 * place.em))
        paintLetters(place.face, place.letter, place.start, place.em, place.radians * 180 / M_PI);
}

Rings GlyphOutline(const GlyphRun& run) {
    constexpr double fine = 1000; // the em that curves are made of short lines at
    const GlyphPlace place(run);
    const QTransform toMap = QTransform()
                                 .translate(place.start.x(), place.start.y())
                                 .rotateRadians(place.radians)
                                 .scale(place.em / fine, place.em / fine);
    Rings rings;
    for (const QPolygonF& polygon : DrawFonts::outline(place.face, place.letter, fine).toSubpathPolygons()) {
        const QPolygonF ring = toMap.map(polygon);
        rings.emplace_back(ring.begin(), ring.end());
    }
    return rings;
}

// ---- what was missing ----

static QSet<QString>& missing() {
    thread_local QSet<QString> said;
    return said;
}

void Missing(const QString& what) {
    if (missing().contains(what))
        return;
    missing().insert(what);
    if (QCoreApplication::instance() && QThread::currentThread() != QCoreApplication::instance()->thread())
        return;
    if (messages().attended()) {
        Log(what);
        messages().status(what);
    } else {
        messages().warning(what);
    }
}

QStringList TakeMissing() {
    return std::exchange(missing(), {}).values();
}

} // namespace Grafikli

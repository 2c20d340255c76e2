#include "maplib/draw/RitaLinj.h"

#include "maplib/draw/Grafikli.h"
#include "maplib/draw/RitaPunk.h"
#include "maplib/state/RivData.h"
#include "maplib/store/MapStore.h"
#include "maplib/symbology/LagraMan.h"

#include <algorithm>
#include <cmath>

namespace RitaLinj {

State& state() {
    thread_local State only;
    return only;
}

namespace {

struct Leg {
    PointD a, b;
    double length;
    PointD along; // unit vector, (0, 0) for a leg without length

    Leg(PointD from, PointD to) : a(from), b(to), length(RivMath::Distance(from, to)) {
        if (length > 0)
            along = (b - a) * (1 / length);
    }
    PointD at(double distance) const { return distance == length ? b : a + along * distance; }
    PointD beside(double distance, double side) const { return at(distance) + PointD(-along.y, along.x) * side; }
    Leg shifted(double side) const { return {beside(0, side), beside(length, side)}; }
};

void moveTo(PointD p) {
    Grafikli::MoveToReal(p.x, p.y);
}

void lineTo(PointD p) {
    if (state().pattern.penUp)
        moveTo(p);
    else
        Grafikli::LineToReal(p.x, p.y);
}

void setPen(int part) {
    State& s = state();
    if (s.tracing)
        return;
    const TManerPen& pen = s.style.pen[part];
    const auto& factors = RivData::SymbolFactors();
    if (Grafikli::DriverMode())
        Grafikli::SetLineWidthMm(pen.Width * factors[1] * factors[3]);
    else
        Grafikli::SetLineWidth(int(std::nearbyint(s.style.pixels[part])), s.style.pixels[part]);
    Grafikli::SetColor(pen.Color, pen.Cmyk);
    Grafikli::SetOverprint(pen.Overprint);
    Grafikli::SetLineCap(pen.Cap);
    Grafikli::SetLineJoin(pen.Join);
    s.activePen = part;
}

double currentDash() {
    const State& s = state();
    return s.pattern.secondDash && s.style.dash2 > 0 ? s.style.dash2 : s.style.dash;
}

double currentGap() {
    const State& s = state();
    return s.pattern.secondGap && s.style.gap2 > 0 ? s.style.gap2 : s.style.gap;
}

double element() {
    return state().pattern.inDash ? currentDash() : currentGap();
}

void nextElement() {
    Pattern& p = state().pattern;
    (p.inDash ? p.secondDash : p.secondGap) ^= true;
    p.inDash = !p.inDash;
}

bool carriesSymbols() {
    const State& s = state();
    if (s.pattern.inDash)
        return s.style.dashPercent >= 0 && (s.style.dash2 <= 0 || s.pattern.secondDash);
    return s.style.gapPercent >= 0 && (s.style.gap2 <= 0 || s.pattern.secondGap);
}

void resetPattern() {
    State& s = state();
    const Node at = s.pattern.at;
    s.pattern = {};
    s.pattern.at = at;
    Pattern& p = s.pattern;
    const Style& style = s.style;
    if (s.phase.on) {
        p.inDash = s.phase.inDash;
        p.remaining = element() * s.phase.percent / 100;
        p.symbolAtStart = style.kind == TManerDef::SymbolLine;
    }
    if (style.kind != TManerDef::SymbolLine ||
        (style.first != TManerDef::FirstSolid && style.first != TManerDef::SymbolsOnly))
        return;
    if (style.startPercent == 0 && style.count == 1) {
        p.symbolAtStart = true;
        p.symbolDistance = style.spacing;
    } else {
        p.symbolDistance = style.startPercent * style.spacing / 100 - style.halfGroup;
        if (style.count > 1 && p.symbolDistance <= 0) {
            p.symbolDistance = 0;
            p.symbolAtStart = true;
        }
    }
    p.group = style.count;
}

// ---- symbols ----

void ellipse(const Leg& leg, double t, double w, double l, bool half) {
    if (w <= 0 || l <= 0)
        return;
    const int steps = int(std::clamp(4 * std::floor(std::sqrt(std::max(w, l) / 2)), 1.0, 360.0));
    const PointD centre = leg.at(t);
    if (half) {
        moveTo(leg.at(t - l / 2));
        for (int i = 1; i < steps / 2; ++i) {
            const double angle = i * 2 * M_PI / steps;
            lineTo(leg.beside(t - l / 2 * std::cos(angle), -w / 2 * std::sin(angle)));
        }
        lineTo(leg.at(t + l / 2));
        return;
    }
    moveTo({centre.x + l / 2, centre.y});
    for (int i = 1; i <= steps; ++i) {
        const double angle = i == steps ? 0 : i * 2 * M_PI / steps;
        lineTo({centre.x + l / 2 * std::cos(angle), centre.y + w / 2 * std::sin(angle)});
    }
}

void figure(const Leg& leg, double t) {
    State& s = state();
    const double sign = s.pattern.otherSide ? -1 : 1;
    const double w = s.style.width * sign, l = s.style.length;
    auto stroke = [](PointD a, PointD b) {
        moveTo(a);
        lineTo(b);
    };
    switch (s.style.shape) {
    case TManerDef::Dot:
        return Grafikli::DrawDot(leg.at(t).x, leg.at(t).y);
    case TManerDef::Along:
        return stroke(leg.at(t - l / 2), leg.at(t + l / 2));
    case TManerDef::Across:
        return stroke(leg.beside(t, -w / 2), leg.beside(t, w / 2));
    case TManerDef::Beside:
        return stroke(leg.at(t), leg.beside(t, w));
    case TManerDef::Slanted:
        return stroke(leg.beside(t + l / 2, -w / 2), leg.beside(t - l / 2, w / 2));
    case TManerDef::HalfArrow:
    case TManerDef::Arrow:
        stroke(leg.beside(t - l, w), leg.at(t));
        if (s.style.shape == TManerDef::Arrow)
            lineTo(leg.beside(t - l, -w));
        return;
    case TManerDef::Cross:
        stroke(leg.beside(t, -w / 2), leg.beside(t, w / 2));
        return stroke(leg.at(t - l / 2), leg.at(t + l / 2));
    case TManerDef::SlantedCross:
        stroke(leg.beside(t + l / 2, -w / 2), leg.beside(t - l / 2, w / 2));
        return stroke(leg.beside(t - l / 2, -w / 2), leg.beside(t + l / 2, w / 2));
    case TManerDef::Ellipse:
        return ellipse(leg, t, s.style.width, l, false);
    case TManerDef::HalfEllipse:
        return ellipse(leg, t, s.style.width, l, true);
    case TManerDef::Triangle:
        stroke(leg.beside(t, -w), leg.at(t - l / 2));
        lineTo(leg.at(t + l / 2));
        return lineTo(leg.beside(t, -w));
    case TManerDef::PointSymbol: {
        const PointD p = leg.at(t);
        RitaPunk::SetDirection(p, p + leg.along);
        RitaPunk::DrawPointSymbol(p);
        setPen(s.activePen);
        return;
    }
    }
}

void symbol(const Leg& leg, double t) {
    State& s = state();
    if (!s.pattern.penUp) {
        if (s.pass == 0)
            setPen(1);
        const double side = s.pattern.otherSide ? -s.style.side : s.style.side;
        figure(s.style.side != 0 ? leg.shifted(side) : leg, t);
        if (s.pass == 0)
            setPen(0);
    }
    if (--s.pattern.group <= 0 && s.style.alternate)
        s.pattern.otherSide = !s.pattern.otherSide;
}

// The rest of a group from `t` on; what lies beyond the leg waits for the next one.
void groupFrom(const Leg& leg, double t) {
    Pattern& p = state().pattern;
    for (; p.group > 0 && t <= leg.length; t += state().style.step)
        symbol(leg, t);
    p.symbolDistance = p.group > 0 ? t - leg.length : 0;
}

void symbolRun(const Leg& leg) {
    const Style& style = state().style;
    Pattern& p = state().pattern;
    auto place = [&](double t) {
        symbol(leg, t);
        if (p.group <= 0)
            p.group = style.count;
    };
    if (p.symbolAtStart && leg.length > 0) {
        p.symbolAtStart = false;
        place(0);
    }
    if (p.symbolDistance > leg.length) {
        p.symbolDistance -= leg.length;
        return;
    }
    double rest = leg.length;
    if (p.symbolDistance > 0) {
        rest -= p.symbolDistance;
        place(p.symbolDistance);
    }
    auto step = [&] { return p.group < style.count ? style.step : style.spacing - 2 * style.halfGroup; };
    while (step() <= rest) {
        rest -= step();
        place(leg.length - rest);
    }
    p.symbolDistance = step() - rest;
}

// ---- dashes ----

// Draws a dash to `to`, looking after a piece that was left at the corner where the leg starts.
void throughCorner(const Leg& leg, PointD to) {
    Pattern& p = state().pattern;
    if (!p.corner)
        return lineTo(to);
    const PointD corner = *p.corner;
    p.corner.reset();
    const double turn = std::abs(RivMath::BearingDegrees(leg.a, corner) - RivMath::BearingDegrees(leg.a, leg.b));
    if (turn > 150 && turn < 210) {
        if (p.restart)
            moveTo(corner);
        lineTo(to);
    } else if (p.restart) {
        moveTo(currentDash() / 2 >= RivMath::Distance(corner, leg.a) ? leg.a : corner);
        lineTo(to);
    } else {
        lineTo(leg.a);
    }
}

// A dash that goes on into the next leg. Flat ends make a stub around a corner ugly: pieces shorter than half the pen
// wait until the next leg shows how the line turns.
void dashToEnd(const Leg& leg, double from, bool runningOn) {
    const State& s = state();
    Pattern& p = state().pattern;
    if (!s.joins || p.lastSegment || p.remaining <= 0)
        return s.joins ? throughCorner(leg, leg.b) : lineTo(leg.b);
    const double halfPen = Grafikli::GetScale() * std::nearbyint(s.style.pixels[0]) / 2;
    bool restart = true;
    if (runningOn || leg.length - from >= halfPen) {
        if (halfPen <= p.remaining)
            return throughCorner(leg, leg.b);
        if (p.corner)
            return;
        restart = false;
    }
    p.corner = leg.at(from);
    p.restart = restart;
}

// Whether anything of a line between two places can be seen.
bool shows(PointD a, PointD b) {
    const auto window = Grafikli::Shows().window;
    const double reach = state().style.reach;
    return !window || (std::max(a.x, b.x) + reach >= window->x0 && std::min(a.x, b.x) - reach <= window->x1 &&
                       std::max(a.y, b.y) + reach >= window->y0 && std::min(a.y, b.y) - reach <= window->y1);
}

void dashRun(const Leg& leg, bool symbols, bool dashes) {
    State& s = state();
    Pattern& p = s.pattern;
    if (p.remaining > leg.length) {
        if (symbols && p.symbolDistance > leg.length) {
            p.symbolDistance -= leg.length;
        } else if (symbols && p.symbolDistance > 0) {
            if (carriesSymbols())
                groupFrom(leg, p.symbolDistance);
            else
                p.symbolDistance = 0;
            moveTo(leg.a);
        }
        p.remaining -= leg.length;
        if (!p.inDash)
            moveTo(leg.b);
        else if (dashes)
            dashToEnd(leg, 0, true);
        return;
    }
    if (symbols && p.symbolDistance > 0) {
        if (carriesSymbols())
            groupFrom(leg, p.symbolDistance);
        p.symbolDistance = 0;
        moveTo(leg.a);
    }
    if (symbols && p.symbolAtStart && leg.length > 0) {
        p.symbolAtStart = false;
        p.group = std::max(p.group, 1);
        symbol(leg, 0);
        moveTo(leg.a);
    }

    double at = 0;
    auto finish = [&](double length) { // the current element up to its end, within the leg
        at = std::min(at + length, leg.length);
        if (!p.inDash)
            moveTo(leg.at(at));
        else if (dashes)
            s.joins ? throughCorner(leg, leg.at(at)) : lineTo(leg.at(at));
        nextElement();
    };
    auto elementSymbols = [&] {
        if (!symbols || !carriesSymbols())
            return;
        const int percent = p.inDash ? s.style.dashPercent : s.style.gapPercent;
        p.group = s.style.count;
        groupFrom(leg, at + std::max(percent * element() / 100 - s.style.halfGroup, 0.0));
        moveTo(leg.at(at));
    };

    if (p.remaining > 0)
        finish(p.remaining);
    if (!shows(leg.a, leg.b)) { // whole periods that nobody sees
        double period = s.style.dash + s.style.gap;
        if (s.style.dash2 > 0 || s.style.gap2 > 0)
            period +=
                (s.style.dash2 > 0 ? s.style.dash2 : s.style.dash) + (s.style.gap2 > 0 ? s.style.gap2 : s.style.gap);
        at += std::floor((leg.length - at) / period) * period;
        moveTo(leg.at(at));
    }
    while (element() <= leg.length - at) {
        elementSymbols();
        finish(element());
    }
    elementSymbols();
    p.remaining = element() - (leg.length - at);
    if (!p.inDash)
        moveTo(leg.b);
    else if (dashes && (at < leg.length || s.joins || s.tracing))
        dashToEnd(leg, at, false);
}

// ---- segments ----

void secondPart(const Leg& leg) {
    if (Grafikli::GetPenMode() > 1)
        return;
    if (state().pass == 0)
        setPen(1);
    moveTo(leg.a);
    lineTo(leg.b);
    if (state().pass == 0)
        setPen(0);
}

void firstPart(const Leg& leg, bool withSymbols) {
    const int first = state().style.first;
    if (first == TManerDef::FirstDashed || first == TManerDef::FirstTwoDashes)
        dashRun(leg, withSymbols, true);
    else if (first == TManerDef::FirstSolid)
        lineTo(leg.b);
}

void styledSegment(PointD from, PointD to) {
    State& s = state();
    const Style& style = s.style;
    const Leg leg(from, to);
    const bool dashedFirst = style.dashedFirst();
    constexpr double most = 1e6; // elements of a pattern between two nodes
    const double period = style.dashed()                        ? style.dash + style.gap
                          : style.kind == TManerDef::SymbolLine ? style.spacing
                                                                : leg.length;
    if (s.pass == 3 || leg.length > most * period)
        return lineTo(to);
    switch (style.kind) {
    case TManerDef::Dashed:
    case TManerDef::TwoDashes:
        return dashRun(leg, false, true);
    case TManerDef::SymbolLine:
        if (s.pass == 1) {
            firstPart(leg, false);
        } else if (s.pass == 2) {
            dashedFirst ? dashRun(leg, true, false) : symbolRun(leg);
        } else {
            firstPart(leg, true);
            if (!dashedFirst)
                symbolRun(leg);
            moveTo(to);
        }
        break;
    case TManerDef::TwoPart:
        if (s.pass == 1) {
            firstPart(leg, false);
        } else if (s.pass == 2) {
            secondPart(leg);
        } else if (style.secondFirst) {
            secondPart(leg);
            moveTo(from);
            firstPart(leg, false);
        } else {
            firstPart(leg, false);
            secondPart(leg);
            moveTo(to);
        }
        break;
    case TManerDef::Double:
        if (s.pass != 2) {
            const Leg side = leg.shifted(style.offset1);
            moveTo(side.a);
            firstPart(side, false);
        }
        if (s.pass != 1) {
            if (s.pass == 0)
                setPen(1);
            moveTo(leg.beside(0, -style.offset2));
            lineTo(leg.beside(leg.length, -style.offset2));
            if (s.pass == 0)
                setPen(0);
        }
        break;
    default:
        return lineTo(to);
    }
    if (s.pass == 0 && style.kind >= TManerDef::SymbolLine && style.centre && Grafikli::GetPenMode() < 2) {
        setPen(2);
        moveTo(from);
        lineTo(to);
        setPen(0);
    }
}

void marker(Node node) {
    Pattern& p = state().pattern;
    const Style& style = state().style;
    switch (node.y) {
    case Node::dashMarker: // a new dash
        if (!p.inDash)
            p.secondGap = !p.secondGap;
        p.inDash = true;
        p.remaining = node.x;
        if (node.x == 0)
            p.corner.reset();
        if (style.kind == TManerDef::SymbolLine && style.dashedFirst() && style.dashPercent >= 0) {
            constexpr double atOnce = 1e-9; // 0 would be no symbol
            p.symbolDistance = std::max(style.dashPercent * double(node.x) / 100 - style.halfGroup, atOnce);
            p.group = style.count;
        }
        break;
    case Node::symbolMarker:
        p.symbolDistance = node.x;
        break;
    case Node::gapMarker:
        p.penUp = !p.penUp && !state().tracing; // the pattern is counted through gaps
        if (!p.penUp)
            moveTo(p.at);
        break;
    }
}

int lastRealNode(const Nodes& nodes) {
    int last = int(nodes.size()) - 1;
    while (last > 0 && nodes[last].isMarker())
        --last;
    return last;
}

// One side of a double line, with mitred corners.
void offsetWalk(const Line& line, double offset, bool firstSide, int kind) {
    State& s = state();
    const int keptKind = std::exchange(s.style.kind, kind);
    resetPattern();
    RivMath::ParallelLine parallel{PointD(line.nodes.front())};
    s.pattern.at = line.nodes.front();
    const int last = lastRealNode(line.nodes);
    PointD at;
    auto drawTo = [&](PointD to) {
        styledSegment(at, to);
        at = to;
    };
    for (int i = 1; i <= last; ++i) {
        const Node node = line.nodes[i];
        if (node.isMarker()) {
            marker(node);
            continue;
        }
        s.pattern.at = node;
        const auto corner = parallel.Step(node, firstSide, offset);
        if (!corner)
            continue;
        if (corner->starts) {
            resetPattern();
            moveTo(at = corner->p);
        } else {
            drawTo(corner->p);
        }
    }
    if (const auto end = parallel.Result()) {
        s.pattern.lastSegment = !end->last;
        drawTo(end->p);
        s.pattern.lastSegment = true;
        if (end->last)
            drawTo(*end->last);
    }
    s.style.kind = keptKind;
}

void walk(const Line& line) {
    State& s = state();
    if (line.nodes.empty())
        return;
    s.joins = !s.tracing && s.style.pen[0].Cap == 0 && Grafikli::GetPenMode() < 2;
    s.node = 0;
    if (s.style.kind == TManerDef::Double && s.pass != 3) {
        const int pass = std::exchange(s.pass, 0);
        if (pass != 2)
            offsetWalk(line, s.style.offset1, true, s.style.dashedFirst() ? s.style.first : 0);
        if (pass != 1)
            offsetWalk(line, s.style.offset2, false, 0);
        s.pass = pass;
        return;
    }
    resetPattern();
    const int last = lastRealNode(line.nodes);
    s.pattern.at = line.nodes.front();
    moveTo(s.pattern.at);
    for (int i = 1; i <= last; ++i) {
        const Node node = line.nodes[i];
        if (node.isMarker()) {
            marker(node);
            continue;
        }
        s.node = i;
        s.pattern.lastSegment = i == last;
        styledSegment(s.pattern.at, node);
        s.pattern.at = node;
    }
    s.pattern.penUp = false;
}

bool inView(const Line& line) {
    const Box& box = line.box();
    return !line.nodes.empty() && shows({double(box.x0), double(box.y0)}, {double(box.x1), double(box.y1)});
}

void allPasses(const Line& line) {
    State& s = state();
    const Style& style = s.style;
    auto run = [&](int pen, int pass) {
        if (pen > 0 || !s.ownPen)
            setPen(pen);
        s.pass = pass;
        walk(line);
    };
    const bool first = style.kind != TManerDef::SymbolLine || style.first != TManerDef::SymbolsOnly;
    const bool second = style.kind >= TManerDef::SymbolLine;
    if (second && style.secondFirst)
        run(1, 2);
    if (first)
        run(0, 1);
    if (second && !style.secondFirst)
        run(1, 2);
    if (second && style.centre)
        run(2, 3);
    if (second && !s.ownPen)
        setPen(0);
    s.pass = 0;
}

} // namespace

void SetLineStyle(const TManerDef& d, int part) {
    State& s = state();
    Style& t = s.style;
    const auto& factors = RivData::SymbolFactors();
    const double scale = factors[1] / RivData::UnitMm();
    t = {};
    for (int i = 0; i < 3; ++i) {
        t.pen[i] = d.Pen[i];
        t.pixels[i] = RivData::DrawOptions().widthsByMm ? d.Pen[i].Width * scale * factors[3] / Grafikli::GetScale()
                                                        : std::max<double>(d.Pen[i].PixelWidth, 1);
    }
    t.kind = d.LineKind;
    t.first = d.SymbLinTy;
    t.shape = d.SymbolShape;
    const bool two =
        t.kind == TManerDef::TwoDashes || (t.kind >= TManerDef::SymbolLine && t.first == TManerDef::FirstTwoDashes);
    t.dash = d.DashLength * scale;
    t.gap = d.GapLength * scale;
    t.dash2 = two ? d.Dash2Length * scale : -1;
    t.gap2 = two ? d.Gap2Length * scale : -1;
    t.spacing = d.SymbolSpacing * scale;
    t.step = d.GroupStep * scale;
    t.count = std::max<int>(d.GroupCount, 1);
    t.startPercent = d.StartPercent;
    t.dashPercent = d.DashPercent;
    t.gapPercent = d.GapPercent;
    t.side = d.SideOffset * scale;
    t.width = d.SymbolWidth * scale;
    t.length = d.SymbolLength * scale;
    t.alternate = d.AlternateSides;
    t.centre = d.CentreLine;
    t.offset1 = d.Offset1 * scale;
    t.offset2 = d.Offset2 * scale;
    if (d.Offset1 == 0 && d.Offset2 == 0) {
        t.offset1 = d.Pen[0].Width / 2 * scale;
        t.offset2 = d.Pen[1].Width / 2 * scale;
    }

    // Patterns that would not move on, or that are too fine to be seen, are drawn as solid lines.
    const double finest = Grafikli::Shows().finest;
    if (t.dashed() && !(t.dash >= 0 && t.gap >= 0 && t.dash + t.gap >= finest)) {
        t.first = t.dashedFirst() ? 0 : t.first;
        t.kind = t.kind == TManerDef::Dashed || t.kind == TManerDef::TwoDashes ? 0 : t.kind;
    }
    const bool onDashes = t.dashedFirst();
    if (!onDashes && t.count > 1 && t.count * t.step > t.spacing)
        t.step = t.spacing / t.count;
    if (!(t.step > 0))
        t.count = 1;
    t.halfGroup = t.count > 1 ? (t.count - 1) * t.step / 2 : 0;
    if (t.kind == TManerDef::SymbolLine && !onDashes && !(t.spacing - 2 * t.halfGroup >= finest)) {
        t.kind = 0;
        t.first = 0;
    }
    double pen = 0;
    for (int i = 0; i < 3; ++i)
        pen = std::max({pen, d.Pen[i].Width * scale * factors[3], (t.pixels[i] + 1) * Grafikli::GetScale()});
    constexpr double pointSymbol = 100; // mm, more than any is wide
    t.reach = std::max({t.width, t.length, 0.0}) + std::abs(t.side) +
              std::max(std::abs(t.offset1), std::abs(t.offset2)) + pen +
              (t.shape == TManerDef::PointSymbol ? pointSymbol / RivData::UnitMm() : 0);
    t.secondFirst = t.kind == TManerDef::TwoPart && onDashes && t.pixels[1] >= t.pixels[0];

    if (t.shape == TManerDef::PointSymbol && t.kind == TManerDef::SymbolLine)
        RitaPunk::SetPointStyle(*LagraMan::GetDefinition(ObjectType::Point, d.PointCode), -1);
    if (part >= 0 && part < 3)
        setPen(part);
    resetPattern();
}

void SelectLineCode(int code) {
    if (const TManerDef* definition = LagraMan::GetDefinition(ObjectType::Line, code))
        SetLineStyle(*definition, 0);
}

Node GetLinePoint() {
    return state().pattern.at;
}

void DrawLine(const Line& line) {
    if (inView(line))
        allPasses(line);
    Grafikli::SetLineCap(state().style.pen[0].Cap);
}

void DrawLineCode(int code, int part, bool allParts) {
    State& s = state();
    if (allParts)
        SelectLineCode(code);
    for (const Line& line : mapStore().lines(code)) {
        if (!inView(line))
            continue;
        if (allParts) {
            allPasses(line);
        } else {
            s.pass = part + 1;
            walk(line);
        }
    }
    s.pass = 0;
}

void DrawLinesWithStyle(const TManerDef& definition, int code, int part) {
    if (mapStore().lines(code).empty())
        return;
    SetLineStyle(definition, part);
    DrawLineCode(code, part, false);
}

void TraceLine(const Line& line) {
    State& s = state();
    if (s.style.kind == TManerDef::Double)
        return;
    struct Keep { // also when a recording operation throws
        State& s;
        int pass = s.pass, shape = s.style.shape;
        double side = s.style.side;
        ~Keep() {
            s.pass = pass;
            s.style.shape = shape;
            s.style.side = side;
            s.tracing = false;
        }
    } keep{s};
    s.tracing = true;
    s.pass = 1;
    if (s.style.kind == TManerDef::SymbolLine &&
        (s.style.first == TManerDef::FirstSolid || s.style.first == TManerDef::SymbolsOnly)) {
        s.pass = 2;
        s.style.shape = TManerDef::Dot;
        s.style.side = 0;
    }
    walk(line);
}

Kind DashKind() {
    const Style& t = state().style;
    return {t.kind == TManerDef::Dashed || t.kind == TManerDef::TwoDashes ||
                (t.kind == TManerDef::SymbolLine && t.dashedFirst()),
            t.kind == TManerDef::SymbolLine};
}

bool AtGroupEnd() {
    return state().pattern.group <= 1;
}

DashPattern GetDashPattern() {
    const Style& t = state().style;
    DashPattern p;
    p.halfGroup = t.halfGroup;
    const Kind kind = DashKind();
    if (kind.dashed) {
        p.dash = t.dash;
        p.gap = t.gap;
        p.secondDash = t.dash2;
        p.percent = t.dashPercent / 100.0;
    }
    if (kind.symbols) {
        p.spacing = t.spacing;
        p.notOnBoth = t.dashPercent == 0 || t.startPercent == 0;
        if (!kind.dashed)
            p.percent = t.startPercent / 100.0;
    }
    return p;
}

std::optional<Correction> DashEndCorrection(bool shorten, bool closed) {
    const Style& t = state().style;
    const Pattern& p = state().pattern;
    const double D = t.dash, G = t.gap, r = p.remaining;
    const Kind kind = DashKind();
    if (kind.dashed && t.dash2 >= 0 && !(p.inDash == false && !p.secondGap)) {
        if (!p.inDash)
            return Correction{2, t.dash2 + t.gap2 - r};
        if (shorten || (p.secondDash ? t.dash2 : D) / 2 > r)
            return {};
        return Correction{1, (t.dash2 + D - r) / 2};
    }
    if (kind.dashed && t.dash2 < 0 && closed) {
        if (!p.inDash)
            return Correction{2, D - r};
        if (t.dashPercent > 0 || D / 2 <= r + G)
            return Correction{1, 2 * D - r};
        return Correction{1, D - r - G};
    }
    if (kind.dashed && p.inDash) {
        if (shorten)
            return 3 * G >= D - r ? std::nullopt : std::optional(Correction{2, (D - r - G) / 2});
        return D / 2 > r ? std::nullopt : std::optional(Correction{1, (2 * D - r) / 2});
    }
    if (kind.dashed)
        return Correction{2, shorten ? (D - r) / 2 : D + G - r};
    if (!kind.symbols)
        return {};

    const double S = t.spacing, d = p.symbolDistance, h = t.halfGroup;
    if (t.startPercent != 0) {
        if (S / 3 > S - d)
            return Correction{1, (2 * S - 2 * h - d) * 2 / 3};
        return d < 2 * h ? std::optional(Correction{2, S + d}) : std::nullopt;
    }
    if (shorten)
        return Correction{2, S - d};
    return Correction{1, S / 2 > d ? (2 * S - d) / 2 : 2 * S - d};
}

} // namespace RitaLinj

#include "rivycmd/plot/Plotface.h"

#include <cmath>

namespace Plotface {

State& state() {
    static State only;
    return only;
}

namespace {

constexpr double hpglUnits = 40; // a millimetre

// Half the width of a line that a pen plotter must draw with several strokes, in its units; 0: one stroke will do.
double wideHalf() {
    constexpr double widestPen = 0.3; // mm
    const bool wide =
        para().format == AnvParaType::HpGl && !para().hpgl2 && !state().filling && pen().width.value > widestPen;
    return wide ? pen().width.value / 2 * hpglUnits : 0;
}

void wideDot(TPlotDriver& driver, PointD p, double half) {
    driver.PenTo(TPlotDriver::Move, p);
    for (const PointD corner : {PointD(half, 0), PointD(0, half), PointD(-half, 0), PointD(0, -half), PointD(half, 0)})
        driver.PenTo(TPlotDriver::Draw, p + corner);
    driver.StrokePath();
}

void wideLine(TPlotDriver& driver, PointD from, PointD to, double half) {
    const PointD along = to - from, side = PointD(-along.y, along.x) * (half / RivMath::Distance(from, to));
    const TPlotDriver::Step across = para().crossStrokes ? TPlotDriver::Draw : TPlotDriver::Move;
    driver.PenTo(TPlotDriver::Draw, to);
    driver.PenTo(across, to + side);
    driver.PenTo(TPlotDriver::Draw, from + side);
    driver.PenTo(across, from - side);
    driver.PenTo(TPlotDriver::Draw, to - side);
    driver.PenTo(across, to);
}

void pass(TPlotDriver::Step step, PointD at) {
    State& s = state();
    if (!s.driver)
        return;
    const PointD p = TransformPoint(at), from = std::exchange(s.device, p);
    const double half = step == TPlotDriver::Move ? 0 : wideHalf();
    if (half > 0 && step == TPlotDriver::Dot)
        wideDot(*s.driver, p, half);
    else if (half > 0 && p != from)
        wideLine(*s.driver, from, p, half);
    else
        s.driver->PenTo(step, p);
}

// Of the letters, with what hangs below their base line and the pen around them.
Segment extentOf(const ::PlotText& text) {
    const PointD up = text.topLeft - text.baseLeft, down = up * -0.4;
    const PointD corners[]{text.topLeft, text.topLeft + text.baseRight - text.baseLeft, text.baseLeft + down,
                           text.baseRight + down};
    PointD least = corners[0], greatest = corners[0];
    for (const PointD p : corners) {
        least = {std::min(least.x, p.x), std::min(least.y, p.y)};
        greatest = {std::max(greatest.x, p.x), std::max(greatest.y, p.y)};
    }
    const PointD pen(text.outline, text.outline);
    return {least - pen, greatest + pen};
}

} // namespace

void SetPlotTransform(bool upright, double offsetX, double offsetY) {
    State& s = state();
    const double width = s.paper.x1 - s.paper.x0, height = s.paper.y1 - s.paper.y0;
    s.upright = upright;
    s.sheet = {offsetX, offsetY, offsetX + (upright ? width : height), offsetY + (upright ? height : width)};
    s.shiftX = offsetX - (upright ? s.paper.x0 : s.paper.y0);
    s.shiftY = offsetY - (upright ? 0 : s.paper.x0);
}

PointD TransformPoint(PointD p) {
    const State& s = state();
    // A turned plot has its north to the left.
    const PointD q = s.upright ? PointD(p.x, s.paper.y1 - p.y) : PointD(p.y, p.x);
    return (q + PointD(s.shiftX, s.shiftY)) * (s.para.format == AnvParaType::HpGl ? hpglUnits : 1);
}

void SetClipWindow(PointD least, PointD greatest) {
    State& s = state();
    s.clipLeast = least;
    s.clipGreatest = greatest;
    s.clipping = true;
}

bool InClipWindow(PointD p) {
    const State& s = state();
    return p.x >= s.clipLeast.x && p.x <= s.clipGreatest.x && p.y >= s.clipLeast.y && p.y <= s.clipGreatest.y;
}

void OpenPlot(const QString& name, TPlotDriver& driver) {
    State& s = state();
    s.pen = {};
    RestoreScreen();
    s.at.reset();
    s.drawn.reset();
    s.filling = false;
    driver.BeginPlot(name, s.sheet);
    s.driver = &driver;
}

void ClosePlot() {
    if (TPlotDriver* driver = std::exchange(state().driver, nullptr))
        driver->EndPlot();
}

void PenTo(TPlotDriver::Step step, PointD p) {
    State& s = state();
    if (!s.clipping) {
        s.at = s.drawn = p;
        return pass(step, p);
    }
    switch (step) {
    case TPlotDriver::Dot:
        if (InClipWindow(p))
            pass(step, p);
        s.drawn.reset(); // the device's pen is elsewhere now
        return;
    case TPlotDriver::Move:
        if (s.at != p)
            s.drawn.reset();
        s.at = p;
        return;
    case TPlotDriver::Draw:
        break;
    }
    const PointD from = std::exchange(s.at, p).value_or(p);
    Segment segment{from, p};
    if (!RivMath::ClipSegment(segment, s.clipLeast, s.clipGreatest) || segment.a == segment.b)
        return;
    if (s.drawn != segment.a)
        pass(TPlotDriver::Move, segment.a);
    pass(TPlotDriver::Draw, segment.b);
    s.drawn = segment.b;
}

void ArcTo(PointD end, PointD centre) {
    State& s = state();
    if (!s.driver || !s.at || (s.clipping && !(InClipWindow(*s.at) && InClipWindow(end) && InClipWindow(centre))))
        return;
    pass(TPlotDriver::Move, *s.at);
    const PointD from = s.device, to = TransformPoint(end), middle = TransformPoint(centre);
    s.driver->ArcTo(to, middle);
    const double half = wideHalf(), radius = RivMath::Distance(to, middle);
    for (const double beside : {radius - half, radius + half})
        if (constexpr double least = 0.008; half > 0 && beside > least) {
            s.driver->PenTo(TPlotDriver::Move, middle + (from - middle) * (beside / radius));
            s.driver->ArcTo(middle + (to - middle) * (beside / radius), middle);
        }
    if (half > 0)
        s.driver->PenTo(TPlotDriver::Move, to);
    s.device = to;
    s.at = s.drawn = end;
}

void PlotText(::PlotText text, bool wide) {
    const State& s = state();
    if (!s.driver || text.text.isEmpty() || text.text == QLatin1String(" "))
        return;
    if (s.clipping && s.driver->CutsTexts()) {
        const auto [least, greatest] = extentOf(text);
        if (greatest.x < s.clipLeast.x || least.x > s.clipGreatest.x || greatest.y < s.clipLeast.y ||
            least.y > s.clipGreatest.y)
            return;
        if (!InClipWindow(least) || !InClipWindow(greatest))
            text.window = Segment{TransformPoint(s.clipLeast), TransformPoint(s.clipGreatest)};
    } else if (s.clipping &&
               !(InClipWindow(text.topLeft) && InClipWindow(text.baseLeft) && InClipWindow(text.baseRight))) {
        return;
    }
    for (PointD* p : {&text.topLeft, &text.baseLeft, &text.baseRight})
        *p = TransformPoint(*p);
    wide ? s.driver->DrawWideText(text) : s.driver->DrawText(text);
}

void FillPath() {
    State& s = state();
    if (s.driver)
        s.driver->FillPath();
    s.drawn.reset();
}

void SetLineWidth(double mm) {
    if (std::abs(mm - pen().width.value) > 0.001)
        pen().width.value = mm;
}
void SetLineCap(int cap) {
    pen().cap.value = cap;
}
void SetLineJoin(int join) {
    pen().join.value = join;
}
void SetPenNumber(int number) {
    pen().number.value = number;
}
void SetGrey(int percent) {
    pen().grey.value = percent;
}
void SetCmyk(const Cmyk& cmyk) {
    pen().cmyk.value = cmyk;
}
void SetOverprint(bool overprint) {
    pen().overprint.value = overprint;
}
void SetScreen(Screen screen) {
    const auto own = [](int value, int run) { return value == ownScreen ? run : value; };
    pen().screen.value = {own(screen.frequency, para().screenFrequency), own(screen.angle, state().angle),
                          own(screen.spot, para().screenSpot)};
}

} // namespace Plotface

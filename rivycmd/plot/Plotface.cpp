#include "rivycmd/plot/Plotface.h"

#include <cmath>

namespace Plotface {

State& state() {
    static State only;
    return only;
}

namespace {

void pass(TPlotDriver::Step step, PointD p) {
    if (TPlotDriver* driver = state().driver)
        driver->PenTo(step, TransformPoint(p));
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
    return q + PointD(s.shiftX, s.shiftY);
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
    s.driver->ArcTo(TransformPoint(end), TransformPoint(centre));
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

#include "rivycmd/plot/drivers/PlotHpgl.h"

#include "platform/base/Numbers.h"
#include "rivycmd/plot/Plotface.h"

#include <cmath>

using Plotface::para;
using Plotface::pen;

namespace {

int penNumber() { // pen 0 is no pen
    return std::clamp(pen().number.value, 1, 8);
}

bool fills() {
    return para().hpgl2 && Plotface::state().filling;
}

// Percent of light that is left of a colour.
QByteArray light(int ink, int black) {
    const auto set = [](int percent) { return percent < 0 || percent > 100 ? 0 : percent; };
    return ',' + QByteArray::number(std::max(100 - set(ink) - set(black), 0));
}

double degrees(PointD v) { // 0 up to 360
    const double angle = std::atan2(v.y, v.x) * 180 / M_PI;
    return angle < 0 ? angle + 360 : angle;
}

} // namespace

PlotHpgl::PlotHpgl() : output_(QStringLiteral(".HPG")) {}

PlotHpgl::Point PlotHpgl::rounded(PointD p) {
    return {qint64(std::nearbyint(p.x)), qint64(std::nearbyint(p.y))};
}

QByteArray PlotHpgl::text(Point p) {
    return QByteArray::number(p.x) + ',' + QByteArray::number(p.y);
}

void PlotHpgl::command(const QByteArray& text) {
    output_.WriteText((std::exchange(open_, false) ? ";\r\n" : "") + text + ";\r\n");
}

void PlotHpgl::BeginPlot(const QString& name, const PlotSheet&) {
    output_.OpenOutput(name);
    if (!para().hpgl2)
        return; // the start init file knows the plotter
    for (const char* line : {"\x1b%-1B;BP;IN", "SC0,1,0,1,2", "SP1;PU;LT", "LA1,4;LA2,4;MC0;NP16", "TR0", "QL100",
                             "CR0,100,0,100,0,100", "PC1,100,100,0", "PC2,100,0,  100", "PC3,100,0,  0",
                             "PC4,0,  100,100", "PC5,0,  100,0", "PC6,0,  0,  100", "PC7,0,  0,  0", "PC8,0,  0,  0"})
        command(line);
}

void PlotHpgl::EndPlot() {
    command("PU");
    command("SP0");
    if (para().hpgl2)
        command("PG");
    output_.CloseOutput();
}

void PlotHpgl::tellPen() {
    Plotface::Pen& p = pen();
    const QByteArray number = QByteArray::number(penNumber());
    const auto tell = [&](const QByteArray& text) { // with the pen up
        StrokePath();
        command(text);
    };
    if (p.number.changed()) {
        tell("SP" + number);
        p.cmyk.told.reset();
        p.width.told.reset();
    }
    if (!para().hpgl2)
        return;
    if (para().colours == AnvParaType::Colour && p.cmyk.changed()) {
        const Cmyk& c = p.cmyk.value;
        tell("PC" + number + light(c[0], c[3]) + light(c[1], c[3]) + light(c[2], c[3]));
    }
    if (p.width.changed())
        tell("PW" + Numbers::formatFixed(p.width.value, 2).toLatin1() + ',' + number);
    constexpr const char *caps[]{"1", "4", "2"}, *joins[]{"1", "4", "5"};
    if (p.cap.changed())
        tell(QByteArray("LA1,") + caps[std::clamp(p.cap.value, 0, 2)]);
    if (p.join.changed())
        tell(QByteArray("LA2,") + joins[std::clamp(p.join.value, 0, 2)]);
}

void PlotHpgl::start(Point at) {
    moved_ = false;
    if (fills() && polygon_) {
        command("PM1");
        command("PU" + text(at));
        return;
    }
    command("PU" + text(at));
    if (fills()) {
        command("PM0");
        polygon_ = true;
    }
}

void PlotHpgl::PenTo(Step step, PointD to) {
    const Point p = rounded(to);
    if (step == Move) {
        moved_ = true;
        last_ = p;
        return;
    }
    tellPen();
    if (step == Dot) {
        command("PU" + text(p));
        command(para().hpgl2 ? "PD" + text({p.x, p.y + 1}) : QByteArray("PD"));
        command("PU");
        moved_ = true;
    } else {
        if (moved_)
            start(last_);
        if (open_ && points_ > para().maxPoints)
            command("PU");
        if (!open_)
            points_ = 0;
        output_.WriteText((open_ ? "," : "PD") + text(p));
        open_ = true;
        ++points_;
    }
    last_ = p;
}

void PlotHpgl::StrokePath() {
    if (open_)
        command("PU");
    moved_ = true;
}

void PlotHpgl::FillPath() {
    if (std::exchange(polygon_, false))
        command("PM2;FP");
    StrokePath();
}

void PlotHpgl::ArcTo(PointD to, PointD middle) {
    tellPen();
    const Point end = rounded(to), centre = rounded(middle);
    if (end == last_) { // the pen stays in the middle of a whole circle
        start(centre);
        const double radius = std::max(RivMath::Distance(to, middle), 1.0);
        command("CI" + Numbers::formatFixed(radius, 0).toLatin1());
        moved_ = true;
        return;
    }
    if (moved_)
        start(last_);
    const double from = degrees(PointD(double(last_.x), double(last_.y)) - middle);
    double until = degrees(to - middle);
    if (until > from)
        until -= 360;
    command("PD");
    command("AA" + text(centre) + ',' + Numbers::formatFixed(until - from, 2).toLatin1());
    last_ = end;
}

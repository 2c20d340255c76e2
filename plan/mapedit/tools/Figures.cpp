#include "plan/mapedit/tools/Figures.h"

#include "maplib/draw/Sketch.h"
#include "maplib/geometry/Cirkel.h"
#include "maplib/state/RivData.h"
#include "maplib/store/MapSearch.h"
#include "maplib/symbology/LagraMan.h"
#include "plan/mapedit/edit/ToolState.h"
#include "plan/mapedit/tools/CirkelVerktyg.h"
#include "plan/mapedit/tools/LineWork.h"
#include "plan/mapedit/tools/Preview.h"
#include "plan/mapedit/tools/YtLib.h"

namespace Figures {

using YtLib::waitForButton;

namespace {

constexpr double least = 3; // pixels

int sides(double size) {
    return std::clamp(4 * int(std::sqrt(size)), 1, 60);
}

Nodes closed(std::vector<PointD> places) {
    Nodes nodes;
    for (const PointD place : places)
        if (const Node node = RivMath::RoundCoord(place); nodes.empty() || nodes.back() != node)
            nodes.push_back(node);
    if (nodes.front() != nodes.back())
        nodes.push_back(nodes.front());
    return nodes;
}

} // namespace

Nodes circle(PointD centre, double radius) {
    std::vector<PointD> places;
    for (int i = 0, count = sides(radius); i < count; ++i)
        places.push_back(centre + PointD(std::cos(2 * M_PI * i / count), std::sin(2 * M_PI * i / count)) * radius);
    return closed(std::move(places));
}

Nodes ellipse(PointD a, PointD b, PointD c, bool symmetric) {
    const RivMath::Frame frame(a, b);
    const double length = RivMath::Distance(a, b);
    const PointD through = frame.WorldToFrame(c);
    const double middle = symmetric ? length / 2 : std::clamp(through.x, 0.0, length), half = std::abs(through.y);
    std::vector<PointD> places;
    for (int i = 0, count = sides(half); i < count; ++i) {
        const double way = std::cos(2 * M_PI * i / count);
        places.push_back(frame.FrameToWorld(
            {middle - way * (way >= 0 ? middle : length - middle), half * std::sin(2 * M_PI * i / count)}));
    }
    return closed(std::move(places));
}

double Smallest::radius(double wanted) const {
    if (wanted < least * pixel)
        wanted = (area ? 0.25 : std::max((0.8 - pen) / 2, 1.5 * pen)) / unitMm;
    return std::max(wanted, 2.0);
}

void Smallest::ellipse(PointD& a, PointD& b, PointD& c) const {
    if (RivMath::Distance(a, b) / 2 < least * pixel) {
        const double half = std::max(4.0, (area ? 0.4 : std::max((1 - pen) * 0.5, 1.5 * pen)) / unitMm);
        const PointD middle = (a + b) * 0.5;
        a = middle - PointD(half, 0);
        b = middle + PointD(half, 0);
        c = middle;
    }
    const RivMath::Frame frame(a, b);
    const double length = RivMath::Distance(a, b);
    PointD through = frame.WorldToFrame(c);
    if (std::abs(through.y) < least * pixel)
        through = {length / 2, std::max(2.0, (area ? 0.2 : std::max((0.5 - pen) * 0.5, 1.5 * pen)) / unitMm)};
    through.x = std::clamp(through.x, 0.0, length);
    c = frame.FrameToWorld(through);
}

namespace {

class Figure {
public:
    Figure(ToolIo& io, ObjectType type, int code, Node from) : io_(io), type_(type), code_(code), from_(from) {
        smallest_.area = type == ObjectType::Area;
        smallest_.pixel = MapSearch::snapDistance() / 10.0;
        smallest_.unitMm = RivData::UnitMm();
        if (const TManerDef* look = LagraMan::GetDefinition(type, code); look && !smallest_.area)
            smallest_.pen = look->Pen[0].Width;
    }
    void circleAndArcs();
    void rightAngled();

private:
    void show(const Nodes& nodes) const {
        io_.show(Sketch([&] {
            if (type_ == ObjectType::Line && nodes.size() > 1)
                Preview::line(code_, Line(nodes));
            else
                Preview::mark(Line(nodes));
        }));
    }
    void put(const Nodes& nodes) const { YtLib::PutObject(io_, type_, code_, nodes); }
    Nodes across(Node to) const { // the circle whose diameter ends there
        return circle((PointD(from_) + PointD(to)) * 0.5, smallest_.radius(RivMath::Distance(from_, to) / 2));
    }
    Nodes through(Node second, Node third, bool symmetric) const {
        PointD a(from_), b(second), c(third);
        smallest_.ellipse(a, b, c);
        return ellipse(a, b, c, symmetric);
    }
    void shape(const Nodes& nodes) const { // "Drag och båg - sluten"
        if (const auto curve = Cirkel::ShapeClosed(io_, nodes, type_ == ObjectType::Area ? -1 : code_))
            put(*curve);
    }
    void interactive(const std::function<Nodes(Node, bool)>& figure, bool halves) const;
    void mixed(Nodes path, ToolInput to, Nodes arc) const;
    void ellipseOrMixed(Node second) const;

    ToolIo& io_;
    const ObjectType type_;
    const int code_;
    const Node from_;
    Smallest smallest_;
};

// The figure follows the pointer until it is drawn, given up or shaped as a curve.
void Figure::interactive(const std::function<Nodes(Node, bool)>& figure, bool halves) const {
    io_.labels({QStringLiteral("Återställ"),
                {},
                QStringLiteral("Rit"),
                halves ? QStringLiteral("Rit - symetriskt") : QString(),
                QStringLiteral("Drag och båg - sluten")});
    const ToolInput to = waitForButton(io_, [&](Node pointer) { show(figure(pointer, false)); });
    io_.show({});
    if (to.yellow)
        shape(figure(to.at, false));
    else if (to.is(ToolInput::Green) || to.is(ToolInput::Blue))
        put(figure(to.at, halves && to.is(ToolInput::Blue)));
}

// A curve from the path's end to its beginning that goes on in both directions.
Nodes closingCurve(const Nodes& path) {
    const double way = RivMath::Distance(path.back(), path.front()) / 3;
    size_t before = path.size() - 2;
    while (before > 1 && RivMath::Distance(path[before], path.back()) < way)
        --before;
    const Nodes curve = Cirkel::Smooth({path[before], path.back(), path.front(), path[1]}, Cirkel::Curve::Arcs);
    const auto begin = std::find(curve.begin(), curve.end(), path.back()),
               end = std::find(begin, curve.end(), path.front());
    return end == curve.end() ? Nodes{path.front()} : Nodes(begin, end + 1);
}

// Straight sides and arcs. `arc`: places of an arc that has begun.
void Figure::mixed(Nodes path, ToolInput to, Nodes arc) const {
    const ButtonLabels labels{QStringLiteral("Rak linje"), QStringLiteral("Båge"), QStringLiteral("Avsluta")};
    const YtLib::ShowPath shown = [this](const Nodes& nodes) { show(nodes); };
    bool curved = false;
    while (to.is(ToolInput::White) || (to.is(ToolInput::Red) && to.kind != ToolInput::Ended)) {
        if ((curved = to.is(ToolInput::Red))) {
            arc.push_back(to.at);
            to = Cirkel::ArcThroughPoints(io_, path, std::exchange(arc, {}), labels, shown);
            continue;
        }
        if (path.back() != to.at)
            path.push_back(to.at);
        io_.labels(labels);
        to = YtLib::pointOn(io_, path, shown);
    }
    io_.show({});
    if (path.size() < 3)
        return;
    if (curved)
        for (const Node node : closingCurve(path))
            path.push_back(node);
    path.push_back(path.front());
    NodeEdit::removeRepeats(path);
    put(path);
}

void Figure::ellipseOrMixed(Node second) const {
    io_.labels({QStringLiteral("Rak"), QStringLiteral("Båge"), QStringLiteral("Ellips"),
                QStringLiteral("Ellips-direkt"), QStringLiteral("Drag och båg - sluten")});
    show({from_, second});
    const ToolInput to = waitForButton(io_);
    io_.show({});
    if (to.kind == ToolInput::Ended)
        return;
    if (to.yellow)
        shape(through(second, to.at, true));
    else if (to.is(ToolInput::White))
        mixed({from_, second}, to, {});
    else if (to.is(ToolInput::Red))
        mixed({from_}, to, {second});
    else if (to.is(ToolInput::Blue))
        put(through(second, to.at, true));
    else
        interactive([&](Node pointer, bool symmetric) { return through(second, pointer, symmetric); }, true);
}

void Figure::circleAndArcs() {
    io_.labels({QStringLiteral("Rak"), QStringLiteral("Båge, Ellips"), QStringLiteral("Cirkel"),
                QStringLiteral("Cirkel-direkt"), QStringLiteral("Cirkel-direkt Mittpunkt")});
    const ToolInput to = io_.pick(from_);
    if (to.kind == ToolInput::Ended)
        return;
    if (to.yellow)
        put(circle(to.at, smallest_.radius(RivMath::Distance(from_, to.at))));
    else if (to.is(ToolInput::White))
        mixed({from_}, to, {});
    else if (to.is(ToolInput::Red))
        ellipseOrMixed(to.at);
    else if (to.is(ToolInput::Blue))
        put(across(to.at));
    else
        interactive([this](Node pointer, bool) { return across(pointer); }, false);
}

void Figure::rightAngled() {
    const QString draw = QStringLiteral("Rit"), reset = QStringLiteral("Återställ"), end = QStringLiteral("Avsluta");
    const bool line = type_ == ObjectType::Line;
    io_.labels({draw, reset});
    const ToolInput side = io_.pick(from_);
    if (!side.is(ToolInput::White) || side.at == from_)
        return;
    const RivMath::Frame frame(from_, side.at);
    std::vector<PointD> corners{{0, 0}, {RivMath::Distance(from_, side.at), 0}}; // in the frame
    int& width = toolState().rightAngledWidth;
    // Sides run across the first one and along it by turns. `special`: the first is as long as the last time, a later
    // one ends level with the corner two before it.
    const auto corner = [&](Node pointer, bool special) -> PointD {
        const PointD to = frame.WorldToFrame(pointer), last = corners.back();
        const size_t count = corners.size();
        if (count % 2)
            return {special ? corners[count - 3].x : to.x, last.y};
        if (count == 2)
            return {last.x, special ? std::copysign(double(width), to.y) : to.y};
        return {last.x, special ? corners[count - 3].y : to.y};
    };
    const auto figure = [&](std::optional<PointD> next) {
        std::vector<PointD> all = corners;
        if (next)
            all.push_back(*next);
        all.push_back({0, all.back().y});
        for (PointD& each : all)
            each = frame.FrameToWorld(each);
        return closed(std::move(all));
    };
    for (;;) {
        const bool first = corners.size() == 2;
        io_.labels(first ? ButtonLabels{draw, reset, QStringLiteral("Bredd-Spec"), line ? end : reset}
                         : ButtonLabels{draw, end, QStringLiteral("Rit - special"), end});
        const ToolInput to = waitForButton(io_, [&](Node pointer) { show(figure(corner(pointer, false))); });
        io_.show({});
        const bool special = to.is(ToolInput::Green);
        if (!special && !to.is(ToolInput::White)) {
            if (!first)
                put(figure({}));
            else if (line && to.is(ToolInput::Blue))
                put({from_, side.at});
            return;
        }
        corners.push_back(corner(to.at, special));
        if (first)
            width = int(std::abs(corners.back().y));
    }
}

} // namespace

void circleAndArcs(ToolIo& io, ObjectType type, int code, Node from) {
    Figure(io, type, code, from).circleAndArcs();
}

void rightAngled(ToolIo& io, ObjectType type, int code, Node from) {
    Figure(io, type, code, from).rightAngled();
}

} // namespace Figures

// Symbols to scale that a few places settle.
#include "maplib/draw/Sketch.h"
#include "maplib/geometry/Kontr1.h"
#include "maplib/state/Meny.h"
#include "maplib/state/RivData.h"
#include "plan/mapedit/edit/MapChange.h"
#include "plan/mapedit/edit/ToolState.h"
#include "plan/mapedit/tools/LineWork.h"
#include "plan/mapedit/tools/Preview.h"
#include "plan/mapedit/tools/SpecLib.h"
#include "plan/mapedit/tools/YtLib.h"

namespace SpecLib {

using YtLib::waitForButton;

namespace {

const QString reset = QStringLiteral("Återställ");

double units(double mm) {
    return mm / RivData::UnitMm();
}

// What is made: all of it or nothing.
struct Made {
    std::vector<std::pair<int, Nodes>> lines, areas;

    void show(ToolIo& io) const {
        io.show(Sketch([this] {
            for (const auto& [code, nodes] : areas) {
                Area area;
                area.rings.emplace_back(nodes);
                Preview::area(code, area);
            }
            for (const auto& [code, nodes] : lines)
                Preview::line(code, Line(nodes));
        }));
    }
    void put(ToolIo& io) const {
        io.show({});
        MapChange change;
        for (const auto* each : {&lines, &areas})
            for (const auto& [code, nodes] : *each) {
                const bool line = each == &lines;
                if (Meny::IsCodeBlocked(line ? ObjectType::Line : ObjectType::Area, code))
                    return;
                if (!YtLib::withinSheet(nodes))
                    return;
                if (line) {
                    change.add(code, Line(nodes));
                } else {
                    Area area;
                    area.rings.emplace_back(nodes);
                    change.add(code, std::move(area));
                }
            }
        change.commit();
    }
};

// Places along a first side (x) and across it (y), in map units.
class Plan {
public:
    Plan(Node from, Node to) : frame_(from, to), length(RivMath::Distance(from, to)) {}
    PointD at(Node place) const { return frame_.WorldToFrame(place); }
    Nodes line(const std::vector<PointD>& places) const {
        Nodes nodes;
        for (const PointD place : places)
            nodes.push_back(RivMath::RoundCoord(frame_.FrameToWorld(place)));
        return nodes;
    }

private:
    RivMath::Frame frame_;

public:
    const double length;
};

std::optional<Node> first(ToolIo& io, const QString& label) {
    io.labels({label, {}});
    const ToolInput input = waitForButton(io);
    return input.kind == ToolInput::Pressed && !input.yellow ? std::optional(input.at) : std::nullopt;
}

// ---- shooting range ----

Made range(Node from, Node tip) {
    constexpr int lineCode = 2, arrowCode = 0;
    constexpr double arrow = 2, half = 0.7, gap = 0.1, target = 0.5; // mm
    const Plan plan(from, tip);
    const double l = plan.length, base = std::max(0.0, l - units(arrow));
    return {
        {{lineCode, plan.line({{0, 0}, {base, 0}})}, {lineCode, plan.line({{l, units(target)}, {l, -units(target)}})}},
        {{arrowCode,
          plan.line({{l - units(gap), 0}, {base, units(half)}, {base, -units(half)}, {l - units(gap), 0}})}}};
}

// ---- sports ground ----

struct Ground {
    static constexpr int outlineCode = 0, goalCode = 1;
    double length = 0, width = 0; // across: either way
    double arc = 0;               // how far the short sides bulge; 0: straight

    std::vector<PointD> outline(double in, bool arcs) const { // that much within
        const double side = width < 0 ? -1 : 1, half = std::max(1.0, std::abs(width) / 2 - in), y0 = in * side;
        const double x0 = in, x1 = length - in;
        std::vector<PointD> places{{x0, y0}, {x1, y0}};
        const auto bulge = [&](double x, double way) {
            const int steps = std::max(1, int(std::sqrt(half)));
            for (int i = 0; i < 2 * steps; ++i) {
                const double across = (i + 0.5) / steps - 1; // -1..1, from one long side to the other
                places.push_back(
                    {x + way * arc * std::sqrt(1 - across * across), y0 + side * half * (1 + way * across)});
            }
        };
        if (arcs && arc > 0)
            bulge(x1, 1);
        places.push_back({x1, width - y0});
        places.push_back({x0, width - y0});
        if (arcs && arc > 0)
            bulge(x0, -1);
        places.push_back(places.front());
        return places;
    }
};

class GroundWork {
public:
    GroundWork(ToolIo& io, Node from, Node to) : io_(io), plan_(from, to) { ground_.length = plan_.length; }
    void run();

private:
    void add(double in, bool arcs) {
        made_.lines.emplace_back(Ground::outlineCode, plan_.line(ground_.outline(in, arcs)));
    }
    ToolInput wait(const ButtonLabels& labels, const std::function<void(Node)>& moved = {}) {
        io_.labels(labels);
        made_.show(io_);
        return waitForButton(io_, moved);
    }
    double beyond(Node at) const { // the short side
        const double x = plan_.at(at).x;
        return std::min(std::abs(x), std::abs(x - ground_.length));
    }
    double within(Node at) const { // the long side
        const double y = plan_.at(at).y;
        return std::min(std::abs(y), std::abs(ground_.width - y));
    }
    void showOutline() {
        made_.lines.clear();
        add(0, true);
        made_.show(io_);
    }

    ToolIo& io_;
    const Plan plan_;
    Ground ground_;
    Made made_;
};

void GroundWork::run() {
    ToolInput to = wait({QStringLiteral("Sätt motsv. punkt på andra sidan"), reset}, [&](Node at) {
        ground_.width = plan_.at(at).y;
        showOutline();
    });
    if (!to.is(ToolInput::White))
        return io_.show({});
    ground_.width = plan_.at(to.at).y;
    showOutline();
    to = wait({QStringLiteral("Sätt punkt på bågen på kortsidan"), reset, {}, QStringLiteral("Raka kortsidor")},
              [&](Node at) {
                  ground_.arc = beyond(at);
                  showOutline();
              });
    if (!to.is(ToolInput::White) && !to.is(ToolInput::Blue))
        return io_.show({});
    ground_.arc = to.is(ToolInput::White) ? beyond(to.at) : 0;
    showOutline();
    if (ground_.arc > 0) {
        to = wait({QStringLiteral("Innerlinje båge"), reset, {}, QStringLiteral("Innerlinje rektangel")});
        const double in = within(to.at);
        if ((to.is(ToolInput::White) || to.is(ToolInput::Blue)) && in > 0 && 2 * in < std::abs(ground_.width))
            add(in, to.is(ToolInput::White));
    }
    constexpr double inside = 0.7, half = 0.5; // mm
    if (wait({QStringLiteral("Rita fotbollsmål"), reset}).is(ToolInput::White))
        for (const double x : {units(inside), ground_.length - units(inside)})
            made_.lines.emplace_back(Ground::goalCode, plan_.line({{x, ground_.width / 2 - units(half)},
                                                                   {x, ground_.width / 2 + units(half)}}));
    made_.put(io_);
}

// ---- dam ----

// The drawn side and, on the side where the user ended, its parallel: one closed outline.
Nodes damOutline(const Nodes& side, Node chosen) {
    constexpr double apart = 0.48, longer = 0.2; // mm
    const auto beside = Kontr1::OffsetLine(side, units(apart));
    if (!beside)
        return {};
    const bool second =
        RivMath::Distance(beside->second.back(), chosen) <= RivMath::Distance(beside->first.back(), chosen);
    Nodes outline = second ? beside->second : beside->first;
    const auto lengthen = [](Node& end, Node inward) {
        const double length = RivMath::Distance(inward, end);
        end = RivMath::PointAlongInt(inward, end, length, length + units(longer));
    };
    const Node next = outline[1], before = outline[outline.size() - 2];
    lengthen(outline.front(), next);
    lengthen(outline.back(), before);
    outline.insert(outline.end(), side.rbegin(), side.rend());
    outline.push_back(outline.front());
    return outline;
}

} // namespace

bool ShootingRange(ToolIo& io) {
    const auto from = first(io, QStringLiteral("Sätt 1:a punkten"));
    if (!from)
        return false;
    io.labels({QStringLiteral("Sätt punkten vid spetsen"), reset});
    const ToolInput tip = waitForButton(io, [&](Node at) { range(*from, at).show(io); });
    io.show({});
    if (tip.is(ToolInput::White) && tip.at != *from)
        range(*from, tip.at).put(io);
    return true;
}

bool SportsGround(ToolIo& io) {
    const auto from = first(io, QStringLiteral("Sätt 1:a punkten"));
    if (!from)
        return false;
    io.labels({QStringLiteral("Sätt 2:a punkten på långsidan"), reset});
    const ToolInput to = io.pick(*from);
    if (to.is(ToolInput::White) && to.at != *from)
        GroundWork(io, *from, to.at).run();
    return true;
}

bool Dam(ToolIo& io) {
    const auto from = first(io, QStringLiteral("Sätt 1:a punkten på kortsidan"));
    if (!from)
        return false;
    const int code = toolState().code(ObjectType::Line);
    const QString draw = QStringLiteral("Rita kortsidan");
    const auto show = [&](const Nodes& side) { io.show(Sketch([&] { Preview::line(code, Line(side)); })); };
    Nodes side{*from};
    io.labels({draw, reset});
    ToolInput to = YtLib::pointOn(io, side, show);
    while (to.is(ToolInput::White)) {
        if (side.back() != to.at)
            side.push_back(to.at);
        io.labels({draw, reset, {}, QStringLiteral("Avsluta + Välj sida")});
        to = YtLib::pointOn(io, side, show);
    }
    io.show({});
    if (to.is(ToolInput::Blue) && side.size() > 1)
        if (const Nodes outline = damOutline(side, to.at); !outline.empty())
            Made{{{code, outline}}, {}}.put(io);
    return true;
}

} // namespace SpecLib

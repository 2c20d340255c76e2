#include "plan/mapedit/tools/CirkelVerktyg.h"

#include "maplib/geom/RivMath.h"
#include "maplib/geometry/Cirkel.h"
#include "maplib/state/RivData.h"
#include "maplib/store/Filtrera.h"
#include "maplib/store/Lagra.h"

namespace {

Nodes joined(const Nodes& line, const Nodes& more) {
    Nodes all = line;
    for (const Node& node : more)
        if (all.back() != node)
            all.push_back(node);
    return all;
}

// The pointer's own way, without what a straight piece shows as well.
ToolInput freeHand(ToolIo& io, Nodes& line, const std::function<void(const Nodes&)>& show) {
    constexpr double width = 0.2; // mm on the map
    const double apart = 2 * Lagra::NodeSnapDistance() / 10.0;
    Nodes trace{line.back()};
    for (;;) {
        const ToolInput to = io.next();
        if (to.kind == ToolInput::Pressed || to.kind == ToolInput::Ended) {
            line = joined(
                line, Filtrera::douglasPeucker(trace, {TFilterPara::Douglas, width / RivData::UnitMm(), 0, 0, false}));
            return to;
        }
        if (to.kind == ToolInput::Moved && RivMath::Distance(trace.back(), to.at) >= apart) {
            trace.push_back(to.at);
            show(joined(line, trace));
        }
    }
}

} // namespace

ToolInput Cirkel::ArcThroughPoints(ToolIo& io, Nodes& line, Node first, const std::function<void(const Nodes&)>& show) {
    Nodes points{line.back()};
    io.labels({QStringLiteral("Rak linje"), QStringLiteral("Båge"), QStringLiteral("Följ linje/yta"),
               QStringLiteral("Avsluta"), QStringLiteral("Båge följa")});
    for (ToolInput to{ToolInput::Pressed, first};;) {
        if (points.back() != to.at)
            points.push_back(to.at);
        const Nodes curve = Smooth(points, Curve::Arcs);
        show(joined(line, curve));
        io.rubberBand({RubberBand::Line, points.back()});
        do
            to = io.next();
        while (to.kind == ToolInput::Moved || to.kind == ToolInput::Pulse);
        io.rubberBand({});
        if (to.kind == ToolInput::Pressed && !to.yellow && to.button == ToolInput::Red)
            continue;
        line = joined(line, curve);
        return to.yellow ? freeHand(io, line, show) : to;
    }
}

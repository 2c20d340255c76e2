#include "plan/mapedit/tools/CirkelVerktyg.h"

#include "maplib/geom/RivMath.h"
#include "maplib/geometry/Cirkel.h"
#include "maplib/state/RivData.h"
#include "maplib/store/Filtrera.h"
#include "maplib/store/MapSearch.h"
#include "plan/mapedit/tools/YtLib.h"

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
    const double apart = 2 * MapSearch::snapDistance() / 10.0;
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

ToolInput Cirkel::ArcThroughPoints(ToolIo& io, Nodes& line, const Nodes& given, ButtonLabels labels,
                                   const std::function<void(const Nodes&)>& show) {
    labels.yellow = QStringLiteral("Båge följa");
    io.labels(labels);
    Nodes points = joined({line.back()}, given);
    for (;;) {
        const Nodes curve = Smooth(points, Curve::Arcs);
        show(joined(line, curve));
        io.rubberBand({RubberBand::Line, points.back()});
        const ToolInput to = YtLib::waitForButton(io);
        io.rubberBand({});
        if (to.kind != ToolInput::Pressed || to.yellow || to.button != ToolInput::Red) {
            line = joined(line, curve);
            return to.yellow ? freeHand(io, line, show) : to;
        }
        if (points.back() != to.at)
            points.push_back(to.at);
    }
}

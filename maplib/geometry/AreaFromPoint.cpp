#include "maplib/geometry/AreaFromPoint.h"

#include "maplib/state/RivData.h"
#include "maplib/symbology/LagraMan.h"

namespace YtPunkt {

Network boundaries(const Parameters& parameters) {
    std::vector<Line> lines;
    for (int code = 0; code < Codes::of(ObjectType::Line); ++code) {
        const TManerDef* definition = LagraMan::GetDefinition(ObjectType::Line, code);
        if (!definition || definition->AreaBoundary != parameters.polygonCode ||
            !RivData::IsCodeSelected(ObjectType::Line, code))
            continue;
        for (const Line& line : mapStore().lines(code))
            lines.push_back(line);
    }
    const double unit = RivData::UnitMm();
    Network network(lines, Meeting(parameters.lines), unit > 0 ? std::max(1, int(parameters.tolerance / unit)) : 1);
    network.bridges = parameters.bridges;
    return network;
}

Standing standingAt(const Parameters& parameters, int code, Node at, Node boundary) {
    constexpr double near = 4;
    const int first = parameters.allAreas ? 0 : code,
              last = parameters.allAreas ? Codes::of(ObjectType::Area) - 1 : code;
    for (int other = first; other <= last; ++other) {
        const auto areas = mapStore().areas(other);
        for (auto area = areas.begin(); area != areas.end(); ++area) {
            if (!area->box().contains(at) || !AreaShapes::inside(*area, at))
                continue;
            const AreaShapes::Rings rings = AreaShapes::ringsOf(*area);
            for (size_t ring = 0; ring < rings.size(); ++ring)
                if (AreaShapes::distanceToBoundary({rings[ring]}, boundary) < near)
                    return {other, area.ref(), ring};
        }
    }
    return {};
}

static bool holdsPoint(const Nodes& ring) {
    const AreaShapes::Rings rings{ring};
    for (int code = 0; code < Codes::of(ObjectType::Point); ++code)
        if (RivData::IsCodeSelected(ObjectType::Point, code))
            for (const PointObject& point : mapStore().points(code))
                if (AreaShapes::inside(rings, point.at))
                    return true;
    return false;
}

std::vector<Face> islandsWithin(const Parameters& parameters, const Network& network, const Nodes& ring) {
    std::vector<Face> islands;
    if (parameters.islands > 0)
        islands = network.islands(ring);
    if (parameters.islands == 2)
        std::erase_if(islands, [](const Face& island) { return !island.ring.empty() && !holdsPoint(island.ring); });
    return islands;
}

} // namespace YtPunkt

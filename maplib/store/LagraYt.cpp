#include "maplib/store/LagraYt.h"

#include "maplib/state/Meny.h"
#include "maplib/state/RivData.h"
#include "maplib/store/Lagra.h"
#include "maplib/store/StoreCursors.h"

namespace LagraYt {

using namespace StoreState;

namespace {

const Area* currentArea() {
    return mapStore().areaSlots().find(cur().area);
}

bool contains(const Area& area, Node at) {
    return area.box().contains(at) && AreaShapes::inside(area, at);
}

// The area of a code that holds the place.
Ref<Area> areaAt(int code, Node at) {
    const auto areas = mapStore().areas(code);
    for (auto area = areas.begin(); area != areas.end(); ++area)
        if (contains(*area, at))
            return area.ref();
    return {};
}

// An anchor outside its area gets a place inside, and the label's flags say that it was moved.
void placeAnchor(Area& area) {
    for (TAttriRec& record : area.attributes) {
        if (AreaShapes::inside(area, record.anchor))
            continue;
        const AreaShapes::Rings rings = AreaShapes::ringsOf(area);
        if (record.style[0] <= 30)
            record.style[0] += 32;
        record.anchor = AreaShapes::innerPoint(rings).value_or(rings.front().front());
    }
}

bool firstHoleInside(const Area& area) {
    const AreaShapes::Rings outer{AreaShapes::ringsOf(area).front()};
    const Nodes& hole = area.rings[1].nodes;
    return std::all_of(hole.begin(), hole.end(),
                       [&](Node node) { return node.isMarker() || AreaShapes::inside(outer, node); });
}

Area toArea(const AreaShapes::Rings& rings, const AttributeRecords& attributes) {
    Area area;
    for (const Nodes& ring : rings)
        area.rings.emplace_back(ring);
    area.attributes = attributes;
    return area;
}

} // namespace

// ---- points against the areas of a code ----

bool OutsideAllAreas(Node at) {
    const Ref<Area> area = areaAt(cur().areaCode, at);
    if (!area)
        return true;
    Lagra::SetCurrentArea(area);
    return false;
}

int FindAreaAtPoint(bool freshStart, Node at) {
    auto& hits = edits().areaHits;
    if (freshStart)
        hits = {};
    for (int code = 0; code < Codes::of(ObjectType::Area); ++code) {
        if (!RivData::IsCodeSelected(ObjectType::Area, code))
            continue;
        const auto areas = mapStore().areas(code);
        for (auto area = areas.begin(); area != areas.end(); ++area) {
            const Ref<Area> ref = area.ref();
            if (ref == hits[0] || ref == hits[1] || ref == edits().excludedArea || !contains(*area, at))
                continue;
            Lagra::SelectCode(Lagra::Areas, code);
            Lagra::SetCurrentArea(ref);
            (hits[0] ? hits[1] : hits[0]) = ref;
            return code;
        }
    }
    return Node::none;
}

void SetExcludedArea(bool on) {
    edits().excludedArea = on ? Lagra::CurrentAreaRef() : Ref<Area>{};
}

// ---- rings of the current area ----

bool CheckHole() {
    if (!Lagra::CurrentLine())
        return false;
    Lagra::RemoveDuplicateNodes(); // all others may be shared with neighbours
    if (Lagra::CurrentLine()->nodes.size() < 4) {
        Lagra::DeleteRing();
        return false;
    }
    if (Lagra::IsOuterRing() || firstHoleInside(*currentArea()))
        return true;
    Meny::ShowError(QStringLiteral("Hålet utanför yttre begränsningslinjen."));
    Lagra::DeleteRing();
    return false;
}

bool FindInnerPoint(Node& at, bool tryGiven) {
    const Area* area = currentArea();
    if (!area)
        return false;
    const auto found = AreaShapes::innerPoint(AreaShapes::ringsOf(*area), tryGiven ? std::optional(at) : std::nullopt);
    if (found)
        at = *found;
    return found.has_value();
}

std::vector<Area> AreasOf(const std::vector<AreaShapes::Rings>& pieces, const AttributeRecords& attributes) {
    std::vector<Area> areas;
    for (const AreaShapes::Rings& rings : pieces) {
        areas.push_back(toArea(rings, attributes));
        placeAnchor(areas.back());
    }
    // One of them goes on as the area that was: its label counts as placed.
    const auto holdsAnchor = [&](const Area& area) {
        return attributes.empty() || area.attributes.front().anchor == attributes.front().anchor;
    };
    if (!areas.empty() && std::none_of(areas.begin(), areas.end(), holdsAnchor))
        for (size_t i = 0; i < attributes.size(); ++i)
            areas.front().attributes[i].style[0] = attributes[i].style[0];
    return areas;
}

} // namespace LagraYt

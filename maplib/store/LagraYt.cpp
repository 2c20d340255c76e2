#include "maplib/store/LagraYt.h"

#include "maplib/state/Meny.h"
#include "maplib/state/RivData.h"
#include "maplib/store/Lagra.h"
#include "maplib/store/StoreCursors.h"

namespace LagraYt {

using namespace StoreState;

namespace {

Area* currentArea() {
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

Area toArea(const AreaShapes::Rings& rings, const AttributeRecords& attributes) {
    Area area;
    for (const Nodes& ring : rings)
        area.rings.emplace_back(ring);
    area.attributes = attributes;
    return area;
}

} // namespace

// ---- the remembered area ----

void NoteCurrentArea() {
    if (const Area* area = currentArea(); area && (Lagra::IsOuterRing() || cur().line.area != cur().area))
        NoteArea(*area);
    else if (const Line* line = Lagra::CurrentLine()) {
        Area ring;
        ring.rings.emplace_back(line->nodes);
        NoteArea(ring);
    }
}

void NoteCurrentAreaOuter() {
    if (const Area* area = currentArea())
        NoteArea(*area);
}

void NoteArea(const Area& area) {
    edits().remembered = AreaShapes::ringsOf(area);
}

bool PointInArea(Node at) {
    return AreaShapes::inside(edits().remembered, at);
}

std::vector<qint32> ScanArea(qint32 y) {
    return AreaShapes::crossings(edits().remembered, y);
}

// ---- points against the areas of a code ----

bool OutsideAllAreas(Node at) {
    const Ref<Area> area = areaAt(cur().areaCode, at);
    if (!area)
        return true;
    Lagra::SetCurrentArea(area);
    return false;
}

bool PointInCode(int code, Node at) {
    Lagra::SelectCode(Lagra::Areas, code);
    return bool(areaAt(code, at));
}

LineSides LineAgainstAreas(int code) {
    Lagra::SelectCode(Lagra::Areas, code);
    LineSides sides{true, true};
    if (const Line* line = Lagra::CurrentLine())
        for (Node node : line->nodes)
            if (!node.isMarker())
                (areaAt(code, node) ? sides.allOutside : sides.allInside) = false;
    return sides;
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

int HoleInsideOuter(bool removeOutside) {
    const Area* area = currentArea();
    if (!area || area->rings.size() < 2)
        return 0;
    const AreaShapes::Rings outer{AreaShapes::ringsOf(*area).front()};
    const LineRef before = cur().line;
    bool anyInside = false, anyOutside = false;
    for (size_t i = 1; i < area->rings.size();) {
        bool in = false, out = false;
        for (Node node : area->rings[i].nodes) {
            if (node.isMarker())
                continue;
            (AreaShapes::inside(outer, node) ? in : out) = true;
            if (out && !removeOutside)
                break;
        }
        anyInside |= in;
        anyOutside |= out;
        if (!removeOutside)
            break;
        if (in && out)
            return 4;
        if (out) {
            cur().line = {{}, cur().area, area->rings[i].id, false};
            Lagra::DetachRing();
        } else {
            ++i;
        }
    }
    if (!removeOutside)
        cur().line = before;
    return anyInside ? (anyOutside ? 3 : 1) : 2;
}

bool CheckHole() {
    if (!Lagra::CurrentLine())
        return false;
    Lagra::RemoveDuplicateNodes(); // all others may be shared with neighbours
    if (Lagra::CurrentLine()->nodes.size() < 4) {
        Lagra::DeleteRing();
        return false;
    }
    if (Lagra::IsOuterRing() || HoleInsideOuter(false) == 1)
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

int RegroupRings() {
    Area* area = currentArea();
    if (!area)
        return -1;
    auto groups = AreaShapes::regroup(area->rings);
    if (groups.empty())
        return -1;
    Lagra::CurrentChanged(ObjectType::Area);
    const AttributeRecords attributes = area->attributes;
    area->rings = std::move(groups.front());
    for (size_t i = groups.size(); i-- > 1;) {
        Area added;
        added.rings = std::move(groups[i]);
        added.attributes = attributes;
        placeAnchor(added);
        mapStore().areaSlots().putAfter(cur().area, std::move(added));
    }
    if (groups.size() > 1)
        placeAnchor(*area);
    Lagra::FirstRing();
    return int(groups.size()) - 1;
}

void WidestRingFirst() {
    if (Area* area = currentArea()) {
        AreaShapes::widestFirst(area->rings);
        Lagra::CurrentChanged(ObjectType::Area);
    }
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

// ---- cutting by the remembered area ----

int ClipLineByArea() {
    FreeClipLists();
    const Line* line = Lagra::CurrentLine();
    if (!line)
        return int(AreaShapes::Side::Outside);
    AreaShapes::ClippedLine clipped = AreaShapes::clipLine(line->nodes, edits().remembered);
    for (const bool inside : {false, true})
        for (Nodes& piece : inside ? clipped.inside : clipped.outside) {
            edits().clip.lines[inside].emplace_back(std::move(piece));
            edits().clip.lines[inside].back().attributes = line->attributes;
        }
    return int(clipped.side);
}

bool StoreClippedPieces(bool inside) {
    auto& pieces = edits().clip.lines[inside];
    if (pieces.empty())
        return false;
    Line piece = std::move(pieces.front());
    pieces.erase(pieces.begin());
    Lagra::PutLine(cur().lineCode, std::move(piece));
    return true;
}

int CutArea(bool keepInside) {
    edits().clip.areas.clear();
    const Area* area = currentArea();
    if (!area)
        return -1;
    const AreaShapes::CutAreas cut = AreaShapes::cut(AreaShapes::ringsOf(*area), edits().remembered);
    if (!cut.ok)
        return -1;
    if (cut.side != AreaShapes::Side::Across)
        return int(cut.side);
    edits().clip.areas = AreasOf(keepInside ? cut.inside : cut.outside, area->attributes);
    return int(cut.side);
}

bool StoreResultAreas() {
    auto& areas = edits().clip.areas;
    while (!areas.empty()) {
        Area area = std::move(areas.front());
        areas.erase(areas.begin());
        Lagra::PutArea(cur().areaCode, std::move(area));
        if (CheckHole())
            return true;
    }
    return false;
}

void FreeClipResults() {
    edits().clip = {};
}

void FreeClipLists() {
    edits().clip.lines = {};
}

bool MergeWithSavedArea(int savedCode, int currentCode) {
    auto& areas = mapStore().areaSlots();
    const Ref<Area> savedRef = cur().savedArea, currentRef = cur().area;
    const Area *saved = areas.find(savedRef), *current = areas.find(currentRef);
    if (!saved || !current || saved == current)
        return false;
    const auto merged = AreaShapes::merge(AreaShapes::ringsOf(*saved), AreaShapes::ringsOf(*current));
    if (!merged || merged->front().size() < 4)
        return false;
    Area result = toArea(*merged, saved->attributes.empty() ? current->attributes : saved->attributes);
    const auto remove = [](int code, Ref<Area> ref) {
        Lagra::SelectCode(Lagra::Areas, code);
        Lagra::SetCurrentArea(ref);
        Lagra::DeleteRing();
    };
    remove(currentCode, currentRef);
    remove(savedCode, savedRef);
    Lagra::PutArea(savedCode, std::move(result));
    return true;
}

} // namespace LagraYt

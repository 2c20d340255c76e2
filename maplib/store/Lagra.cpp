#include "maplib/store/Lagra.h"

#include "maplib/store/StoreCursors.h"

#include <algorithm>
#include <string>
#include <unordered_map>

namespace Lagra {

using namespace StoreState;

namespace {

const Line* currentLine() {
    return mapStore().find(cur().line);
}

const Area* currentArea() {
    return mapStore().areaSlots().find(cur().area);
}

// Where the areas of the map with a key are, in walk order. True to the store at one revision, and kept so by whoever
// adds or takes away an area.
struct KeyIndex {
    quint64 revision = 0;
    std::unordered_map<std::string, std::vector<KeyedArea>> areas;

    KeyIndex() = default;
    KeyIndex(const KeyIndex&) = delete; // whoever looks in a copy of the map builds its own

    static std::string keyOf(const Area& area) {
        const auto& data = area.attributes.front().data;
        return {data.begin(), data.end()};
    }
    void add(int code, Ref<Area> ref) {
        const Area* area = mapStore().areaSlots().find(ref);
        if (code == MapStore::workArea || mapStore().activeSet() != MapStore::Map || area->attributes.empty())
            return;
        auto& same = areas[keyOf(*area)];
        same.insert(std::find_if(same.begin(), same.end(), [&](const KeyedArea& other) { return other.code >= code; }),
                    {code, ref});
    }
    void remove(Ref<Area> ref) {
        const Area* area = mapStore().areaSlots().find(ref);
        if (!area->attributes.empty())
            std::erase_if(areas[keyOf(*area)], [&](const KeyedArea& other) { return other.area == ref; });
    }
};
KeyIndex& keyIndex() {
    return session().part<KeyIndex>();
}

void changedCode(int code, int workCode) {
    if (code == workCode)
        mapStore().touch();
    else
        SetChanged(true);
}

int validCode(int code, int work) {
    return std::clamp(code, 0, code == work ? work : work - 1);
}

LineRef ringRef(Ref<Area> area, const Ring& ring) {
    return {{}, area, ring.id};
}

Node standOn(const LineRef& ref) {
    const Nodes& nodes = mapStore().find(ref)->nodes;
    cur().line = ref;
    cur().node = {ref, nodes.empty() ? -1 : 0};
    return nodes.empty() ? Node{} : nodes.front();
}

// The first proper line from `ref` on.
Node standOnLine(Ref<Line> ref) {
    const auto& lines = mapStore().lineSlots();
    while (ref && lines.find(ref)->degenerate())
        ref = lines.next(ref);
    return ref ? standOn({ref, {}, 0}) : Node{};
}

// The ring at `index` or the first proper one after it.
Node standOnRing(Ref<Area> ref, size_t index) {
    const auto& rings = mapStore().areaSlots().find(ref)->rings;
    while (index < rings.size() && rings[index].degenerate())
        ++index;
    return index < rings.size() ? standOn(ringRef(ref, rings[index])) : Node{};
}

Node standOnArea(Ref<Area> ref) {
    for (; ref; ref = mapStore().areaSlots().next(ref))
        if (const Node first = standOnRing(ref, 0)) {
            cur().area = ref;
            return first;
        }
    cur().area = {};
    return {};
}

size_t ringIndex(const Area& area, quint32 id) {
    size_t i = 0;
    while (i < area.rings.size() && area.rings[i].id != id)
        ++i;
    return i;
}

} // namespace

// ---- codes, sets, flags ----

void SelectCode(int kind, int code) {
    if (kind == Areas)
        cur().areaCode = validCode(code, MapStore::workArea);
    else
        cur().lineCode = validCode(code, MapStore::workLine);
}

int LineCode() {
    return cur().lineCode;
}

int AreaCode() {
    return cur().areaCode;
}

bool CodeHasObjects(int type, int code) {
    return type >= 0 && type < Codes::types && mapStore().hasObjects(ObjectType(type), code);
}

void SetObjectSet(int set) {
    MapStore& store = mapStore();
    if (set == 0) {
        store.activate(MapStore::Second);
        return;
    }
    store.activate(MapStore::Map);
    const auto join = [&](auto& lists, ObjectType type, auto listOf) {
        for (int code = 0; code < Codes::of(type); ++code)
            lists.joinBefore(listOf(code, MapStore::Second), listOf(code, MapStore::Map));
    };
    join(store.lineSlots(), ObjectType::Line, [&](int c, auto s) { return store.lineList(c, s); });
    join(store.areaSlots(), ObjectType::Area, [&](int c, auto s) { return store.areaList(c, s); });
    join(store.pointSlots(), ObjectType::Point, [&](int c, auto s) { return store.pointList(c, s); });
    // Texts are moved one by one, which turns their order round.
    for (const bool symbols : {false, true})
        for (int code = 0; code < Codes::of(symbols ? ObjectType::Symbol : ObjectType::Text); ++code) {
            const quint32 from = store.groupList(symbols, code, MapStore::Second);
            while (const Ref<TextGroup> group = store.groupSlots().first(from))
                store.groupSlots().moveToHead(group, store.groupList(symbols, code, MapStore::Map));
        }
    store.touch();
}

void SetChanged(bool changed) {
    edits().changed = changed;
    if (changed)
        mapStore().touch();
}

void CurrentChanged(ObjectType type) {
    const MapStore& store = mapStore();
    const bool work = type == ObjectType::Line   ? store.underWork(cur().line)
                      : type == ObjectType::Area ? store.underWork(cur().area)
                                                 : false;
    work ? mapStore().touch() : SetChanged(true);
}

bool IsChanged() {
    return edits().changed;
}

void ClearAll() {
    mapStore().clear();
    LagraTxt::Modes().attributeMode = 0;
    SetChanged(true);
}

// ---- building ----

void PutLine(int code, Line line) {
    MapStore& store = mapStore();
    code = validCode(code, MapStore::workLine);
    changedCode(code, MapStore::workLine);
    const int last = int(line.nodes.size()) - 1;
    cur().line = {store.lineSlots().put(store.lineList(code, store.activeSet()), std::move(line)), {}, 0};
    cur().node = {cur().line, last};
}

void PutArea(int code, Area area) {
    const SameKeysScope keys;
    MapStore& store = mapStore();
    code = validCode(code, MapStore::workArea);
    changedCode(code, MapStore::workArea);
    for (Ring& ring : area.rings)
        ring.id = store.newId();
    cur().area = store.areaSlots().put(store.areaList(code, store.activeSet()), std::move(area));
    keyIndex().add(code, cur().area);
    FirstRing();
}

void PutPoint(int code, PointObject point) {
    MapStore& store = mapStore();
    code = std::clamp(code, 0, Codes::of(ObjectType::Point) - 1);
    cur().point = store.pointSlots().put(store.pointList(code, store.activeSet()), std::move(point));
    SetChanged(true);
}

void ReplaceLine(const LineRef& ref, Line with) {
    mapStore().edit(ref).assign(with.nodes.take());
    mapStore().change(ref)->attributes = std::move(with.attributes);
    SetChanged(true);
    SetCurrentLine(ref);
}

void ReplaceArea(Ref<Area> ref, Area with) {
    for (Ring& ring : with.rings)
        ring.id = mapStore().newId(); // whoever stands on a former ring stands on none
    *mapStore().areaSlots().edit(ref) = std::move(with);
    SetChanged(true);
    SetCurrentArea(ref);
}

// ---- walking ----

Node FirstLine() {
    MapStore& store = mapStore();
    cur().line = {};
    return standOnLine(store.lineSlots().first(store.lineList(cur().lineCode, store.activeSet())));
}

Node NextLine() {
    if (!currentLine())
        return {};
    const LineRef line = cur().line;
    if (line.line)
        return standOnLine(mapStore().lineSlots().next(line.line));
    const Area* area = mapStore().areaSlots().find(line.area);
    return area ? standOnRing(line.area, ringIndex(*area, line.ring) + 1) : Node{};
}

Node ResumeAfterDeletedLine() {
    const Line* line = mapStore().find(cur().afterLine);
    return line && !line->nodes.empty() ? standOn(cur().afterLine) : Node{};
}

Node FirstNode() {
    const Line* line = currentLine();
    if (!line || line->nodes.empty()) {
        cur().node = {};
        return {};
    }
    return standOn(cur().line);
}

Node NextNode() {
    const Line* line = mapStore().find(cur().node.line);
    int& index = cur().node.index;
    if (!line || index < 0 || ++index >= int(line->nodes.size())) {
        index = -1;
        return {};
    }
    return line->nodes[size_t(index)];
}

Node FirstArea() {
    MapStore& store = mapStore();
    return standOnArea(store.areaSlots().first(store.areaList(cur().areaCode, store.activeSet())));
}

Node NextArea() {
    return currentArea() ? standOnArea(mapStore().areaSlots().next(cur().area)) : Node{};
}

Node FirstRing() {
    const Area* area = currentArea();
    return area && !area->rings.empty() ? standOn(ringRef(cur().area, area->rings.front())) : Node{};
}

Node ResumeAfterDeletedArea() {
    cur().area = cur().afterArea;
    if (!currentArea())
        cur().area = {};
    return FirstRing();
}

bool IsOuterRing() {
    const Area* area = currentArea();
    return area && !area->rings.empty() && cur().line == ringRef(cur().area, area->rings.front());
}

const Line* CurrentLine() {
    return currentLine();
}

const Area* CurrentArea() {
    return currentArea();
}

LineRef CurrentLineRef() {
    return currentLine() ? cur().line : LineRef{};
}

Ref<Area> CurrentAreaRef() {
    return currentArea() ? cur().area : Ref<Area>{};
}

void SetCurrentLine(const LineRef& line) {
    cur().line = line;
    FirstNode();
}

void SetCurrentArea(Ref<Area> area) {
    cur().area = area;
    FirstRing();
}

const AttributeRecords* AttributesOfCurrent(ObjectType type) {
    const auto of = [](const auto* object) { return object ? &object->attributes : nullptr; };
    switch (type) {
    case ObjectType::Point:
        return of(mapStore().pointSlots().find(cur().point));
    case ObjectType::Line:
        return of(currentLine());
    case ObjectType::Area:
        return of(currentArea());
    case ObjectType::Text:
    case ObjectType::Symbol:
        return of(mapStore().groupSlots().find(cur().group));
    }
    return nullptr;
}

AttributeRecords* ChangeAttributesOfCurrent(ObjectType type) {
    const auto of = [](auto* object) { return object ? &object->attributes : nullptr; };
    MapStore& store = mapStore();
    switch (type) {
    case ObjectType::Point:
        return of(store.pointSlots().edit(cur().point));
    case ObjectType::Line:
        return of(store.change(cur().line));
    case ObjectType::Area:
        return of(store.areaSlots().edit(cur().area));
    case ObjectType::Text:
    case ObjectType::Symbol:
        return of(store.groupSlots().edit(cur().group));
    }
    return nullptr;
}

std::vector<KeyedArea> AreasWithKey(QByteArrayView key) {
    KeyIndex& index = keyIndex();
    const MapStore& store = mapStore();
    if (index.revision != store.revision()) {
        index.areas.clear();
        for (int code = 0; code < Codes::of(ObjectType::Area); ++code) {
            const auto areas = store.areas(code, MapStore::Map);
            for (auto area = areas.begin(); area != areas.end(); ++area)
                if (!area->attributes.empty())
                    index.areas[KeyIndex::keyOf(*area)].push_back({code, area.ref()});
        }
        index.revision = store.revision();
    }
    TAttriRec wanted;
    wanted.setBytes(key);
    const auto found = index.areas.find(std::string(wanted.data.begin(), wanted.data.end()));
    return found == index.areas.end() ? std::vector<KeyedArea>{} : found->second;
}

SameKeysScope::SameKeysScope() : known_(keyIndex().revision == mapStore().revision()) {}

SameKeysScope::~SameKeysScope() {
    if (known_)
        keyIndex().revision = mapStore().revision();
}

void MoveKeyedArea(const KeyedArea& area, int code) {
    const SameKeysScope keys;
    MapStore& store = mapStore();
    code = validCode(code, MapStore::workArea);
    keyIndex().remove(area.area);
    store.areaSlots().moveToHead(area.area, store.areaList(code, store.activeSet()));
    keyIndex().add(code, area.area);
    SetChanged(true);
}

void SetKeyedStyle(const KeyedArea& area, const std::array<quint8, 7>& style) {
    const SameKeysScope keys;
    mapStore().areaSlots().edit(area.area)->attributes.front().style = style;
    SetChanged(true);
}

// ---- deleting ----

static void deleteLine(bool keep) {
    auto& lines = mapStore().lineSlots();
    const Ref<Line> ref = cur().line.line;
    if (!lines.find(ref))
        return;
    CurrentChanged(ObjectType::Line);
    cur().afterLine = {lines.next(ref), {}, 0};
    Line line = lines.take(ref);
    if (keep) {
        NodeList nodes(line.nodes.edit());
        NodeEdit::stripMarkers(nodes);
        line.changed();
        edits().undoLine = std::move(line);
    }
    cur().line = {};
    cur().node = {};
}

void DeleteLine() {
    deleteLine(true);
}

void DeleteLineNoUndo() {
    deleteLine(false);
}

bool RestoreUndoLine(int code) {
    if (!edits().undoLine)
        return false;
    PutLine(code, std::move(*edits().undoLine));
    edits().undoLine.reset();
    return true;
}

void DeleteRing() {
    auto& areas = mapStore().areaSlots();
    if (!currentArea() || cur().line.area != cur().area)
        return;
    const SameKeysScope keys;
    CurrentChanged(ObjectType::Area);
    if (IsOuterRing()) {
        cur().afterArea = areas.next(cur().area);
        keyIndex().remove(cur().area);
        Area taken = areas.take(cur().area);
        if (taken.rings.front().nodes.size() > 2)
            edits().undoArea = std::move(taken);
        cur().area = {};
    } else {
        const size_t ring = ringIndex(*currentArea(), cur().line.ring);
        if (ring == currentArea()->rings.size())
            return;
        auto& rings = areas.edit(cur().area)->rings;
        rings.erase(rings.begin() + qsizetype(ring));
        cur().afterLine = ring < rings.size() ? ringRef(cur().area, rings[ring]) : LineRef{};
    }
    cur().line = {};
    cur().node = {};
}

bool RestoreUndoArea(int code) {
    if (!edits().undoArea)
        return false;
    PutArea(code, std::move(*edits().undoArea));
    edits().undoArea.reset();
    return true;
}

bool UndoBufferFilled(int type) {
    const auto text = [](int kind) {
        const auto& undo = edits().undoText[size_t(kind)];
        return undo.group || (undo.placement && undo.from == cur().group && mapStore().groupSlots().find(undo.from));
    };
    switch (type) {
    case 0:
        return edits().undoPoint.has_value();
    case 1:
        return edits().undoLine.has_value();
    case 2:
        return edits().undoArea.has_value();
    case 3:
    case 4:
        return text(type - 3);
    default:
        return false;
    }
}

// ---- the current line's nodes ----

namespace {

// Runs an edit on the current line, which counts as changed; nothing without one.
template <class Edit> void editCurrent(Edit edit) {
    if (!currentLine())
        return;
    CurrentChanged(ObjectType::Line);
    NodeList nodes = mapStore().edit(cur().line);
    edit(nodes);
}

int currentIndex() {
    return cur().node.line == cur().line ? cur().node.index : -1;
}

} // namespace

void InsertMarker(Node at, qint32 value, qint32 kind) {
    editCurrent([&](NodeList& nodes) { NodeEdit::insertMarker(nodes, currentIndex(), at, value, kind); });
}

void RemoveMarkers(qint32 kind) {
    editCurrent([&](NodeList& nodes) { NodeEdit::removeMarkers(nodes, currentIndex(), kind); });
}

void StripMarkers() {
    editCurrent([](NodeList& nodes) { NodeEdit::stripMarkers(nodes); });
}

bool RemoveGap(int n) {
    bool removed = false;
    editCurrent([&](NodeList& nodes) { removed = NodeEdit::removeGap(nodes, n); });
    return removed;
}

bool IsLineClosed() {
    return currentLine() && NodeEdit::closed(currentLine()->nodes);
}

void MoveClosedLineStart(double distance) {
    editCurrent([&](NodeList& nodes) { NodeEdit::moveClosedStart(nodes, distance); });
}

void RemoveDuplicateNodes() {
    editCurrent([](NodeList& nodes) { NodeEdit::removeRepeats(nodes); });
}

} // namespace Lagra

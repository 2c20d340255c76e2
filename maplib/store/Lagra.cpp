#include "maplib/store/Lagra.h"

#include "maplib/store/LagraTxt.h"
#include "maplib/store/MapEdit.h"

#include <algorithm>
#include <string>
#include <unordered_map>

namespace Lagra {

namespace {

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
        const Area* area = mapStore().find(ref);
        if (mapStore().activeSet() != MapStore::Map || area->attributes.empty())
            return;
        auto& same = areas[keyOf(*area)];
        same.insert(std::find_if(same.begin(), same.end(), [&](const KeyedArea& other) { return other.code >= code; }),
                    {code, ref});
    }
    void remove(Ref<Area> ref) {
        const Area* area = mapStore().find(ref);
        if (!area->attributes.empty())
            std::erase_if(areas[keyOf(*area)], [&](const KeyedArea& other) { return other.area == ref; });
    }
};
KeyIndex& keyIndex() {
    return session().part<KeyIndex>();
}

int validCode(ObjectType type, int code) {
    return std::clamp(code, 0, Codes::of(type) - 1);
}

template <class T> Ref<T> put(ObjectType type, int code, T&& object) {
    MapStore& store = mapStore();
    const quint32 list = MapStore::listOf(type, validCode(type, code), store.activeSet());
    const Ref<T> ref = StoredObjects::of<T>(store.own()).put(list, std::move(object));
    SetChanged(true);
    return ref;
}

} // namespace

void SetObjectSet(int set) {
    MapStore& store = mapStore();
    if (set == 0) {
        store.activate(MapStore::Second);
        return;
    }
    store.activate(MapStore::Map);
    const auto join = [&](auto& lists, ObjectType type) {
        for (int code = 0; code < Codes::of(type); ++code)
            lists.joinBefore(MapStore::listOf(type, code, MapStore::Second),
                             MapStore::listOf(type, code, MapStore::Map));
    };
    join(store.own().lines, ObjectType::Line);
    join(store.own().areas, ObjectType::Area);
    join(store.own().points, ObjectType::Point);
    // Texts are moved one by one, which turns their order round.
    for (const ObjectType type : {ObjectType::Text, ObjectType::Symbol})
        for (int code = 0; code < Codes::of(type); ++code) {
            const quint32 from = MapStore::listOf(type, code, MapStore::Second);
            while (const Ref<TextGroup> group = store.objects().groups.first(from))
                store.own().groups.moveToHead(group, MapStore::listOf(type, code, MapStore::Map));
        }
    store.touch();
}

void SetChanged(bool changed) {
    mapStore().changed = changed;
    if (changed)
        mapStore().touch();
}

bool IsChanged() {
    return mapStore().changed;
}

void ClearAll() {
    mapStore().clear();
    deletedObjects() = {};
    LagraTxt::Modes().attributeMode = 0;
    SetChanged(true);
}

// ---- whole objects ----

Ref<Line> PutLine(int code, Line line) {
    return put(ObjectType::Line, code, std::move(line));
}

Ref<Area> PutArea(int code, Area area) {
    const SameKeysScope keys;
    for (Ring& ring : area.rings)
        ring.id = mapStore().newId();
    const Ref<Area> ref = put(ObjectType::Area, code, std::move(area));
    keyIndex().add(validCode(ObjectType::Area, code), ref);
    return ref;
}

Ref<PointObject> PutPoint(int code, PointObject point) {
    return put(ObjectType::Point, code, std::move(point));
}

Ref<TextGroup> PutText(ObjectType type, int code, TextGroup group) {
    for (TextPlacement& placement : group.placements)
        placement.id = mapStore().newId();
    return put(type, code, std::move(group));
}

// ---- areas by their key ----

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
    code = validCode(ObjectType::Area, code);
    keyIndex().remove(area.area);
    store.own().areas.moveToHead(area.area, MapStore::listOf(ObjectType::Area, code, store.activeSet()));
    keyIndex().add(code, area.area);
    SetChanged(true);
}

void SetKeyedStyle(const KeyedArea& area, const std::array<quint8, 7>& style) {
    const SameKeysScope keys;
    mapStore().own().areas.edit(area.area)->attributes.front().style = style;
    SetChanged(true);
}

} // namespace Lagra

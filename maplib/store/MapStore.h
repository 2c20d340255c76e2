// The objects of one open map, by type and code, newest first: each load and save turns the order round, and drawing,
// picking and export depend on it. There are two sets: the map, and one that collects new objects while it is active so
// that they can be shown or checked apart and then merged into the map.
//
//     for (const Line& line : mapStore().lines(code)) ...
//
// Ranges stay valid while objects are added; an object must not be deleted while a range stands on it. Objects are
// changed through a MapEdit.
#pragma once

#include "maplib/Codes.h"
#include "maplib/MapSession.h"
#include "maplib/store/MapObjects.h"
#include "maplib/store/SlotList.h"

#include <string>
#include <unordered_map>

// A line of a code or a ring of an area. Reads as none once the object is gone.
struct LineRef {
    Ref<Line> line;
    Ref<Area> area;
    quint32 ring = 0;

    explicit operator bool() const { return line || area; }
    friend bool operator==(const LineRef&, const LineRef&) = default;
};

struct KeyedArea {
    int code = 0;
    Ref<Area> area;
};

// One placement of a text or symbol string.
struct TextRef {
    Ref<TextGroup> group;
    quint32 placement = 0;

    explicit operator bool() const { return bool(group); }
    friend bool operator==(const TextRef&, const TextRef&) = default;
};

// What the lists of a map hold. A copy shares it until one of the two changes an object.
struct StoredObjects {
    SlotLists<Line> lines;
    SlotLists<Area> areas;
    SlotLists<PointObject> points;
    SlotLists<TextGroup> groups;

    StoredObjects();
    // Those of a type; `objects` may be const.
    template <class T> static auto& of(auto& objects) {
        if constexpr (std::is_same_v<T, Line>)
            return objects.lines;
        else if constexpr (std::is_same_v<T, Area>)
            return objects.areas;
        else if constexpr (std::is_same_v<T, PointObject>)
            return objects.points;
        else
            return objects.groups;
    }
    // Where the two look otherwise, perhaps nowhere; none: they are the same map.
    std::optional<Box> difference(const StoredObjects& other) const;
};

class MapStore {
public:
    enum Set { Map = 0, Second = 1 };

    MapStore() = default;
    MapStore(const MapStore& other); // the objects; it has no file, and has not changed

    // Codes out of range give an empty range. Without a set: the active one.
    SlotLists<Line>::Range lines(int code) const { return lines(code, active_); }
    SlotLists<Line>::Range lines(int code, Set set) const {
        return objects_.lines.range(listOf(ObjectType::Line, code, set));
    }
    SlotLists<Area>::Range areas(int code) const { return areas(code, active_); }
    SlotLists<Area>::Range areas(int code, Set set) const {
        return objects_.areas.range(listOf(ObjectType::Area, code, set));
    }
    SlotLists<PointObject>::Range points(int code) const { return points(code, active_); }
    SlotLists<PointObject>::Range points(int code, Set set) const {
        return objects_.points.range(listOf(ObjectType::Point, code, set));
    }
    SlotLists<TextGroup>::Range texts(int code) const { return objects<TextGroup>(ObjectType::Text, code); }
    SlotLists<TextGroup>::Range symbols(int code) const { return objects<TextGroup>(ObjectType::Symbol, code); }
    SlotLists<TextGroup>::Range groups(bool symbols, int code, Set set) const {
        return objects_.groups.range(listOf(symbols ? ObjectType::Symbol : ObjectType::Text, code, set));
    }
    template <class T> typename SlotLists<T>::Range objects(ObjectType type, int code) const {
        return StoredObjects::of<T>(objects_).range(listOf(type, code, active_));
    }
    bool hasObjects(ObjectType type, int code) const { return hasObjects(type, code, active_); }
    bool hasObjects(ObjectType type, int code, Set set) const;

    Set activeSet() const { return active_; }
    // Rises with every change; what is built from the store (indexes, pictures) remembers the number it was built at.
    quint64 revision() const { return revision_; }

    // Null: it is gone. The pointer is good until the map changes.
    const Line* find(const LineRef& ref) const;
    template <class T> const T* find(Ref<T> ref) const { return StoredObjects::of<T>(objects_).find(ref); }
    const TextPlacement* find(const TextRef& ref) const;
    std::pair<ObjectType, int> codeOf(Ref<TextGroup> group) const; // code -1: it is gone
    // The areas of the map whose 64 attribute bytes are these (a stand's key), in walk order. Quick until it changes.
    std::vector<KeyedArea> areasWithKey(QByteArrayView key) const;

    // ---- for the units that change the store ----

    void touch() { ++revision_; }
    static quint32 listOf(ObjectType type, int code, Set set);
    static ObjectType typeOfGroups(quint32 list); // texts or symbol strings
    quint32 newId() { return ++lastId_; }

    StoredObjects& own() { return objects_; } // touch() afterwards
    bool changed = false;                     // since it was read or saved
    bool onlyColours = false;                 // of a selection: a change that nobody misses
    bool hasWork() const { return changed && !onlyColours; }
    QStringList files; // that the objects come from
    void activate(Set set) { active_ = set; }
    void merge(); // the second set goes ahead of the map
    void clear(); // also what "Bufferten" has; the map counts as changed
    // The map as it was, or will be again.
    const StoredObjects& objects() const { return objects_; }
    void restore(const StoredObjects& objects);

private:
    StoredObjects objects_;
    Set active_ = Map;
    quint64 revision_ = 0;
    quint32 lastId_ = 0;
    mutable size_t ringHint_ = 0;
    struct {
        quint64 revision = 0;
        std::unordered_map<std::string, std::vector<KeyedArea>> areas;
    } mutable byKey_;
};

inline MapStore& mapStore() {
    return session().part<MapStore>();
}

// New objects go to the second set, which is the active one, until the scope ends; then it is merged into the map.
class ObjectSetScope {
public:
    ObjectSetScope() { mapStore().activate(MapStore::Second); }
    ~ObjectSetScope() {
        mapStore().activate(MapStore::Map);
        mapStore().merge();
    }
    ObjectSetScope(const ObjectSetScope&) = delete;
    ObjectSetScope& operator=(const ObjectSetScope&) = delete;
};

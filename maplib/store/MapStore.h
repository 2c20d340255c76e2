// The objects of one open map, by type and code, newest first: each load and save turns the order round, and drawing,
// picking and export depend on it. There are two sets: the map, and one that collects new objects while it is active so
// that they can be shown or checked apart and then merged into the map.
//
// Who only reads walks ranges and moves no cursor:
//     for (const Line& line : mapStore().lines(code)) ...
// Ranges stay valid while objects are added; an object must not be deleted while a range stands on it. Objects are
// changed through Lagra, LagraPun, LagraTxt and LagraYt only.
#pragma once

#include "maplib/Codes.h"
#include "maplib/MapSession.h"
#include "maplib/geom/NodeEdit.h"
#include "maplib/store/MapObjects.h"
#include "maplib/store/SlotList.h"

struct StoreCursors;
struct StoreEdits;
struct TextBuffer;

// A line of a code or a ring of an area. Reads as none once the object is gone.
struct LineRef {
    Ref<Line> line;
    Ref<Area> area;
    quint32 ring = 0;

    explicit operator bool() const { return line || area; }
    friend bool operator==(const LineRef&, const LineRef&) = default;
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
    // Where the two look otherwise, perhaps nowhere; none: they are the same map. Objects under work don't count.
    std::optional<Box> difference(const StoredObjects& other) const;
};

class MapStore {
public:
    enum Set { Map = 0, Second = 1 };
    // Codes for objects under work: never saved, merged or searched.
    static constexpr int workLine = 400, workArea = 200;

    MapStore();
    MapStore(const MapStore& other); // the objects; its cursors and edits are its own
    ~MapStore();

    // Codes out of range give an empty range. Without a set: the active one.
    SlotLists<Line>::Range lines(int code) const { return lines(code, active_); }
    SlotLists<Line>::Range lines(int code, Set set) const { return objects_.lines.range(lineList(code, set)); }
    SlotLists<Area>::Range areas(int code) const { return areas(code, active_); }
    SlotLists<Area>::Range areas(int code, Set set) const { return objects_.areas.range(areaList(code, set)); }
    SlotLists<PointObject>::Range points(int code) const { return points(code, active_); }
    SlotLists<PointObject>::Range points(int code, Set set) const {
        return objects_.points.range(pointList(code, set));
    }
    SlotLists<TextGroup>::Range texts(int code) const { return objects_.groups.range(groupList(false, code, active_)); }
    SlotLists<TextGroup>::Range symbols(int code) const {
        return objects_.groups.range(groupList(true, code, active_));
    }
    SlotLists<TextGroup>::Range groups(bool symbols, int code, Set set) const {
        return objects_.groups.range(groupList(symbols, code, set));
    }
    template <class T> typename SlotLists<T>::Range objects(ObjectType type, int code) const {
        return StoredObjects::of<T>(objects_).range(listOf(type, code, active_));
    }
    bool hasObjects(ObjectType type, int code) const { return hasObjects(type, code, active_); }
    bool hasObjects(ObjectType type, int code, Set set) const;

    Set activeSet() const { return active_; }
    // Rises with every change; what is built from the store (indexes, pictures) remembers the number it was built at.
    quint64 revision() const { return revision_; }

    // ---- for the units that change the store ----

    const Line* find(const LineRef& ref) const;
    template <class T> const T* find(Ref<T> ref) const { return StoredObjects::of<T>(objects_).find(ref); }
    const TextPlacement* find(const TextRef& ref) const;
    Line* change(const LineRef& ref); // null: gone. Good until the next change of the map: never keep the pointer
    void touch() { ++revision_; }
    // The only way to change which nodes a stored line has: positions that point into it move along. `ref` must exist.
    NodeList edit(const LineRef& ref);

    static quint32 lineList(int code, Set set) { return list(code, workLine, set); }
    static quint32 areaList(int code, Set set) { return list(code, workArea, set); }
    static quint32 pointList(int code, Set set) { return list(code, Codes::of(ObjectType::Point) - 1, set); }
    static quint32 groupList(bool symbols, int code, Set set);
    static quint32 listOf(ObjectType type, int code, Set set);
    static ObjectType typeOfGroups(quint32 list); // texts or symbol strings
    // Objects under work are no part of the map: what happens to them does not change it.
    bool underWork(Ref<Area> area) const {
        return objects_.areas.find(area) && codeOf(objects_.areas.listOf(area), workArea) == workArea;
    }
    bool underWork(const LineRef& line) const {
        return line.area
                   ? underWork(line.area)
                   : objects_.lines.find(line.line) && codeOf(objects_.lines.listOf(line.line), workLine) == workLine;
    }
    quint32 newId() { return ++lastId_; }

    SlotLists<Line>& lineSlots() { return objects_.lines; }
    SlotLists<Area>& areaSlots() { return objects_.areas; }
    SlotLists<PointObject>& pointSlots() { return objects_.points; }
    SlotLists<TextGroup>& groupSlots() { return objects_.groups; }
    StoreCursors& cursors() { return *cursors_; }
    const StoreCursors& cursors() const { return *cursors_; }
    StoreEdits& edits() { return *edits_; }
    void activate(Set set) { active_ = set; }
    void clear();
    // The map as it was, or will be again. Nobody stands on an object afterwards; "Bufferten" keeps what it has.
    const StoredObjects& objects() const { return objects_; }
    void restore(const StoredObjects& objects);
    void take(StoredObjects&& objects); // a change of them; references hold

private:
    friend class CursorScope;
    // The last list of each set is always empty: codes that do not exist lead there.
    static quint32 list(int code, int highest, Set set) {
        return quint32(set) * quint32(highest + 2) + quint32(code < 0 || code > highest ? highest + 1 : code);
    }
    static int codeOf(quint32 list, int highest) { return int(list % quint32(highest + 2)); }

    void leaveObjects(); // the cursors keep their codes

    StoredObjects objects_;
    Set active_ = Map;
    quint64 revision_ = 0;
    quint32 lastId_ = 0;
    mutable size_t ringHint_ = 0;
    std::unique_ptr<StoreCursors> cursors_;
    std::vector<StoreCursors*> outer_; // of the open cursor scopes
    std::unique_ptr<StoreEdits> edits_;
};

inline MapStore& mapStore() {
    return session().part<MapStore>();
}

// Puts every cursor of the store back at its end: current objects and codes, the text buffer. For whoever walks with
// cursors while an editing tool may be waiting.
class CursorScope {
public:
    CursorScope();
    ~CursorScope();
    CursorScope(const CursorScope&) = delete;
    CursorScope& operator=(const CursorScope&) = delete;

private:
    MapStore& store_;
    std::unique_ptr<StoreCursors> saved_;
    std::unique_ptr<TextBuffer> text_;
};

// New objects go to the second set, and cursors walk it, until the scope ends; then the second set is merged into the
// map (see Lagra::SetObjectSet).
class ObjectSetScope {
public:
    ObjectSetScope();
    ~ObjectSetScope();
    ObjectSetScope(const ObjectSetScope&) = delete;
    ObjectSetScope& operator=(const ObjectSetScope&) = delete;
};

// One change of the open map, whole or not at all: until commit() the map is as it was, and so it stays when the edit
// is left before. It has no window and asks nothing.
//
//     MapEdit edit;
//     for (const Ref<Line> line : edit.lines(12))
//         if (tooShort(*edit.find(line)))
//             edit.remove(line);
//     edit.commit();
#pragma once

#include "maplib/store/MapStore.h"

class MapEdit {
public:
    MapEdit() : MapEdit(mapStore().activeSet()) {}
    explicit MapEdit(MapStore::Set set);

    // The objects of a code, newest first. The list is the caller's: objects may come and go while he walks it.
    template <class T> std::vector<Ref<T>> objects(ObjectType type, int code) const;
    std::vector<Ref<Line>> lines(int code) const { return objects<Line>(ObjectType::Line, code); }
    std::vector<Ref<Area>> areas(int code) const { return objects<Area>(ObjectType::Area, code); }
    std::vector<Ref<PointObject>> points(int code) const { return objects<PointObject>(ObjectType::Point, code); }

    // As this edit has made it; null: it is gone.
    template <class T> const T* find(Ref<T> ref) const { return StoredObjects::of<T>(objects_).find(ref); }
    // It keeps its place among the others of its code, and its references. The pointer is good until the next change;
    // null: it is gone. Who changes a ring's nodes calls its changed().
    template <class T> T* change(Ref<T> ref);
    void replace(Ref<Line> line, Line with);
    void replace(Ref<Area> area, Area with); // whoever stands on one of its former rings stands on none
    template <class T> void remove(Ref<T> ref);
    template <class T> void move(Ref<T> ref, int code); // to the head of another code of its type

    // To the head of the code.
    template <class T> Ref<T> add(ObjectType type, int code, T object);
    Ref<Line> add(int code, Line line) { return add(ObjectType::Line, code, std::move(line)); }
    Ref<Area> add(int code, Area area) { return add(ObjectType::Area, code, std::move(area)); }
    Ref<PointObject> add(int code, PointObject point) { return add(ObjectType::Point, code, std::move(point)); }

    // Where the map looks otherwise now. An empty box: nothing has changed, and the map does not count as changed.
    // None: somebody else has changed the map since the edit began, and nothing has happened. Nothing follows a
    // commit().
    std::optional<Box> commit();

private:
    StoredObjects objects_;
    MapStore::Set set_;
    quint64 revision_;
};

// What "Bufferten" brings back: of each kind the object that was deleted last.
struct DeletedObjects {
    std::optional<Line> line;
    std::optional<Area> area;
    std::optional<PointObject> point;
    std::array<std::optional<TextGroup>, 2> groups; // texts, symbol strings

    bool has(ObjectType type) const;
    void keep(ObjectType, const Line& object) { line = object; }
    void keep(ObjectType, const Area& object) { area = object; }
    void keep(ObjectType, const PointObject& object) { point = object; }
    void keep(ObjectType type, const TextGroup& object) { groups[type == ObjectType::Symbol] = object; }
};
inline DeletedObjects& deletedObjects() {
    return session().part<DeletedObjects>();
}

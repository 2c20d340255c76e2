#include "maplib/store/MapEdit.h"

// What has no code that there is gets the nearest one.
static quint32 listFor(ObjectType type, int code, MapStore::Set set) {
    return MapStore::listOf(type, std::clamp(code, 0, Codes::of(type) - 1), set);
}

MapEdit::MapEdit(MapStore::Set set) : objects_(mapStore().objects()), set_(set), revision_(mapStore().revision()) {}

template <class T> std::vector<Ref<T>> MapEdit::objects(ObjectType type, int code) const {
    std::vector<Ref<T>> found;
    const auto range = StoredObjects::of<T>(objects_).range(MapStore::listOf(type, code, set_));
    for (auto object = range.begin(); object != range.end(); ++object)
        found.push_back(object.ref());
    return found;
}

template <class T> T* MapEdit::change(Ref<T> ref) {
    T* object = StoredObjects::of<T>(objects_).edit(ref);
    if constexpr (std::is_same_v<T, Line>)
        if (object)
            object->changed();
    return object;
}

void MapEdit::replace(Ref<Line> ref, Line with) {
    with.changed();
    if (Line* line = change(ref))
        *line = std::move(with);
}

void MapEdit::replace(Ref<Area> ref, Area with) {
    for (Ring& ring : with.rings) {
        ring.changed();
        ring.id = mapStore().newId();
    }
    if (Area* area = change(ref))
        *area = std::move(with);
}

template <class T> void MapEdit::remove(Ref<T> ref) {
    auto& slots = StoredObjects::of<T>(objects_);
    if (slots.find(ref))
        slots.take(ref);
}

template <class T> void MapEdit::move(Ref<T> ref, int code) {
    auto& slots = StoredObjects::of<T>(objects_);
    if (!slots.find(ref))
        return;
    ObjectType type = ObjectType::Point;
    if constexpr (std::is_same_v<T, Line>)
        type = ObjectType::Line;
    else if constexpr (std::is_same_v<T, Area>)
        type = ObjectType::Area;
    else if constexpr (std::is_same_v<T, TextGroup>)
        type = MapStore::typeOfGroups(slots.listOf(ref));
    slots.moveToHead(ref, listFor(type, code, set_));
}

template <class T> Ref<T> MapEdit::add(ObjectType type, int code, T object) {
    if constexpr (std::is_same_v<T, Line>)
        object.changed();
    if constexpr (std::is_same_v<T, Area>)
        for (Ring& ring : object.rings) {
            ring.changed();
            ring.id = mapStore().newId();
        }
    if constexpr (std::is_same_v<T, TextGroup>)
        for (TextPlacement& placement : object.placements)
            placement.id = mapStore().newId();
    return StoredObjects::of<T>(objects_).put(listFor(type, code, set_), std::move(object));
}

std::optional<Box> MapEdit::commit() {
    MapStore& store = mapStore();
    if (store.revision() != revision_)
        return {};
    const auto changed = objects_.difference(store.objects());
    if (!changed)
        return Box();
    store.own() = std::move(objects_);
    store.changed = true;
    store.onlyColours = false;
    store.touch();
    return changed;
}

#define FOR_OBJECTS(T)                                                                                                 \
    template std::vector<Ref<T>> MapEdit::objects(ObjectType, int) const;                                              \
    template T* MapEdit::change(Ref<T>);                                                                               \
    template void MapEdit::remove(Ref<T>);                                                                             \
    template void MapEdit::move(Ref<T>, int);                                                                          \
    template Ref<T> MapEdit::add(ObjectType, int, T);
FOR_OBJECTS(Line)
FOR_OBJECTS(Area)
FOR_OBJECTS(PointObject)
FOR_OBJECTS(TextGroup)
#undef FOR_OBJECTS

bool DeletedObjects::has(ObjectType type) const {
    switch (type) {
    case ObjectType::Point:
        return point.has_value();
    case ObjectType::Line:
        return line.has_value();
    case ObjectType::Area:
        return area.has_value();
    case ObjectType::Text:
    case ObjectType::Symbol:
        return groups[type == ObjectType::Symbol].has_value();
    }
    return false;
}

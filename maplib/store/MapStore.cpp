#include "maplib/store/MapStore.h"

#include "maplib/store/LagraTxt.h"
#include "maplib/store/MapEdit.h"

namespace {
// The last list of each set is always empty: codes that do not exist lead there. Symbol strings come after the texts.
constexpr int groupCodes = Codes::of(ObjectType::Text) + Codes::of(ObjectType::Symbol);

constexpr quint32 listsOf(ObjectType type) {
    const bool groups = type == ObjectType::Text || type == ObjectType::Symbol;
    return quint32(groups ? groupCodes : Codes::of(type)) + 1;
}
} // namespace

StoredObjects::StoredObjects()
    : lines(2 * listsOf(ObjectType::Line)), areas(2 * listsOf(ObjectType::Area)),
      points(2 * listsOf(ObjectType::Point)), groups(2 * listsOf(ObjectType::Text)) {}

std::optional<Box> StoredObjects::difference(const StoredObjects& other) const {
    bool same = true;
    Box changed, moved; // `moved`: all that differs is what lies over what
    const auto add = [](Box& to, const Box& box) {
        if (!box.empty())
            to.add({box.x0, box.y0}), to.add({box.x1, box.y1});
    };
    const auto compare = [&](const auto& now, const auto& then, auto extent) {
        now.compare(then, [&](const auto* was, const auto* is, bool onlyMoved) {
            same = false;
            for (const auto* object : {was, is})
                if (object)
                    add(onlyMoved ? moved : changed, extent(*object));
        });
    };
    const auto withLabel = [](Box box, const AttributeRecords& records) {
        constexpr qint32 ownPlace = std::numeric_limits<qint32>::max();
        for (const TAttriRec& record : records)
            if (record.anchor.x != ownPlace && record.anchor != Node{0, 0})
                box.add(record.anchor);
        return box;
    };
    compare(lines, other.lines, [&](const Line& line) { return withLabel(line.box(), line.attributes); });
    compare(areas, other.areas,
            [&](const Area& area) { return withLabel(area.rings.empty() ? Box() : area.box(), area.attributes); });
    compare(points, other.points, [&](const PointObject& point) {
        Box box;
        box.add(point.at);
        return withLabel(box, point.attributes);
    });
    compare(groups, other.groups, [&](const TextGroup& group) {
        Box box;
        for (const TextPlacement& text : group.placements) {
            for (const Node& node : {text.start, text.end, text.anchor})
                box.add(node);
            for (const Node& node : text.bend)
                box.add(node);
        }
        return box;
    });
    return same ? std::nullopt : std::optional(changed.empty() ? moved : changed);
}

MapStore::MapStore(const MapStore& other)
    : objects_(other.objects_), active_(other.active_), revision_(other.revision_), lastId_(other.lastId_) {}

quint32 MapStore::listOf(ObjectType type, int code, Set set) {
    const quint32 lists = listsOf(type);
    quint32 list = lists - 1;
    if (Codes::valid(type, code))
        list = quint32(code) + (type == ObjectType::Symbol ? Codes::of(ObjectType::Text) : 0);
    return quint32(set) * lists + list;
}

ObjectType MapStore::typeOfGroups(quint32 list) {
    return list % listsOf(ObjectType::Text) < Codes::of(ObjectType::Text) ? ObjectType::Text : ObjectType::Symbol;
}

std::pair<ObjectType, int> MapStore::codeOf(Ref<TextGroup> group) const {
    if (!find(group))
        return {ObjectType::Text, -1};
    const quint32 list = objects_.groups.listOf(group);
    const ObjectType type = typeOfGroups(list);
    return {type, int(list % listsOf(type)) - (type == ObjectType::Symbol ? Codes::of(ObjectType::Text) : 0)};
}

bool MapStore::hasObjects(ObjectType type, int code, Set set) const {
    switch (type) {
    case ObjectType::Point:
        return !objects_.points.empty(listOf(type, code, set));
    case ObjectType::Line:
        return !objects_.lines.empty(listOf(type, code, set));
    case ObjectType::Area:
        return !objects_.areas.empty(listOf(type, code, set));
    case ObjectType::Text:
    case ObjectType::Symbol:
        return !objects_.groups.empty(listOf(type, code, set));
    }
    return false;
}

const Line* MapStore::find(const LineRef& ref) const {
    if (ref.line)
        return objects_.lines.find(ref.line);
    const Area* area = objects_.areas.find(ref.area);
    if (!area)
        return nullptr;
    const auto& rings = area->rings;
    if (ringHint_ < rings.size() && rings[ringHint_].id == ref.ring)
        return &rings[ringHint_];
    for (size_t i = 0; i < rings.size(); ++i)
        if (rings[i].id == ref.ring) {
            ringHint_ = i;
            return &rings[i];
        }
    return nullptr;
}

const TextPlacement* MapStore::find(const TextRef& ref) const {
    if (const TextGroup* group = find(ref.group))
        for (const TextPlacement& placement : group->placements)
            if (placement.id == ref.placement)
                return &placement;
    return nullptr;
}

void MapStore::restore(const StoredObjects& objects) {
    objects_ = objects;
    touch();
}

void MapStore::clear() {
    objects_ = {};
    files.clear();
    deletedObjects() = {};
    LagraTxt::Modes().attributeMode = 0;
    changed = true;
    touch();
}

void MapStore::merge() {
    const auto join = [](auto& lists, ObjectType type) {
        for (int code = 0; code < Codes::of(type); ++code)
            lists.joinBefore(listOf(type, code, Second), listOf(type, code, Map));
    };
    join(objects_.lines, ObjectType::Line);
    join(objects_.areas, ObjectType::Area);
    join(objects_.points, ObjectType::Point);
    // Texts are moved one by one, which turns their order round.
    for (const ObjectType type : {ObjectType::Text, ObjectType::Symbol})
        for (int code = 0; code < Codes::of(type); ++code)
            while (const Ref<TextGroup> group = objects_.groups.first(listOf(type, code, Second)))
                objects_.groups.moveToHead(group, listOf(type, code, Map));
    touch();
}

std::vector<KeyedArea> MapStore::areasWithKey(QByteArrayView key) const {
    const auto keyOf = [](const TAttriRec& record) { return std::string(record.data.begin(), record.data.end()); };
    if (byKey_.revision != revision_) {
        byKey_.areas.clear();
        for (int code = 0; code < Codes::of(ObjectType::Area); ++code) {
            const auto all = areas(code, Map);
            for (auto area = all.begin(); area != all.end(); ++area)
                if (!area->attributes.empty())
                    byKey_.areas[keyOf(area->attributes.front())].push_back({code, area.ref()});
        }
        byKey_.revision = revision_;
    }
    TAttriRec wanted;
    wanted.setBytes(key);
    const auto found = byKey_.areas.find(keyOf(wanted));
    return found == byKey_.areas.end() ? std::vector<KeyedArea>() : found->second;
}

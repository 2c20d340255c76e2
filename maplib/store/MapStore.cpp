#include "maplib/store/MapStore.h"

#include "maplib/store/Lagra.h"
#include "maplib/store/MapEdit.h"
#include "maplib/store/StoreCursors.h"

namespace {
constexpr quint32 listsOf(int highest) {
    return 2 * quint32(highest + 2);
}
constexpr int groupCodes = Codes::of(ObjectType::Text) + Codes::of(ObjectType::Symbol);
} // namespace

StoredObjects::StoredObjects()
    : lines(listsOf(MapStore::workLine)), areas(listsOf(MapStore::workArea)),
      points(listsOf(Codes::of(ObjectType::Point) - 1)), groups(listsOf(groupCodes - 1)) {}

std::optional<Box> StoredObjects::difference(const StoredObjects& other) const {
    bool same = true;
    Box changed, moved; // `moved`: all that differs is what lies over what
    const auto add = [](Box& to, const Box& box) {
        if (!box.empty())
            to.add({box.x0, box.y0}), to.add({box.x1, box.y1});
    };
    const auto compare = [&](const auto& now, const auto& then, quint32 work, auto extent) {
        const auto counts = [&](quint32 list) { return list % (work + 2) != work; };
        now.compare(then, counts, [&](const auto* was, const auto* is, bool onlyMoved) {
            same = false;
            for (const auto* object : {was, is})
                if (object)
                    add(onlyMoved ? moved : changed, extent(*object));
        });
    };
    constexpr quint32 none = std::numeric_limits<quint32>::max() - 2;
    const auto withLabel = [](Box box, const AttributeRecords& records) {
        constexpr qint32 ownPlace = std::numeric_limits<qint32>::max();
        for (const TAttriRec& record : records)
            if (record.anchor.x != ownPlace && record.anchor != Node{0, 0})
                box.add(record.anchor);
        return box;
    };
    compare(lines, other.lines, MapStore::workLine,
            [&](const Line& line) { return withLabel(line.box(), line.attributes); });
    compare(areas, other.areas, MapStore::workArea,
            [&](const Area& area) { return withLabel(area.rings.empty() ? Box() : area.box(), area.attributes); });
    compare(points, other.points, none, [&](const PointObject& point) {
        Box box;
        box.add(point.at);
        return withLabel(box, point.attributes);
    });
    compare(groups, other.groups, none, [&](const TextGroup& group) {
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

MapStore::MapStore() : cursors_(std::make_unique<StoreCursors>()), edits_(std::make_unique<StoreEdits>()) {}

MapStore::MapStore(const MapStore& other)
    : objects_(other.objects_), active_(other.active_), revision_(other.revision_), lastId_(other.lastId_),
      cursors_(std::make_unique<StoreCursors>()), edits_(std::make_unique<StoreEdits>()) {}

MapStore::~MapStore() = default;

quint32 MapStore::listOf(ObjectType type, int code, Set set) {
    switch (type) {
    case ObjectType::Point:
        return pointList(code, set);
    case ObjectType::Line:
        return lineList(code, set);
    case ObjectType::Area:
        return areaList(code, set);
    case ObjectType::Text:
    case ObjectType::Symbol:
        break;
    }
    return groupList(type == ObjectType::Symbol, code, set);
}

ObjectType MapStore::typeOfGroups(quint32 list) {
    return codeOf(list, groupCodes - 1) < Codes::of(ObjectType::Text) ? ObjectType::Text : ObjectType::Symbol;
}

quint32 MapStore::groupList(bool symbols, int code, Set set) {
    const ObjectType type = symbols ? ObjectType::Symbol : ObjectType::Text;
    if (!Codes::valid(type, code))
        code = groupCodes;
    else if (symbols)
        code += Codes::of(ObjectType::Text);
    return list(code, groupCodes - 1, set);
}

bool MapStore::hasObjects(ObjectType type, int code, Set set) const {
    switch (type) {
    case ObjectType::Point:
        return !objects_.points.empty(pointList(code, set));
    case ObjectType::Line:
        return !objects_.lines.empty(lineList(code, set));
    case ObjectType::Area:
        return !objects_.areas.empty(areaList(code, set));
    case ObjectType::Text:
    case ObjectType::Symbol:
        return !objects_.groups.empty(groupList(type == ObjectType::Symbol, code, set));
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

Line* MapStore::change(const LineRef& ref) {
    const Line* line = find(ref);
    if (!line)
        return nullptr;
    Line* own = nullptr;
    if (ref.line) {
        own = objects_.lines.edit(ref.line);
    } else {
        const size_t ring = size_t(static_cast<const Ring*>(line) - objects_.areas.find(ref.area)->rings.data());
        own = &objects_.areas.edit(ref.area)->rings[ring];
    }
    own->changed();
    touch();
    return own;
}

NodeList MapStore::edit(const LineRef& ref) {
    std::vector<int*> positions;
    const auto collect = [&](StoreCursors& cursors) {
        if (cursors.node.index >= 0 && cursors.node.line == ref)
            positions.push_back(&cursors.node.index);
    };
    collect(*cursors_);
    for (StoreCursors* outer : outer_)
        collect(*outer);
    return NodeList(change(ref)->nodes.edit(), std::move(positions));
}

void MapStore::leaveObjects() {
    StoreCursors cursors;
    cursors.lineCode = cursors_->lineCode;
    cursors.areaCode = cursors_->areaCode;
    cursors.pointCode = cursors_->pointCode;
    *cursors_ = std::move(cursors);
}

void MapStore::restore(const StoredObjects& objects) {
    objects_ = objects;
    leaveObjects();
    touch();
}

void MapStore::take(StoredObjects&& objects) {
    objects_ = std::move(objects);
    cursors_->node = {};
    touch();
}

void MapStore::clear() {
    objects_.lines.clear();
    objects_.areas.clear();
    objects_.points.clear();
    objects_.groups.clear();
    // Chosen codes, the text buffer and the search's habits outlive the objects.
    leaveObjects();
    edits_->undoLine.reset();
    edits_->undoArea.reset();
    edits_->undoPoint.reset();
    edits_->undoText = {};
    deletedObjects() = {};
    edits_->files.clear();
    touch();
}

CursorScope::CursorScope()
    : store_(mapStore()), saved_(std::make_unique<StoreCursors>(store_.cursors())),
      text_(std::make_unique<TextBuffer>(LagraTxt::Buffer())) {
    store_.outer_.push_back(saved_.get());
}

CursorScope::~CursorScope() {
    store_.outer_.pop_back();
    store_.cursors() = std::move(*saved_);
    LagraTxt::Buffer() = std::move(*text_);
}

ObjectSetScope::ObjectSetScope() {
    Lagra::SetObjectSet(0);
}

ObjectSetScope::~ObjectSetScope() {
    Lagra::SetObjectSet(1);
}

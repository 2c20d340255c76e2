#include "maplib/store/MapStore.h"

#include "maplib/store/Lagra.h"
#include "maplib/store/StoreCursors.h"

namespace {
constexpr quint32 listsOf(int highest) {
    return 2 * quint32(highest + 2);
}
constexpr int groupCodes = Codes::of(ObjectType::Text) + Codes::of(ObjectType::Symbol);
} // namespace

MapStore::MapStore()
    : lines_(listsOf(workLine)), areas_(listsOf(workArea)), points_(listsOf(Codes::of(ObjectType::Point) - 1)),
      groups_(listsOf(groupCodes - 1)), cursors_(std::make_unique<StoreCursors>()),
      edits_(std::make_unique<StoreEdits>()) {}

MapStore::MapStore(const MapStore& other)
    : lines_(other.lines_), areas_(other.areas_), points_(other.points_), groups_(other.groups_),
      active_(other.active_), revision_(other.revision_), lastId_(other.lastId_),
      cursors_(std::make_unique<StoreCursors>()), edits_(std::make_unique<StoreEdits>()) {}

MapStore::~MapStore() = default;

quint32 MapStore::groupList(bool symbols, int code, Set set) const {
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
        return !points_.empty(pointList(code, set));
    case ObjectType::Line:
        return !lines_.empty(lineList(code, set));
    case ObjectType::Area:
        return !areas_.empty(areaList(code, set));
    case ObjectType::Text:
    case ObjectType::Symbol:
        return !groups_.empty(groupList(type == ObjectType::Symbol, code, set));
    }
    return false;
}

const Line* MapStore::find(const LineRef& ref) const {
    if (ref.line)
        return lines_.find(ref.line);
    if (ref.scratch)
        return &edits_->scratch;
    const Area* area = areas_.find(ref.area);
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

NodeList MapStore::edit(const LineRef& ref) {
    Line* line = find(ref);
    touch(*line);
    std::vector<int*> positions;
    const auto collect = [&](StoreCursors& cursors) {
        for (NodePlace* place : {&cursors.node, &cursors.appended, &cursors.mark[0], &cursors.mark[1]})
            if (place->index >= 0 && place->line == ref)
                positions.push_back(&place->index);
    };
    collect(*cursors_);
    for (StoreCursors* outer : outer_)
        collect(*outer);
    return NodeList(line->nodes, std::move(positions));
}

bool MapStore::underConstruction(const LineRef& ref) const {
    return cursors_->appended.line == ref ||
           std::any_of(outer_.begin(), outer_.end(), [&](const StoreCursors* c) { return c->appended.line == ref; });
}

void MapStore::clear() {
    lines_.clear();
    areas_.clear();
    points_.clear();
    groups_.clear();
    // Chosen codes, the text buffer and the search's habits outlive the objects.
    StoreCursors cursors;
    cursors.lineCode = cursors_->lineCode;
    cursors.areaCode = cursors_->areaCode;
    cursors.pointCode = cursors_->pointCode;
    *cursors_ = std::move(cursors);
    edits_->scratch = {};
    edits_->undoLine.reset();
    edits_->undoArea.reset();
    edits_->undoPoint.reset();
    edits_->undoText = {};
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

#include "plan/mapedit/edit/MapChange.h"

#include "maplib/draw/DrawingScope.h"
#include "maplib/draw/StreckAn.h"
#include "maplib/state/Meny.h"
#include "maplib/state/RivData.h"
#include "plan/mapedit/edit/MapView.h"
#include "plan/mapedit/edit/ToolState.h"

// The pattern ends whole at both ends.
static void fitDashes(int code, Line& line) {
    const DrawingScope keep;
    RitaLinj::SelectLineCode(code);
    StreckAn::Fit(line);
}

void MapChange::remove(const LineRef& line) {
    removedLines_.push_back(line);
}

void MapChange::remove(Ref<Area> area) {
    removedAreas_.push_back(area);
}

void MapChange::replace(const LineRef& line, int code, Line with, bool fitted) {
    with.changed();
    replacedLines_.push_back({line, code, std::move(with), fitted});
}

void MapChange::replace(Ref<Area> area, Area with) {
    for (Ring& ring : with.rings)
        ring.changed();
    replacedAreas_.push_back({area, 0, std::move(with)});
}

void MapChange::add(int code, Line line) {
    line.changed();
    addedLines_.push_back({code, std::move(line)});
}

void MapChange::add(int code, Area area) {
    for (Ring& ring : area.rings)
        ring.changed();
    addedAreas_.push_back({code, std::move(area)});
}

void MapChange::add(int code, PointObject point) {
    addedPoints_.push_back({code, std::move(point)});
}

void MapChange::add(ObjectType type, int code, TextGroup text) {
    addedTexts_[type == ObjectType::Symbol].push_back({code, std::move(text)});
}

bool MapChange::empty() const {
    return removedLines_.empty() && removedAreas_.empty() && replacedLines_.empty() && replacedAreas_.empty() &&
           addedLines_.empty() && addedAreas_.empty() && addedPoints_.empty() && addedTexts_[0].empty() &&
           addedTexts_[1].empty();
}

static MapView::Right takeSheet() {
    return mapView() ? mapView()->takeSheet() : MapView::rightByLock();
}

bool carryOut(MapEdit& edit) {
    const auto changed = edit.commit();
    if (!changed) {
        Meny::ShowError(QStringLiteral("Kartan har ändrats under tiden. Gör om ändringen."));
        return false;
    }
    if (MapView* view = mapView(); view && !changed->empty())
        view->refresh(*changed);
    return true;
}

bool MapChange::commit() {
    if (empty())
        return true;
    if (takeSheet() == MapView::Right::Refused) // after one that was read anew new objects still go in
        return false;
    MapEdit edit;
    const auto there = [&](const auto& object) {
        if constexpr (requires { object.line; })
            return edit.find(object.line) != nullptr;
        else
            return edit.find(object) != nullptr;
    };
    const auto allThere = [&](const auto& replaced) {
        return std::all_of(replaced.begin(), replaced.end(), [&](const auto& r) { return there(r.object); });
    };
    if (!std::all_of(removedLines_.begin(), removedLines_.end(), there) ||
        !std::all_of(removedAreas_.begin(), removedAreas_.end(), there) || !allThere(replacedLines_) ||
        !allThere(replacedAreas_)) {
        Meny::ShowError(QStringLiteral("Kartan har ändrats under tiden. Gör om ändringen."));
        return false;
    }
    const bool deletes = replacedLines_.empty() && replacedAreas_.empty() && addedLines_.empty() && addedAreas_.empty();
    DeletedObjects deleted = deletedObjects();
    const auto remove = [&](ObjectType type, const auto& ref) {
        if (deletes && edit.find(ref))
            deleted.keep(type, *edit.find(ref));
        edit.remove(ref);
    };
    for (const LineRef& line : removedLines_)
        remove(ObjectType::Line, line.line);
    for (const Ref<Area> area : removedAreas_)
        remove(ObjectType::Area, area);
    Ref<Line> madeLine;
    Ref<Area> madeArea;
    for (auto& line : replacedLines_) {
        if (!edit.find(line.object.line)) // taken away as well
            continue;
        if (!line.fitted)
            fitDashes(line.code, line.with);
        edit.replace(madeLine = line.object.line, std::move(line.with));
    }
    for (auto& area : replacedAreas_)
        if (edit.find(area.object))
            edit.replace(madeArea = area.object, std::move(area.with));
    for (auto& line : addedLines_) {
        fitDashes(line.code, line.object);
        madeLine = edit.add(line.code, std::move(line.object));
    }
    for (auto& area : addedAreas_)
        madeArea = edit.add(area.code, std::move(area.object));
    Ref<PointObject> madePoint;
    for (auto& point : addedPoints_)
        madePoint = edit.add(point.code, std::move(point.object));
    Ref<TextGroup> madeText;
    for (const ObjectType type : {ObjectType::Text, ObjectType::Symbol})
        for (auto& text : addedTexts_[type == ObjectType::Symbol])
            madeText = edit.add(type, text.code, std::move(text.object));
    *this = {};
    if (!carryOut(edit))
        return false;
    deletedObjects() = std::move(deleted);
    ToolState::Current& current = toolState().current;
    if (madeLine)
        current.line = madeLine;
    if (madeArea)
        current.area = madeArea;
    if (madePoint)
        current.point = madePoint;
    if (madeText)
        current.text = {madeText, mapStore().find(madeText)->placements.front().id};
    return true;
}

bool mapMayChange() {
    return takeSheet() == MapView::Right::Ours;
}

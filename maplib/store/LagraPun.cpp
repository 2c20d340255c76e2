#include "maplib/store/LagraPun.h"

#include "maplib/store/Lagra.h"
#include "maplib/store/SearchScope.h"
#include "maplib/store/StoreCursors.h"

namespace LagraPun {

using namespace StoreState;

namespace {

Value standOn(Ref<PointObject> ref) {
    cur().point = ref;
    return GetPoint();
}

quint32 currentList() {
    return mapStore().pointList(cur().pointCode, mapStore().activeSet());
}

} // namespace

void SelectCode(int code) {
    cur().pointCode = std::clamp(code, 0, Codes::of(ObjectType::Point) - 1);
}

void AddPoint(Node at, Node towards) {
    cur().point = mapStore().pointSlots().put(currentList(), {at, towards, {}});
    Lagra::SetChanged(true);
}

void SetPoint(Node at, Node towards) {
    if (PointObject* point = mapStore().pointSlots().edit(cur().point)) {
        point->at = at;
        point->towards = towards;
        Lagra::SetChanged(true);
    }
}

Value GetPoint() {
    const PointObject* point = CurrentPoint();
    return point ? Value{point->at, point->towards} : Value{};
}

Value FirstPoint() {
    return standOn(mapStore().pointSlots().first(currentList()));
}

Value NextPoint() {
    return CurrentPoint() ? standOn(mapStore().pointSlots().next(cur().point)) : Value{};
}

Value ResumeAfterDeletedPoint() {
    return standOn(cur().afterPoint);
}

const PointObject* CurrentPoint() {
    return mapStore().pointSlots().find(cur().point);
}

Ref<PointObject> CurrentPointRef() {
    return CurrentPoint() ? cur().point : Ref<PointObject>{};
}

void SetCurrentPoint(Ref<PointObject> point) {
    cur().point = point;
}

void DeletePoint() {
    if (!CurrentPoint())
        return;
    auto& points = mapStore().pointSlots();
    cur().afterPoint = points.next(cur().point);
    edits().undoPoint = points.take(cur().point);
    cur().point = {};
    Lagra::SetChanged(true);
}

bool RestoreUndoPoint(int code) {
    auto& undo = edits().undoPoint;
    if (!undo)
        return false;
    SelectCode(code);
    cur().point = mapStore().pointSlots().put(currentList(), std::move(*undo));
    undo.reset();
    Lagra::SetChanged(true);
    return true;
}

void SetCycling(bool on) {
    edits().pointHits.start(on);
}

Found FindPointAt(Node at, int fromCode, int toCode) {
    auto& hits = edits().pointHits;
    const int highest = Codes::of(ObjectType::Point) - 1;
    const SearchScope scope(ObjectType::Point, cur().pointCode);
    quint32 best = std::numeric_limits<quint32>::max();
    Found found;
    cur().point = {};
    if (scope.onlyCurrent())
        fromCode = toCode = cur().pointCode;
    for (int code = std::clamp(fromCode, 0, highest); code <= std::clamp(toCode, 0, highest); ++code) {
        if (!scope.covers(code))
            continue;
        const auto points = mapStore().points(code);
        for (auto point = points.begin(); point != points.end(); ++point)
            if (!hits.skips(point.ref()) && RivMath::KeepIfNearer(point->at, at, best))
                found = {code, {point->at, point->towards}, point.ref()};
    }
    if (found.object) {
        SelectCode(found.code);
        cur().point = found.object;
    }
    hits.record(found.object);
    return found;
}

} // namespace LagraPun

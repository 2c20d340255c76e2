// The map store's cursor for points: a position and a direction point that turns its symbol.
#pragma once

#include "maplib/store/MapStore.h"

namespace LagraPun {

// What a walk returns; tests false at the end. `towards` tests false when the point has no direction.
struct Value {
    Node at, towards;
    explicit operator bool() const { return bool(at); }
};

void SelectCode(int code);
void AddPoint(Node at, Node towards = {}); // at the head of the code; becomes current
void SetPoint(Node at, Node towards = {});
Value GetPoint();
Value FirstPoint();
Value NextPoint(); // after the last no point is current
Value ResumeAfterDeletedPoint();
const PointObject* CurrentPoint();
Ref<PointObject> CurrentPointRef();
void SetCurrentPoint(Ref<PointObject> point); // select its code first

void DeletePoint(); // kept for undo
bool RestoreUndoPoint(int code);

void SetCycling(bool on); // repeated searches at one place step through the points there
struct Found {
    int code = Node::none;
    Value point;
    Ref<PointObject> object;
};
Found FindPointAt(Node at, int fromCode, int toCode); // the point and its code become current

} // namespace LagraPun

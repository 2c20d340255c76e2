// The map store's cursors for lines and areas: choose a code, walk its objects, change the one the cursor stands on.
//
//     Lagra::SelectCode(Lagra::Lines, 12);
//     for (Node p = Lagra::FirstLine(); p; p = Lagra::NextLine())
//         for (Node n = Lagra::FirstNode(); n; n = Lagra::NextNode()) ...
//
// At the end a point tests false (its x is -32767). Only x tells: a marker node may have that value as y. All positions
// are in internal map units. Code that only reads uses the ranges of MapStore.h and touches no cursor.
#pragma once

#include "maplib/Codes.h"
#include "maplib/geom/Node.h"
#include "maplib/store/MapObjects.h"
#include "maplib/store/MapStore.h"

namespace Lagra {

// ---- codes, sets, flags ----
enum Kind { Lines = 0, Areas = 1 };
void SelectCode(int kind, int code); // the code of the walks and new objects below; nothing becomes current
int LineCode();
int AreaCode();
bool CodeHasObjects(int type, int code); // type as ObjectType; other types give false
// 0: new objects go to the second set and cursors walk it. 1: the map again, with the second set merged ahead of it.
void SetObjectSet(int set);
void SetChanged(bool changed);
void CurrentChanged(ObjectType type); // the map has changed, unless the current line, ring or area is under work
bool IsChanged();
void ClearAll(); // objects, undo, marks; the map counts as changed

// ---- building; the new object goes to the head of its code and becomes current ----
// Whole objects at once, for readers and tools that have them ready. The object becomes current.
void PutLine(int code, Line line);
void PutArea(int code, Area area);
void PutPoint(int code, PointObject point);
// The object becomes another one: it keeps its code and its place among the others there, and becomes current.
void ReplaceLine(const LineRef& line, Line with);
void ReplaceArea(Ref<Area> area, Area with);

// ---- walking ----
Node FirstLine();
Node NextLine(); // the next ring while a ring is current; at the end the line stays current
Node ResumeAfterDeletedLine();
Node FirstNode();
Node NextNode();
Node FirstArea();
Node NextArea(); // at the end no area is current
Node FirstRing();
Node ResumeAfterDeletedArea();
bool IsOuterRing();
const Line* CurrentLine(); // null when there is none
const Area* CurrentArea();
LineRef CurrentLineRef();
Ref<Area> CurrentAreaRef();
void SetCurrentLine(const LineRef& line); // its first node becomes current
void SetCurrentArea(Ref<Area> area);      // and its outer ring

// ---- attributes of the current line, area, point, text or symbol group ----
const AttributeRecords* AttributesOfCurrent(ObjectType type); // null when there is no such object
AttributeRecords* ChangeAttributesOfCurrent(ObjectType type); // for a change alone, which SetChanged tells of

// The areas of the map whose 64 attribute bytes are these (a stand's key), in walk order. Quick after the first call,
// also when areas have changed their colour.
struct KeyedArea {
    int code = 0;
    Ref<Area> area;
};
std::vector<KeyedArea> AreasWithKey(QByteArrayView key);
// For changes that leave every area its key: the next search is quick all the same.
class SameKeysScope {
public:
    SameKeysScope();
    ~SameKeysScope();
    SameKeysScope(const SameKeysScope&) = delete;
    SameKeysScope& operator=(const SameKeysScope&) = delete;

private:
    bool known_;
};
// The area keeps its references, and has an attribute record.
void MoveKeyedArea(const KeyedArea& area, int code);
void SetKeyedStyle(const KeyedArea& area, const std::array<quint8, 7>& style);

// ---- deleting; "Bufferten" has the line and the area that went last ----
void DeleteLine();
void DeleteLineNoUndo(); // what isn't for "Bufferten"
bool RestoreUndoLine(int code);
void DeleteRing(); // the whole area when it is the outer ring
bool RestoreUndoArea(int code);
bool UndoBufferFilled(int type); // as ObjectType

// ---- finding; codes are -32767 when nothing lies near ----
// Searches the current line code, then the shown codes from..to by the search scope. The line becomes current.
int FindLineAt(Node at, int fromCode, int tolerance, int toCode);
void SetSearchMode(bool record); // starts a sequence of searches that step through the objects at one place
void RecordSearchHit();
void SetPickTolerance(int unitsPerPixel);
int NodeSnapDistance();              // 10 pixels in map units
int FindObjectAt(int kind, Node at); // 0, 1 lines and areas, 2 areas, 3 outer rings; an area gives its code + 1000
int FindAreaRingAt(Node at);
bool PointsClose(Node a, Node b);
bool IsLineNearlyClosed();
Box CurrentLineExtent(); // of the real nodes

// ---- editing the nodes of the current line ----
void InsertMarker(Node at, qint32 value, qint32 kind); // before the current node
void RemoveMarkers(qint32 kind);                       // from the current node on
void StripMarkers();                                   // those of dashes and symbols; gaps stay
bool RemoveGap(int n);                                 // from 1
bool IsLineClosed();
void MoveClosedLineStart(double distance);
void RemoveDuplicateNodes();

// The current line with an end moved to where it meets the line that it nearly reaches. `at` is the end and `node`
// starts its segment. Empty when that is no end, or when no line is near.
Nodes ConnectedEnd(int node, Node at);

} // namespace Lagra

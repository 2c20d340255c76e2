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
void NewLine(Node first);
void AddNode(Node node); // after the last appended node; a repeat of it is left out
void NewArea(Node first);
void NewHole(Node first); // directly after the outer ring of the current area
void SetNode(Node node);  // overwrites the current node
void SetLastNode(Node node);
struct RemovedNode {
    Node last;    // what is now the last real node
    Node removed; // none when the line had only one
};
RemovedNode RemoveLastNode();
void AdoptScratchNodes(); // the current line gets the nodes of the scratch line
// Whole objects at once, for readers and tools that have them ready. The object becomes current.
void PutLine(int code, Line line);
void PutArea(int code, Area area);
// The object becomes another one: it keeps its code and its place among the others there, and becomes current.
void ReplaceLine(const LineRef& line, Line with);
void ReplaceArea(Ref<Area> area, Area with);

// ---- walking ----
Node FirstLine();
Node NextLine(); // the next ring while a ring is current; at the end the line stays current
Node ResumeAfterDeletedLine();
Node FirstNode();
Node GetNode();
Node NextNode();
bool IsLastNode();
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
// For tools that hold a place over several calls. Library code uses CursorScope: a caller may hold a saved area.
void SaveRestoreLine(bool save);
void SaveRestoreArea(bool save);
void SaveRestoreLastNode(bool save);
bool IsSavedLine();

// ---- attributes of the current line, area, point, text or symbol group ----
AttributeRecords* AttributesOfCurrent(ObjectType type); // null when there is no such object; changing them: SetChanged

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

// ---- deleting and undo: the store keeps one line and one area ----
void DeleteLine();
void DeleteLineNoUndo();
void ClearUndoLine();
void CopyLineToUndo();
bool RestoreUndoLine(int code);
void CopyLineToCode(int code); // in the map set; the copy does not become current
void DeleteRing();             // the whole area when it is the outer ring
void DetachRing();             // into the undo area when there is one
void CopyLineToUndoArea();
void ClearUndoArea();
bool RestoreUndoArea(bool asRing, int code);
void CopyAreaToCode(int code);
void KeepForUndo(Line line);
void KeepForUndo(Area area);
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
void ReverseLine();
bool IsLineClosed();
struct FarthestNodes {
    Node first, second;
    int index = 0; // of the first, from 0
};
FarthestNodes FindFarthestNodes();
void RotateLineStart(int count);
void SetLineStart(Node at);
void MoveClosedLineStart(double distance);
void InsertNodeAfter(Node at, bool split);
void RemoveDuplicateNodes();
void DropRepeatedSecondNode();

// ---- block editing: two marks on the current line and a scratch line that replaces what lies between them ----
void StartScratchLine(Node first);
const Line& ScratchLine();
Node FirstScratchNode();
void SetBlockMark(Node at);             // the current node gets the mark; a point without x clears both
bool GetBlockMark(int which, Node& at); // is the current node the mark?
bool SnapToCurrentLine(Node& at);
// The scratch line replaces what lies between the marks, or without a second mark what follows the first; with
// `outside` everything else. status 1: so; status 2, lines only: the line is cut, and what lies between the marks (or
// outside) goes. On return the number of lines left. What was taken away becomes the undo line; of an area's ring, the
// undo area.
void ReplaceLinePart(bool area, bool outside, int& status);

// The marked section of the current line and its copy in the scratch line.
void SetSectionMark(int which, int node, Node at); // node: index in the current line, -1 clears the mark
struct SectionMark {
    int node = -1; // index in the current line
    Node at;
};
SectionMark GetSectionMark(int which);
bool SectionReversed(); // the second mark was set before the first along the line
// To at least `length`. `swapped`: the section runs over the start of a closed line, and the marks lie the other way.
void WidenSection(bool& swapped, double length);
void SnapMarksToNodes(bool outside); // onto nodes just outside the section
void NormaliseMarksAtStart(bool& swapped);
struct SectionNeighbourPoints {
    bool atStart = false, atEnd = false;
    Node outerA, outerB;
};
SectionNeighbourPoints SectionNeighbours(bool outside);
bool CopySection(bool wholeLine, bool outside);
bool CopySectionTo(bool outside, bool toScratch);
enum class ScratchOperation { Pick = 0, Move, Insert, Delete, Strip, Validate };
struct ScratchEdit {
    int index = 0; // from 1; 0 before the first node, -1 none or not valid
    Node at, previous, next;
};
void EditScratchNode(ScratchOperation operation, ScratchEdit& edit);
bool FindEndCrossing(bool& found); // the crossing line nearest to the end that the first mark stands on
void ApplyEndCrossing();

} // namespace Lagra

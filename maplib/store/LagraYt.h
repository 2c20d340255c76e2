// Geometry of areas: point tests, holes, label points, regrouping, clipping and joining. Works on the current area of
// the store and on one remembered area, which is a copy: it stays what it was when the store changes. The pure
// functions behind it are in maplib/store/AreaShapes.h.
#pragma once

#include "maplib/store/AreaShapes.h"
#include "maplib/store/MapStore.h"

namespace LagraYt {

// ---- the remembered area: all rings when the current line is the outer ring, else that ring alone ----
void NoteCurrentArea();
void NoteCurrentAreaOuter();
void NoteArea(const Area& area);
bool PointInArea(Node at);
std::vector<qint32> ScanArea(qint32 y); // where the horizontal line enters and leaves it, ascending

// ---- points against the areas of a code ----
bool OutsideAllAreas(Node at); // of the current area code; the one that holds the point stays current
bool PointInCode(int code, Node at);
struct LineSides {
    bool allInside = false, allOutside = false;
};
LineSides LineAgainstAreas(int code); // the real nodes of the current line
// The next area that holds the point, of all shown codes; -32767 when none.
int FindAreaAtPoint(bool freshStart, Node at);
void SetExcludedArea(bool on); // the current area

// ---- rings of the current area ----
int HoleInsideOuter(bool removeOutside); // 0 no hole, 1 inside, 2 outside, 3 both, 4 one hole lies across the ring
bool CheckHole();                        // the current ring; one that cannot stay is deleted
bool FindInnerPoint(Node& at, bool tryGiven);
int RegroupRings(); // number of areas added; -1 when the only ring is none
void WidestRingFirst();

// The pieces that an area was cut into, each with its attributes; labels that lie outside of their piece are moved in.
std::vector<Area> AreasOf(const std::vector<AreaShapes::Rings>& pieces, const AttributeRecords& attributes);

// ---- cutting by the remembered area ----
int ClipLineByArea();                 // 0 pieces on both sides, 1 all inside, 2 all outside
bool StoreClippedPieces(bool inside); // one piece becomes a line of the current line code; false when none is left
int CutArea(bool keepInside);         // the current area: 0 result areas, 1 all inside, 2 disjoint, -1 failed
bool StoreResultAreas();              // one at a time, into the current area code
void FreeClipResults();
void FreeClipLists();
// Joins the area saved with Lagra::SaveRestoreArea and the current one into one area of savedCode.
bool MergeWithSavedArea(int savedCode, int currentCode);

} // namespace LagraYt

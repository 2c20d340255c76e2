// Geometry of the store's areas: what holds a place, holes, label points. The pure functions behind it are in
// maplib/store/AreaShapes.h.
#pragma once

#include "maplib/store/AreaShapes.h"
#include "maplib/store/MapStore.h"

namespace LagraYt {

// ---- points against the areas of a code ----
bool OutsideAllAreas(Node at); // of the current area code; the one that holds the point stays current
// The next area that holds the point, of all shown codes; -32767 when none.
int FindAreaAtPoint(bool freshStart, Node at);
void SetExcludedArea(bool on); // the current area

// ---- rings of the current area ----
bool CheckHole(); // the current ring; one that cannot stay is deleted
bool FindInnerPoint(Node& at, bool tryGiven);

// The pieces that an area was cut into, each with its attributes; labels that lie outside of their piece are moved in.
std::vector<Area> AreasOf(const std::vector<AreaShapes::Rings>& pieces, const AttributeRecords& attributes);

} // namespace LagraYt

// Nearest-line search and snapping, under the searches of Lagra and the line follower.
#pragma once

#include "maplib/store/MapStore.h"

namespace LagraEdi {

void SetSearchTolerance(int step);         // with which short segments are stepped along, map units
void SetExcludedLine(const LineRef& line); // the search skips it; none: nothing is skipped
// The lines of a code against a place: true when one lies strictly nearer than `best`, which then becomes its distance
// and the line current. Recorded hits are skipped while Lagra::SetSearchMode is on.
bool NearestLineInChain(Node at, int code, MapStore::Set set, quint32& best);
bool NearestRingOfArea(Node at, Ref<Area> area, bool outerOnly, quint32& best); // the same for an area's rings

} // namespace LagraEdi

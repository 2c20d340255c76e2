// Nearest-line search and snapping, under the searches of Lagra and the line follower.
#pragma once

#include "maplib/store/MapStore.h"

namespace LagraEdi {

void SetSearchTolerance(int step);         // with which short segments are stepped along
void SetExcludedLine(const LineRef& line); // the search skips it; none: nothing
// The lines of a code against the point: true when one lies strictly nearer than `best`, which is then its distance,
// and the line is current. Recorded hits are skipped while Lagra::SetSearchMode is on.
bool NearestLineInChain(Node at, int code, MapStore::Set set, quint32& best);
// The rings of an area in the same way.
bool NearestRingOfArea(Node at, Ref<Area> area, bool outerOnly, quint32& best);
// Moves the point onto the line when it lies within the snap distance; the node that starts the segment is current
// then.
bool SnapToLine(const LineRef& line, Node& at);
Node SnapPoint(); // of the last SnapToLine

} // namespace LagraEdi

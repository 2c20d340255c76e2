// Geometry of areas as plain functions on rings: the outer ring first, then the holes, each closed (its last node
// repeats its first). Results depend on the given rings only, not on the store.
//
// Boundaries that were digitised twice lie a little apart. Within `nearBoundary` units of each other they count as one.
#pragma once

#include "maplib/store/MapObjects.h"

namespace AreaShapes {

constexpr int nearBoundary = 2; // map units

using Rings = std::vector<Nodes>;
Rings ringsOf(const Area& area); // without marker nodes

// Where the horizontal line enters and leaves the rings, ascending. Where it only touches a corner there is nothing.
std::vector<qint32> crossings(const Rings& rings, qint32 y);
// A place on a left edge is outside, on a right edge inside.
bool inside(const Rings& rings, Node at);
bool inside(const Area& area, Node at);
double distanceToBoundary(const Rings& rings, Node at);

// A place with some room around it, near the middle height; `given` when that is such a place.
std::optional<Node> innerPoint(const Rings& rings, std::optional<Node> given = {});
void widestFirst(std::vector<Ring>& rings);
// Areas of one outer ring each. Rings of fewer than three nodes are left out.
std::vector<std::vector<Ring>> regroup(std::vector<Ring> rings);

enum class Side { Across = 0, Inside = 1, Outside = 2 };
struct ClippedLine {
    Side side = Side::Outside;
    std::vector<Nodes> inside, outside; // pieces in the line's direction; those of two units and less are left out
};
// `edge`: where what runs along a ring belongs.
ClippedLine clipLine(const Nodes& line, const Rings& rings, Side edge = Side::Outside);

struct CutAreas {
    bool ok = false;
    Side side = Side::Outside; // of the area against the rings it was cut by
    std::vector<Rings> inside, outside;
};
CutAreas cut(const Rings& area, const Rings& by);
// What lies in the rectangle, cut exactly at its edges; nothing when it cannot be computed.
std::optional<std::vector<Rings>> cutToBox(const Rings& area, const Box& box);
// Nothing when the two do not share a boundary or overlap.
std::optional<Rings> merge(const Rings& a, const Rings& b);

// The pieces that an area was cut into, each with its attributes; labels that lie outside of their piece are moved in.
std::vector<Area> areasOf(const std::vector<Rings>& pieces, const AttributeRecords& attributes);

} // namespace AreaShapes

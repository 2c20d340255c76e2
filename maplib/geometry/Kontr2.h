// Lines where they lie on other lines, and the direction of rings. Lengths are internal map units.
#pragma once

#include "maplib/geom/SegmentIndex.h"
#include "maplib/store/MapObjects.h"

namespace Kontr2 {

// Lines that others are compared with, by place. Each has a number of its own, which tells a line from itself.
class Neighbours {
public:
    quint32 add(const Nodes& line, const AttributeRecords* says = nullptr); // gives its number
    void remove(quint32 line);

private:
    friend class OverlapCutter;
    struct Segment {
        Node a, b;
        quint32 line;
    };
    GrowingList<Segment> segments_;
    std::vector<bool> gone_;
    std::vector<const AttributeRecords*> says_;
    SegmentIndex index_;
};

// The pieces of a line that do not lie on any of the others: within the tolerance beside one and nearly along it, or
// with 0 exactly on a segment of it. Nothing when no part of it does. `own`: its number when it is one of them. `says`:
// only those count that say as much.
std::optional<std::vector<Nodes>> CutOverlaps(const Nodes& line, double tolerance, const Neighbours& others,
                                              quint32 own = ~0u, const AttributeRecords& says = {});

} // namespace Kontr2

// A place seen from a segment a-b: how far along it, from a (0) towards b (negative), and how far across.
#pragma once

#include "maplib/geom/RivMath.h"

struct SegmentProjection {
    double along = 0, across = 0, length = 0; // of the segment, which must not be empty
};

inline SegmentProjection project(Node p, Node a, Node b) {
    const PointD ab = PointD(a) - PointD(b), ap = PointD(p) - PointD(a);
    const double length = RivMath::DistanceInt(a, b);
    return {(ap.x * ab.x + ap.y * ab.y) / length, (ap.y * ab.x - ap.x * ab.y) / length, length};
}

// A place seen from a segment a-b: how far along it, from a (0) towards b (negative), and how far across.
#pragma once

#include "maplib/geom/RivMath.h"

struct SegmentProjection {
    double along = 0, across = 0, length = 0; // of the segment, which must not be empty
};

inline double squareOf(Node a, Node b) {
    const PointD way = PointD(b) - PointD(a);
    return way.x * way.x + way.y * way.y;
}

// Farther across the segment than the distance; quicker than project().
inline bool liesAside(Node p, Node a, Node b, double distance) {
    const PointD ab = PointD(b) - PointD(a), ap = PointD(p) - PointD(a);
    const double away = ab.x * ap.y - ab.y * ap.x;
    return away * away > distance * distance * squareOf(a, b);
}

inline SegmentProjection project(Node p, Node a, Node b) {
    const PointD ab = PointD(a) - PointD(b), ap = PointD(p) - PointD(a);
    const double length = std::sqrt(squareOf(a, b));
    return {(ap.x * ab.x + ap.y * ab.y) / length, (ap.y * ab.x - ap.x * ab.y) / length, length};
}

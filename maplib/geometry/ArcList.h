// A smooth curve that people shape by a few places: it passes through them, and comes from and goes on towards one more
// beyond each end. Plain values; lengths are internal map units.
#pragma once

#include "maplib/geom/RivMath.h"

struct ArcList {
    Nodes places;                      // on the curve, in order; a closed curve goes back to the first
    std::optional<Node> before, after; // beyond the ends; none: the curve begins or ends freely
    bool closed = false;
    bool corner = false; // straight from place to place
    int apex = -1;       // of a curve fitted to a line: the place farthest from its chord; -1: there is none

    // Closed, through the ends of two axes that cross: a to b, c to d. Nothing when it would be no larger than a few
    // pixels.
    static std::optional<ArcList> through(Node a, Node b, Node c, Node d, double pixel);
    static std::optional<ArcList> around(const Nodes& ring, double pixel);
    // As a stretch of a line runs now; the nodes beside it on the line give the directions at its ends. `width`: of the
    // drawn line. A stretch that is hardly longer than that becomes a corner `local` from its start, or halfway.
    // Nothing when the ends lie too close, or when such a short stretch has a shape of its own.
    static std::optional<ArcList> along(const Nodes& stretch, std::optional<Node> before, std::optional<Node> after,
                                        double pixel, double width, std::optional<double> local = {});

    Nodes curve() const; // a closed one ends where it begins

    int nearest(Node to) const; // of the places that may be moved; -1: none
    bool mayMove(int place) const;
    bool mayAdd() const;
    bool mayRemove(int place) const;
    int add(int place, Node at); // before that place or after it, as it lies; gives the new one's number
    void remove(int place);
    ArcList moved(int place, Node to) const; // with its apex go the places beside it
    ArcList transformed(const TTransformPara& by) const;

private:
    Node beside(int place, int way) const;
    ArcList apexMoved(Node to) const;
    ArcList cornerMoved(Node to) const;

    bool fitted_ = false; // and not touched yet
    double width_ = 0;
};

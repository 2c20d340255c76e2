// The place on a line that a pointer means.
#pragma once

#include "maplib/geom/Node.h"

struct SnapReach {
    int line = 20; // map units: from the pointer to the line
    int node = 2;  // from a place on the line to a node that draws it
};

struct LineSnap {
    Node at;       // on the line; a node of it when the line is out of reach
    int node = -1; // starts the segment, or is the node itself; -1: a line without nodes
    Node foot;     // the nearest place of the line
    bool near = false;
};
LineSnap snapToLine(const Nodes& line, Node at, SnapReach reach);

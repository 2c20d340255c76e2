// Areas made of the lines round a place, on the open map: which lines bound them, and what is there already.
#pragma once

#include "maplib/geometry/YtPunkt.h"
#include "maplib/store/MapStore.h"

namespace YtPunkt {

struct Parameters {
    bool allAreas = false; // an area of another code counts as being there already
    int islands = 0;       // 0 no, 1 all, 2 those that hold a point symbol
    bool verifyDone = true, verifyCrossings = false;
    int polygonCode = 1;    // the symbology's group of lines that bound areas
    int lines = 2;          // Meeting
    double tolerance = 0.1; // mm on the map
    bool bridges = false;
};

// Of the lines that the selection shows.
Network boundaries(const Parameters& parameters);

struct Standing {
    int code = -1; // -1: there is none
    Ref<Area> area;
    size_t ring = 0;
};
// The area round the place whose boundary is the line beside it.
Standing standingAt(const Parameters& parameters, int code, Node at, Node boundary);

// Islands within the ring, as the parameters want them; one that can't be followed round has an error in place of a
// ring.
std::vector<Face> islandsWithin(const Parameters& parameters, const Network& network, const Nodes& ring);

} // namespace YtPunkt

// Takes away nodes that a line does not need: those that lie almost on the straight way between their neighbours,
// spikes, and nodes too close to each other. Lengths are map units.
#pragma once

#include "maplib/geom/NodeEdit.h"

struct TFilterPara {
    enum Method { Offsets = 0, Jenks = 1, Douglas = 2 };
    int method = Offsets;
    // Offsets: largest distance from the chord. Jenks: least distance to the next node. Douglas: width of the corridor.
    double tolerance1 = 0.5;
    double tolerance2 = 3.0;  // Offsets: width of a spike. Jenks: least distance to the node after the next.
    double angleLimit = 1.0;  // Jenks: least turn, degrees
    bool addDistances = true; // Offsets: those of removed nodes add up. Douglas: every corridor goes to the line's end.
};

namespace Filtrera {

// Of a line or a ring; the Douglas method leaves rings as they are. Free-hand lines are filtered with
// {Douglas, 0.2 mm on the map, 0, 0, false}.
void filter(Nodes& nodes, const TFilterPara& para, bool ring = false);
void filterPass(NodeList& nodes, const TFilterPara& para);
Nodes douglasPeucker(const Nodes& nodes, const TFilterPara& para);

} // namespace Filtrera

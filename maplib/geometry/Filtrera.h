// Takes away nodes that a line does not need: those that lie almost on the straight way between their neighbours,
// spikes, and nodes too close to each other. Lengths are map units.
#pragma once

#include "maplib/geometry/NodeEdit.h"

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

// On any line.
void filterPass(NodeList& nodes, const TFilterPara& para);
Nodes douglasPeucker(const Nodes& nodes, const TFilterPara& para);

TFilterPara& Para(); // of the current session; checks and editing tools set it
void ResetFilter();  // the defaults, and the current line filtered with them
struct Counts {
    int before = 0, after = 0;
};
Counts DouglasPeucker(); // the current line
// With the Douglas method and a tolerance of one's own, as the editing tools do after free-hand drawing.
Counts FilterCurrentLine(double tolerance);

} // namespace Filtrera

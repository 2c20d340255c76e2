// Topology of lines as plain functions on lists of lines, in the order of the store's lists: splitting lines where
// others end on them, joining lines that meet, distance to a list. Lengths are internal map units.
#pragma once

#include "maplib/store/MapObjects.h"

#include <functional>

// A line with what a check needs to know of it.
struct CheckedLine : Line {
    using Line::Line;
    int code = 0;
    bool takesPart = true; // others may split it; its ends count all the same
};

namespace Kontr1 {

constexpr double noLines = 2147483647;
// 0 as soon as a line passes through the place; noLines for an empty list.
double NearestLineDistance(const std::vector<Line>& lines, Node at);

struct SplitPara {
    int endDistance = 0;       // how near a line must come to a line's end to be split there
    double vertexDistance = 0; // how near a node must be to be taken in place of a new one
};
// Splits lines where ends of lines come near them; the new line follows its first part. `changed` is told the code of
// each line that was split.
void SplitAtLineEnds(std::vector<CheckedLine>& lines, const SplitPara& para,
                     const std::function<void(int code)>& changed = {});

struct JoinPara {
    bool connect = false; // bridge the gap with a segment; else lengthen both ends to where they cross
    // Crossings outside of it are not used.
    std::function<bool(Node)> inView;
    // The ends to join: that of the first line nearest to `second`, that of the second line nearest to `first`. Only
    // with `connect`.
    struct Ends {
        Node first, second;
    };
    std::optional<Ends> ends;
};
// The second line's nodes come after the first's, either turned round when its other end is nearer.
void JoinTwoLines(Line& first, Line second, const JoinPara& para = {});
bool CloseLine(Line& line, const JoinPara& para = {}); // false for fewer than three nodes

// Joins lines whose ends lie within the tolerance and closes those that meet themselves; where three lines meet, the
// two that continue each other best. Gives the number of joins.
int MergeLines(std::vector<Line>& lines, double tolerance, const JoinPara& para = {});

} // namespace Kontr1

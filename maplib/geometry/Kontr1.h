// Topology of lines: splitting them where they cross or where others end on them, bringing ends together, finding and
// trimming loose ends, joining lines that meet. Plain functions on lists of lines in the order of
// the store's lists, or on a LineNet where there may be a million nodes. Lengths are internal map units.
#pragma once

#include "maplib/geometry/LineNet.h"

#include <functional>

namespace Kontr1 {

// Told before each line what is being done, with which code, and how much of it has been done: 0 to 1. What it throws
// ends the work.
using Watch = std::function<void(const char16_t* what, int code, double done)>;
using Changed = std::function<void(int code)>; // once for each change of a line of the code

// Gives lines that cross or touch a common node and ends them there. Places within a unit count as one.
void SplitAtCrossings(LineNet& net, const Changed& changed = {}, const Watch& watch = {});

// The same for segments that have been moved since.
void SplitWhereMoved(LineNet& net, const std::vector<LineNet::Id>& segments, const Changed& changed = {},
                     const Watch& watch = {});

struct EndPara {
    int endDistance = 0;       // how near a line must come to a line's end
    double vertexDistance = 0; // how near a node must be to be taken in place of a new one
    double stubLength = 0;     // the longest loose end that TrimStubs takes away
};
// Where a line that ends near the segment a-b (which isn't empty) meets it. `inner`: the node before its end.
struct EndOn {
    Node at;
    double distance = 0; // from the end
};
std::optional<EndOn> endOn(Node end, Node inner, Node a, Node b, const EndPara& para);
// Splits lines where ends of lines come near them. Gives the segments that a new node has bent, for SplitWhereMoved:
// they may cross now what they only passed by.
std::vector<LineNet::Id> SplitAtLineEnds(LineNet& net, const EndPara& para, const Changed& changed = {},
                                         const Watch& watch = {});

// A line's end that a check has something to say about.
struct EndFinding {
    int code = 0;
    bool connection = false; // it was brought together with others; else it is loose
    Node end, inward;        // and the node next to it
    Node at;                 // the place to look at
    QString text;
};
using Found = std::function<void(const EndFinding&)>;
// Brings ends that lie within the end distance to one place: where most of them are, else to their middle. What their
// last segments cross then gets a common node with them.
void JoinNearEnds(LineNet& net, const EndPara& para, const Changed& changed = {}, const Found& found = {},
                  const Watch& watch = {});
// Ends that lie neither on a line nor on another end. Changes nothing.
void FindLooseEnds(LineNet& net, const Found& found, const Watch& watch = {});
// Loose ends that come near a line go on to it.
void ConnectLooseEnds(LineNet& net, int distance);
// Takes away loose ends up to the next node where lines meet. `removed`: of them nothing was left. A line stays that
// says what none says that it meets.
void TrimStubs(LineNet& net, const EndPara& para, const Changed& removed = {}, const Watch& watch = {});
// Joins lines of one code where exactly two of them meet end to end, and no line of another code. Lines that say
// different things stay two.
void JoinEndToEnd(std::vector<CheckedLine>& lines, const Changed& joined = {}, const Watch& watch = {});

struct JoinPara {
    bool connect = false; // bridge the gap with a segment; else lengthen both ends to where they cross
    // Crossings outside of it are not used.
    std::function<bool(Node)> inView;
    // The ends to join are those nearest to these, each line's to its own. Only with `connect`.
    struct Ends {
        Node first, second;
    };
    std::optional<Ends> ends;
};
// The second line's nodes come after the first's, either turned round when its other end is nearer. What the second
// says is kept where the first says nothing.
void JoinTwoLines(Line& first, Line second, const JoinPara& para = {});
bool CloseLine(Line& line, const JoinPara& para = {}); // false for fewer than three nodes

// Joins lines whose ends lie within the tolerance and closes those that meet themselves; where three lines meet, the
// two that continue each other best. Lines that say different things stay two. Gives the number of joins. `watch` is
// called before each line and may throw.
int MergeLines(std::vector<Line>& lines, double tolerance, const JoinPara& para = {},
               const std::function<void()>& watch = {});

// The two lines beside a line, a closed one's closed; nothing when either would have fewer than two nodes. A sharp
// corner whose point would be out of view lies on the line itself.
struct ParallelLines {
    Nodes first, second;  // the sides of RivMath::Offset
    Nodes joined() const; // the second and back along the first
};
std::optional<ParallelLines> OffsetLine(const Nodes& line, double distance,
                                        const std::function<bool(Node)>& inView = {});

} // namespace Kontr1

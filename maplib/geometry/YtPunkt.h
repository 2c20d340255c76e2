// Areas out of a network of lines: from a place inside a face the lines are followed round it. Plain functions outside
// the store; lengths are internal map units. The network is a copy, which is split and connected where that is wanted;
// the lines themselves stay as they are.
#pragma once

#include "maplib/geom/NodeHash.h"
#include "maplib/geom/RivMath.h"
#include "maplib/geom/SegmentIndex.h"
#include "maplib/store/AreaShapes.h"

#include <functional>
#include <unordered_map>

namespace YtPunkt {

// Where a walk may turn from one line into another.
enum class Meeting { LineEnds = 0, CommonNodes = 1, Anywhere = 2 };

struct Face {
    Nodes ring;    // closed; empty when there is none
    QString error; // why: "Linjeslut"
    Node at;       // the place of the error
};

class Network {
public:
    // `tolerance`, with Meeting::Anywhere: how near a loose end must come to a line to count as ending on it.
    Network(const std::vector<Line>& lines, Meeting meeting, int tolerance);

    bool bridges = false;  // a boundary may run out to an island and back along the same line
    bool deadEnds = false; // a boundary turns back where a line ends
    // Asked where several lines go on, sharpest turn first; the first one keeps the face. For whoever lets a user
    // choose; nothing: the user gives up, and there is no face and no error.
    std::function<std::optional<size_t>(Node at, const Nodes& towards)> choose;

    // The ring round the face that the place lies in. Islands between the place and the ring are passed by.
    Face face(Node at) const;
    // The nearest line west of a place, where it passes the place's height.
    std::optional<Node> lineWestOf(Node at) const;
    // The outlines of what lies apart inside the ring, each as a face.
    std::vector<Face> islands(const Nodes& ring) const;

private:
    using Id = quint32;
    static constexpr Id none = ~0u;
    struct Edge { // one direction of a segment; the other is its number ^ 1
        Id from, to;
    };
    struct Start {
        Id edge = none;
        Node at;
    };
    Id vertex(Node at);
    void add(const Nodes& line, Meeting meeting);
    void finish();
    Start startWestOf(Node at) const;
    Id next(PointD back, Id at, bool first, Face& face) const;
    Face trace(Id start) const;

    std::vector<Node> vertices_;
    std::vector<Edge> edges_;
    std::vector<Id> out_, outOf_; // edges by the vertex that they leave
    std::vector<Id> part_;        // of each vertex: the first vertex of what hangs together
    std::vector<Id> easternmost_; // of each part
    std::unordered_map<Node, Id, NodeHash> known_;
    SegmentIndex index_;
    Box extent_;
};

} // namespace YtPunkt

// Takes a new line along lines that are there already: the path grows and shrinks as the pointer moves along the line,
// goes round a closed one, and goes on along another line where the two meet.
#pragma once

#include "maplib/geom/LineSnap.h"

#include <optional>

class LineFollower {
public:
    LineFollower(const Nodes& line, Node entry, SnapReach reach); // markers and gaps are stepped over
    // On a closed line the first movement decides the way round: the shorter one. Away from the line the path ends at
    // the node nearest to the pointer.
    void moveTo(Node pointer);
    // Goes on along the other line from where it meets the followed one, nearest to the given place. A near miss is
    // enough. False when they don't meet: nothing has changed then. Back to a place where the path has been already
    // drops what was followed since.
    bool hopTo(const Nodes& line, Node near);
    const Nodes& path() const { return path_; } // begins at the entry

private:
    struct Hop {
        Node from, to; // on the followed line, on the other one
    };
    void follow(const Nodes& line, Node entry);
    double along(int node, Node at) const; // from the line's start
    double progressTo(double place) const; // in the path's direction; on a closed line from 0 to a whole turn
    void endAt(double place, Node at);
    void build(double progress, Node end);
    std::optional<Hop> meeting(const Nodes& line, Node near) const;
    bool takeBackTail();

    SnapReach reach_;
    Nodes line_;
    std::vector<double> along_; // of every node
    bool closed_ = false;
    Node entry_;
    int entryNode_ = 0; // starts the segment of the entry
    double entryAlong_ = 0;
    int direction_ = 0; // 0: not decided
    double progress_ = 0;
    Nodes earlier_, path_;
};

// The outline of a closed region in the picture of the boundaries, followed from pixel to pixel. Whoever leads it hears
// where a person has to decide, and goes on or leaves it.
#pragma once

#include "plan/mapedit/tools/BoundaryPicture.h"

#include <QString>

class AreaOutline {
public:
    // From the boundary west of a place inside the region. Nothing when there is none; `error` then says more, or is
    // empty.
    static std::optional<AreaOutline> begin(const BoundaryPicture& picture, Node inside, QString* error);

    enum class Event {
        Closed,
        LineEnd, // going on leads back along the same line
        Outside, // of the picture; there is no way on
        Long     // many steps, and no end yet
    };
    Event follow(); // from where it was left

    Node start() const { return picture_->placeOf(start_); }
    Node place() const { return picture_->placeOf(at_); }
    const Nodes& nodes() const { return nodes_; } // so far; closed at the end

private:
    AreaOutline(const BoundaryPicture& picture, Pixel start, int direction);
    void corner(Pixel candidate);
    void vertex(Pixel at);
    void turnAt(int direction);
    void close();

    const BoundaryPicture* picture_;
    Pixel start_, at_, last_;           // last_: of the vertex before
    int first_, direction_, steps_ = 0; // first_: the way it left the start
    Nodes nodes_;

    // A junction without a node of its own is settled when the outline has gone on: it lies where the lines on both
    // sides of it cross.
    int quiet_ = 0; // pixels after a vertex in which there is no other one
    bool junction_ = false, cornerWaits_ = false;
    Pixel junctionAt_, beyond_;
};

// Puts the nodes of a ring on nodes of the lines that bound areas, else where two of the lines cross, when that lies
// within `reach` in both directions.
void snapToNodes(Nodes& ring, const std::vector<const Nodes*>& lines, int reach);
// Takes out of a closed ring what runs along a line and back again. Nothing is left of one that has no area.
void dropLooseEnds(Nodes& ring);

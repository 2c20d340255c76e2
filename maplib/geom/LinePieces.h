// Walking a line by its segments, and building what is left of it the same way.
#pragma once

#include "maplib/geom/NodeEdit.h"

namespace NodeEdit {

// What is left of a line, segment by segment. One that does not begin where the last one ended begins another piece.
class Pieces {
public:
    void add(Node from, Node to, bool up); // `up`: it lies in a gap
    std::vector<Nodes> take();

private:
    std::vector<Nodes> pieces_;
    bool up_ = false;
};
// Calls visit(a, b, up) for each segment of a line.
template <class Visit> void eachSegment(const Nodes& line, Visit visit) {
    const Node* last = nullptr;
    bool up = false;
    for (const Node& node : line) {
        if (node.isMarker()) {
            up ^= node.y == Node::gapMarker;
            continue;
        }
        if (last)
            visit(*last, node, up);
        last = &node;
    }
}

} // namespace NodeEdit

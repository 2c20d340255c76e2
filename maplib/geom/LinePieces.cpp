#include "maplib/geom/LinePieces.h"

#include <utility>

namespace NodeEdit {

void Pieces::add(Node from, Node to, bool up) {
    if (pieces_.empty() || pieces_.back().back() != from) {
        pieces_.push_back({from});
        up_ = false;
    }
    if (up != up_)
        pieces_.back().push_back(Node{0, Node::gapMarker});
    up_ = up;
    pieces_.back().push_back(to);
}

std::vector<Nodes> Pieces::take() {
    return std::exchange(pieces_, {});
}

} // namespace NodeEdit

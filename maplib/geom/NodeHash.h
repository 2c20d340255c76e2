// For hash tables of places: std::unordered_map<Node, int, NodeHash>.
#pragma once

#include "maplib/geom/Node.h"

struct NodeHash {
    std::size_t operator()(Node n) const {
        return std::size_t((quint64(quint32(n.x)) << 32 | quint32(n.y)) * 0x9e3779b97f4a7c15u >> 16);
    }
};

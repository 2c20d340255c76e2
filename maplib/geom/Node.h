// A place in internal map units: x grows to the right (east), y downward (south).
#pragma once

#include <QtGlobal>
#include <algorithm>
#include <limits>
#include <vector>

struct Node {
    static constexpr qint32 none = -32767; // as x: no point, end of a chain
    // A node whose y is below the limit is a marker: it changes the line from the node before it on. Kinds, as y:
    static constexpr qint32 markerLimit = -32764;
    static constexpr qint32 dashMarker = -32767;   // a new dash begins; x is its length
    static constexpr qint32 symbolMarker = -32766; // x is the distance to the next symbol
    static constexpr qint32 gapMarker = -32765;    // the pen goes up, or down again

    qint32 x = none;
    qint32 y = 0;

    explicit operator bool() const { return x != none; }
    bool isMarker() const { return y < markerLimit; }
    friend bool operator==(const Node&, const Node&) = default;
};

using Nodes = std::vector<Node>;

// Empty until a point is added.
struct Box {
    qint32 x0 = std::numeric_limits<qint32>::max(), y0 = std::numeric_limits<qint32>::max();
    qint32 x1 = std::numeric_limits<qint32>::min(), y1 = std::numeric_limits<qint32>::min();

    static Box of(Node a, Node b) {
        return {std::min(a.x, b.x), std::min(a.y, b.y), std::max(a.x, b.x), std::max(a.y, b.y)};
    }
    bool empty() const { return x0 > x1; }
    void add(Node n) {
        x0 = std::min(x0, n.x);
        y0 = std::min(y0, n.y);
        x1 = std::max(x1, n.x);
        y1 = std::max(y1, n.y);
    }
    bool contains(Node n) const { return n.x >= x0 && n.x <= x1 && n.y >= y0 && n.y <= y1; }
    bool meets(const Box& b) const { return x0 <= b.x1 && b.x0 <= x1 && y0 <= b.y1 && b.y0 <= y1; }
    friend bool operator==(const Box&, const Box&) = default;
};

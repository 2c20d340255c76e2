#include "maplib/geom/LineSnap.h"

#include "maplib/geom/NodeEdit.h"
#include "maplib/geom/RivMath.h"

LineSnap snapToLine(const Nodes& nodes, Node at, SnapReach reach) {
    LineSnap snap;
    double best = std::numeric_limits<double>::max();
    for (int i = nodes.empty() ? -1 : 0, next; i >= 0; i = next) {
        next = NodeEdit::nextReal(nodes, i);
        const Node from = nodes[size_t(i)];
        const Node foot = next < 0 ? from : RivMath::RoundCoord(RivMath::FootOn(at, from, nodes[size_t(next)]).at);
        const double distance = RivMath::DistanceInt(at, foot);
        if (distance < best) {
            best = distance;
            snap.foot = foot;
            snap.node = i;
        }
    }
    if (snap.node < 0)
        return snap;
    snap.near = best < reach.line;
    // On the line the nodes draw a place that has come close to them; off it the nearer one is taken.
    const int next = NodeEdit::nextReal(nodes, snap.node);
    const Node from = snap.near ? snap.foot : at;
    const double toStart = RivMath::DistanceInt(from, nodes[size_t(snap.node)]);
    const double toNext =
        next < 0 ? std::numeric_limits<double>::max() : RivMath::DistanceInt(from, nodes[size_t(next)]);
    if (snap.near && std::min(toStart, toNext) > reach.node) {
        snap.at = snap.foot;
    } else {
        snap.node = toNext < toStart ? next : snap.node;
        snap.at = nodes[size_t(snap.node)];
    }
    return snap;
}

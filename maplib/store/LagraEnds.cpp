// Connecting the end of a line to another that it nearly reaches.
#include "maplib/state/RivData.h"
#include "maplib/store/Lagra.h"
#include "maplib/store/SearchScope.h"
#include "maplib/store/StoreCursors.h"

namespace Lagra {

using namespace StoreState;

Nodes ConnectedEnd(int node, Node point) {
    if (!CurrentLine())
        return {};
    const Nodes& nodes = CurrentLine()->nodes;
    const int last = NodeEdit::previousReal(nodes, int(nodes.size()));
    const bool atStart = node == 0 && nodes.front() == point;
    // The last node may also be held by the segment before it.
    const bool atEnd =
        !atStart && nodes[size_t(last)] == point && (node == last || NodeEdit::nextReal(nodes, node) == last);
    if (!atStart && !atEnd)
        return {};
    const int neighbour = atStart ? NodeEdit::nextReal(nodes, 0) : NodeEdit::previousReal(nodes, last);
    if (neighbour < 0 || nodes[size_t(neighbour)] == point)
        return {};
    const Node inner = nodes[size_t(neighbour)];
    const RivMath::Frame frame(point, inner);
    const double depth = RivMath::DistanceInt(point, inner);
    const int margin = NodeSnapDistance();
    const Box box{point.x - margin, point.y - margin, point.x + margin, point.y + margin};

    double best = std::numeric_limits<double>::max();
    Node crossing;
    const SearchScope scope(ObjectType::Line, cur().lineCode);
    const auto test = [&](Node a, Node b) {
        if (!Box::of(a, b).meets(box))
            return;
        const PointD fa = frame.WorldToFrame(a), fb = frame.WorldToFrame(b);
        double along;
        if (std::abs(fa.y) < 1 && std::abs(fb.y) < 1)
            along = depth; // it lies along the end's own segment
        else if (fa.y * fb.y <= 0 && fa.y != fb.y)
            along = fa.x + (fb.x - fa.x) * fa.y / (fa.y - fb.y);
        else
            return;
        if (along > depth || std::round(std::abs(along)) >= best)
            return;
        best = std::round(std::abs(along));
        crossing = along == depth ? inner : RivMath::RoundCoord(frame.FrameToWorld({along, 0}));
    };
    const int end = atStart ? 0 : last;
    for (int code = 0; code < Codes::of(ObjectType::Line) && best > 0; ++code) {
        if (!RivData::IsCodeSelected(ObjectType::Line, code) || (!scope.onlyCurrent() && !scope.covers(code)))
            continue;
        const auto lines = mapStore().lines(code);
        for (auto line = lines.begin(); line != lines.end() && best > 0; ++line) {
            if (!line->box().meets(box))
                continue;
            const bool own = line.ref() == cur().line.line;
            for (int i = 0, next; (next = NodeEdit::nextReal(line->nodes, i)) >= 0; i = next)
                if (!own || (i != end && next != end))
                    test(line->nodes[size_t(i)], line->nodes[size_t(next)]);
        }
    }
    if (!crossing || best > margin)
        return {};
    Nodes moved = nodes;
    if (crossing == inner && nodes.size() > 2) {
        if (atStart)
            moved.erase(moved.begin(), moved.begin() + neighbour);
        else
            moved.erase(moved.begin() + neighbour + 1, moved.end());
    } else {
        moved[size_t(end)] = crossing;
    }
    return moved;
}

} // namespace Lagra

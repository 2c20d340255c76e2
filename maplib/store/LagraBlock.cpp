// Connecting the end of a line to another that it nearly reaches.
#include "maplib/state/RivData.h"
#include "maplib/store/Lagra.h"
#include "maplib/store/LagraEdi.h"
#include "maplib/store/SearchScope.h"
#include "maplib/store/StoreCursors.h"

namespace Lagra {

using namespace StoreState;

namespace {

const LineRef scratchRef{{}, {}, 0, true};

// Marks on another line than the current one count as none.
bool marked(int which) {
    const NodePlace& mark = cur().mark[size_t(which)];
    return mark.index >= 0 && mark.line == cur().line && mapStore().find(mark.line);
}

// Moves the end of the scratch line that stands for a mark.
void moveMark(int which, int node, Node at, bool always) {
    Nodes& scratch = edits().scratch.nodes;
    if (!scratch.empty()) {
        Node& end = (which == 1) != cur().marksReversed ? scratch.back() : scratch.front();
        if (always || end == cur().markPoint[size_t(which)])
            end = at;
        edits().scratch.changed();
    }
    cur().mark[size_t(which)] = {cur().line, node};
    cur().markPoint[size_t(which)] = at;
}

int lastReal(const Nodes& nodes) {
    return NodeEdit::previousReal(nodes, int(nodes.size()));
}

} // namespace

void SetSectionMark(int which, int node, Node at) {
    moveMark(which == 1 ? 0 : 1, node, at, true);
}

bool FindEndCrossing(bool& found) {
    found = false;
    if (!CurrentLine() || !marked(0))
        return false;
    const Nodes& nodes = CurrentLine()->nodes;
    const int last = lastReal(nodes);
    const Node point = cur().markPoint[0];
    // A mark on the last node may also be held by the segment before it.
    const bool atStart = cur().mark[0].index == 0 && nodes.front() == point;
    const bool atEnd = !atStart && nodes[size_t(last)] == point &&
                       (cur().mark[0].index == last || NodeEdit::nextReal(nodes, cur().mark[0].index) == last);
    if (!atStart && !atEnd)
        return false;
    const int neighbour = atStart ? NodeEdit::nextReal(nodes, 0) : NodeEdit::previousReal(nodes, last);
    if (neighbour < 0 || nodes[size_t(neighbour)] == point)
        return true;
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
    found = crossing && best <= margin;
    edits().endCrossing = {found ? cur().line : LineRef{}, atStart, crossing};
    return true;
}

static void moveEnd(NodeList& nodes) {
    const auto& crossing = edits().endCrossing;
    const int end = crossing.atStart ? 0 : lastReal(nodes.nodes());
    const int neighbour = crossing.atStart ? nodes.nextReal(0) : nodes.previousReal(end);
    if (neighbour >= 0 && nodes[neighbour] == crossing.at && nodes.size() > 2) {
        if (crossing.atStart)
            nodes.erase(0, neighbour);
        else
            nodes.erase(neighbour + 1, nodes.size() - neighbour - 1);
    } else {
        nodes.set(end, crossing.at);
    }
}

} // namespace Lagra

Nodes LagraEdi::LineToEndCrossing() {
    const Line* line = mapStore().find(StoreState::edits().endCrossing.line);
    if (!line)
        return {};
    Nodes moved = line->nodes;
    NodeList nodes(moved);
    Lagra::moveEnd(nodes);
    return moved;
}

// Block editing: the section of the current line between two marks, and the scratch line that takes its place.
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

void swapMarks() {
    std::swap(cur().mark[0], cur().mark[1]);
    std::swap(cur().markPoint[0], cur().markPoint[1]);
}

NodeEdit::Section section() {
    NodeEdit::Section s{cur().mark[0].index, cur().markPoint[0], -1, {}};
    if (marked(1)) {
        s.node2 = cur().mark[1].index;
        s.p2 = cur().markPoint[1];
    }
    return s;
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

struct Place {
    int node; // starts the segment
    Node at;
};

// The place `distance` further along the real nodes, or the line's end.
Place walk(const Nodes& nodes, Place from, double distance, bool forward) {
    // Backward the node that starts the segment comes first, unless the place lies on it.
    int next = forward ? NodeEdit::nextReal(nodes, from.node)
                       : (nodes[size_t(from.node)] == from.at ? NodeEdit::previousReal(nodes, from.node) : from.node);
    while (next >= 0) {
        const double step = RivMath::DistanceInt(from.at, nodes[size_t(next)]);
        if (step >= distance)
            return {forward ? from.node : next, RivMath::PointAlongInt(from.at, nodes[size_t(next)], step, distance)};
        distance -= step;
        from = {next, nodes[size_t(next)]};
        next = forward ? NodeEdit::nextReal(nodes, next) : NodeEdit::previousReal(nodes, next);
    }
    return from;
}

int lastReal(const Nodes& nodes) {
    return NodeEdit::previousReal(nodes, int(nodes.size()));
}

} // namespace

void StartScratchLine(Node first) {
    edits().scratch = Line({first});
    cur().appended = {scratchRef, 0};
}

const Line& ScratchLine() {
    return edits().scratch;
}

Node FirstScratchNode() {
    cur().node = {scratchRef, edits().scratch.nodes.empty() ? -1 : 0};
    return GetNode();
}

void SetBlockMark(Node at) {
    if (!at) {
        cur().mark = {};
        cur().markPoint = {};
        cur().marksReversed = false;
        return;
    }
    if (!CurrentLine() || cur().node.line != cur().line || cur().node.index < 0)
        return;
    if (!marked(0)) {
        cur().mark = {cur().node, {}};
        cur().markPoint = {at, {}};
        cur().marksReversed = false;
        StartScratchLine(at);
        return;
    }
    if (cur().marksReversed) // the first pick is the one that stays
        swapMarks();
    cur().mark[1] = cur().node;
    cur().markPoint[1] = at;
    AddNode(at);
    const Node node = CurrentLine()->nodes[size_t(cur().node.index)];
    const int order = cur().mark[1].index - cur().mark[0].index;
    cur().marksReversed =
        order < 0 || (order == 0 && RivMath::AxisDistance(at, node) < RivMath::AxisDistance(cur().markPoint[0], node));
    if (cur().marksReversed)
        swapMarks();
}

bool GetBlockMark(int which, Node& at) {
    const size_t mark = which == 1 ? 0 : 1;
    const NodePlace &place = cur().mark[mark], &node = cur().node;
    if (place.index < 0 || place.index != node.index || place.line != node.line)
        return false;
    at = cur().markPoint[mark];
    return true;
}

bool SnapToCurrentLine(Node& at) {
    return LagraEdi::SnapToLine(cur().line, at);
}

void ReplaceLinePart(bool area, bool outside, int& status) {
    if (!CurrentLine() || !marked(0))
        return;
    SetChanged(true);
    RemoveDuplicateNodes();
    Nodes path = std::move(edits().scratch.nodes);
    edits().scratch = {};
    NodeEdit::removeRepeats(path);
    if (cur().marksReversed)
        std::reverse(path.begin(), path.end());

    const Nodes& nodes = CurrentLine()->nodes;
    const NodeEdit::Section s = section();
    const bool closed = NodeEdit::closed(nodes), cut = status == 2 && !area;
    const Nodes before = NodeEdit::before(nodes, s), between = NodeEdit::between(nodes, s),
                after = NodeEdit::after(nodes, s);
    // Pieces that begin inside a gap begin with the pen up.
    const bool up1 = NodeEdit::gapMarkers(before, int(before.size())) % 2;
    const bool up2 = up1 != (NodeEdit::gapMarkers(between, int(between.size())) % 2 == 1);
    const auto join = [](std::initializer_list<std::pair<const Nodes&, bool>> pieces) {
        NodeEdit::Joiner joiner;
        for (const auto& [piece, up] : pieces)
            joiner.add(piece, up);
        return joiner.take();
    };
    const auto around = [&] { // what lies outside the section, in one piece
        return closed ? join({{after, up2}, {before, false}}) : join({{before, false}, {after, up2}});
    };
    const auto isLine = [](const Nodes& n) { return !Line(n).degenerate(); };

    std::vector<Nodes> kept;
    Nodes taken = outside ? around() : join({{between, up1}});
    if (!cut)
        kept = {NodeEdit::replace(nodes, s, path, outside)};
    else if (outside)
        kept = {join({{between, up1}})};
    else if (closed)
        kept = {around()};
    else
        kept = {join({{before, false}}), join({{after, up2}})};
    std::erase_if(kept, [&](const Nodes& n) { return !isLine(n); });
    status = int(kept.size());

    if (area) {
        // The part that was cut off can come back as an area of its own, the path as a line.
        Area undo;
        undo.rings.push_back(Ring(NodeEdit::replace(nodes, s, path, !outside)));
        if (const Area* current = CurrentArea())
            undo.attributes = current->attributes;
        edits().undoArea = std::move(undo);
        edits().undoLine = Line(std::move(path));
        if (kept.empty())
            return;
        mapStore().edit(cur().line).assign(std::move(kept.front()));
        FirstNode();
        return;
    }
    if (kept.empty()) {
        DeleteLine();
        return;
    }
    const AttributeRecords attributes = CurrentLine()->attributes;
    edits().undoLine.reset();
    if (isLine(taken)) {
        edits().undoLine = Line(std::move(taken));
        edits().undoLine->attributes = attributes;
    }
    mapStore().edit(cur().line).assign(std::move(kept.front()));
    if (kept.size() > 1) {
        const quint32 list = mapStore().lineList(cur().lineCode, mapStore().activeSet());
        mapStore().lineSlots().moveToHead(cur().line.line, list);
        Line rest(std::move(kept.back()));
        rest.attributes = attributes;
        for (TAttriRec& record : rest.attributes)
            record.anchor = rest.nodes.front();
        mapStore().lineSlots().put(list, std::move(rest));
    }
    FirstNode();
}

// ---- the marked section ----

void SetSectionMark(int which, int node, Node at) {
    moveMark(which == 1 ? 0 : 1, node, at, true);
}

SectionMark GetSectionMark(int which) {
    const size_t mark = which == 1 ? 0 : 1;
    return marked(int(mark)) ? SectionMark{cur().mark[mark].index, cur().markPoint[mark]} : SectionMark{};
}

bool SectionReversed() {
    return cur().marksReversed;
}

void WidenSection(bool& swapped, double length) {
    if (!CurrentLine() || !marked(0) || !marked(1))
        return;
    const Nodes& nodes = CurrentLine()->nodes;
    const int last = lastReal(nodes);
    if (!swapped) {
        const auto near = [&](int node, Node at) {
            return RivMath::DistanceInt(nodes[size_t(node)], at) <= length / 2;
        };
        const bool atStart = cur().mark[0].index == 0 && near(0, cur().markPoint[0]);
        const int next = NodeEdit::nextReal(nodes, cur().mark[1].index);
        const bool atEnd = (next < 0 || next == last) && near(last, cur().markPoint[1]);
        if (atStart || atEnd) {
            if (!IsLineNearlyClosed())
                return;
            if (atStart)
                cur().mark[0].index = last;
            else
                cur().mark[1].index = 0;
            swapMarks();
            cur().marksReversed = !cur().marksReversed;
            swapped = true;
        }
    }
    double distance = RivMath::DistanceInt(cur().markPoint[0], cur().markPoint[1]);
    if (distance >= length)
        return;
    if (distance == 0) {
        moveMark(0, cur().mark[0].index, {cur().markPoint[0].x + 1, cur().markPoint[0].y}, false);
        distance = 1;
    }
    // Outward from the section, which over a line's start is the other way.
    for (int which : {0, 1}) {
        const Place place = walk(nodes, {cur().mark[size_t(which)].index, cur().markPoint[size_t(which)]},
                                 (length - distance) / 2, (which == 1) != swapped);
        moveMark(which, place.node, place.at, false);
    }
}

void SnapMarksToNodes(bool outside) {
    if (!CurrentLine())
        return;
    const Nodes& nodes = CurrentLine()->nodes;
    for (int which : {0, 1}) {
        if (!marked(which))
            continue;
        const int start = cur().mark[size_t(which)].index;
        const int node = (which == 0) != outside ? start : std::max(NodeEdit::nextReal(nodes, start), start);
        const Node at = nodes[size_t(node)], from = cur().markPoint[size_t(which)];
        if (at != from && RivMath::DistanceInt(at, from) < NodeSnapDistance())
            moveMark(which, start, at, false);
    }
}

void NormaliseMarksAtStart(bool& swapped) {
    if (!CurrentLine() || !marked(0) || !marked(1) || cur().mark[0].index != 0 ||
        cur().markPoint[0] != CurrentLine()->nodes.front() || IsLineNearlyClosed())
        return;
    cur().mark = {cur().mark[1], {}};
    cur().markPoint = {cur().markPoint[1], {}};
    cur().marksReversed = !cur().marksReversed;
    swapped = true;
}

SectionNeighbourPoints SectionNeighbours(bool outside) {
    SectionNeighbourPoints result;
    if (!CurrentLine() || !marked(0))
        return result;
    const Nodes& nodes = CurrentLine()->nodes;
    const int last = lastReal(nodes);
    const bool closed = NodeEdit::closed(nodes);
    // The node beside a mark, over the closing node on a closed line.
    const auto beside = [&](int which, bool forward, bool& atEnd) {
        const Node at = cur().markPoint[size_t(which)];
        int node = cur().mark[size_t(which)].index;
        const int end = forward ? last : 0;
        for (int steps = 0; steps < 3; ++steps) {
            if (!(steps == 0 && !forward)) {
                if (node == end) {
                    if (!closed) {
                        atEnd = true;
                        return Node{};
                    }
                    node = forward ? 0 : last;
                }
                node = forward ? NodeEdit::nextReal(nodes, node) : NodeEdit::previousReal(nodes, node);
            }
            if (node >= 0 && nodes[size_t(node)] != at)
                return nodes[size_t(node)];
        }
        return Node{};
    };
    if (outside) {
        result.outerA = beside(marked(1) ? 1 : 0, false, result.atStart);
        if (closed)
            result.outerB = beside(0, true, result.atEnd);
        else
            result.atEnd = true;
    } else {
        result.outerA = beside(0, false, result.atStart);
        if (marked(1))
            result.outerB = beside(1, true, result.atEnd);
        else
            result.atEnd = true;
    }
    if (cur().marksReversed) {
        std::swap(result.atStart, result.atEnd);
        std::swap(result.outerA, result.outerB);
    }
    return result;
}

bool CopySection(bool wholeLine, bool outside) {
    cur().marksReversed = outside;
    if (!wholeLine)
        return CopySectionTo(outside, true);
    if (!CurrentLine())
        return false;
    edits().scratch = Line(CurrentLine()->nodes);
    cur().appended = {scratchRef, int(edits().scratch.nodes.size()) - 1};
    return true;
}

bool CopySectionTo(bool outside, bool toScratch) {
    if (!CurrentLine() || !marked(0))
        return false;
    const Nodes& nodes = CurrentLine()->nodes;
    Nodes copy;
    if (!outside) {
        copy = NodeEdit::between(nodes, section());
    } else {
        if (marked(1))
            copy = NodeEdit::after(nodes, section());
        else if (cur().mark[0].index == lastReal(nodes))
            copy = nodes;
        else
            return false;
        if (marked(1) && PointsClose(nodes.front(), nodes[size_t(lastReal(nodes))])) {
            const Nodes rest = NodeEdit::before(nodes, section());
            copy.insert(copy.end(), rest.begin(), rest.end());
        }
    }
    std::erase_if(copy, [](Node n) { return n.isMarker(); });
    NodeEdit::removeRepeats(copy);
    if (copy.empty())
        return false;
    if (toScratch) {
        edits().scratch = Line(std::move(copy));
        cur().appended = {scratchRef, int(edits().scratch.nodes.size()) - 1};
    } else {
        const LineRef current = cur().line;
        const NodePlace node = cur().node;
        PutLine(cur().lineCode, Line(std::move(copy)));
        cur().line = current;
        cur().node = node;
    }
    return true;
}

// ---- single nodes of the scratch line; the user's numbers begin at 1 ----

namespace {

void pickScratchNode(ScratchEdit& edit) {
    const Nodes& nodes = edits().scratch.nodes;
    if (nodes.empty()) {
        edit.index = -1;
        return;
    }
    const int distance = std::exchange(edits().snapDistance, std::numeric_limits<int>::max());
    const NodePlace before = cur().node;
    LagraEdi::SnapToLine(scratchRef, edit.at);
    edits().snapDistance = distance;
    int i = std::exchange(cur().node, before).index;
    const int last = int(nodes.size()) - 1;
    const bool closed = NodeEdit::closed(nodes) && last > 0;
    edit.at = nodes[size_t(i)];
    edit.previous = i > 0 ? nodes[size_t(i) - 1] : closed ? nodes[size_t(last) - 1] : nodes.front();
    if (i == last && closed) {
        i = 0;
        edit.next = nodes[1];
    } else {
        edit.next = nodes[size_t(std::min(i + 1, last))];
    }
    edit.index = i + 1;
}

// The second of two markers in a row, and one at the end, mean nothing.
void cleanMarkers(NodeList& nodes) {
    for (int i = nodes.size() - 1; i > 0; --i)
        if (nodes[i].isMarker() && (nodes[i - 1].isMarker() || i == nodes.size() - 1))
            nodes.erase(i);
}

} // namespace

void EditScratchNode(ScratchOperation operation, ScratchEdit& edit) {
    if (operation == ScratchOperation::Pick) {
        pickScratchNode(edit);
        return;
    }
    if (edits().scratch.nodes.empty()) {
        edit.index = -1;
        return;
    }
    NodeList nodes = mapStore().edit(scratchRef);
    const bool closed = NodeEdit::closed(nodes.nodes()) && nodes.size() > 1;
    const int last = nodes.size() - 1, i = edit.index - 1;
    switch (operation) {
    case ScratchOperation::Pick:
        break;
    case ScratchOperation::Move:
        if (i < 0 || i > last)
            break;
        nodes.set(i, edit.at);
        if (closed && (i == 0 || i == last)) {
            nodes.set(0, edit.at);
            nodes.set(last, edit.at);
        }
        break;
    case ScratchOperation::Insert:
        if (i < -1 || i > last)
            break;
        nodes.insert(i + 1, edit.at);
        if (i < 0 && closed)
            nodes.set(nodes.size() - 1, edit.at);
        break;
    case ScratchOperation::Delete:
        if (i < 0 || i > last || nodes.size() < 3 || (closed && nodes.size() == 4) ||
            (i < last && nodes[i + 1].isMarker()))
            break;
        nodes.erase(i);
        if (closed && i == 0)
            nodes.set(nodes.size() - 1, nodes[0]);
        else if (closed && i == last)
            nodes.set(0, nodes[nodes.size() - 1]);
        cleanMarkers(nodes);
        break;
    case ScratchOperation::Strip:
        NodeEdit::stripMarkers(nodes);
        break;
    case ScratchOperation::Validate: {
        NodeEdit::removeRepeats(nodes);
        const bool ring = NodeEdit::closed(nodes.nodes());
        edit.index = nodes[nodes.size() - 1].isMarker() || nodes.size() < 2 || (ring && nodes.size() < 4) ? -1 : 1;
        break;
    }
    }
}

// ---- connecting an end to the line it nearly reaches ----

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

void ApplyEndCrossing() {
    const LineRef& line = edits().endCrossing.line;
    if (!mapStore().find(line))
        return;
    SetChanged(true);
    NodeList nodes = mapStore().edit(line);
    moveEnd(nodes);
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

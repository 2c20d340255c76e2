#include "plan/mapedit/tools/LineWork.h"

#include "maplib/draw/Sketch.h"
#include "maplib/geom/RivMath.h"
#include "maplib/state/Meny.h"
#include "maplib/state/RivData.h"
#include "plan/mapedit/edit/ToolState.h"
#include "plan/mapedit/tools/CirkelVerktyg.h"
#include "plan/mapedit/tools/Preview.h"
#include "plan/mapedit/tools/YtLib.h"

namespace YtLib {

using NodeEdit::lengthTo;
using NodeEdit::Section;

namespace {

// The part that the user most likely means: the shorter one on a closed line or at an end, else that between the marks.
bool outsideFirst(const Nodes& nodes, const Section& section) {
    const double whole = RivMath::Length(nodes), before = lengthTo(nodes, section.node1, section.p1);
    if (section.node2 < 0)
        return whole - before >= before;
    const double between = lengthTo(nodes, section.node2, section.p2) - before;
    return NodeEdit::closed(nodes) && whole - between < between;
}

} // namespace

std::vector<Nodes> partOf(const Nodes& nodes, const Section& section, bool outside) {
    if (!outside)
        return {NodeEdit::between(nodes, section)};
    return {NodeEdit::before(nodes, section), NodeEdit::after(nodes, section)};
}

PartChoice choosePart(ToolIo& io, const Nodes& nodes, const Section& section, const Nodes& path,
                      const ButtonLabels& labels) {
    PartChoice choice{outsideFirst(nodes, section), {}};
    io.labels(labels);
    for (;; choice.outside = !choice.outside) {
        io.show(Sketch([&] {
            for (const Nodes& part : partOf(nodes, section, choice.outside))
                Preview::mark(Line(part));
            if (path.size() > 1)
                Preview::line(toolState().code(ObjectType::Line), Line(path));
        }));
        choice.end = waitForButton(io);
        if (!choice.end.is(ToolInput::White) || choice.end.yellow)
            break;
    }
    io.show({});
    return choice;
}

Section ordered(const Nodes& nodes, Section section, Nodes& path) {
    if (section.node2 >= 0 && lengthTo(nodes, section.node2, section.p2) < lengthTo(nodes, section.node1, section.p1)) {
        std::swap(section.node1, section.node2);
        std::swap(section.p1, section.p2);
        std::reverse(path.begin(), path.end());
    }
    return section;
}

bool onSheet(Node at) {
    const TDelbladRec& sheet = std::as_const(RivData::map()).currentSheet();
    return !sheet.exists || sheet.extent().contains(at); // where maps were cut, lines lie on its edge
}

bool withinSheet(const Nodes& nodes) {
    if (std::all_of(nodes.begin(), nodes.end(), [](Node node) { return node.isMarker() || onSheet(node); }))
        return true;
    Meny::ShowStatus(QStringLiteral("Hamnar utanför ritarean."));
    return false;
}

LineSnap snappedTo(const Nodes& line, Node at) {
    return snapToLine(line, at, {MapSearch::snapDistance(), RivData::DrawOptions().snapDistance});
}

ToolInput pointOn(ToolIo& io, const Nodes& path, const ShowPath& show) {
    show(path);
    io.rubberBand({RubberBand::Line, path.back()});
    const ToolInput input = waitForButton(io);
    io.rubberBand({});
    return input;
}

ToolInput drawOn(ToolIo& io, Nodes& path, ToolInput to, const ButtonLabels& labels, const ShowPath& show) {
    while (to.is(ToolInput::White) || (to.is(ToolInput::Red) && to.kind != ToolInput::Ended)) {
        if (to.is(ToolInput::Red)) {
            to = Cirkel::ArcThroughPoints(io, path, {to.at}, labels, show);
        } else {
            if (path.back() != to.at)
                path.push_back(to.at);
            io.labels(labels);
            to = pointOn(io, path, show);
        }
    }
    return to;
}

ToolInput goAlong(ToolIo& io, Nodes& path, Node at, ObjectType drawn, FollowFor purpose, const ButtonLabels& labels) {
    const Picked line =
        Pick(io, at, {.among = Search::LinesAndAreas, .aside = true, .toFollow = purpose != FollowFor::Change}, labels);
    if (!line)
        return {};
    ToolInput back = line.input;
    back.button = ToolInput::Red;
    if (line.input.is(ToolInput::Blue) && !labels.blue.isEmpty()) {
        if (path.size() > 1)
            path.pop_back();
        return back;
    }
    if (line.input.is(ToolInput::Red))
        return back;
    const Followed followed = FollowLine(io, line.line, line.input.at, drawn, purpose,
                                         path.empty() ? std::nullopt : std::optional(path.back()));
    const bool entryOnly = drawn != ObjectType::Area && followed.end.is(ToolInput::Green);
    for (size_t i = 0; i < followed.path.size() && (i == 0 || !entryOnly); ++i)
        if (path.empty() || path.back() != followed.path[i])
            path.push_back(followed.path[i]);
    return followed.end;
}

} // namespace YtLib

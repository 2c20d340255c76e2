// Curves that the user draws: the interactive half of the unit Cirkel.
#pragma once

#include "maplib/draw/ToolIo.h"
#include "maplib/geom/NodeEdit.h"

#include <functional>
#include <optional>

namespace Cirkel {

// "Båge": a smooth curve on from the line's last node through the places that the user points at; some have been given.
// "Båge följa" goes on free-hand. The line has grown by the curve; the input that ended it is returned. `labels`: what
// the buttons mean, red the next place; `show` gets the line as it would be.
ToolInput ArcThroughPoints(ToolIo& io, Nodes& line, const Nodes& given, ButtonLabels labels,
                           const std::function<void(const Nodes&)>& show);

// "Drag och båg": the user shapes a smooth curve by the places that it passes through. `lineCode`: how it is shown; -1:
// an area's boundary. Nothing when the user gives it up, or after a status text when there is no room for a curve.
//
// In place of a line's section, from its first mark to its second. Where the section reaches the line's end, the curve
// may end elsewhere.
std::optional<Nodes> ShapeSection(ToolIo& io, const Nodes& line, const NodeEdit::Section& section, bool outside,
                                  int lineCode);
// Its marks on the line's nodes, where those are near: the curve then leaves no stump beside it.
NodeEdit::Section OntoNodes(const Nodes& line, NodeEdit::Section section, bool outside);
std::optional<Nodes> ShapeClosed(ToolIo& io, const Nodes& closedLine, int lineCode); // in place of the whole

} // namespace Cirkel

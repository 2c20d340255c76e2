// Steps that the tools for lines share: a path drawn on with the mouse, and a part of a line that the user marks out.
#pragma once

#include "maplib/draw/ToolIo.h"
#include "maplib/geom/LineSnap.h"
#include "maplib/geom/NodeEdit.h"
#include "plan/mapedit/tools/YtLib.h"

#include <functional>

namespace YtLib {

using ShowPath = std::function<void(const Nodes&)>; // the path as it would be

// The next input, with a line from the path's end to the pointer.
ToolInput pointOn(ToolIo& io, const Nodes& path, const ShowPath& show);
// From the input `to` on white adds straight pieces and red arcs; the first other input is returned.
ToolInput drawOn(ToolIo& io, Nodes& path, ToolInput to, const ButtonLabels& labels, const ShowPath& show);

// The path goes on along a line or boundary that the user picks near a place, or begins there. Gives the input that
// ended it; red: nothing was followed. The blue label offers to take back the path's last node.
ToolInput goAlong(ToolIo& io, Nodes& path, Node at, ObjectType drawn, FollowFor purpose, const ButtonLabels& labels);

bool onSheet(Node at);                          // a map without sheets has no edge
bool withinSheet(const Nodes& nodes);           // else "Hamnar utanför ritarean."
LineSnap snappedTo(const Nodes& line, Node at); // as far as the pointer reaches at this enlargement

// Orders the marks along the line; a path between them turns with them.
NodeEdit::Section ordered(const Nodes& line, NodeEdit::Section section, Nodes& path);
std::vector<Nodes> partOf(const Nodes& line, const NodeEdit::Section& section, bool outside);

struct PartChoice {
    bool outside = false; // everything but what lies between the marks
    ToolInput end;
};
// Shows a part of the line until the user agrees; white shows the other one. `path` is what would take its place.
PartChoice choosePart(ToolIo& io, const Nodes& line, const NodeEdit::Section& section, const Nodes& path,
                      const ButtonLabels& labels);

} // namespace YtLib

// Lines and areas drawn by hand: straight pieces, arcs, along what lies there already; or measured in the same way.
// Also the picking step that every tool for lines and areas shares.
//
// One pass goes from the first click to the finished object. Escape, another command or a closed window ends the object
// and keeps it.
#pragma once

#include "maplib/draw/ToolIo.h"
#include "maplib/store/MapSearch.h"
#include "plan/mapedit/edit/MapChange.h"

#include <functional>
#include <optional>

namespace YtLib {

// "Normalt" for lines and areas. With `areasAndLines` lines of the current line code are drawn, and areas of `code`
// made of them.
void Digitise(ToolIo& io, ObjectType type, int code, bool areasAndLines = false);
double MeasureAreaOrLength(ToolIo& io, ObjectType type); // hectares or metres; 0 when nothing was measured

// What lies under the pointer, of the codes that are seen.
struct Search {
    enum Among {
        Lines,
        Areas,
        AreasAround,
        LinesAndAreas
    } among = Lines;                                    // areas by their boundary, or by a place inside
    int from = 0, to = Codes::of(ObjectType::Line) - 1; // codes of lines
    bool closedCurve = false;         // yellow offers "Drag och båg - sluten" where the object can have it
    bool aside = false;               // the current object and the list of codes stay as they are
    bool toFollow = false;            // the same, for a line to go along
    bool (*fits)(int code) = nullptr; // of lines; others count as none
    LineRef except = {};              // passed by
    Ref<Area> exceptArea = {};
};
struct Picked {
    LineRef line;   // the line, or the ring that lies nearest
    Ref<Area> area; // whose ring it is
    int code = -1;
    ToolInput input; // where and how the user went on; red when there was nothing
    Node at = {};    // where it was pointed at

    explicit operator bool() const { return bool(line); }
    const Nodes& nodes() const { return mapStore().find(line)->nodes; }
};
// Shows what was found until the user goes on; white searches for another one. What was picked is the current object of
// its code. When nothing is found the status line says so.
Picked Pick(ToolIo& io, Node at, const Search& search, const ButtonLabels& labels);

bool canBeCurve(const Picked& found); // closed, and all of it is seen
// Where a place comes to lie on the nearest line; nothing when there is none.
std::optional<Node> ontoLine(Node at);

// "Hämta linje", "Hämta yta": what lies there is deleted, joined with another one, drawn anew in part, or cut.
struct ChangeOptions {
    bool around = false;  // the area that holds the place, not the nearest boundary
    bool follows = false; // red goes along lines in place of drawing arcs
    bool others = false;  // what was drawn for an area may change another one and a line as well
};
void ChangeObject(ToolIo& io, ObjectType type, Node at, const ChangeOptions& options = {});
void JoinLines(ToolIo& io, const Picked& first); // with another one of its code
// With another one that the user picks; `thenMask`: and what lies under both may go.
void MergeAreas(ToolIo& io, const Picked& first, bool thenMask = false);
void ReplaceBoundary(ToolIo& io, const Picked& area, Nodes path); // whose ends lie on it
void RemoveObject(ToolIo& io, const Picked& object);              // asks when the pointer is far from it

// The yellow "Hämta yta" of "Ytor och linjer": split along a line, mask what lies under it, merge.
void AreaFunctions(ToolIo& io, Node at);
// "Skapa ytbegränsningslinje": a line, or a way along lines, becomes an area's boundary or divides an area.
void BoundaryLine(ToolIo& io, int areaCode, Node at);
// Each part keeps the stand's key. Of a `divider` stays what lies in the area.
bool SplitAreaByLine(const Picked& area, const Nodes& line, const Picked& divider = {});
// A new area, after the user has chosen what it masks. False: given up, nothing has changed.
bool FinishNewArea(ToolIo& io, int code, Area area);
// Neighbours' boundaries and lines that run through these places get a node there, so that they go on sharing them.
void ShareNodes(MapChange& change, const Nodes& nodes, Ref<Area> own);
// One node of a boundary: moved, put in between its neighbours (no `from`), or taken away (no `to`).
struct NodeStep {
    Node previous, from, to, next;
};
// Areas that share the boundary follow.
void ShareSteps(MapChange& change, const std::vector<NodeStep>& steps, Ref<Area> own);

// "Slutna": rectangles and circles; whole objects moved, turned, scaled, or changed node by node.
void ClosedFigures(ToolIo& io, ObjectType type, int code);
void ChangeCode(ToolIo& io, ObjectType type, int code); // "Byt ut", of lines and areas
// A finished object: an area within another one of its code becomes a hole there.
void PutObject(ToolIo& io, ObjectType type, int code, const Nodes& nodes);

// A new line taken along the given one: it follows the pointer until a button, and may go on along other lines.
enum class FollowFor { Drawing, Boundary, Change };
struct Followed {
    Nodes path;    // begins where the line was entered
    ToolInput end; // red: given up
};
Followed FollowLine(ToolIo& io, const LineRef& line, Node at, ObjectType drawn, FollowFor purpose,
                    std::optional<Node> from = {}); // the last node of what is drawn already

// The next input that is more than a movement; `moved` hears the others.
ToolInput waitForButton(ToolIo& io, const std::function<void(Node)>& moved = {});

} // namespace YtLib

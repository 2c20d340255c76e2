// Steps that the tools for texts and symbol strings share.
#pragma once

#include "maplib/draw/MapText.h"
#include "maplib/draw/Sketch.h"
#include "maplib/draw/ToolIo.h"
#include "maplib/geom/RivMath.h"
#include "maplib/store/MapEdit.h"
#include "maplib/store/MapSearch.h"
#include "plan/mapedit/edit/PlaceName.h"

#include <optional>

namespace TextHant {

struct Place {
    Node at, towards;
    bool rotated = false, spread = false;
};
MapText placed(MapText text, const Place& place);

ObjectType typeOf(bool symbols);
MapText textOf(const TextRef& text); // as it stands on the map
Box extentOf(const MapText& text);
TextPlacement* placementIn(TextGroup& group, quint32 id);

// One that is to come.
struct NewText {
    MapText text;
    QString name; // in the register
    PlaceName::Record record{};
    Ref<TextGroup> joins; // the places of a text that is there already; none: it has a name of its own
};
NewText prepare(int code, bool symbols); // what the user has written
void joinByName(NewText& text);          // the text of its code that the register knows by the same name
TextRef add(MapEdit& edit, const NewText& text);
void setRecord(TextGroup& group, const PlaceName::Record& record); // in a map of place names

void preview(ToolIo& io, const MapText& text);
void put(ToolIo& io, const NewText& text);
void put(ToolIo& io, NewText text, const Place& place);
// The map changes, and the texts that have changed are drawn anew.
bool change(MapEdit& edit, const Box& texts);
bool store(const TextRef& text, const TextPlacement& as);

// The text at a place, marked until the user goes on; white searches for another one.
struct Found {
    TextRef text;
    Node at; // the place of it that lies nearest to where the user pointed
    ToolInput input;

    explicit operator bool() const { return bool(text); }
};
Found find(ToolIo& io, Node at, bool symbols, const ButtonLabels& labels, MapSearch::TextSteps& steps,
           const QString& missing = QStringLiteral("Text saknas"));

// Bent texts. The guide line is drawn on from its last node, or begins along a line near `along`; then the text slides
// along it.
void placeBent(ToolIo& io, NewText text, Nodes guide, std::optional<Node> along);

ToolInput moveBent(ToolIo& io, const TextRef& text, Node from);

// A text to another place; `from` is where the pointer took hold of it. White: search for another text there; red: it
// stays.
ToolInput move(ToolIo& io, const TextRef& text, Node from);
// "Byt punkt": another point of the text becomes its insertion point. `chosen`: near which one the user has pointed.
void changeInsertionPoint(ToolIo& io, const TextRef& text, Node chosen);

// Another code, whose style the text follows: for all its places, or with a name of its own for this one `alone`.
void recode(MapEdit& edit, TextRef& text, int code, bool alone);
bool movesAlone(const TextRef& text); // the user is asked when it stands in several places

PointD slid(PointD from, PointD way, Node pointer); // as far along the way as the pointer is

} // namespace TextHant

// Steps that the tools for texts and symbol strings share. The text that is worked on stands in the store's buffer.
#pragma once

#include "maplib/draw/Sketch.h"
#include "maplib/draw/ToolIo.h"
#include "maplib/geom/RivMath.h"
#include "maplib/store/LagraTxt.h"

#include <optional>

namespace TextHant {

struct Place {
    Node at, towards;
    bool rotated = false, spread = false;
};

ObjectType typeOf(bool symbols);
void prepare(int code, bool symbols); // what the user has written becomes the current text
Box extent();                         // of the current text
void redraw(const Box& changed);

void preview(ToolIo& io, const TextPlacement& text);
void preview(ToolIo& io, const Place& place);
void put(ToolIo& io, const Place& place);

// Until its end searching again goes on to the next text.
class Cycling {
public:
    Cycling() { LagraTxt::SetCycling(true); }
    ~Cycling() { LagraTxt::SetCycling(false); }
    Cycling(const Cycling&) = delete;
    Cycling& operator=(const Cycling&) = delete;
};
// The text at a place, marked until the user goes on; white searches for another one. Nothing: there is none.
std::optional<ToolInput> find(ToolIo& io, Node at, const ButtonLabels& labels,
                              const QString& missing = QStringLiteral("Text saknas"));

// Bent texts. The guide line is drawn on from its last node, or begins along a line near `along`; then the text slides
// along it.
void placeBent(ToolIo& io, Nodes guide, std::optional<Node> along);

ToolInput moveBent(ToolIo& io, Node from);

// The current text to another place; `from` is where the pointer took hold of it. White: search for another text there;
// red: it stays.
ToolInput move(ToolIo& io, Node from);
// "Byt punkt": another point of the text becomes its insertion point. `chosen`: near which one the user has pointed.
void changeInsertionPoint(ToolIo& io, Node chosen);

PointD slid(PointD from, PointD way, Node pointer); // as far along the way as the pointer is

} // namespace TextHant

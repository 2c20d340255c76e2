#include "plan/mapedit/tools/TextWork.h"

#include "maplib/draw/RitaText.h"
#include "maplib/draw/Sketch.h"
#include "maplib/state/Meny.h"
#include "maplib/symbology/LagraMan.h"
#include "plan/mapedit/edit/MapChange.h"
#include "plan/mapedit/edit/MapView.h"
#include "plan/mapedit/edit/ToolState.h"
#include "plan/mapedit/tools/Preview.h"
#include "plan/mapedit/tools/YtLib.h"

namespace TextHant {

ObjectType typeOf(bool symbols) {
    return symbols ? ObjectType::Symbol : ObjectType::Text;
}

void redraw(const Box& changed) {
    if (MapView* view = mapView())
        view->refresh(changed);
}

Box extent() {
    Box box;
    RitaText::MeasureText(box);
    return box;
}

void prepare(int code, bool symbols) {
    const ToolState::Lettering& lettering = toolState().lettering(symbols);
    TextBuffer& text = LagraTxt::Buffer();
    text.code = code;
    text.placement = {};
    text.placement.text = !lettering.text.isEmpty() ? lettering.text
                          : symbols                 ? QStringLiteral("33")
                                                    : QStringLiteral("Hej på dig du!!");
    const TManerDef* definition = LagraMan::GetDefinition(typeOf(symbols), code);
    if (!symbols && definition && definition->StylePrefix)
        text.placement.style = lettering.style();
    text.placement.alignment = lettering.alignment;
    text.groupText = lettering.group;
    text.attributes = lettering.record;
    text.newGroup = true;
    if (!lettering.group.isEmpty())
        LagraTxt::FindGroupByText(lettering.group);
}

static void setPlace(const Place& place) {
    RitaText::SetTextPlacement(place.at, place.towards, place.rotated, place.spread, false,
                               LagraTxt::Buffer().placement.alignment);
}

void preview(ToolIo& io, const TextPlacement& text) {
    io.show(Sketch([&] {
        if (text.bent)
            Preview::mark(Line(text.bend));
        LagraTxt::Buffer().placement = text;
        RitaText::LayoutText();
        RitaText::DrawText(text.start);
    }));
}

void preview(ToolIo& io, const Place& place) {
    io.show(Sketch([&] {
        setPlace(place);
        RitaText::DrawText(LagraTxt::Buffer().placement.start);
    }));
}

void put(ToolIo& io, const Place& place) {
    if (!mapMayChange())
        return;
    setPlace(place);
    LagraTxt::NewText();
    redraw(extent());
    io.objectMade(typeOf(LagraTxt::Buffer().symbols));
}

std::optional<ToolInput> find(ToolIo& io, Node at, const ButtonLabels& labels, const QString& missing) {
    const bool symbols = LagraTxt::Buffer().symbols;
    for (;;) {
        if (!LagraTxt::FindTextAt(at)) {
            Meny::ShowStatus(symbols ? QStringLiteral("Symbol saknas") : missing);
            return {};
        }
        io.codeChosen(typeOf(symbols), LagraTxt::Buffer().code);
        const Box box = extent();
        if (mapView() && !mapView()->visible().meets(box)) {
            Meny::ShowStatus(symbols ? QStringLiteral("Symbol utanför skärmen.")
                                     : QStringLiteral("Texten utanför skärmen."));
            return {};
        }
        io.labels(labels);
        io.show(Sketch([&] {
            Preview::mark(
                Line({{box.x0, box.y0}, {box.x1, box.y0}, {box.x1, box.y1}, {box.x0, box.y1}, {box.x0, box.y0}}));
        }));
        const ToolInput input = YtLib::waitForButton(io);
        io.show({});
        if (input.yellow || !input.is(ToolInput::White))
            return input;
        at = input.at;
    }
}

PointD slid(PointD from, PointD way, Node pointer) {
    const double length = way.x * way.x + way.y * way.y;
    const PointD by = PointD(pointer) - from;
    return length > 0 ? from + way * ((by.x * way.x + by.y * way.y) / length) : from;
}

} // namespace TextHant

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
#include "platform/base/Text.h"

namespace TextHant {

ObjectType typeOf(bool symbols) {
    return symbols ? ObjectType::Symbol : ObjectType::Text;
}

MapText textOf(const TextRef& ref) {
    const auto [type, code] = mapStore().codeOf(ref.group);
    MapText text{code, type == ObjectType::Symbol, {}};
    if (const TextPlacement* placement = mapStore().find(ref))
        text.placement = *placement;
    RitaText::LayoutText(text);
    return text;
}

Box extentOf(const MapText& text) {
    Box box;
    RitaText::MeasureText(text, box);
    return box;
}

TextPlacement* placementIn(TextGroup& group, quint32 id) {
    const auto found = std::find_if(group.placements.begin(), group.placements.end(),
                                    [&](const TextPlacement& placement) { return placement.id == id; });
    return found == group.placements.end() ? nullptr : &*found;
}

// ---- new ones ----

NewText prepare(int code, bool symbols) {
    const ToolState::Lettering& lettering = toolState().lettering(symbols);
    NewText made{{code, symbols, {}}, lettering.group, lettering.record, {}};
    TextPlacement& placement = made.text.placement;
    placement.text = !lettering.text.isEmpty() ? lettering.text
                     : symbols                 ? QStringLiteral("33")
                                               : QStringLiteral("Hej på dig du!!");
    const TManerDef* definition = LagraMan::GetDefinition(typeOf(symbols), code);
    if (!symbols && definition && definition->StylePrefix)
        placement.style = lettering.style();
    placement.alignment = lettering.alignment;
    joinByName(made);
    return made;
}

void joinByName(NewText& text) {
    text.joins = {};
    if (text.text.symbols || text.name.isEmpty())
        return;
    const auto groups = mapStore().texts(text.text.code);
    const auto same = std::find_if(groups.begin(), groups.end(),
                                   [&](const TextGroup& g) { return Text::sameText(g.name, text.name); });
    if (same != groups.end())
        text.joins = same.ref();
}

void setRecord(TextGroup& group, const PlaceName::Record& record) {
    if (LagraTxt::Modes().attributeMode != 2)
        return;
    if (record[0] == '\0')
        return group.attributes.clear();
    if (group.attributes.empty())
        group.attributes.emplace_back();
    group.attributes.front().data = record;
}

TextRef add(MapEdit& edit, const NewText& text) {
    TextPlacement placement = text.text.placement;
    if (!placement.bent)
        placement.bend.clear();
    if (edit.find(text.joins) && !text.text.symbols && LagraTxt::Modes().attributeMode != 2) {
        placement.id = mapStore().newId();
        auto& places = edit.change(text.joins)->placements;
        return {text.joins, places.insert(places.begin(), std::move(placement))->id};
    }
    TextGroup group{text.name.left(LagraTxt::maxGroupText), {std::move(placement)}, {}};
    setRecord(group, text.record);
    const Ref<TextGroup> made = edit.add(text.text.type(), text.text.code, std::move(group));
    return {made, edit.find(made)->placements.front().id};
}

MapText placed(MapText text, const Place& place) {
    RitaText::SetTextPlacement(text, place.at, place.towards, place.rotated, place.spread, false,
                               text.placement.alignment);
    return text;
}

void preview(ToolIo& io, const MapText& text) {
    io.show(Sketch([&] {
        if (text.placement.bent)
            Preview::mark(Line(text.placement.bend));
        MapText shown = text;
        RitaText::LayoutText(shown);
        RitaText::DrawText(shown, shown.placement.start);
    }));
}

void put(ToolIo& io, const NewText& text) {
    if (!mapMayChange())
        return;
    MapEdit edit;
    const TextRef made = add(edit, text);
    if (!change(edit, extentOf(text.text)))
        return;
    toolState().current.text = made;
    io.objectMade(text.text.type());
}

void put(ToolIo& io, NewText text, const Place& place) {
    text.text = placed(std::move(text.text), place);
    put(io, text);
}

// ---- those that stand on the map ----

bool change(MapEdit& edit, const Box& texts) {
    if (!carryOut(edit))
        return false;
    if (MapView* view = mapView())
        view->refresh(texts);
    return true;
}

bool store(const TextRef& ref, const TextPlacement& as) {
    MapEdit edit;
    TextGroup* group = edit.change(ref.group);
    TextPlacement* placement = group ? placementIn(*group, ref.placement) : nullptr;
    if (!placement) // somebody else has deleted it
        return false;
    MapText text = textOf(ref);
    Box changed = extentOf(text);
    text.placement = as;
    text.placement.id = ref.placement;
    *placement = text.placement;
    RitaText::MeasureText(text, changed);
    return change(edit, changed);
}

Found find(ToolIo& io, Node at, bool symbols, const ButtonLabels& labels, MapSearch::TextSteps& steps,
           const QString& missing) {
    for (;;) {
        const auto hit = MapSearch::textAt(at, typeOf(symbols), &steps);
        if (!hit) {
            Meny::ShowStatus(symbols ? QStringLiteral("Symbol saknas") : missing);
            return {};
        }
        toolState().current.text = hit.text;
        io.codeChosen(typeOf(symbols), hit.code);
        const Box box = extentOf(textOf(hit.text));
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
            return mapStore().find(hit.text) ? Found{hit.text, hit.at, input} : Found();
        at = input.at;
    }
}

// ---- another code ----

// An own style is for codes that ask for one.
static void fitStyle(MapText& text) {
    const TManerDef* definition = LagraMan::GetDefinition(text.type(), text.code);
    if (!definition)
        return;
    auto& style = text.placement.style;
    if (!definition->StylePrefix)
        style.reset();
    else if (!style)
        style = LetterStyle{quint8(text.symbols ? 0
                                                : (definition->Italic ? 1 : 0) + (definition->Bold ? 4 : 0) +
                                                      (definition->Underline ? 8 : 0)),
                            quint8(std::min(int(definition->Height * 10 + 0.5), 255))};
}

bool movesAlone(const TextRef& text) {
    const TextGroup* group = mapStore().find(text.group);
    return group && group->placements.size() > 1 &&
           !Meny::AskYesNo(QStringLiteral("Fler texter finns. Ska alla koder ändras"));
}

void recode(MapEdit& edit, TextRef& ref, int code, bool alone) {
    const bool symbols = mapStore().codeOf(ref.group).first == ObjectType::Symbol;
    const auto restyled = [&](const TextPlacement& placement) {
        MapText text{code, symbols, placement};
        TextPlacement& p = text.placement;
        p.bent = p.bent && !p.bend.empty();
        fitStyle(text);
        RitaText::SetTextPlacement(text, p.start, p.end, p.rotated, p.spread, p.bent, p.alignment);
        return p;
    };
    TextGroup* group = edit.change(ref.group);
    if (!alone) {
        for (TextPlacement& placement : group->placements)
            placement = restyled(placement);
        return edit.move(ref.group, code);
    }
    TextPlacement* own = placementIn(*group, ref.placement);
    TextGroup apart{group->name, {restyled(*own)}, group->attributes};
    group->placements.erase(group->placements.begin() + (own - group->placements.data()));
    ref.group = edit.add(typeOf(symbols), code, std::move(apart));
    ref.placement = edit.find(ref.group)->placements.front().id;
}

PointD slid(PointD from, PointD way, Node pointer) {
    const double length = way.x * way.x + way.y * way.y;
    const PointD by = PointD(pointer) - from;
    return length > 0 ? from + way * ((by.x * way.x + by.y * way.y) / length) : from;
}

} // namespace TextHant

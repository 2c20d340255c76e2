// Texts that stand on the map: moved along their own way or freely, parted at a hyphen, taken hold of at another point.
#include "maplib/draw/RitaText.h"
#include "maplib/symbology/LagraMan.h"
#include "plan/mapedit/edit/MapChange.h"
#include "plan/mapedit/edit/ToolState.h"
#include "plan/mapedit/tools/TextWork.h"
#include "plan/mapedit/tools/YtLib.h"

namespace TextHant {

namespace {

TextPlacement shifted(TextPlacement text, PointD by) {
    for (Node* node : {&text.start, &text.end, &text.anchor})
        if (*node)
            *node = RivMath::RoundCoord(PointD(*node) + by);
    return text;
}

MapText with(MapText text, TextPlacement placement) {
    text.placement = std::move(placement);
    return text;
}

ToolInput moveAlongItself(ToolIo& io, const TextRef& ref, Node from) {
    const MapText text = textOf(ref);
    const PointD way = PointD(text.placement.end) - PointD(text.placement.start), hold(from);
    const auto at = [&](Node pointer) { return shifted(text.placement, slid(hold, way, pointer) - hold); };
    io.labels({QStringLiteral("Sök efter annan"), QStringLiteral("Återställ"), QStringLiteral("Utför flyttningen"),
               QStringLiteral("Flytta fritt")});
    const ToolInput to = YtLib::waitForButton(io, [&](Node pointer) { preview(io, with(text, at(pointer))); });
    io.show({});
    if (to.is(ToolInput::Green) && mapMayChange())
        store(ref, at(to.at));
    return to;
}

// Where the text may be parted; -1: nowhere.
qsizetype breakOf(const MapText& text) {
    const TManerDef* definition = LagraMan::GetDefinition(text.type(), text.code);
    const QChar sign = text.symbols || !definition ? u'|' : QChar::fromLatin1(definition->LineBreak);
    const qsizetype at = text.placement.text.lastIndexOf(sign);
    return at > 0 && at + 1 < text.placement.text.size() ? at : -1;
}

// What comes after the break goes to a place of its own.
ToolInput moveSecondPart(ToolIo& io, const TextRef& ref, Node from, qsizetype at) {
    const MapText whole = textOf(ref);
    TextPlacement second = whole.placement;
    second.text = whole.placement.text.sliced(at + 1);
    const auto moved = [&](Node pointer) { return with(whole, shifted(second, PointD(pointer) - PointD(from))); };
    io.labels({QStringLiteral("Sök efter annan"), QStringLiteral("Återställ"), QStringLiteral("Utför flyttningen")});
    const ToolInput to = YtLib::waitForButton(io, [&](Node pointer) { preview(io, moved(pointer)); });
    io.show({});
    if (!(to.is(ToolInput::Green) || to.is(ToolInput::Blue)) || !mapMayChange())
        return to;
    MapEdit edit;
    TextGroup* group = edit.change(ref.group);
    TextPlacement* first = group ? placementIn(*group, ref.placement) : nullptr;
    if (!first) // somebody else has deleted it
        return to;
    first->text = whole.placement.text.first(at);
    NewText part{moved(to.at), group->name, {}, group->name.isEmpty() ? Ref<TextGroup>() : ref.group};
    if (LagraTxt::Modes().attributeMode == 2 && !group->attributes.empty()) { // each part has a number of its own
        part.record = group->attributes.front().data;
        PlaceName::beginParts(part.record);
        setRecord(*group, part.record);
        PlaceName::nextPart(part.record);
    }
    Box changed = extentOf(whole);
    RitaText::MeasureText(part.text, changed);
    const TextRef made = add(edit, part);
    if (change(edit, changed))
        toolState().current.text = made;
    return to;
}

ToolInput moveFreely(ToolIo& io, const TextRef& ref, Node from) {
    const MapText text = textOf(ref);
    const qsizetype part = breakOf(text);
    const auto at = [&](Node pointer) { return shifted(text.placement, PointD(pointer) - PointD(from)); };
    io.labels({QStringLiteral("Sök efter annan"), QStringLiteral("Återställ"), QStringLiteral("Utför flyttningen"),
               part > 0 ? QStringLiteral("Flytta avstavningen") : QString()});
    const ToolInput to = YtLib::waitForButton(io, [&](Node pointer) { preview(io, with(text, at(pointer))); });
    io.show({});
    if (to.is(ToolInput::Blue) && part > 0)
        return moveSecondPart(io, ref, from, part);
    if ((to.is(ToolInput::Green) || to.is(ToolInput::Blue)) && mapMayChange())
        store(ref, at(to.at));
    return to;
}

} // namespace

ToolInput move(ToolIo& io, const TextRef& ref, Node from) {
    const TextPlacement text = textOf(ref).placement;
    if (text.bent && text.bend.size() > 1)
        return moveBent(io, ref, from);
    if (text.rotated) {
        const ToolInput to = moveAlongItself(io, ref, from);
        if (!to.is(ToolInput::Blue))
            return to;
    }
    return moveFreely(io, ref, from);
}

void changeInsertionPoint(ToolIo& io, const TextRef& ref, Node chosen) {
    const MapText text = textOf(ref);
    const TextPlacement& p = text.placement;
    // As the text is read: to the right, and down from the base line.
    const PointD by = PointD(chosen) - PointD(p.anchor);
    const double along = by.x * text.cosine + by.y * text.sine, down = by.y * text.cosine - by.x * text.sine;
    const PointD up = RitaText::AlignmentOffset(text, 1) - RitaText::AlignmentOffset(text, 7);
    const double width = RitaText::TextWidth(text, p.text), height = std::hypot(up.x, up.y);
    const int row = down < -height ? 2 : down > 0 ? 8 : 5;
    const int alignment = row + (along < 0 ? -1 : along > width ? 1 : 0);
    const PointD direction = PointD(p.end) - PointD(p.start);
    const auto heldAt = [&](Node at) {
        MapText moved = text;
        RitaText::SetTextPlacement(moved, at, p.rotated ? RivMath::RoundCoord(PointD(at) + direction) : Node(),
                                   p.rotated, p.spread, false, alignment);
        return moved;
    };
    io.labels({QStringLiteral("Återställ"), {}, {}, QStringLiteral("Placera")});
    preview(io, heldAt(chosen));
    const ToolInput to = YtLib::waitForButton(io, [&](Node pointer) { preview(io, heldAt(pointer)); });
    io.show({});
    if (to.is(ToolInput::Blue) && mapMayChange())
        store(ref, heldAt(to.at).placement);
}

} // namespace TextHant

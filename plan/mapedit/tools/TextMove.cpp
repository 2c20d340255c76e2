// Texts that stand on the map: moved along their own way or freely, parted at a hyphen, taken hold of at another point.
#include "maplib/draw/RitaText.h"
#include "maplib/symbology/LagraMan.h"
#include "plan/mapedit/edit/MapChange.h"
#include "plan/mapedit/edit/PlaceName.h"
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

void store(const TextPlacement& text) {
    Box changed = extent();
    LagraTxt::Buffer().placement = text;
    LagraTxt::StorePlacementValues();
    RitaText::LayoutText();
    RitaText::MeasureText(changed);
    redraw(changed);
}

ToolInput moveAlongItself(ToolIo& io, Node from) {
    const TextPlacement text = LagraTxt::Buffer().placement;
    const PointD way = PointD(text.end) - PointD(text.start), hold(from);
    const auto at = [&](Node pointer) { return shifted(text, slid(hold, way, pointer) - hold); };
    io.labels({QStringLiteral("Sök efter annan"), QStringLiteral("Återställ"), QStringLiteral("Utför flyttningen"),
               QStringLiteral("Flytta fritt")});
    const ToolInput to = YtLib::waitForButton(io, [&](Node pointer) { preview(io, at(pointer)); });
    io.show({});
    if (to.is(ToolInput::Green) && mapMayChange())
        store(at(to.at));
    return to;
}

// Where the text may be parted; -1: nowhere.
qsizetype breakOf(const TextBuffer& text) {
    const TManerDef* definition = LagraMan::GetDefinition(typeOf(text.symbols), text.code);
    const QChar sign = text.symbols || !definition ? u'|' : QChar::fromLatin1(definition->LineBreak);
    const qsizetype at = text.placement.text.lastIndexOf(sign);
    return at > 0 && at + 1 < text.placement.text.size() ? at : -1;
}

// What comes after the break goes to a place of its own.
ToolInput moveSecondPart(ToolIo& io, Node from, qsizetype at) {
    TextBuffer& buffer = LagraTxt::Buffer();
    const TextPlacement whole = buffer.placement;
    TextPlacement second = whole;
    second.text = whole.text.sliced(at + 1);
    const auto moved = [&](Node pointer) { return shifted(second, PointD(pointer) - PointD(from)); };
    io.labels({QStringLiteral("Sök efter annan"), QStringLiteral("Återställ"), QStringLiteral("Utför flyttningen")});
    const ToolInput to = YtLib::waitForButton(io, [&](Node pointer) { preview(io, moved(pointer)); });
    io.show({});
    if (!(to.is(ToolInput::Green) || to.is(ToolInput::Blue)) || !mapMayChange())
        return to;
    Box changed = extent();
    buffer.placement.text = whole.text.first(at);
    LagraTxt::ReplaceText(false);
    if (LagraTxt::Modes().attributeMode == 2) { // each part has a number of its own
        PlaceName::beginParts(buffer.attributes);
        LagraTxt::ReplaceGroupText();
        PlaceName::nextPart(buffer.attributes);
    }
    buffer.placement = moved(to.at);
    buffer.newGroup = buffer.groupText.isEmpty();
    LagraTxt::NewText();
    RitaText::LayoutText();
    RitaText::MeasureText(changed);
    redraw(changed);
    return to;
}

ToolInput moveFreely(ToolIo& io, Node from) {
    const TextPlacement text = LagraTxt::Buffer().placement;
    const qsizetype part = breakOf(LagraTxt::Buffer());
    const auto at = [&](Node pointer) { return shifted(text, PointD(pointer) - PointD(from)); };
    io.labels({QStringLiteral("Sök efter annan"), QStringLiteral("Återställ"), QStringLiteral("Utför flyttningen"),
               part > 0 ? QStringLiteral("Flytta avstavningen") : QString()});
    const ToolInput to = YtLib::waitForButton(io, [&](Node pointer) { preview(io, at(pointer)); });
    io.show({});
    if (to.is(ToolInput::Blue) && part > 0)
        return moveSecondPart(io, from, part);
    if ((to.is(ToolInput::Green) || to.is(ToolInput::Blue)) && mapMayChange())
        store(at(to.at));
    return to;
}

} // namespace

ToolInput move(ToolIo& io, Node from) {
    const TextPlacement& text = LagraTxt::Buffer().placement;
    if (text.bent && text.bend.size() > 1)
        return moveBent(io, from);
    if (text.rotated) {
        const ToolInput to = moveAlongItself(io, from);
        if (!to.is(ToolInput::Blue))
            return to;
    }
    return moveFreely(io, from);
}

void changeInsertionPoint(ToolIo& io, Node chosen) {
    const TextBuffer& buffer = LagraTxt::Buffer();
    const TextPlacement text = buffer.placement;
    RitaText::LayoutText();
    // As the text is read: to the right, and down from the base line.
    const PointD by = PointD(chosen) - PointD(text.anchor);
    const double along = by.x * buffer.cosine + by.y * buffer.sine, down = by.y * buffer.cosine - by.x * buffer.sine;
    const PointD up = RitaText::AlignmentOffset(1) - RitaText::AlignmentOffset(7);
    const double width = RitaText::TextWidth(text.text), height = std::hypot(up.x, up.y);
    const int row = down < -height ? 2 : down > 0 ? 8 : 5;
    const int alignment = row + (along < 0 ? -1 : along > width ? 1 : 0);
    const PointD direction = PointD(text.end) - PointD(text.start);
    const auto placed = [&](Node at) {
        const OwnTextScope keep;
        RitaText::SetTextPlacement(at, text.rotated ? RivMath::RoundCoord(PointD(at) + direction) : Node(),
                                   text.rotated, text.spread, false, alignment);
        return LagraTxt::Buffer().placement;
    };
    io.labels({QStringLiteral("Återställ"), {}, {}, QStringLiteral("Placera")});
    preview(io, placed(chosen));
    const ToolInput to = YtLib::waitForButton(io, [&](Node pointer) { preview(io, placed(pointer)); });
    io.show({});
    if (to.is(ToolInput::Blue) && mapMayChange())
        store(placed(to.at));
}

} // namespace TextHant

// "Ändra": a text that stands on the map says something else.
#include "maplib/draw/RitaSymb.h"
#include "maplib/draw/RitaText.h"
#include "maplib/state/Meny.h"
#include "maplib/symbology/LagraMan.h"
#include "plan/mapedit/edit/MapChange.h"
#include "plan/mapedit/edit/ToolState.h"
#include "plan/mapedit/tools/TextHant.h"
#include "plan/mapedit/tools/TextWork.h"

using namespace TextHant;

namespace {

// With new words, and the point that it is held by where it was.
void layOut(MapText& text) {
    const TextPlacement p = text.placement;
    if (!p.bent)
        RitaText::SetTextPlacement(text, p.start, p.end, p.rotated, p.spread, false, p.alignment);
}

// Another point to hold it by, without moving it.
void holdBy(MapText& text, int alignment) {
    TextPlacement& p = text.placement;
    if (p.bent || p.alignment == alignment)
        return;
    RitaText::LayoutText(text);
    const PointD by = RitaText::AlignmentOffset(text, alignment);
    for (Node* node : {&p.start, &p.end})
        if (*node)
            *node = RivMath::RoundCoord(PointD(*node) + by);
    p.alignment = alignment;
}

} // namespace

bool TextHant::ChangeText(int code, bool symbols) {
    const ToolState::Lettering& lettering = toolState().lettering(symbols);
    TextRef& ref = toolState().current.text;
    if (!mapStore().find(ref) || lettering.text.isEmpty() ||
        (symbols && !RitaSymb::CheckSymbolString(code, lettering.text)) || !mapMayChange())
        return false;
    MapText text = textOf(ref);
    const bool recodes = text.code != code, several = mapStore().find(ref.group)->placements.size() > 1;
    const bool says = text.placement.text != lettering.text;
    const bool alone = recodes && movesAlone(ref);
    const bool others = several && !alone && says &&
                        Meny::AskYesNo(QStringLiteral("Fler texter med samma registertext finns. Ska alla ändras"));
    const bool ownName =
        several && !alone && says && !others && Meny::AskYesNo(QStringLiteral("Ska texten ha egen registertext"));

    Box changed = extentOf(text);
    holdBy(text, lettering.alignment);
    text.placement.text = lettering.text.left(LagraTxt::maxText);
    const TManerDef* definition = LagraMan::GetDefinition(typeOf(symbols), code);
    if (!symbols && definition && definition->StylePrefix)
        text.placement.style = lettering.style();
    layOut(text);
    MapEdit edit;
    TextGroup* group = edit.change(ref.group);
    if (!group || !placementIn(*group, ref.placement)) // gone, while the user was asked
        return false;
    group->name = lettering.group.left(LagraTxt::maxGroupText);
    setRecord(*group, lettering.record);
    *placementIn(*group, ref.placement) = text.placement;
    if (others)
        for (TextPlacement& place : group->placements) {
            MapText other{text.code, symbols, place};
            RitaText::MeasureText(other, changed);
            other.placement.text = text.placement.text;
            other.placement.style = text.placement.style;
            layOut(other);
            place = other.placement;
        }
    TextRef now = ref;
    if (recodes || ownName)
        recode(edit, now, code, alone || ownName);
    for (const TextPlacement& place : edit.find(now.group)->placements)
        RitaText::MeasureText(typeOf(symbols), code, place, changed);
    if (!change(edit, changed))
        return false;
    ref = now;
    return true;
}

void TextHant::NameText() {
    if (!mapStore().find(toolState().current.text) || !mapMayChange())
        return;
    MapEdit edit;
    edit.change(toolState().current.text.group)->name = toolState().lettering(false).group.left(LagraTxt::maxGroupText);
    carryOut(edit);
}

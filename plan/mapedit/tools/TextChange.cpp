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

// The buffer's text as it is laid out now, with the point that it is held by where it was.
void storeText() {
    const TextPlacement text = LagraTxt::Buffer().placement;
    if (!text.bent)
        RitaText::SetTextPlacement(text.start, text.end, text.rotated, text.spread, false, text.alignment);
    LagraTxt::ReplaceText(false);
    LagraTxt::StorePlacementValues();
}

// Another point to hold it by, without moving it.
void holdBy(int alignment) {
    TextPlacement& text = LagraTxt::Buffer().placement;
    if (text.bent || text.alignment == alignment)
        return;
    RitaText::LayoutText();
    const PointD by = RitaText::AlignmentOffset(alignment);
    for (Node* node : {&text.start, &text.end})
        if (*node)
            *node = RivMath::RoundCoord(PointD(*node) + by);
    text.alignment = alignment;
}

// All places of the group say what the current one says.
void changeOthers(Box& changed) {
    const TextPlacement like = LagraTxt::Buffer().placement;
    const quint32 own = LagraTxt::CurrentPlacement()->id;
    for (bool more = LagraTxt::FirstPlacement(); more; more = LagraTxt::NextPlacement()) {
        RitaText::MeasureText(changed);
        LagraTxt::Buffer().placement.text = like.text;
        LagraTxt::Buffer().placement.style = like.style;
        storeText();
        RitaText::MeasureText(changed);
    }
    for (bool more = LagraTxt::FirstPlacement(); more && LagraTxt::CurrentPlacement()->id != own;)
        more = LagraTxt::NextPlacement();
}

} // namespace

bool TextHant::ChangeText(int code, bool symbols) {
    const SymbolModeScope mode(symbols);
    const ToolState::Lettering& lettering = toolState().lettering(symbols);
    if (!LagraTxt::CurrentPlacement() || lettering.text.isEmpty() ||
        (symbols && !RitaSymb::CheckSymbolString(code, lettering.text)) || !mapMayChange())
        return false;
    LagraTxt::LoadPlacement();
    Box changed;
    RitaText::MeasureText(changed);
    TextBuffer& buffer = LagraTxt::Buffer();
    const QString before = buffer.placement.text;
    holdBy(lettering.alignment);
    LagraTxt::SetPlacementText(lettering.text);
    const TManerDef* definition = LagraMan::GetDefinition(typeOf(symbols), code);
    if (!symbols && definition && definition->StylePrefix)
        buffer.placement.style = lettering.style();
    LagraTxt::SetGroupText(lettering.group);
    buffer.attributes = lettering.record;
    LagraTxt::ReplaceGroupText();
    storeText();
    RitaText::ChangeTextCode(code, false, true);
    RitaText::MeasureText(changed);
    if (LagraTxt::CountPlacements() > 1 && buffer.placement.text != before) {
        if (Meny::AskYesNo(QStringLiteral("Fler texter med samma registertext finns. Ska alla ändras")))
            changeOthers(changed);
        else if (Meny::AskYesNo(QStringLiteral("Ska texten ha egen registertext")))
            LagraTxt::LeaveGroup();
    }
    redraw(changed);
    return true;
}

void TextHant::NameText() {
    if (!LagraTxt::CurrentGroup() || !mapMayChange())
        return;
    LagraTxt::SetGroupText(toolState().lettering(false).group);
    LagraTxt::ReplaceGroupText();
}

#include "maplib/definitions/LagraKod.h"
#include "maplib/draw/Grafikli.h"
#include "maplib/draw/RitaSymb.h"
#include "maplib/draw/RitaText.h"
#include "maplib/draw/StateScope.h"
#include "maplib/state/Meny.h"
#include "maplib/state/RivData.h"
#include "maplib/store/MapStore.h"
#include "maplib/symbology/LagraMan.h"
#include "platform/base/Text.h"

#include <cmath>

namespace RitaText {
namespace {

void drawLabelOf(const AttributeRecords& records, ObjectType type, int code, bool draw) {
    const auto label = LagraKod::LabelOf(records, type, code);
    if (!label)
        return;
    const Grafikli::Scope keep; // holds the refresh back as well
    Grafikli::state().refreshAtOnce = false;
    Grafikli::SetPenMode(draw ? 1 : 0);
    DrawLabel(label->text, label->style, label->at);
}

} // namespace

MapText LabelText(const QString& label, const AttributeStyle& style) {
    MapText text;
    text.placement.text = label;
    text.placement.style = LetterStyle{quint8(style[0] & ~LabelFlag::Shown), style[1]};
    text.placement.alignment = 5;
    return text;
}

bool DrawLabel(const QString& label, const AttributeStyle& style, Node at) {
    if (style[0] >= LabelFlag::Hidden)
        return false;
    const double height = style[1] / 10.0 / RivData::UnitMm();
    MapText whole = LabelText(label, style);
    whole.placement.start = whole.placement.end = whole.placement.anchor = at;
    if (!TextInView(whole))
        return false;
    const auto draw = [&](const QString& text, Node place) {
        MapText part = LabelText(text, style);
        part.placement.start = part.placement.end = place;
        DrawText(part, place);
    };
    draw(label, at);
    if (style[2] <= 32 || style[3] <= 32)
        return true;
    const double width = TextWidth(whole, label);
    QByteArray second;
    for (int i = 3; i < 7 && style[size_t(i)] != 0; ++i)
        second += char(style[size_t(i)]);
    const QString separator = Text::decode(QByteArray(1, char(style[2])));
    if (style[2] == '/') {
        const QString rest = separator + Text::decode(second);
        draw(rest, {at.x + int(TextWidth(whole, rest)) / 2 + int(width) / 2, at.y});
    } else {
        constexpr double under = 0.1; // mm: an underscore has its stroke below its own line
        const double down = style[2] == '_' ? under / RivData::UnitMm() : 0.7 * height;
        draw(separator, {at.x, at.y + int(down)});
        draw(Text::decode(second), {at.x, at.y + int(1.4 * height)});
    }
    return true;
}

void DrawAreaLabels(bool plain) {
    if (RivData::map().display.attributeLabels != 1)
        return;
    const StateScope<RitaText::state> keep;
    state().plain = plain;
    for (int code = 0; code < Codes::of(ObjectType::Area); ++code)
        if (LagraKod::DefinitionOfCode(ObjectType::Area, code) >= 0)
            for (const Area& area : mapStore().areas(code))
                drawLabelOf(area.attributes, ObjectType::Area, code, true);
}

} // namespace RitaText

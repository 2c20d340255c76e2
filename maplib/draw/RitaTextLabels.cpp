#include "maplib/definitions/LagraKod.h"
#include "maplib/draw/Grafikli.h"
#include "maplib/draw/RitaSymb.h"
#include "maplib/draw/RitaText.h"
#include "maplib/draw/StateScope.h"
#include "maplib/state/Meny.h"
#include "maplib/state/RivData.h"
#include "maplib/store/Lagra.h"
#include "maplib/symbology/LagraMan.h"
#include "platform/base/Text.h"

#include <cmath>

namespace RitaText {
namespace {

// An own style is for codes that ask for one.
void fitStyle(int code) {
    TextBuffer& text = LagraTxt::Buffer();
    const ObjectType type = text.symbols ? ObjectType::Symbol : ObjectType::Text;
    const TManerDef* definition = LagraMan::GetDefinition(type, code);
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

void drawCurrent(int mode) {
    Grafikli::SetPenMode(mode);
    DrawText(LagraTxt::Buffer().placement.start);
    Grafikli::SetPenMode(1);
}

void placeAgain() {
    const TextPlacement p = LagraTxt::Buffer().placement;
    SetTextPlacement(p.start, p.end, p.rotated, p.spread, p.bent, p.alignment);
}

void recodeGroup(int code, bool redraw) {
    auto everyPlacement = [](auto visit) {
        for (bool more = LagraTxt::FirstPlacement(); more; more = LagraTxt::NextPlacement())
            visit();
    };
    if (redraw)
        everyPlacement([] {
            LayoutText();
            drawCurrent(0);
        });
    LagraTxt::MoveGroupToCode(code);
    LagraTxt::Buffer().code = code;
    everyPlacement([&] {
        LagraTxt::Buffer().code = code;
        fitStyle(code);
        LagraTxt::ReplaceText(false);
        placeAgain();
        if (redraw)
            drawCurrent(1);
        LagraTxt::StorePlacementValues();
    });
}

void recodePlacement(int code, bool redraw) {
    TextBuffer& text = LagraTxt::Buffer();
    if (redraw) {
        LayoutText();
        drawCurrent(0);
    }
    TextPlacement placement = text.placement;
    LagraTxt::DeletePlacement();
    text.code = code;
    text.placement = std::move(placement);
    text.placement.bent = text.placement.bent && !text.placement.bend.empty();
    fitStyle(code);
    placeAgain();
    text.newGroup = true;
    LagraTxt::NewText();
    if (redraw)
        drawCurrent(1);
    LagraTxt::StorePlacementValues();
}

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

void SetLabelText(const QString& label, const AttributeStyle& style) {
    TextBuffer& text = LagraTxt::Buffer();
    text.symbols = false;
    text.code = 0;
    text.letterSpacing = 0;
    text.placement = {};
    text.placement.text = label;
    text.placement.style = LetterStyle{quint8(style[0] & ~2), style[1]};
    text.placement.alignment = 5;
}

bool DrawLabel(const QString& label, const AttributeStyle& style, Node at) {
    if (style[0] >= 32)
        return false;
    const StateScope<LagraTxt::Buffer> keep;
    const double height = style[1] / 10.0 / RivData::UnitMm();
    SetLabelText(label, style);
    LagraTxt::Buffer().placement.start = LagraTxt::Buffer().placement.end = LagraTxt::Buffer().placement.anchor = at;
    if (!TextInView())
        return false;
    auto draw = [&](const QString& text, Node place) {
        SetLabelText(text, style);
        LagraTxt::Buffer().placement.start = LagraTxt::Buffer().placement.end = place;
        DrawTextBody(place);
    };
    draw(label, at);
    if (style[2] <= 32 || style[3] <= 32)
        return true;
    const double width = TextWidth(label);
    QByteArray second;
    for (int i = 3; i < 7 && style[size_t(i)] != 0; ++i)
        second += char(style[size_t(i)]);
    const QString separator = Text::decode(QByteArray(1, char(style[2])));
    if (style[2] == '/') {
        const QString rest = separator + Text::decode(second);
        draw(rest, {at.x + int(TextWidth(rest)) / 2 + int(width) / 2, at.y});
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

void ChangeTextCode(int code, bool redraw, bool ask) {
    const TextBuffer& text = LagraTxt::Buffer();
    if (text.code == code)
        return;
    const bool one = LagraTxt::CountPlacements() > 1 && ask &&
                     !Meny::AskYesNo(QStringLiteral("Fler texter finns. Ska alla koder ändras"));
    if (one)
        recodePlacement(code, redraw);
    else
        recodeGroup(code, redraw);
}

bool ReplaceCurrentText(const QString& first, const QString& second, bool redraw) {
    TextBuffer& text = LagraTxt::Buffer();
    QString now = second;
    if (text.symbols) {
        bool numbers = false, both = false;
        const int before = first.trimmed().toInt(&numbers), after = second.trimmed().toInt(&both);
        now = text.placement.text;
        if (!numbers || !both || !RitaSymb::ReplaceSymbolNumber(text.code, now, before, after))
            return false;
    }
    if (redraw) {
        LayoutText();
        drawCurrent(0);
    }
    LagraTxt::SetPlacementText(now);
    if (LagraTxt::GetPlacementText().isEmpty()) {
        LagraTxt::DeletePlacement();
        return true;
    }
    LagraTxt::ReplaceText(false);
    if (redraw) {
        LayoutText();
        drawCurrent(1);
    }
    return false;
}

void AddText(int code, const NewTextStyle& style, Node start, Node end, bool draw, const QString& string) {
    const SymbolModeScope texts(false);
    TextBuffer& text = LagraTxt::Buffer();
    text.code = code;
    text.placement = {};
    text.placement.text = string.left(LagraTxt::maxText);
    const TManerDef* definition = LagraMan::GetDefinition(ObjectType::Text, code);
    if (definition && definition->StylePrefix)
        text.placement.style =
            LetterStyle{quint8((style.italic ? 1 : 0) + (style.bold ? 4 : 0) + (style.underline ? 8 : 0)),
                        quint8(std::clamp(style.tenthsOfMm, 0, 255))};
    text.groupText.clear();
    text.newGroup = true;
    SetTextPlacement(start, end, bool(end), false, false, 7);
    if (draw)
        DrawText(start);
    LagraTxt::NewText();
}

} // namespace RitaText

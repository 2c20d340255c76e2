#include "maplib/definitions/DefFiler.h"
#include "maplib/draw/DrawFonts.h"
#include "maplib/draw/Grafikli.h"
#include "maplib/draw/RitaSymb.h"
#include "maplib/draw/RitaText.h"
#include "maplib/draw/TextLook.h"
#include "maplib/state/RivData.h"
#include "maplib/store/MapStore.h"
#include "maplib/symbology/LagraMan.h"
#include "platform/base/Text.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>

namespace RitaText {

State& state() {
    thread_local State only;
    return only;
}

namespace {

Text::CodePage letterPage() {
    return DefFiler::LetterFont().ansi ? Text::CodePage::Ansi1252 : Text::CodePage::Oem850;
}

bool oemLetters() {
    return !DefFiler::LetterFont().ansi;
}

// The letter's place in the font and width tables. What the code page lacks is shown as '*'.
int codeOf(char32_t letter) {
    if (letter < 128)
        return int(letter);
    const QByteArray byte =
        letter > 0xffff ? QByteArray() : Text::encode(QString(QChar(char16_t(letter))), letterPage(), '*');
    return byte.isEmpty() ? 42 : uchar(byte[0]);
}

// Special letters of the older font, by their code, and how files write them.
struct SpecialLetter {
    uchar code;
    const char* text;
};
constexpr SpecialLetter specialLetters[] = {{193, "A_'&"}, {225, "a_+&"}, {170, "S_w&"}, {186, "s_v&"},
                                            {169, "_p&"},  {185, "_q&"},  {200, "C_w&"}, {232, "c_v&"},
                                            {175, "_r&"},  {191, "_s&"},  {187, "_t&"},  {171, "_u&"},
                                            {172, "Z_w&"}, {188, "z_v&"}, {209, "N_'&"}, {241, "n_+&"}};

double glyphWidth(const Nodes& glyph, bool withMoves) {
    int width = 0;
    for (const Node& node : glyph) {
        const int command = std::abs(node.x) / 1000;
        if (withMoves || command != 1)
            width = std::max(width, node.x % 1000);
    }
    return width;
}

PointD turned(const MapText& text, double x, double y) {
    if (!text.placement.rotated)
        return {x, y};
    return {x * text.cosine - y * text.sine, x * text.sine + y * text.cosine};
}

} // namespace

int strokeHeight() {
    const int height = DefFiler::LetterFont().referenceHeight;
    return height > 0 ? height : 100;
}

const Nodes& strokesOf(char32_t letter) {
    return DefFiler::LetterFont().glyphs[size_t(codeOf(letter))];
}

bool isSpecialLetter(char32_t letter) {
    if (!oemLetters())
        return false;
    const int code = codeOf(letter);
    return std::any_of(std::begin(specialLetters), std::end(specialLetters),
                       [code](const SpecialLetter& s) { return s.code == code; });
}

// Threads that draw one map would all count the references to its font's name: each has a copy.
static const QString& ownName(const LetterWidths& tables, size_t font) {
    thread_local std::array<QString, std::tuple_size_v<decltype(tables.fontNames)>> names;
    const QString& shared = tables.fontNames[font];
    if (names[font] != shared)
        names[font] = QString(shared.constData(), shared.size());
    return names[font];
}

Look::Look(const MapText& text) {
    definition = LagraMan::GetDefinition(ObjectType::Text, text.code);
    if (!definition) {
        static const TManerDef plain(ObjectType::Text);
        definition = &plain;
    }
    italic = definition->Italic;
    bold = definition->Bold;
    underline = definition->Underline;
    heightMm = definition->Height;
    if (const auto& own = text.placement.style) {
        italic = own->flags & 1;
        bold = own->flags & 4;
        underline = own->flags & 8;
        heightMm = own->height / 10.0;
    }
    heightMm *= LagraTxt::Modes().heightFactor;
    height = heightMm / RivData::UnitMm();
    unit = height / strokeHeight();
    const QChar number = definition->Font.isEmpty() ? u'0' : definition->Font[0];
    font = number >= u'0' && number <= u'9' ? number.unicode() - u'0' : 0;
    const LetterWidths& tables = LagraTxt::Widths();
    if (!state().keepCodes)
        fontName = ownName(tables, size_t(font));
    widths = &tables.fonts[size_t(font)][(italic ? 1 : 0) + (bold ? 2 : 0)].widths;
}

Letters Look::letters(const QString& text) const {
    Letters result;
    const bool codes = !oemLetters() && !fontName.isEmpty();
    for (qsizetype i = 0; i < text.size(); ++i) {
        if (codes && text[i] == u'(' && i + 1 < text.size() && text[i + 1] == u']') {
            qsizetype end = i + 2;
            quint32 code = 0;
            while (end < text.size() && end < i + 8 && text[end] >= u'0' && text[end] <= u'9')
                code = code * 10 + (text[end++].unicode() - u'0');
            const qsizetype digits = end - i - 2;
            if (digits >= 2 && digits <= 5 && code > 0 && code <= 0xffff && end < text.size() && text[end] == u')') {
                if (code >= 128 && code < 160)
                    code = LagraTxt::SpecialCharacters()[code - 128];
                result.text += char32_t(code);
                result.byCode = true;
                i = end;
                continue;
            }
        }
        result.text += char32_t(text[i].unicode());
    }
    return result;
}

double Look::advance(char32_t letter, bool byCode) const {
    const bool fromFile = !fontName.isEmpty();
    auto measured = [&] {
        return DrawFonts::width({fontName, italic, bold}, QString::fromUcs4(&letter, 1)) * DrawFonts::emOfHeight *
               height;
    };
    if (byCode && fromFile)
        return measured();
    const int code = codeOf(letter);
    if ((*widths)[size_t(code)] != 0 && (*widths)[0] != 0)
        return height * (*widths)[size_t(code)] / (*widths)[0];
    const Nodes& glyph = DefFiler::LetterFont().glyphs[size_t(code)];
    if (glyph.empty() && fromFile)
        return measured();
    return std::max(glyph.empty() ? 1 : glyph.back().x % 1000, 1) * unit;
}

double Look::firstLineWidth(const Letters& letters, size_t from) const {
    double sum = 0;
    size_t i = from;
    for (; i < letters.text.size() && !ends(letters.text[i]); ++i) {
        const char32_t letter = letters.text[i];
        const int code = codeOf(letter);
        const bool last = i + 1 == letters.text.size();
        const Nodes& glyph = DefFiler::LetterFont().glyphs[size_t(code)];
        if (letters.byCode || ((*widths)[size_t(code)] != 0 && (*widths)[0] != 0) || glyph.empty())
            sum += advance(letter, letters.byCode);
        else
            sum += glyphWidth(glyph, !last) * unit;
    }
    return std::max(sum, leastWidth);
}

// ---- layout ----

double TextWidth(const MapText& text, const QString& words) {
    if (text.symbols)
        return RitaSymb::SymbolStringWidth(text, words);
    if (words.isEmpty())
        return leastWidth;
    const Look look(text);
    return look.firstLineWidth(look.letters(words));
}

int LetterCount(const MapText& text, const QString& words) {
    return text.symbols ? 0 : int(Look(text).letters(words).text.size());
}

// From the start of the base line to the alignment point, for an unturned text.
PointD alignmentPoint(const MapText& text, int alignment) {
    if (alignment < 1 || alignment > 9)
        alignment = 7;
    const int column = (alignment - 1) % 3, row = (alignment - 1) / 3;
    double width = 0, height = 0;
    if (column > 0) {
        width = TextWidth(text, text.placement.text);
        if (!text.symbols && text.letterSpacing > 0)
            width += std::max(LetterCount(text, text.placement.text) - 1, 0) * text.letterSpacing;
    }
    if (row < 2)
        height = text.symbols ? RitaSymb::SymbolStringHeight(text, text.placement.text) : Look(text).height;
    return {width * column / 2, -height * (2 - row) / 2};
}

PointD AlignmentOffset(const MapText& text, int alignment) {
    const PointD step = alignmentPoint(text, alignment) - alignmentPoint(text, text.placement.alignment);
    return turned(text, step.x, step.y);
}

Node ShiftByAlignment(const MapText& text, Node point) {
    const PointD own = alignmentPoint(text, text.placement.alignment);
    return RivMath::RoundCoord(PointD(point) - turned(text, own.x, own.y));
}

void SetTextPlacement(MapText& text, Node start, Node end, bool rotated, bool spread, bool bent, int alignment) {
    TextPlacement& p = text.placement;
    p.start = start;
    p.end = end;
    p.bent = bent && !text.symbols;
    p.spread = spread && !text.symbols;
    p.rotated = rotated || p.bent || p.spread;
    p.alignment = p.bent ? 7 : alignment;
    const double width = TextWidth(text, p.text);
    if (p.rotated && !p.spread)
        p.end = RivMath::PointAlongInt(start, end, RivMath::DistanceInt(start, end), width);
    LayoutText(text);
    if (p.bent)
        return;
    p.anchor = ShiftByAlignment(text, p.start);
    if (!p.rotated)
        p.end = RivMath::RoundCoord(PointD(p.anchor.x + width, p.anchor.y));
}

void LayoutText(MapText& text) {
    TextPlacement& p = text.placement;
    text.letterSpacing = 0;
    text.cosine = 1;
    text.sine = 0;
    double length = RivMath::DistanceInt(p.start, p.end);
    if (p.bent && p.bend.size() > 1) {
        if (!p.spread)
            return; // the letters find their direction along the curve
        length = 0;
        for (size_t i = 1; i < p.bend.size(); ++i)
            length += RivMath::DistanceInt(p.bend[i - 1], p.bend[i]);
        if (length == 0)
            return;
    } else if (length == 0) {
        p.rotated = p.spread = false;
    }
    if (p.spread) {
        const double width = TextWidth(text, p.text);
        const int letters = LetterCount(text, p.text);
        if (length > width && letters > 1)
            text.letterSpacing = (length - width) / (letters - 1);
    }
    if (p.rotated) {
        text.cosine = (double(p.end.x) - p.start.x) / length;
        text.sine = (double(p.end.y) - p.start.y) / length;
    }
}

bool TextInView(const MapText& text) {
    const TextPlacement& p = text.placement;
    Box box;
    for (Node node : {p.start, p.end, p.anchor})
        box.add(node);
    if (p.bent)
        for (Node node : p.bend)
            box.add(node);
    double reach = 0;
    if (text.symbols) {
        reach = RitaSymb::SymbolStringWidth(text, p.text) + RitaSymb::SymbolStringHeight(text, p.text);
    } else { // no letter is wider than one and a half of its height
        const Look look(text);
        reach = 1.5 * look.height * double(p.text.size() + 2) + look.definition->FrameSize / RivData::UnitMm();
    }
    const Node margin = RivMath::RoundCoord(PointD(reach, reach));
    return Grafikli::InView(Box{box.x0 - margin.x, box.y0 - margin.y, box.x1 + margin.x, box.y1 + margin.y});
}

void SetTextRenderMode(bool smallInFull, bool keepCodes) {
    state().smallInFull = smallInFull;
    state().keepCodes = keepCodes;
}

void ConvertSpecialLetters(QString& text, bool toLetters) {
    if (!oemLetters() || LagraTxt::Modes().attributeMode == 2)
        return;
    for (const SpecialLetter& special : specialLetters) {
        const char byte = char(special.code);
        const QString letter = Text::decode(QByteArrayView(&byte, 1));
        const QString code = QString::fromLatin1(special.text);
        if (toLetters)
            text.replace(code, letter);
        else
            text.replace(letter, code);
    }
}

} // namespace RitaText

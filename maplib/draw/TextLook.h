// How a text looks: its style, letters and their advances. Shared by the units that lay out, draw and label
// texts.
#pragma once

#include "maplib/draw/MapText.h"
#include "maplib/geom/RivMath.h"
#include "maplib/store/LagraTxt.h"
#include "maplib/symbology/Maner.h"

#include <QString>
#include <string>

namespace RitaText {

constexpr double leastWidth = 4; // map units of any text
constexpr double lean = 0.1763;  // of italic strokes, to their height

struct Letters {
    std::u32string text;
    bool byCode = false; // some were written by their codes, which only a font file can draw
};

struct Look {
    const TManerDef* definition = nullptr;
    bool italic = false, bold = false, underline = false;
    double heightMm = 2, height = 0; // height in map units
    double unit = 1;                 // map units a unit of the stroke font
    int font = 0;
    QString fontName; // empty: strokes only
    const std::array<qint16, 256>* widths = nullptr;

    explicit Look(const MapText& text);
    Letters letters(const QString& text) const;
    bool ends(char32_t letter) const { return letter == uchar(definition->LineBreak); }
    double advance(char32_t letter, bool byCode) const; // map units
    double firstLineWidth(const Letters& letters, size_t from = 0) const;
};

// The strokes of a letter; an unknown one is drawn as an asterisk.
const Nodes& strokesOf(char32_t letter);
int strokeHeight(); // of the stroke font, in its units
bool isSpecialLetter(char32_t letter);
void chooseFrame(const TManerDef& definition, bool filled);
PointD alignmentPoint(const MapText& text, int alignment); // from the start of the base line

} // namespace RitaText

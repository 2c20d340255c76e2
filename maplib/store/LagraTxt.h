// What the map's texts share: how long they may be, the letter widths of the ten text fonts, and whether each carries
// 64 bytes of its own.
#pragma once

#include <QString>
#include <array>

// Width tables: entry 0 is the reference, the others the letter widths in its unit, by the character's code in the
// loaded letter order (code page 1252 unless MapState::oemTexts).
struct LetterStyleWidths {
    QString faceName;
    std::array<qint16, 256> widths{};
};
struct LetterWidths {
    bool loaded = false;
    std::array<std::array<LetterStyleWidths, 4>, 10> fonts; // by font number and style: plain, 1, 2, both
    std::array<QString, 10> fontNames{QStringLiteral("Arial")};
};

namespace LagraTxt {

constexpr int maxGroupText = 60, maxText = 999; // letters

struct TextModes {
    double heightFactor = 1; // of the letter font
    int attributeMode = 0;   // 2: every group carries 64 bytes (place names); kept in the map file
};
TextModes& Modes();
// Of the bytes 128..159 for the plot output.
const std::array<char16_t, 32>& SpecialCharacters();

// BOKSTBR2.TAB or BOKSTBRE.TAB from the first folder when given, else from the other.
bool LoadLetterWidths(const QString& folder, const QString& firstFolder);
const LetterWidths& Widths();

} // namespace LagraTxt

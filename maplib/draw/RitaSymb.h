// Symbol strings: map objects whose text is a row of symbol numbers such as "12 -7 12" ('-': raised above the next one,
// '|': a new line). A number names a drawing of the symbol library, or a character when the code's symbology names a
// font. RitaText lays them out as it does texts.
#pragma once

#include "maplib/draw/MapText.h"
#include "maplib/symbology/Maner.h"
#include "maplib/symbology/SymbolLibrary.h"

#include <QString>
#include <optional>

namespace RitaSymb {

struct State {
    // What is drawn: "" everything, " " symbols and frames, "M" backgrounds, "R" frames, "A", "B", "C" one part of the
    // symbols (with a second character only the outlines of its areas). With a selection the caller sets the colour.
    QString selection;
};
State& state();

inline const SymbolRecord* GetSymbol(int number) {
    return SymbolLibrary::symbol(number);
}
struct SymbolRef {
    int number = 0;
    bool raised = false;
    const SymbolRecord* record = nullptr;
};
// The next number from `position` on, which moves past it; nothing at the end or where a run is no number.
std::optional<SymbolRef> ParseSymbolNumber(const QString& text, int& position);
inline std::optional<SymbolRef> NextSymbolRef(const QString& text, int& position) {
    return ParseSymbolNumber(text, position);
}

// In the look of a string that stands on the map; map units.
double SymbolStringWidth(const MapText& text, const QString& symbols);  // their first line
double SymbolStringHeight(const MapText& text, const QString& symbols); // all lines
void DrawSymbolString(const MapText& text, Node at);
void MeasureSymbolString(const MapText& text, Box& box);
Node FirstSymbolOffset(const MapText& text, Node at);       // where its first symbol begins
void SetSymbolStyle(const TManerDef& definition, int part); // 0 the symbols' colour, 1 the background's

int LastSymbolNumber(int code);
QString SymbolName(int code, int number);
inline void SetSymbolExtNumber(int number, int value) {
    SymbolLibrary::setExternalNumber(number, value);
}
inline int ExtNumberOf(int number) {
    return SymbolLibrary::externalNumber(number);
}
inline int SymbolOfExtNumber(int value) {
    return SymbolLibrary::withExternalNumber(value);
}
// Says which symbol the library of the code lacks. A string without a number is none either.
bool CheckSymbolString(int code, const QString& text);
// True when the old number was there; a new number below 0 takes it away.
bool ReplaceSymbolNumber(int code, QString& text, int before, int after);

} // namespace RitaSymb

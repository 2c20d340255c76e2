// Symbol strings: map objects whose text is a row of symbol numbers such as "12 -7 12" ('-': raised above the next one,
// '|': a new line). A number names a drawing of the symbol library, or a character when the code's symbology names a
// font. The current symbol string is the store's text buffer, as with texts; RitaText lays both out.
#pragma once

#include "maplib/geom/Node.h"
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

double SymbolStringWidth(const QString& text);  // map units, its first line
double SymbolStringHeight(const QString& text); // map units, all lines
void DrawSymbolString(Node at);
void MeasureSymbolString(Box& box);
Node FirstSymbolOffset(Node at);                            // where the first symbol of the current string begins
void SetSymbolStyle(const TManerDef& definition, int part); // 0 the symbols' colour, 1 the background's

int LastSymbolNumber(); // of the current code
QString SymbolName(int number);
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

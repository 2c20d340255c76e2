// Symbol strings: map objects whose text is a row of symbol numbers such as "12 -7 12" ('-': raised above the next one,
// '|': a new line). A number names a drawing of the symbol library, or a character when the code's symbology names a
// font. The current symbol string is the store's text buffer, as with texts; RitaText lays both out.
//
// Library drawings count 500 units to the full symbol size, x from the symbol's origin on the base line, y downward.
#pragma once

#include "maplib/geom/Node.h"
#include "maplib/symbology/Maner.h"

#include <QString>
#include <array>
#include <optional>
#include <vector>

namespace RitaSymb {

struct SymbolPart {
    std::vector<std::vector<Nodes>> areas; // rings: the outer one first
    std::vector<Nodes> lines, dots;
    float penWidth = 0.01f; // fraction of the symbol size
};
struct SymbolRecord {
    QString name; // up to 11 characters
    std::array<SymbolPart, 3> part;
    int width = 500, height = 500;
    int extNumber = 0; // its number in exchange files, 0: the symbol's own
};

struct State {
    // What is drawn: "" everything, " " symbols and frames, "M" backgrounds, "R" frames, "A", "B", "C" one part of the
    // symbols (with a second character only the outlines of its areas). With a selection the caller sets the colour.
    QString selection;
};
State& state();

// SYM.DAT of the fonts folder when no name is given; the map's definitions load it with their fonts. False, and no
// library, when the file cannot be read.
bool LoadSymbolLibrary(bool createEmpty, const QString& fileName = {});
const SymbolRecord* GetSymbol(int number); // null when there is none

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
void SetSymbolExtNumber(int number, int value);
int ExtNumberOf(int number);
inline int GetSymbolExtNumber(int number) {
    return ExtNumberOf(number);
}
int SymbolOfExtNumber(int value); // 1 when there is none
inline int FindSymbolByExtNumber(int value) {
    return SymbolOfExtNumber(value);
}
// True when the old number was there; a new number below 0 takes it away.
bool ReplaceSymbolNumber(int code, QString& text, int before, int after);

} // namespace RitaSymb

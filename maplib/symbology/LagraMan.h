// The loaded symbology set of the current map, and its file. Every drawing, plot, export and check asks here how a code
// looks. Lookups never fail: a code without a definition has its type's default.
#pragma once

#include "maplib/symbology/Maner.h"

#include <optional>

namespace LagraMan {

// The set in use. Keep the pointer while drawing: loading another symbology makes a new set and leaves this one alone.
std::shared_ptr<TManerListor> Set();

// Reads the set of a file and of those it inherits from. The same file is read again only when it has changed. False
// with a message when a file is missing, damaged or newer than the program; the set then holds what was read before it.
bool LoadManer(const QString& fileName);
void ForgetLoadedManer(); // the next LoadManer reads its file whatever its name
bool ReadManerChain(const QString& fileName, TManerListor& set);
// Own definitions only, through a temporary file. False with a message when it could not be saved.
bool WriteManer(const QString& fileName, const TManerListor& set);

// The code's definition at level 0, else the type's default. Layouts and exports may change it in memory for a while.
TManerDef* GetDefinition(ObjectType type, int code);
QString GetDefinitionName(ObjectType type, int code);
// Clamps the code into its type's range first.
bool HasNamedDefinition(ObjectType type, int& code);
TManerDef* DefaultDefinition(ObjectType type);
void SetDefaultDefinitions(); // fresh defaults for the five types

bool PenInUse(const TManerDef& definition, int pen);
// The pen's percentage on a process colour (0..3) or film (0..19); -10 when it is not on it, -1 for no such pen.
int PenSeparation(const TManerDef& definition, int pen, int colourOrFilm, bool process);

void RebuildLevelTables(TManerListor& set); // orders and tables of a set that was built in memory

// Nothing when the nodes hold no letter.
std::optional<TTrueTypeSymbInfo> DecodeTrueTypeSymbol(const Nodes& glyph);
Nodes EncodeTrueTypeSymbol(const TTrueTypeSymbInfo& info);
int FindTrueTypePointCode(int character, const QString& fontName); // lowest point code drawn with that letter, or -1
int FindTrueTypeSymbolCode(const QString& fontName);               // lowest symbol code of that font, or -1

} // namespace LagraMan

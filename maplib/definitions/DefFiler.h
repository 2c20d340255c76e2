// The files that say how a map is set up: RIVDEF.DAT of a project (settings names, program settings, keys, menus), the
// map's KART.INI and sheet index, the stroke font. What they hold lies in the current map session.
#pragma once

#include "maplib/Codes.h"
#include "maplib/geom/Node.h"
#include "maplib/symbology/Maner.h"

#include <QString>
#include <QStringList>
#include <array>

// Letters as strokes, for texts that are turned, bent or plotted. A node's x is command * 1000 + x (with the sign of
// x): 0 line, 1 move, 3 dot; y grows downward, letters stand on y = 0.
struct StrokeFont {
    std::array<Nodes, 256> glyphs; // by character code
    int referenceHeight = 0;
    bool ansi = true; // code page 1252; false: the older file, code page 850
};

namespace DefFiler {

// Settings files that a map or its project names.
enum class Setting : char {
    Maner = 'M',
    PlotlogSvartVit = 's',
    PlotlogFarg = 'f',
    Plotlog4Film = '4',
    PlotlogFlerFilm = 'm',
    RitLista = 'R',
    Attribut = 'a'
};

struct KartIniValues {
    std::array<QString, 9> values; // by line, from "Titel=" to "Attribut="; level specs such as "P SKOG"
    QStringList locks;             // what follows "Sparr...=": "0103 L1-5", sheets and codes closed for input
};

// RIVDEF.DAT of a project's folder and the chain of folders that it names, unless this session has them as they are.
// The program folder in use always belongs to the chain, in place of a base folder that is gone or can't be read:
// projects are moved, and opened by others. False without a message when the file can't be read, after one about fonts.
bool LoadProject(const QString& folder);
QString DefinitionsFolder(); // where RIVDEF.DAT is read from when no folder is given
// False, without a message, when the file cannot be read. With fonts it also loads the stroke font and symbol library.
bool LoadRivDef(const QString& folder = {}, bool withFonts = true);
// The drawing options of now become those that RIVDEF.DAT begins with, but for the redraw modes. False after a message.
bool SaveDrawOptions();

const KartIniValues& ReadKartIni(); // of the current map; empty values when it has none
const KartIniValues& KartIni();     // as last read
// Closes the codes that the map's lock lines name for a sheet, as last read; Meny::IsCodeBlocked asks for them.
void ApplySheetLocks(int row, int column);

// The settings file of a kind: the map's own choice or the project's. With prefix the path of the file, else the level
// spec. With mapFirst both files are read again.
QString MapSettingPath(Setting kind, bool withPrefix, bool mapFirst);
inline QString ManerPath(bool withPrefix = true, bool mapFirst = true) {
    return MapSettingPath(Setting::Maner, withPrefix, mapFirst);
}
inline QString AttributePath(bool withPrefix = true, bool mapFirst = true) {
    return MapSettingPath(Setting::Attribut, withPrefix, mapFirst);
}

bool LoadManerForMap();
void LoadAttributeDefsForMap();
// The active map's sheet index, symbology and attribute definitions, unless this session has them, and what hinders its
// use. Each is read as those before it say: whether there are attributes, where letters are, what KART.INI names.
enum class Lack { Nothing, Index, OldIndex, Symbology };
Lack LoadActiveMap(bool again = false);
const StrokeFont& LetterFont();
QString FontsFolder();
// The symbols of a file, or of the one set. False after a message, and no symbols, when it is missing or damaged.
bool LoadSymbolLibrary(bool createEmpty = false, const QString& fileName = {});

// The sheet index: grid, scale, origin and projection of a map. Another map's can be read beside the open one with
// SheetIndex::read.
QString SheetIndexPath(const QString& folder, const QString& map);
bool SaveSheetIndex(); // false after a message; also for an index of an old form, which is never replaced
bool LoadSheetIndex();
bool LoadSheetIndexOf(const QString& folder, const QString& map);
void DefaultSheetIndex();

// The order in which the screen is drawn, and which codes stand in it.
struct DrawListView {
    std::shared_ptr<const TManerListor> set; // keeps the definitions while they are drawn
    const ManerOrder* entries = nullptr;
    std::array<std::array<bool, 400>, Codes::types> listed{};
};
DrawListView DrawList();

} // namespace DefFiler

// The keys of plot settings files. One table says of each key where it belongs, what values it takes and when it is
// written; reading, writing and checking follow it.
//
//     #FORMAT ;
//     UTFORMAT: PostScript_Farg  MaxKoord: 100000
//     #KARTA ;
//     BASKAT: %ACTBASKAT%  FILVAL: '*'  Skala: 10000
//     #UTKORNING ;
//     KapRekt: M  TillFil: J 'PLOTFILE'  STARTDIREKT:
#pragma once

#include "rivycmd/cmd/KommTolk.h"
#include "rivycmd/plot/AnvParaType.h"

#include <variant>
#include <vector>

// One value of a key: where it is kept and what it may be.
struct PlotValue {
    using Place = std::variant<bool*, double*, int*, QString*, Cmyk*>;
    Place (*place)(AnvParaType& para);
    double min = 0, max = 0; // of numbers
    // Of a whole number that stands for a word: the words from 0 on. Their first letters are enough.
    QStringList words = {};
};

struct PlotKey {
    QString name; // as written; read in any case
    char section; // f format, l layout, o fonts, k map, u output
    // Bits of the output formats that the key is written for (1 << AnvParaType::Format); 0: it is only read.
    unsigned formats;
    std::vector<PlotValue> values = {};
    // The key can be off: "N" instead of the first value, or before it as it is written ("N0").
    bool* (*on)(AnvParaType& para) = nullptr;
    bool fewer = false; // the line may end before the last value
    // Keys that follow no rule do it themselves.
    SettingsHooks::Value (*read)(AnvParaType& para, const QString& value, int number) = nullptr;
    QString (*write)(const AnvParaType& para) = nullptr; // the item, or "" for none
};

namespace PlotKomm {

const std::vector<PlotKey>& Keys();
const PlotKey* FindKey(const QString& name);

// Value `number` (from 1) of a key. Not ok: no such key, or not a value for it.
SettingsHooks::Value HandlePlotKey(AnvParaType& para, const QString& key, const QString& value, int number);
QStringList WritePlotSection(const AnvParaType& para, char section);
// "PostScript Färg", "Ram Kryss", "4 nya fonter" for the sections f, l and o; "-" when there is nothing to say.
QString DescribePlotSettings(const AnvParaType& para, char section);
// The scales of the map that is loaded, until the file gives others.
void LoadMapSettings(AnvParaType& para);

} // namespace PlotKomm

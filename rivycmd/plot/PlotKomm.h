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

#include "rivycmd/cmd/SettingsKey.h"
#include "rivycmd/plot/AnvParaType.h"

namespace PlotKomm {

// In the sections f format, l layout, o fonts, k map and u output.
const std::vector<SettingsKey<AnvParaType>>& Keys();

// Value `number` (from 1) of a key. Not ok: no such key, or not a value for it.
SettingsHooks::Value HandlePlotKey(AnvParaType& para, const QString& key, const QString& value, int number);
QStringList WritePlotSection(const AnvParaType& para, char section);
// "PostScript Färg", "Ram Kryss", "4 nya fonter" for the sections f, l and o; "-" when there is nothing to say.
QString DescribePlotSettings(const AnvParaType& para, char section);
QString PlotLogKind(const AnvParaType& para); // of its settings files: "Mf" when the plot is in colours
QString PlotLog(const AnvParaType& para);     // its spec, the map's own where the settings name none
// The scales of the map that is loaded, until the file gives others.
void LoadMapSettings(AnvParaType& para);

} // namespace PlotKomm

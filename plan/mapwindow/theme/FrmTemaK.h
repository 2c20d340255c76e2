// Theme maps: every stand of the property takes the colour of its land use, its measure or its budget, a few letters
// beside its number, patterns over it, and the legend that belongs to the theme. A stand is coloured by moving its map
// areas to an area code. Works on the open map; nothing is drawn, and the map is not saved.
#pragma once

#include "plan/data/property/PlanSession.h"

struct Avd;

namespace FrmTemaK {

enum Theme { BlackAndWhite, LandUse, Measure, Budget };

struct Wanted {
    int theme = LandUse;
    bool legend = true, layers = true, patterns = true; // layers: of seed trees and undergrowth
    QString labelField;                                 // of the stand register; empty: no letters
};

// Colours, letters and patterns. False when the user stopped it: the stands already done keep their new colours.
bool CreateThemeMap(const Wanted& wanted, TDataModule1& plan);
int ThemeColourCode(int theme, const Avd& stand);
int BudgetColourCode(const Avd& stand);

void FillLegendTexts(TDataModule1& plan); // texts of the map that show something of the property
// Takes all legends of themes from the map and draws one. Without a name, or a file of it, none.
void ShowLegend(const QString& name, TDataModule1& plan);
QString LegendOf(int theme);

// "Ägoslags- och åtgärds-kartor". False when the user cancels.
bool ShowThemeMapDialog(TDataModule1& plan);

} // namespace FrmTemaK

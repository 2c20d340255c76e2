// Theme maps of one's own: a list of stored selections, each with a colour and a title for the legend. Kept in the
// property's folder as NAME.TEM, a row a line: "Gallring ; (Areal > 5) ; Gallra nu ; 92".
#pragma once

#include "plan/data/property/PlanSession.h"

#include <optional>

class LongRun;

namespace FplDefTe {

struct Row {
    QString selection, condition, title;
    std::optional<int> areaCode; // none: the row stands in the legend but colours nothing
};

// A condition may hold ";", a title may not.
Row rowOf(const QString& line);
QString lineOf(const Row& row);

// TEMA.LEG, one swatch a row, larger with the property's size for legends (0 to 4). A placement that it has stays.
// The reason when it can't be written.
QString WriteThemeLegend(const std::vector<Row>& rows, int size, const QString& file);
// Every stand takes the plain colour, then each row's stands theirs: the last row that has a stand gives its colour. A
// selection that can't be read is passed over. False when the user stopped it.
// `wrong` gets the selections that can't be used.
bool colourStands(const std::vector<Row>& rows, TDataModule1& plan, LongRun& run, QStringList* wrong = nullptr);

// "Definiera temakarta". Says so when no property is open.
void ShowDefineThemeMap();

} // namespace FplDefTe

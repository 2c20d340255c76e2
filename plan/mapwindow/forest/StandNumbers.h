// The stands' numbers and keys in the open map, changed for all stands at once. Nothing is drawn.
#pragma once

#include <QString>

namespace StandNumbers {

struct Font {
    double millimetres = 5;
    bool bold = false, italic = false, underline = false;
};
Font CurrentFont();             // of the first stand number that is shown
void SetFont(const Font& font); // all labels of areas; heights from 0.1 to 25.5 mm

void MoveHalfALetter(); // north-east, as older maps need it once

// The areas come to belong to the property whose keys begin so: IDTYP, REGION, FASTID and UPPDRAG.
void Relink(const QString& propertyHead);
void NumberGreenPlan(); // stands of a "Grön plan" that are named by a letter get its number

} // namespace StandNumbers

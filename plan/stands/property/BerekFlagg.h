// Writes the settings that a property keeps packed in its text BEREKFLAGG, one base-36 digit at each place.
// kvstod2/calc/PropertySettings.h reads them.
#pragma once

#include "kvstod2/calc/PropertySettings.h"

#include <QString>

namespace BerekFlagg {

// Places count from 1.
enum Place {
    SpeciesColours = 1,
    YoungStep = 15,
    OldStep = 16,
    BreakAge = 17,
    HighestAge = 18 /* and 19 */,
    ThemeLegend = 27
};
constexpr int length = 54;

QString with(const QString& flags, int place, int value); // 0 to 35, others are brought within
QString withAgeClasses(const QString& flags, const PropertySettings::AgeClasses& classes);
// All 54 places, as a saved property has them.
QString complete(const QString& flags, int speciesColours);

} // namespace BerekFlagg

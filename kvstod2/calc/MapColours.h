// Which of the map's area codes (common/MapAreaCodes.h) a stand has in each theme, and what a legend calls them.
#pragma once

#include "kvstod2/calc/StandCalculation.h"
#include <QString>

namespace MapColours {

// MAPAGOKOD, MAPATGKOD, MAPRASTERKOD, Adellovskogsraster and LovDominansRaster of a stand whose other figures stand.
void set(Avd& stand, const StandCalculation::Facts& facts, const StandCalculation::Context& context);

// The legend's name for a land-use colour: "Gran, 41-80 år", "Kalmark", "Åkermark".
QString landUseName(int code, const StandCalculation::Context& context);

} // namespace MapColours

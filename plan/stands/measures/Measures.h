// What the stand window says of a stand's four planned measures and its description codes, and what clearing one does
// to those after it. Slots and codes are counted from 0.
#pragma once

#include "common/records/Avd.h"

namespace Measures {

constexpr int slots = 4;

QString areaText(const Avd& stand, int slot); // "3,1" hectares; nothing without a measure
// When it is to be done: a year where the property's priorities are years, else "Inom 5 år".
QString timingText(const Avd& stand, int slot, bool years, int planYear);

bool isEmptyFrom(const Avd& stand, int slot); // nothing is planned there or later
void clearFrom(Avd& stand, int slot);
void takeOut(Avd& stand, int slot); // those after it move up
// What a measure earns, costs and yields goes with its code, or another one would have it by its own unit.
void clearEconomy(Avd& stand, int slot);
void clearOldEconomy(Avd& stand, const Avd& before); // of measures that have got another code since
bool isDescribedFrom(const Avd& stand, int code);
void clearDescriptionsFrom(Avd& stand, int code);

} // namespace Measures

// The legends that belong to a calculated property: AGOSLAG.LEG, ATGARD.LEG and BUDGET.LEG in its folder, drawing files
// in millimetres from the placement's corner. A first line that places the legend on the map stays.
#pragma once

#include "kvstod2/calc/StandCalculation.h"
#include <QString>
#include <map>
#include <set>

namespace Legends {

// LEGSIZEAGO and LEGSIZEATG as a factor: 0.6, 0.8, 1.0, 1.2, and 1.5 for the largest.
double scale(int size);

// Each colour in use once, then the patterns that lie over them (Results::patterns()). False when the file cannot be
// written, with the reason.
using Patterns = std::map<int, int>;
bool writeLandUse(const QString& folder, double scale, const std::set<int>& colours, const Patterns& patterns,
                  const StandCalculation::Context& context, QString* error = nullptr);
bool writeMeasures(const QString& folder, double scale, const std::set<int>& colours, const Patterns& patterns,
                   QString* error = nullptr);
// A measure has three colours here, by when it is due.
bool writeBudget(const QString& folder, double scale, const std::set<int>& colours, const Patterns& patterns,
                 bool byYear, QString* error = nullptr);

} // namespace Legends

// Calculates the whole open property: every stand gets its derived figures, and the property its results, check
// messages, legends and totals.
#pragma once

#include "plan/data/property/PlanSession.h"

#include <vector>

class LongRun;

// A forest stand's entered figures beside the normal ones, for the check charts.
struct CheckedStand {
    int age = 0;
    int species = 0;                         // code of the largest; 0: none given
    double volume = 0, normalVolume = 0;     // m3sk per hectare
    double wholeVolume = 0;                  // m3sk
    double diameter = 0, normalDiameter = 0; // cm
    double thinning = 0;                     // m3sk that the stand needs thinned
};

struct CalculationOutcome {
    bool complete = false; // false: the user stopped it
    std::vector<CheckedStand> stands;
};

// `selection`: only the stands that the register's filter lets through; areas are then left alone.
//
// A run that is stopped leaves the stands as they were and the property uncalculated, with the results of the stands
// done so far. Throws RegisterError after a failure; then everything is as it was.
CalculationOutcome BeraknaFastighet(TDataModule1& plan, bool selection, LongRun& run);

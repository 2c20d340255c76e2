// All that figures are calculated from, at one moment. A value: a run keeps its own, whatever is written in registers
// and windows meanwhile.
#pragma once

#include "common/records/Fast.h"
#include "kvstod2/calc/StandCalculation.h"

#include <memory>

struct CalculationBasis {
    Fast property;                                      // the plan year's row, as stored
    std::shared_ptr<const HelpRegisters::Tables> codes; // never null

    StandCalculation::Context context() const { return {property, *codes, {}}; } // good while this lives
    void calculate(Avd& stand) const { StandCalculation::calculate(stand, context()); }
};

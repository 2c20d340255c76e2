// The property's other values: land that is no forest, and what the owner has entered as value types.
#pragma once

#include "plan/data/property/PlanSession.h"
#include "plan/valuation/engine/YearStore.h"

namespace MVLuse {
// From the calculated results (RESULTAT); nothing where there are none.
void ReportLanduse(TDataModule1& plan, ResultRows& rows);
// False: since the calculation land has got another use or area.
bool landIsAsCalculated(TDataModule1& plan);
// From the register ASSETS: those with an area or a fixed value.
void ReportAsset(TDataModule1& plan, ResultRows& rows);
} // namespace MVLuse

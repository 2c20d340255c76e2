// Brings the open property's plan forward into a new plan year: a stand register and a property row of its own. The
// current year keeps its stands.
#pragma once

#include "plan/data/property/PlanSession.h"

class LongRun;

// The day that the plan's figures hold for, `years` later.
QDate FramskrivenTill(TDataModule1& plan, int years);

// Only the stands that the register shows are brought forward. `shiftPeriods`: measures timed by period come nearer
// too. An existing plan of the new year is replaced. False when the user stopped it; throws RegisterError after a
// failure. Both leave every register as it was.
bool SkrivFramFastighet(TDataModule1& plan, int years, bool shiftPeriods, LongRun& run);

// "Framskrivning". The year to go on with, 0 for the current one.
int VisaFramskrivning();

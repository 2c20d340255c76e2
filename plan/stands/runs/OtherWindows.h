#pragma once

#include "plan/data/property/PlanSession.h"

// True after a message when a further window shows the property's plan of this year: its stand register cannot be
// replaced under that window.
bool OppenIAnnatFonster(const TDataModule1& plan, const QString& year);

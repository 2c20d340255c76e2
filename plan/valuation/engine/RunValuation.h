// One press of "Beräkna": the chosen management template and price list, the run with its progress, and the logs.
#pragma once

#include "plan/valuation/data/ExchangeTemplate.h"
#include "plan/valuation/data/ValuationSettings.h"

#include <QStringList>

struct ValuationLogs {
    bool growthModel = false; // vaxtmod.log
    bool details = false;     // what is done with each stand, in mirvas.log
};
struct ValuationOutcome {
    bool stored = false;   // false after a message: everything is as it was
    bool complete = false; // false: stopped; what was done until then is stored
    QStringList errors;    // a line for each stand that could not be valued, or not wholly
    QStringList status;
};
ValuationOutcome RunValuation(TDataModule1& plan, const ValuationSettings& settings, ExchangeTemplate& exchange,
                              const ValuationLogs& logs = {});

// Measures are timed by period, 1 to 3, or by year, 1 to 10 (the property's PRIORITET). When a property changes from
// one to the other, its stands' priorities are translated.
#pragma once

#include "plan/data/property/PlanSession.h"

#include <vector>

class LongRun;

class PriorityTable {
public:
    explicit PriorityTable(bool fromYears); // as the user last had it, else the usual translation
    void remember() const;

    bool fromYears() const { return fromYears_; }
    std::vector<int> values; // the new priority for the old 1, 2, ...

    // 0 and overdue measures stay; what lies beyond the old scale lands just beyond the new one.
    int translate(int priority) const;

private:
    bool fromYears_;
};

// All stands, also those that a selection hides, as one change. False when the user stopped it; throws RegisterError
// after a failure. Both leave every stand as it was.
bool BytPrioriteter(TDataModule1& plan, const PriorityTable& table, LongRun& run);

// "Byte av prioritet": asks for the translation and carries it out. `fromYears`: the scale that is left. False when it
// was not done.
bool VisaBytePrioritet(bool fromYears);

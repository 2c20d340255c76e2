// Around a run on an open property's registers: half-made edits are stored first, controls stand still meanwhile, and
// afterwards, whatever came, the tables show what is stored.
#pragma once

#include "plan/data/property/PlanSession.h"

class RunScope {
public:
    explicit RunScope(TDataModule1& plan); // throws RegisterError when an edit cannot be stored
    ~RunScope();
    RunScope(const RunScope&) = delete;
    RunScope& operator=(const RunScope&) = delete;

private:
    std::array<Table*, 5> tables_;
    std::vector<std::unique_ptr<ControlsGuard>> still_;
};

// What was changed on a handheld goes into the plan's registers: stands with their notes and past measures.
#pragma once

#include "plan/data/property/PlanSession.h"
#include "plan/exchange/handheld/HandheldFile.h"

struct Merged {
    int changed = 0, added = 0, deleted = 0;
    // Stands of the file, by their place, of which something could not be taken over: `problems` tells people what.
    std::vector<size_t> passedOver = {};
    QStringList problems = {};
    // Stands have new numbers. History and notes have followed, the map has not: the handheld's own may be on its way.
    std::vector<KeyChange> renamed = {};
    std::map<size_t, StandKey> newNames = {}; // of stands of the file, by their place
};

// All of it or nothing, also when the program is killed; a second run over the same file changes nothing. The selection
// hides no stand from it. Nothing when the user has stopped it. Throws RegisterError.
std::optional<Merged> mergeStands(const HandheldFile& file, TDataModule1& plan = DataModule1());

// What was changed on a handheld goes into the plan's registers: stands with their notes and past measures.
#pragma once

#include "plan/data/property/MapKeys.h"
#include "plan/data/property/PlanSession.h"
#include "plan/exchange/handheld/HandheldFile.h"

struct Merged {
    int changed = 0, added = 0, deleted = 0;
    // Stands of the file, by their place, of which something could not be taken over: `problems` tells people what.
    std::vector<size_t> passedOver = {};
    QStringList problems = {};
    // Stands have new numbers. History and notes have followed; the map is to, once the handheld's own is in place.
    std::vector<KeyChange> renamed = {};
    std::shared_ptr<MapKeys::Change> map = {};
    std::map<size_t, StandKey> newNames = {}; // of stands of the file, by their place
};

// All of it or nothing, also when the program is killed; a second run over the same file changes nothing. The selection
// hides no stand from it. `keeps` are stands of the file, ascending by their place, that stay here as they are and are
// passed over. `sheets` are let go when all is ready to be stored, since those of renamed stands are then locked anew.
// Nothing when the user has stopped it. Throws RegisterError.
std::optional<Merged> mergeStands(const HandheldFile& file, TDataModule1& plan, const std::vector<size_t>& keeps = {},
                                  std::vector<Files::Lock>&& sheets = {});

// What the file would take back of what has been done here since `sent`, as which it left. Nothing is changed.
struct Clashes {
    std::vector<size_t> stands = {}; // of the file, by their place
    int changed = 0, deleted = 0;    // here
    std::vector<size_t> twins = {};  // those that are new here and there, with one number
};
// Without `sent`: all stands that would change. Nothing when the user has stopped it. Throws RegisterError.
std::optional<Clashes> findClashes(const HandheldFile& file, const HandheldFile* sent, TDataModule1& plan);

// The open property goes to a handheld with its map, and comes back with what was changed there. Both ways are whole or
// not at all: what ends early, by the user, an error or a broken connection, leaves plan and device as they were.
#pragma once

#include "plan/data/property/PlanSession.h"

class Handheld;

namespace PPC {

// Both have told the user what happened. True when all is done.
bool Export(Handheld& device, TDataModule1& plan);
// `changesOnly`: what is marked as changed; else every stand as the handheld has it, with its past measures. Closes the
// map window. The marks on the device go when everything is stored here, so that a broken import can be done again.
bool Import(Handheld& device, bool changesOnly, TDataModule1& plan);

} // namespace PPC

// What a person chooses for an export or an import, in the run's window. The settings themselves are told by the jobs'
// key tables; the forms are made from those.
#pragma once

#include "rivycmd/cmd/window/RunPage.h"

class Run;

namespace ExchangePages {
std::unique_ptr<RunPage> exportPage(Run& run); // of an ExportRun
std::unique_ptr<RunPage> importPage(Run& run); // of an ImportRun
} // namespace ExchangePages

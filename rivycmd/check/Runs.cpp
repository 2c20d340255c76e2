#include "rivycmd/check/CheckRun.h"
#include "rivycmd/check/windows/CheckPage.h"
#include "rivycmd/check/windows/KontFIns.h"
#include "rivycmd/cmd/RunTable.h"
#include "rivycmd/cmd/window/RunPage.h"

void add_check_runs() {
    Runs::add({'K', QStringLiteral("KONTROLL"), KontFrm::RunCheck});
    addRunWindows(
        {'K',
         [](Run& run) -> std::unique_ptr<RunPage> { return std::make_unique<CheckPage>(static_cast<CheckRun&>(run)); },
         KontFIns::EditCheckSettings});
}

#include "rivycmd/check/CheckRun.h"
#include "rivycmd/cmd/RunTable.h"

void add_check_runs() {
    Runs::add({'K', QStringLiteral("KONTROLL"), KontFrm::RunCheck});
}

#include "rivycmd/cmd/RunTable.h"
#include "rivycmd/exchange/export/ExpoFrm.h"
#include "rivycmd/exchange/import/ImpoFrm.h"

void add_exchange_runs() {
    Runs::add({'E', QStringLiteral("EXPORT"), ExpoFrm::RunExport});
    Runs::add({'O', QStringLiteral("IMPORT"), ImpoFrm::RunImport});
}

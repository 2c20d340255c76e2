#include "rivycmd/cmd/RunTable.h"
#include "rivycmd/exchange/export/ExpoFrm.h"
#include "rivycmd/exchange/import/ImpoFrm.h"
#include "rivycmd/exchange/windows/ExchangePages.h"

void add_exchange_runs() {
    Runs::add({'E', QStringLiteral("EXPORT"), ExpoFrm::RunExport});
    Runs::add({'O', QStringLiteral("IMPORT"), ImpoFrm::RunImport});
    addRunWindows({'E', ExchangePages::exportPage, nullptr});
    addRunWindows({'O', ExchangePages::importPage, nullptr});
}

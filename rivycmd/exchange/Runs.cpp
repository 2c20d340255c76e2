#include "rivycmd/cmd/RunTable.h"
#include "rivycmd/exchange/export/ExpoFrm.h"
#include "rivycmd/exchange/import/ImpoFrm.h"
#include "rivycmd/exchange/windows/ExpoFIns.h"
#include "rivycmd/exchange/windows/ExportPage.h"
#include "rivycmd/exchange/windows/ImpoFIns.h"
#include "rivycmd/exchange/windows/ImportPage.h"

namespace {

std::unique_ptr<RunPage> exportPage(Run& run) {
    return std::make_unique<ExportPage>(static_cast<ExportRun&>(run));
}

std::unique_ptr<RunPage> importPage(Run& run) {
    return std::make_unique<ImportPage>(static_cast<ImportRun&>(run));
}

} // namespace

void add_exchange_runs() {
    Runs::add({'E', QStringLiteral("EXPORT"), ExpoFrm::RunExport});
    Runs::add({'O', QStringLiteral("IMPORT"), ImpoFrm::RunImport});
    addRunWindows({'E', exportPage, ExpoFIns::EditExportSettings});
    addRunWindows({'O', importPage, ImpoFIns::EditImportSettings});
}

// Writes the loaded map to files: which codes go out, what the files are called, what the report says of them.
#pragma once

#include "rivycmd/cmd/RunState.h"
#include "rivycmd/exchange/export/ExportJob.h"

namespace ExpoHant {

// Selection, names, attribute definitions and folder, before the first sheet. Throws ExchangeError.
void PrepareExport(ExportJob& job);
// The files of the job's current output. `sheetFile`: the map file of the one sheet that is loaded; empty: all sheets
// are, for one file. Throws ExchangeError; no file is half written then.
void ExportFiles(ExportJob& job, const QString& sheetFile, RunReport& page);

} // namespace ExpoHant

// The keys of an export's settings file, each told once for the run, for writing them back and for an editor.
#pragma once

#include "rivycmd/cmd/SettingsKey.h"
#include "rivycmd/exchange/export/ExportJob.h"

namespace ExpoKomm {

const std::vector<SettingsKey<ExportJob>>& Keys();
// Section f, p, a, k or u as a settings file has it. Throws ExchangeError for a value that a file could not hold.
QStringList WriteExportSection(const ExportJob& job, char section);
QString DescribeExportSettings(const ExportJob& job, char section); // in a few words

} // namespace ExpoKomm

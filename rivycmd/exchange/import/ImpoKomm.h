// The keys of an import's settings file, each told once for the run, for writing them back and for an editor.
#pragma once

#include "rivycmd/cmd/SettingsKey.h"
#include "rivycmd/exchange/import/ImportJob.h"

namespace ImpoKomm {

const std::vector<SettingsKey<ImportJob>>& Keys();
// Section f, p, a, k or u as a settings file has it. Throws ExchangeError for a value that a file could not hold.
QStringList WriteImportSection(const ImportJob& job, char section);
QString DescribeImportSettings(const ImportJob& job, char section); // in a few words

} // namespace ImpoKomm

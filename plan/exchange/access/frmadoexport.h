// "Export av hjälpregister till MS Access": eight code registers become the tables of one file.
#pragma once

#include <QString>

namespace frmadoexport {

void ShowAccessExport();
// Columns are named as people see the fields, or after the fields. Codes leave as their texts or as numbers. An old
// file is replaced by a whole one or not at all; false after a message or when the user has stopped.
bool ExportHelpRegisters(const QString& file, bool displayNames, bool plainText);

} // namespace frmadoexport

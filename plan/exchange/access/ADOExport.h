// Registers as tables of an Access file: a column for each visible field.
#pragma once

#include "plan/exchange/access/JetFile.h"
#include "platform/registers/Table.h"

namespace ADOExport {

enum class Format {
    Codes = 0,       // each column has its field's type
    Texts = 1,       // every column is a text, as the field is shown
    CodesAsTexts = 2 // only where the field shows a text for its code
};

// The register must be open. Columns are named after the fields or, as people see them, their labels. A column that
// Access would refuse is told of and left out. Throws JetError and RegisterError.
void ExportTable(const Table& reg, JetFile& to, const QString& name, bool fieldNames, Format format);

} // namespace ADOExport

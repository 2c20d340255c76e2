// The nine code registers made from readable tables: bonitet, cutting, tree, descript, county, landuse, sorti, resurs
// and biotope.csv (install/registers in the sources), UTF-8, one header line of field names.
#pragma once

#include <QString>

namespace CodeRegisters {

// Makes or replaces the register files in `folder`. All or none are replaced; the error names table and line.
bool build(const QString& tables, const QString& folder, QString* error = nullptr);

} // namespace CodeRegisters

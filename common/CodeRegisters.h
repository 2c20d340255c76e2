// The nine code registers: site indexes, measures, species, descriptions, counties, land uses, assortments with their
// prices, resources and biotopes. A property may have copies of its own, and a project its own price lists.
#pragma once

#include <QString>
#include <QStringList>

enum class CodeRegister { BONITET, KVCUT, TREESLAG, BESKRIV, COUNTY, LANDUSE, SORTIM, RESURS, BIOTOP, Count };

namespace CodeRegisters {

inline constexpr int count = int(CodeRegister::Count);

// By number, null for another: BONITET, KVCUT, TREESLAG, BESKRIV, COUNTY, LANDUSE, SORTIM, RESURS, BIOTOP; also the
// definitions' names.
const char* alias(int number);
// Without extension: bonitet, cutting, tree, descript, county, landuse, sorti, resurs, biotop.
const char* fileName(int number);

// The register that a property uses: its own copy, which its helpreg.ini names, else the one that the project or the
// program has chosen for all, else the program's. Without a property one of the last two.
QString fileFor(CodeRegister number, const QString& projectFolder = {}, const QString& property = {});
inline const QString ownCopy = QStringLiteral("standard"); // key of the copy's file name, in the register's section

// Further registers of a kind, by a name for people: section [SORTIM] of helpreg.ini, the project's before the
// program's. A file without a folder lies in a helpreg folder. Empty: there is none of that name.
QString namedFile(CodeRegister number, const QString& name, const QString& projectFolder);
QStringList names(CodeRegister number, const QString& projectFolder);

// Makes or replaces the register files in `folder` from readable tables: bonitet, cutting, tree, descript, county,
// landuse, sorti, resurs and biotope.csv (install/registers in the sources), UTF-8, one header line of field names. All
// or none are replaced; the error names table and line.
bool build(const QString& tables, const QString& folder, QString* error = nullptr);

} // namespace CodeRegisters

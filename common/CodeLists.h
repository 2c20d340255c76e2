// Code lists of kvstod.ini in the program folder: the position of an entry is its code. Read once.
#pragma once

#include <QStringList>

namespace CodeLists {

// Section [kvconst], separated by ";", with the built-in lists where a key is missing: "CSV_HUGGNINGSKLASSER",
// "CSV_MALKLASSER", "CSV_SKIKT", "CSV_VEGETATIONSTYPER" and the others.
const QStringList& list(const QString& name);
QStringList names();                                                     // of all lists
QString builtIn(const QString& name);                                    // as it would stand in the ini file
const QStringList& fromIni(const QString& section, const QString& name); // another section's own wording, same defaults

// Names of the measure classes by number, section [cutting classes].
const QStringList& CuttingClasses();
void reload(); // for tests and after the file has changed

// Program-wide lists without a place in the ini file.
const QStringList& speciesGroups();   // "Tall", "Gran", "Löv", ... by group 0 to 6
const QStringList& assortmentUnits(); // by SORTENHET
const QStringList& resourceUnits();   // by FRMENHET
const QStringList& timeUnits();       // by FRTENHET

// Entry n, or the number itself when the list has none.
QString KodText(int n, const QStringList& list);

} // namespace CodeLists

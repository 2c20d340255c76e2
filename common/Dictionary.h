// Registers by the name of their definition, and the two dictionaries of the program folder: "plan" for those of the
// open property, "helpreg" for the code registers. Statuses are RegisterStatus; a failure of creating is also shown.
#pragma once

#include "platform/registers/Dictionary.h"

// The helpreg dictionary when `folder` contains "helpreg" in any case, else the plan dictionary.
Dictionary dictionaryFor(const QString& folder);

// Points the plan dictionary at a property's registers: the analysis viewer and the reports find them there.
RegisterStatus publishRegisters(const QString& planFolder, const QString& standFile);

// Points an alias at a file.
int UppdateDDF(const QString& dictionaryFolder, const QString& alias, const QString& path);
// Creates an empty register, replacing an old one, and points the definition's alias at it.
int CreateBtrvFile(const QString& dictionaryFolder, const QString& definitionName, const QString& path);
bool CreateBtrvTable(const QString& dictionaryFolder, const QString& definitionName, const QString& path);

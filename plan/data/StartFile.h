// PLANSTAR.INI in the program folder: the base folder and current project, the property and plan year last used in each
// project, and the five properties opened last. It has the form of the map program's start file, with "property;year"
// as values, and ProjUtil holds its lines while the program runs.
#pragma once

#include "common/Project.h"

#include <QList>

// Reads the file and makes its project, property and year the active ones. False after a message.
bool LoadStartFile();
bool SaveStartFile();

// The active property was opened: remembered here as the latest one, and told to the report printer and the analysis
// viewer through the user's settings.
void RememberOpenedProperty();

// Latest first, each with the plan year that was open last; the first one also with the year before that, so that two
// plans of a property can be looked at side by side.
QList<TActProjPara> RecentProperties();
QString RecentName(const TActProjPara& property); // with the project's name where two of them are called alike
void ForgetRecentProperty(const TActProjPara& property);

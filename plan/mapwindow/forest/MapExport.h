// The open property's map for outside systems: a script of the map program writes the map, the stands' figures go
// along.
#pragma once

#include "plan/data/property/DataModule1.h"

#include <QString>

namespace MapExport {

enum Kind { Shape = 0, Mapinfo, Landinfo, Lots, PocketGIS, LandinfoForest, Timbertrack, Garmin = 8, GarminFriluft };

bool canExport(Kind kind); // program and script are there; Mapinfo: the program alone, its scripts are chosen from
void ExportFromRIVY(Kind kind, TDataModule1& plan);

// "garmin.dat" in the property's folder: each stand's key with five of its figures, which scripts give the map's areas.
bool WriteAttributeData(TDataModule1& plan);
// Where a script writes to: its folder with the macros replaced. Empty when it names none.
QString TargetFolder(const QStringList& script, const TActProjPara& property);
// Emptied, and made when it is missing. False after a message: a folder with registers, sheets or settings stays as it
// is, and so does one outside the project that the user wants to keep.
bool ClearDestinationDirectory(const QString& folder, const TActProjPara& property);
// The script with another clip rectangle; whatever else stands on its line stays.
QStringList withClip(QStringList script, const QString& clip);

} // namespace MapExport

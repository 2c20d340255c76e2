// Jobs of the map program for the open property: new maps, exports and imports. A script is a settings file in the
// program folder's RITVY.UBE; impexp.map says which commands run it (ImpExpMap.h). Each job leaves its commands in
// rivycmd.bat and the map program's start file RIVYSTAR.INI behind.
#pragma once

#include "common/Project.h"

namespace rivysupport {

bool InsFileExists(const QString& script);

// Runs a script and waits. `parameters`: "west=1350,east=1355". False after a message, or when the user has cancelled.
bool RunScript(const QString& script, const QString& parameters = {}, const TActProjPara& property = activeProject());
// The same for a script that may be missing: it says what is not there.
bool RunImportScript(const QString& script, const TActProjPara& property = activeProject());

// RIVYSTAR.INI, or another file in the program folder, where the map program learns of project and map; without a name
// the map is KV_MALL. False after a message.
bool WriteStartIni(const QString& mapName, const TActProjPara& property = activeProject(), const QString& file = {});

// Makes a folder the first of the projects that a definitions file names, and the second where it names several. The
// file as it was stays beside it (.bak). True when the file names the folder now; false: it is no definitions file, or
// the folder's name is too long for it.
bool SetDefDatFolder(const QString& file, const QString& folder);

} // namespace rivysupport

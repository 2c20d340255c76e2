// Every register's definition by its name.
#pragma once

#include "platform/registers/Definition.h"

namespace Records {

// "AVD", "FAST", "HISTORIK", "TILLREG", "ASSETS", "RESULTAT", "OMNUMRERING", the code registers "BONITET", "KVCUT",
// "TREESLAG", "BESKRIV", "COUNTY", "LANDUSE", "SORTIM", "RESURS", "BIOTOP", and "VALUE", "RESVARDE", "MVPARAMS".
// In any case; null when there is none.
const RecordDefinition* find(QStringView name);
std::vector<const RecordDefinition*> all();

} // namespace Records

#include "plan/exchange/backup/FrmBackup.h"
#include "plan/stands/property/FastigOppna.h"

void addAccessExport(); // access/Commands.cpp
void addTextExport();   // text/Commands.cpp
void addXmlExport();    // xml/Commands.cpp
void addGtdExport();    // gtd/Commands.cpp
void addHandheld();     // handheld/Commands.cpp

void add_exchange_commands() {
    backupProperty = [](const TActProjPara& property) {
        SakerhetskopieraFastighet(property.projectFolder, property.property);
    };
    addTextExport();
    addXmlExport();
    addGtdExport();
    addHandheld();
    addAccessExport();
}

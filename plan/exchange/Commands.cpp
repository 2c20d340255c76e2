#include "plan/data/MainCommands.h"
#include "plan/exchange/backup/FrmBackup.h"
#include "plan/stands/StandMap.h"
#include "plan/stands/property/FastigOppna.h"
#include "plan/stands/standwindow/FplAvd.h"

void addAccessExport(); // access/Commands.cpp
void addTextExport();   // text/Commands.cpp
void addXmlExport();    // xml/Commands.cpp
void addGtdExport();    // gtd/Commands.cpp
void addHandheld();     // handheld/Commands.cpp

void add_exchange_commands() {
    backupProperty = [](const TActProjPara& property) {
        SakerhetskopieraFastighet(property.projectFolder, property.property);
    };
    MainCommands::add({.name = "mnuBackup",
                       .menu = "&Arkiv",
                       .text = "&Säkerhetskopiera...",
                       .order = 50,
                       .run =
                           [] {
                               if (mayLeaveCurrentStand() && standMap().releaseSheets(true)) {
                                   standMap().reloadSheets();
                                   backupProperty(DataModule1().project());
                               }
                           },
                       .enabled = MainCommands::propertyIsOpen});
    addTextExport();
    addXmlExport();
    addGtdExport();
    addHandheld();
    addAccessExport();
}

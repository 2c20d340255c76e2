#include "plan/data/MainCommands.h"
#include "plan/exchange/access/frmadoexport.h"

void addAccessExport() {
    MainCommands::add({.name = "mnuADOExport",
                       .menu = "&Arkiv/E&xportera",
                       .text = "Export till &Access 2000",
                       .hint = "Hjälpregistren som en databas",
                       .order = 130,
                       .run = [] { frmadoexport::ShowAccessExport(); }});
}

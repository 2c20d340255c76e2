#include "plan/data/MainCommands.h"
#include "plan/exchange/xml/FplXmlExport.h"

void addXmlExport() {
    MainCommands::add({.name = "mnuExportXml",
                       .menu = "&Arkiv/E&xportera",
                       .text = "Exportera som &XML...",
                       .order = 110,
                       .run = [] { FplXmlExport::ExportXml(DataModule1()); },
                       .enabled = MainCommands::propertyIsOpen});
}

#include "plan/data/MainCommands.h"
#include "plan/exchange/text/TextExp.h"

void addTextExport() {
    MainCommands::add({.name = "mnuExportText",
                       .menu = "&Arkiv/E&xportera",
                       .text = "Exportera som te&xt...",
                       .order = 100,
                       .run = [] { TfrmTextExport::ExportText(DataModule1()); },
                       .enabled = MainCommands::propertyIsOpen});
}

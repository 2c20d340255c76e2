#include "plan/data/MainCommands.h"
#include "plan/exchange/gtd/ExportGtd.h"

static bool textsAsRtf = true; // as last chosen

void addGtdExport() {
    const auto all = [] { FplData::ExportGtd(FplData::Stands::All, textsAsRtf, DataModule1()); };
    const auto add = [&](const char* name, const char* menu, const char* text, const std::function<void()>& run) {
        MainCommands::add({.name = name,
                           .menu = QString::fromUtf8(menu),
                           .text = QString::fromUtf8(text),
                           .order = 120,
                           .run = run,
                           .enabled = MainCommands::propertyIsOpen});
    };
    add("mnuExportGTD", "&Arkiv/E&xportera/&GTD", "Export i &GTD-format", all);
    add("mnuGTDAnsi", "&Arkiv/E&xportera/&GTD", "Fritext som &ANSI", [all] {
        textsAsRtf = false;
        all();
    });
    add("mnuGTDRtf", "&Arkiv/E&xportera/&GTD", "Fritext som &RTF", [all] {
        textsAsRtf = true;
        all();
    });
    add("mnuExportGTDBestand", "&Bestånd", "Export i &GTD-format",
        [] { FplData::ExportGtd(FplData::Stands::Current, textsAsRtf, DataModule1()); });
}

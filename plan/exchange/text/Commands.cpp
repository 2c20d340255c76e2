#include "plan/data/MainCommands.h"
#include "plan/exchange/text/TextExp.h"
#include "plan/mapwindow/forest/MapExport.h"
#include "platform/base/Paths.h"

// Each outside system has its own table beside the map.
static void addStandData(MapExport::Kind kind, const QString& folder, TDataModule1& plan) {
    const auto there = [&](const char* name) {
        const QString path = Paths::resolve(Paths::join(folder, QString::fromLatin1(name)));
        return Paths::fileExists(path) ? path : QString();
    };
    if (const QString table = there("Ytor.dbf"); !table.isEmpty())
        TfrmTextExport::ExportArcViewAttributes(table, plan);
    const bool mapped = kind == MapExport::LandinfoForest || kind == MapExport::Timbertrack;
    if (const QString table = there(mapped ? "stand.mid" : "avd.mid"); !table.isEmpty())
        mapped ? TfrmTextExport::ReadFieldNameMap(table, plan) : TfrmTextExport::ExportMapInfoAttributes(table, plan);
}

void addTextExport() {
    MapExport::setStandData(addStandData);
    MainCommands::add({.name = "mnuExportText",
                       .menu = "&Arkiv/E&xportera",
                       .text = "Exportera som te&xt...",
                       .order = 100,
                       .run = [] { TfrmTextExport::ExportText(); },
                       .enabled = MainCommands::propertyIsOpen});
}

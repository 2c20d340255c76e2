// What the map window adds to the main window.
#include "plan/data/MainCommands.h"
#include "plan/mapwindow/dialogs/DialogRows.h"
#include "plan/mapwindow/forest/ForestCommands.h"
#include "plan/mapwindow/forest/ForestMap.h"
#include "plan/mapwindow/forest/pcskog.h"
#include "plan/mapwindow/forest/viewsko.h"
#include "plan/mapwindow/window/WindowCommands.h"
#include "platform/widgets/Application.h"

static void MenuProgKartaClick() {
    if (viewsko::OpenSkogKarta())
        bringToFront(viewsko::window());
}

void add_mapwindow_commands() {
    addWindowCommands();
    addToolRows();
    addDialogRows();
    addForestRows();
    installStandMap(std::make_unique<ForestMap>());
    MainCommands::add({.name = "MenuProgKarta",
                       .menu = QStringLiteral("&Karta"),
                       .text = "&Karta...",
                       .hint = "Öppna fastighetens karta",
                       .icon = "map",
                       .shortcut = QKeySequence(Qt::Key_F8),
                       .toolbar = true,
                       .order = 10,
                       .run = MenuProgKartaClick,
                       .enabled = MainCommands::propertyIsOpen});
    MainCommands::add({.name = "pcSkog1",
                       .menu = QStringLiteral("&Arkiv/E&xportera"),
                       .text = "pc&SKOG...",
                       .hint = "Exportera fastigheten med karta till pcSKOG",
                       .order = 200,
                       .run = pcskog::ExportToPcSkog,
                       .enabled = MainCommands::propertyIsOpen});
}

// What the map window adds to the main window.
#include "plan/data/MainCommands.h"
#include "plan/data/property/PlanSession.h"
#include "plan/mapwindow/window/ViewMain.h"
#include "plan/mapwindow/window/WindowCommands.h"
#include "platform/widgets/Application.h"

static void MenuProgKartaClick() {
    TVIEWFORM& window = ViewMain::make();
    window.openMap(PlanApp::current().project);
    bringToFront(&window);
}

void add_mapwindow_commands() {
    addWindowCommands();
    addToolRows();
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
}

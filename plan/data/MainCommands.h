// The commands of the main window. Every room of the program adds its own, so that the menus show what exists and the
// main window knows none of them.
//
// A room has a Commands.cpp with one function named after its folder, which the program calls before the main window is
// made:
//
//     void add_exchange_commands() {
//         MainCommands::add({.name = "mnuExportText", .menu = "&Arkiv/E&xportera", .text = "Exportera som te&xt...",
//                            .run = [] { ExportText(); }, .enabled = MainCommands::propertyIsOpen});
//     }
// The menus stand in this order: &Arkiv, &Bestånd, &Fastighet, &Urval, &Karta, &Värdering, &Register, &Verktyg, others,
// &Fönster, &Hjälp.
#pragma once

#include <QKeySequence>
#include <QString>
#include <functional>
#include <vector>

struct MainCommand {
    QString name = {}; // objectName of the action
    QString menu = {}; // "&Arkiv" or "&Arkiv/E&xportera"; a menu that is missing is made, "&" does not count
    QString text = {}; // with its "&"
    QString hint = {}; // tooltip; the text itself when empty
    QString icon = {}; // name of a picture in platform/widgets/icons
    QKeySequence shortcut = {};
    bool toolbar = false;
    bool separator = false;             // a line before it in the menu
    int order = 100;                    // place in the menu, then in the order added
    std::function<void()> run = {};     // may throw: it is logged and shown
    std::function<bool()> enabled = {}; // none: always
    std::function<bool()> checked = {}; // given: the command shows a tick
};

namespace MainCommands {

void add(const MainCommand& command); // a second one of the same name takes the first one's place
const std::vector<MainCommand>& all();
void clear(); // for tests

// Asks every command again whether it is enabled and ticked. The main window does so by itself when a menu opens, a
// window comes to the front or a property is opened.
void refresh();
void onRefresh(std::function<void()> listener); // the main window

// For `enabled`: a property is open in a stand window.
bool propertyIsOpen();
void setPropertyIsOpen(std::function<bool()> test);

} // namespace MainCommands

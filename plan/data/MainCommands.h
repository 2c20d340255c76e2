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

#include "platform/widgets/CommandMenus.h"

using MainCommand = Command;

namespace MainCommands {

void add(const MainCommand& command); // a second one of the same name takes the first one's place
const std::vector<MainCommand>& all();
void clear(); // for tests

// For `enabled`: a property is open in a stand window.
bool propertyIsOpen();
void setPropertyIsOpen(std::function<bool()> test);

} // namespace MainCommands

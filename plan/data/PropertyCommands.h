// What the main window does with the open property by itself.
#pragma once

void addPropertyCommands(); // with the hooks for new and deleted stands
void startGsydef();         // makes projects and properties; told of when it is missing

// The main window's commands for code registers and new properties.
#pragma once

void addPropertyCommands();
void startGsydef(); // makes projects and properties; told of when it is missing

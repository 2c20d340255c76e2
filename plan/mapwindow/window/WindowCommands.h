#pragma once

void addWindowCommands(); // the map window's own rows
void addToolRows();       // those of the drawing tools

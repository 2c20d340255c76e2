// The commands of the drawing and editing tools.
#include "plan/mapedit/edit/MapCommands.h"
#include "plan/mapwindow/window/WindowCommands.h"

void addToolRows() {}

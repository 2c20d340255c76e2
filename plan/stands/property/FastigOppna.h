// "Öppna fastighet": chooses the project, property and plan year that the main window opens.
#pragma once

#include "common/Project.h"

#include <functional>

// True after "OK": activeProject() is the choice, and remembered as its project's last one. After "Avbryt"
// activeProject() is as it was.
bool StartOppnaFastighet();

// The backup window, for a property that is not open. The room that has it sets it; until then its command is grey.
extern std::function<void(const TActProjPara& property)> backupProperty;

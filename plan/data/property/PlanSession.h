// Which property the program is working on. Each stand window takes a session and gives it back when it closes; that of
// the window in front is the current one, for commands of the main window.
#pragma once

#include "plan/data/property/DataModule1.h"

struct PlanSession {
    TDataModule1 data;
    TActProjPara project; // the window's copy of activeProject()
};

namespace PlanApp {

// Never null: with no stand window open it is a session whose registers are closed.
PlanSession& current();
// Makes a session the current one and its project the active one.
void activate(PlanSession& session);

// A session to open a property in, for activeProject(). It becomes the current one. Sessions live as long as the
// program, so that a reference to a table never dangles.
PlanSession& take();
void giveBack(PlanSession& session); // closes its registers

// A window for all stand windows (filter, map) follows the current session.
void onChange(QObject* context, std::function<void()> listener);

} // namespace PlanApp

inline TDataModule1& DataModule1() {
    return PlanApp::current().data;
}

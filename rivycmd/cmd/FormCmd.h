// One job a start: finds the project and the settings file that the command line names, runs it, and tells by the exit
// code how it went. No window is needed for that.
#pragma once

#include <QString>
#include <QStringList>

namespace FormCmd {

enum ExitCode { Fine = 0, Error = 1, Warning = 2 };

// What a window may show of a job.
struct JobView {
    virtual ~JobView() = default;
    virtual void running(const QString& job) = 0;                         // the settings file and its arguments
    virtual void stays(const QString& problem, const QString& state) = 0; // until it is closed: "Error", "Warning"
};

// The arguments as on the command line, without the program's name.
int RunJob(const QStringList& arguments, JobView* view = nullptr);

bool LoadProjectPaths(const QString& folder); // the project chain, from the folder's RIVDEF.DAT
QString FirstMapName();                       // of the project's list of maps; empty without one

} // namespace FormCmd

namespace CmdStart {
// False when the file lies in no known project or its first letter names no run. How the run went is in runState().
bool RunSettingsFile(const QString& path, const QStringList& arguments);
} // namespace CmdStart

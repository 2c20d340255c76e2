// One job a start: finds the project and the settings file that the command line names, runs it, and tells by the exit
// code how it went. No window is needed for that.
#pragma once

#include <QString>
#include <QStringList>
#include <functional>

namespace FormCmd {

enum ExitCode { Fine = 0, Error = 1, Warning = 2 };

// The arguments as on the command line, without the program's name. A job that cannot even begin is told to `refused`
// with its state, "Error" or "Warning"; a window may show that until a person closes it.
using Refused = std::function<void(const QString& problem, const QString& state)>;
int RunJob(const QStringList& arguments, const Refused& refused = {});

QString FirstMapName(); // of the project's list of maps; empty without one

} // namespace FormCmd

namespace CmdStart {
// False when the file lies in no known project or its first letter names no run. How the run went is in runState().
bool RunSettingsFile(const QString& path, const QStringList& arguments);
} // namespace CmdStart

#include "rivycmd/cmd/window/RunRivyCmd.h"

#include "maplib/dialogs/UbeUtilsViews.h"
#include "platform/base/Messages.h"
#include "platform/base/Paths.h"
#include "platform/widgets/Application.h"
#include "platform/widgets/WindowHost.h"
#include "rivycmd/cmd/FormCmd.h"
#include "rivycmd/cmd/Run.h"
#include "rivycmd/cmd/window/RunWindow.h"

#include <csignal>
#include <cstdio>
#include <unistd.h>

namespace {

// Somebody who sees a window and can answer. A job that a script or another program has started never waits: only what
// is typed on a terminal gets a process group of its own there. Who starts jobs from a desktop says it with
// GRANSYN_PERSON=1, and a terminal that nobody watches with 0.
bool personPresent() {
    if (const QByteArray said = qgetenv("GRANSYN_PERSON"); !said.isEmpty())
        return said != "0";
    const QByteArray platform = qgetenv("QT_QPA_PLATFORM");
    return isatty(STDIN_FILENO) && getpgrp() == getpid() &&
           (qEnvironmentVariableIsSet("DISPLAY") || qEnvironmentVariableIsSet("WAYLAND_DISPLAY")) &&
           platform != "offscreen" && platform != "minimal";
}

void print(const QString& line) {
    std::printf("%s\n", line.toUtf8().constData());
    std::fflush(stdout);
}

// What would be a box is a line of the run's page.
void onPage(UnattendedMessages::Kind kind, const QString& text) {
    using enum UnattendedMessages::Kind;
    if (kind != Status)
        KommTolk::Say(kind == Error || kind == Warning ? QStringLiteral("OBS!! ") + text : text);
}

void showRefused(const QString& problem, const QString& state) {
    TFormMainCmd(problem, state).exec();
}

} // namespace

int RunRivyCmd(int argc, char** argv, void (*addRuns)()) {
    std::signal(SIGPIPE, SIG_IGN); // "rivycmd B_X | head" must not end the job before it saves
    const bool attended = personPresent();
    if (!attended)
        qputenv("QT_QPA_PLATFORM", "offscreen");
    // To the end: taking it down would read all fonts first.
    new Application(argc, argv, QStringLiteral("Ritvy Cmd"), attended);
    if (attended) {
        installWindowHost();
        SetRunWindow([](Run& run, bool mayStart) {
            RunWindow window(run, mayStart);
            UbeUtils::ExecForm(window);
        });
    } else {
        installMessages(std::make_unique<UnattendedMessages>(onPage));
    }
    addRuns();
    runState().output = print;
    const int code = FormCmd::RunJob(QApplication::arguments().sliced(1), attended ? showRefused : FormCmd::Refused());
    for (const QString& file : std::as_const(runState().written))
        if (Paths::fileExists(file)) // an empty sheet has none
            print(QStringLiteral("Skrivet: ") + file);
    return code;
}

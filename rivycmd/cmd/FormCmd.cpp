#include "rivycmd/cmd/FormCmd.h"

#include "maplib/definitions/DefFiler.h"
#include "maplib/definitions/RivWUtil.h"
#include "maplib/project/CmdUtils.h"
#include "maplib/project/ProjUtil.h"
#include "maplib/project/UbeUtils.h"
#include "platform/base/Files.h"
#include "platform/base/Messages.h"
#include "platform/base/Paths.h"
#include "platform/base/Text.h"
#include "rivycmd/cmd/KommTolk.h"
#include "rivycmd/cmd/RunTable.h"

namespace FormCmd {

namespace {

QString ownLog() {
    return Paths::join(Paths::programFolder(), QStringLiteral("RivyCmd.log"));
}

bool findProject() {
    const QString name = QStringLiteral("RIVYSTAR.INI");
    QString path = qEnvironmentVariable("GRANSYN_START"); // of a job that the main program runs
    if (path.isEmpty())
        path = Paths::join(Paths::startFolder(), name);
    if (!Paths::fileExists(path)) // started elsewhere: the map that the main program has open, never just any
        path = Paths::join(Paths::programFolder(), name);
    auto& project = ProjUtil::ActiveProject();
    if (Paths::fileExists(path)) {
        if (!ProjUtil::LoadStartSettings(path))
            return false;
        const QString definitions = Paths::join(project.projectFolder, QStringLiteral("RIVDEF.DAT"));
        if (!Paths::fileExists(definitions))
            messages().error(QStringLiteral("Filen %1 saknas.").arg(definitions));
        return DefFiler::LoadProject(project.projectFolder);
    }
    project = {};
    project.startFolder = project.projectFolder = Paths::programFolder();
    ProjUtil::ProjectLevels() = {project.projectFolder};
    project.mapName = FirstMapName();
    return true;
}

QString settingsFile(const QString& argument) {
    const QString name = Paths::withExtension(argument, QStringLiteral(".ins"));
    if (!Paths::folderOf(name).isEmpty())
        return Paths::resolve(name);
    // A project of one's own has the delivered jobs, too.
    QString file;
    for (const QString& level : ProjUtil::ProjectLevels())
        if (file = Paths::join(level, ProjUtil::settingsFolder, name); Paths::fileExists(file))
            break;
    return file;
}

void runFile(const QString& path, const QStringList& arguments) {
    RunState& run = runState();
    const auto fail = [&](const QString& text) {
        run.errorText = text;
        if (run.output)
            run.output(QStringLiteral("FEL: ") + text);
    };
    const QString& project = ProjUtil::ActiveProject().projectFolder;
    try {
        if (!Paths::fileExists(path))
            fail(path + QStringLiteral(" does not exists."));
        else if (!CmdStart::RunSettingsFile(path, arguments))
            fail(QStringLiteral("Can not open ") + path);
        else if (run.mapCreated && RivWUtil::LoadProjectMaps(project))
            run.noteWritten(Paths::join(project, RivWUtil::mapList));
    } catch (const std::exception& error) {
        fail(QString::fromUtf8(error.what()));
    }
}

} // namespace

int RunJob(const QStringList& arguments, const Refused& refused) {
    RunState& run = runState();
    run.para.interactive = false;
    const auto refuse = [&](const QString& problem, const QString& state) {
        KommTolk::AppendLog(nullptr, ownLog(), problem);
        refused ? refused(problem, state) : messages().error(problem);
    };

    if (!findProject()) {
        run.errorText = QStringLiteral("-");
        refuse(QStringLiteral("Fel i filerna RIVYSTAR.INI / RIVDEF.DAT"), QStringLiteral("Error"));
    } else if (arguments.isEmpty()) {
        refuse(QStringLiteral("The program must been started with parameters."), QStringLiteral("Warning"));
    } else {
        runFile(settingsFile(arguments.first()), arguments.sliced(1));
        if (!run.errorText.isEmpty())
            KommTolk::AppendLog(nullptr, ownLog(), run.errorText);
    }
    Files::remove(Paths::join(ProjUtil::ActiveProject().startFolder, QStringLiteral("RivyCmd.run")));
    return !run.errorText.isEmpty() ? Error : !run.warningText.isEmpty() ? Warning : Fine;
}

QString FirstMapName() {
    const QString list = Paths::join(ProjUtil::ActiveProject().projectFolder, RivWUtil::mapList);
    return UbeUtils::SplitValueComment(Text::readLines(list).lines.value(0)).value;
}

} // namespace FormCmd

bool CmdStart::RunSettingsFile(const QString& path, const QStringList& arguments) {
    const QString name = Paths::nameOf(path);
    if (name.isEmpty())
        return false;
    const RunEntry* run = Runs::ofLetter(name[0]);
    const auto spec = CmdUtils::SpecOfSettingsFile(name.left(1).toUpper() + u'_', path);
    if (!run || !spec)
        return false;
    const QString own = ProjUtil::SettingsFilePath(name.left(1).toUpper() + u'_', *spec);
    if (!Paths::samePath(path, own)) { // a file elsewhere only names one of the map's own
        const QString both = QStringLiteral("I stället för %1 körs %2").arg(path, own);
        KommTolk::AppendLog(nullptr, FormCmd::ownLog(), both);
        if (runState().output)
            runState().output(both);
    }
    run->run(*spec, arguments);
    return true;
}

#include "rivycmd/cmd/BatchFrm.h"

#include "maplib/definitions/DefFiler.h"
#include "maplib/project/ProjUtil.h"
#include "maplib/state/RivData.h"
#include "maplib/store/LagraFil.h"
#include "maplib/store/MapStore.h"
#include "maplib/store/SheetFile.h"
#include "platform/base/Files.h"
#include "platform/base/Paths.h"
#include "rivycmd/cmd/CommandLine.h"
#include "rivycmd/cmd/OpenSheet.h"
#include "rivycmd/cmd/RunTable.h"

#include <QProcess>

using KommTolk::ReportError;

namespace {

// The file of the active sheet; empty when it is no sheet number.
QString activeSheetFile() {
    const auto sheet = ProjUtil::ParseSheetNumber(ProjUtil::ActiveProject().sheet);
    return sheet ? ProjUtil::SheetFileName(sheet->row, sheet->column) : QString();
}

} // namespace

void BatchFrm::RunBatch(const QString& spec, const QStringList& arguments) {
    BatchRun run(spec, arguments);
    if (DefFiler::LoadProject(ProjUtil::ActiveProject().projectFolder))
        run.execute();
    else
        ReportError(QStringLiteral("Fel vid inläsning av filen \"rivdef.dat\"."));
}

BatchRun::BatchRun(const QString& spec, const QStringList& arguments) : Run('B', spec, arguments) {}

BatchRun::~BatchRun() {
    keepOpen({}, false); // what has not been saved was not meant to be
}

bool BatchRun::setDescription(const QStringList& lines) {
    commands_ = lines;
    return true;
}

SettingsHooks::Key BatchRun::startKey(const QString& key) {
    return key == QLatin1String("RIVYBATCH") ? Key::Complete : Key::TakesValues;
}

SettingsHooks::Value BatchRun::value(const QString& key, const QString& value, int) {
    if (key == QLatin1String("FILVAL"))
        ProjUtil::ActiveProject().sheet = value;
    return {.ok = key == QLatin1String("FILVAL") || key == QLatin1String("BASKAT")};
}

void BatchRun::writeHead() {
    report().add(HeadLine(u'+', {}));
    report().add(QStringLiteral("Karta:   ") + ProjUtil::ActiveProject().mapName);
    report().add(QStringLiteral("Delblad: ") + ProjUtil::ActiveProject().sheet);
}

void BatchRun::work() {
    runState().errorText.clear();
    shellLines_.clear();
    const QString map = ProjUtil::ActiveProject().mapName;
    bool stopped = false;
    for (qsizetype i = 0; i < commands_.size() && !stopped; ++i) {
        const QString line = commands_[i].trimmed();
        if (line.isEmpty() || line.startsWith(u';'))
            continue;
        report().add(QString(55, u'+'));
        report().add(line);
        Outcome outcome = Outcome::GoOn;
        const QString before = std::exchange(runState().errorText, {}); // of lines that it went on after
        try {
            outcome = executeLine(line);
        } catch (const std::exception& error) {
            ReportError(QString::fromUtf8(error.what()));
        }
        if (outcome == Outcome::Unknown)
            ReportError(line);
        const bool failed = outcome != Outcome::GoOn || !runState().errorText.isEmpty();
        if (failed)
            report().add(QStringLiteral("Felet är på kommandorad %1: ").arg(i + 1) + line);
        if (!before.isEmpty())
            runState().errorText = before;
        stopped = outcome != Outcome::GoOn || (failed && runState().para.abortOnError);
        if (stopped && i + 1 < commands_.size())
            report().add(QStringLiteral("Avbrutet pga fel"));
    }
    if (!stopped && !shellLines_.isEmpty())
        startShell();
    ProjUtil::ActiveProject().mapName = map;
}

BatchRun::Outcome BatchRun::executeLine(const QString& line) {
    const auto command = CommandLine::parse(line);
    if (!command)
        return Outcome::Unknown;
    const QString& name = command->name;
    const QString first = command->arguments.value(0);
    if (const auto outcome = ownCommand(name, first))
        return *outcome;
    if (name == QLatin1String("DOS")) {
        shellLines_ += QString(command->rest).remove(u'\'');
        return Outcome::GoOn;
    }
    if (const RunEntry* run = Runs::ofCommand(name)) {
        if (first.isEmpty())
            return Outcome::Unknown;
        const NestedRun scope(&report());
        run->run(first, command->arguments.sliced(1));
        return Outcome::GoOn;
    }
    if (const BatchCommand* added = Runs::batchCommand(name))
        return added->execute(command->arguments) ? Outcome::GoOn : Outcome::Stop;
    return Outcome::Unknown;
}

std::optional<BatchRun::Outcome> BatchRun::ownCommand(const QString& name, const QString& first) {
    if (name == QLatin1String("BASKAT"))
        ProjUtil::ActiveProject().mapName = first;
    else if (name == QLatin1String("FILVAL"))
        ProjUtil::ActiveProject().sheet = first;
    else if (name == QLatin1String("NEWMAP"))
        return newMap();
    else if (name == QLatin1String("LOADMAP"))
        return loadMap();
    else if (name == QLatin1String("SAVEMAP"))
        return saveMap();
    else
        return {};
    return Outcome::GoOn;
}

// ---- the open map ----

bool BatchRun::open(const QString& file) {
    keepOpen({});
    mapStore().clear();
    mapStore().changed = false;
    sheetFile().setPath(file);
    if (!sheetFile().mayChange(false)) {
        report().add(QStringLiteral("Låst av annan användare"));
        return false;
    }
    runState().openSheet = file;
    return true;
}

BatchRun::Outcome BatchRun::newMap() {
    const QString file = activeSheetFile();
    if (!file.isEmpty() && KommTolk::LoadBaseMap() && open(file)) {
        mapStore().changed = true; // saved empty, it takes the place of the sheet's old file
        return Outcome::GoOn;
    }
    ReportError(QStringLiteral("NEWMAP delbladet"));
    return Outcome::Stop;
}

BatchRun::Outcome BatchRun::loadMap() {
    const QString file = activeSheetFile();
    if (!file.isEmpty() && KommTolk::LoadBaseMap(true) && open(file)) {
        const auto loaded = LagraFil::LoadMap();
        const auto sheet = ProjUtil::ParseSheetNumber(ProjUtil::ActiveProject().sheet);
        if (loaded == LagraFil::LoadResult::Loaded || // a sheet without objects has no file
            (loaded == LagraFil::LoadResult::Missing && RivData::SheetExists(sheet->row, sheet->column)))
            return Outcome::GoOn;
        keepOpen({});
    }
    ReportError(QStringLiteral("LOADMAP"));
    return Outcome::Stop;
}

BatchRun::Outcome BatchRun::saveMap() {
    const QString file = activeSheetFile();
    if (!runState().holds(file)) {
        ReportError(QStringLiteral("Minnet tomt"));
        return Outcome::Stop;
    }
    if (!KommTolk::LoadBaseMap())
        return Outcome::Stop;
    sheetFile().setPath(file);
    if (saveSheet(file))
        return Outcome::GoOn;
    ReportError(file + QStringLiteral(" gick EJ att lagra"));
    return Outcome::Stop;
}

// ---- lines for the system's command processor, which is not waited for ----

void BatchRun::startShell() {
    const QString folder = ProjUtil::ActiveProject().startFolder;
    const QString file = Paths::join(folder, QStringLiteral("BAT.BAT"));
#ifdef Q_OS_WIN
    const QString lineEnd = QStringLiteral("\r\n"),
                  processor = qEnvironmentVariable("COMSPEC", QStringLiteral("cmd.exe"));
    const QStringList arguments{QStringLiteral("/C"), file};
#else
    const QString lineEnd = QStringLiteral("\n"), processor = QStringLiteral("/bin/sh");
    const QStringList arguments{file};
#endif
    const QByteArray text = (shellLines_.join(lineEnd) + lineEnd).toLocal8Bit();
    if (Files::writeAll(file, text) && QProcess::startDetached(processor, arguments, folder))
        runState().noteWritten(file);
    else
        ReportError(file + QStringLiteral(" kunde ej startas"));
}

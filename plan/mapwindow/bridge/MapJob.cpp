#include "plan/mapwindow/bridge/MapJob.h"

#include "platform/base/LongRun.h"
#include "platform/base/Paths.h"
#include "platform/base/Text.h"

#include <QFileInfo>
#include <QProcess>
#include <QScopeGuard>

namespace {

const QString failure = QStringLiteral("FEL: "), warning = QStringLiteral("OBS!!");
constexpr int listenFor = 50, patience = 2000; // ms

bool running = false;

// "rivycmd.exe" means the program of that name, whatever it is called here.
QString fileOf(const QString& program) {
    const QString path = Paths::folderOf(program).isEmpty() ? program : Paths::resolve(program);
    if (Paths::fileExists(path) || !Text::sameText(Paths::extensionOf(path), QStringLiteral(".exe")))
        return path;
    return Paths::resolve(path.chopped(4));
}

void end(QProcess& process) {
    process.terminate();
    if (process.waitForFinished(patience))
        return;
    process.kill();
    process.waitForFinished(patience);
}

void take(const QByteArray& said, QByteArray& rest, QStringList& page) {
    rest += said;
    for (qsizetype end; (end = rest.indexOf('\n')) >= 0; rest.remove(0, end + 1))
        page += QString::fromUtf8(rest.first(end)).trimmed();
}

} // namespace

QString MapJob::Result::fault() const {
    for (auto line = page.crbegin(); line != page.crend(); ++line)
        if (line->startsWith(failure))
            return line->mid(failure.size());
    return {};
}

QStringList MapJob::Result::warnings() const {
    QStringList found;
    for (const QString& line : page)
        if (line.startsWith(warning))
            found += line.mid(warning.size()).trimmed();
    found.removeDuplicates();
    return found;
}

MapJob::Result MapJob::run(const std::vector<Command>& commands, const QString& folder, const QString& caption,
                           const QString& startFile) {
    Result result;
    const auto fail = [&](const QString& text) { result.page += failure + text, result.code = 1; };
    if (running)
        return fail(QStringLiteral("Ett annat kartjobb pågår.")), result;
    running = true;
    const auto over = qScopeGuard([] { running = false; });

    LongRun progress(caption);
    result.code = 0;
    for (const Command& command : commands) {
        const QString program = fileOf(command.program);
        QProcess process;
        QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
        environment.insert(QStringLiteral("GRANSYN_HOME"), Paths::programFolder());
        environment.insert(QStringLiteral("GRANSYN_PERSON"), QStringLiteral("0"));
        environment.insert(QStringLiteral("GRANSYN_START"), startFile);
        process.setProcessEnvironment(environment);
        process.setWorkingDirectory(folder);
        process.setProcessChannelMode(QProcess::MergedChannels);
        process.setStandardInputFile(QProcess::nullDevice());
        process.start(program, command.arguments);
        if (!process.waitForStarted())
            return fail(QStringLiteral("%1 kan inte startas: %2").arg(program, process.errorString())), result;
        QByteArray rest;
        while (process.state() != QProcess::NotRunning) {
            process.waitForFinished(listenFor);
            take(process.readAll(), rest, result.page);
            if (!result.page.isEmpty() && !result.page.last().isEmpty())
                progress.setText(result.page.last());
            if (!progress.step()) {
                end(process);
                return result.stopped = true, result.code = 1, result;
            }
        }
        take(process.readAll() + '\n', rest, result.page);
        if (process.exitStatus() == QProcess::CrashExit)
            return fail(QStringLiteral("%1 avslutades oväntat.").arg(Paths::nameOf(program))), result;
        if (process.exitCode() != 0)
            result.code = process.exitCode();
        if (!result.done())
            break;
    }
    return result;
}

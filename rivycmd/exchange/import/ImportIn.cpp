#include "rivycmd/exchange/import/ImportIn.h"

#include "platform/base/LongRun.h"
#include "platform/base/Paths.h"
#include "rivycmd/cmd/KommTolk.h"

#include <QFile>

QString ImportIn::pattern(const ImportJob& job) {
    return Paths::folderOf(job.input.file).isEmpty() ? Paths::join(job.folder, job.input.file) : job.input.file;
}

namespace {

// A text file that was cut ends within a line, or the chance is small. DOS programs end theirs with ^Z.
bool endsWithinLine(const QString& path) {
    QFile file(Paths::resolve(path));
    char last = 0;
    return file.open(QIODevice::ReadOnly) && file.seek(std::max<qint64>(file.size() - 1, 0)) && file.getChar(&last) &&
           !QByteArrayView("\r\n\x1a").contains(last);
}

} // namespace

QStringList ImportIn::files(const ImportJob& job) {
    const QString path = pattern(job);
    QStringList files = Paths::find(Paths::folderOf(path), Paths::nameOf(path));
    files.removeIf([](const QString& file) { return Paths::nameOf(file).startsWith(u'.'); });
    return files;
}

ImportIn::Result ImportIn::ImportFiles(const ImportJob& job, ImpoHant& sink) {
    Result result;
    if (!job.format->read) {
        KommTolk::ReportError(job.format->importCaption + QStringLiteral(" finns inte i det här programmet ännu"));
        return result;
    }
    if (job.format->oneKind && !job.input.oneKind()) {
        KommTolk::ReportError(QStringLiteral("Bara en manértyp kan läsas in."));
        return result;
    }
    const QStringList all = files(job);
    for (const QString& file : all) {
        ++result.files;
        sink.beginFile(Paths::stemOf(file));
        LongRun run(QStringLiteral("Import av ") + Paths::nameOf(file));
        sink.goOn = [&run] { return run.step(); };
        try {
            const qint64 stored = sink.stored();
            job.format->read(file, job, sink);
            ++result.whole;
            if (sink.missedCode())
                KommTolk::ReportError(QStringLiteral("Attribut fel"));
            if (job.format->openEnd && endsWithinLine(file)) {
                ++result.cut;
                sink.note(
                    QStringLiteral("OBS!! %1 slutar mitt i en rad och kan vara avkapad.").arg(Paths::nameOf(file)));
            } else {
                result.replaces |= sink.stored() > stored;
            }
        } catch (const ExchangeError& error) {
            KommTolk::ReportError(error.text());
        } catch (const std::exception& error) {
            KommTolk::ReportError(QStringLiteral("Inläsningsfel  ") + QString::fromUtf8(error.what()));
        }
        sink.endFile();
        sink.goOn = {};
        if (run.cancelled())
            throw ExchangeError(QStringLiteral("Importen avbröts."));
    }
    if (result.files == 0)
        KommTolk::Say(QStringLiteral("Filen %1 saknades.").arg(Paths::nameOf(pattern(job))));
    return result;
}

#include "rivycmd/exchange/import/ImportIn.h"

#include "platform/base/LongRun.h"
#include "platform/base/Paths.h"
#include "rivycmd/cmd/KommTolk.h"

QString ImportIn::pattern(const ImportJob& job) {
    return Paths::folderOf(job.input.file).isEmpty() ? Paths::join(job.folder, job.input.file) : job.input.file;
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
    const QString path = pattern(job);
    const QStringList files = Paths::find(Paths::folderOf(path), Paths::nameOf(path));
    for (const QString& file : files) {
        if (Paths::nameOf(file).startsWith(u'.'))
            continue;
        ++result.files;
        sink.beginFile(Paths::stemOf(file));
        LongRun run(QStringLiteral("Import av ") + Paths::nameOf(file));
        sink.goOn = [&run] { return run.step(); };
        try {
            job.format->read(file, job, sink);
            ++result.whole;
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
        KommTolk::Say(QStringLiteral("Filen %1 saknades.").arg(Paths::nameOf(path)));
    return result;
}

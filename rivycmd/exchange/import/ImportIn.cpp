#include "rivycmd/exchange/import/ImportIn.h"

#include "platform/base/LongRun.h"
#include "platform/base/Paths.h"

#include <QFile>

QString ImportIn::pattern(const ImportJob& job) {
    return Paths::folderOf(job.input.file).isEmpty() ? Paths::join(job.folder, job.input.file) : job.input.file;
}

namespace {

// A text file that was cut ends within a line, or the chance is small. DOS programs end theirs with ^Z, and some write
// no end of the last line: then it is as long as the one before it, word by word.
bool endsWithinLine(const QString& path) {
    QFile file(Paths::resolve(path));
    constexpr qint64 enough = 1000;
    if (!file.open(QIODevice::ReadOnly) || !file.seek(std::max<qint64>(file.size() - enough, 0)))
        return false;
    const QByteArray end = file.readAll();
    if (end.isEmpty() || QByteArrayView("\r\n\x1a").contains(end.back()))
        return false;
    const QByteArrayList lines = end.split('\n');
    const auto lengths = [&](qsizetype line) {
        std::vector<qsizetype> words;
        for (const QByteArray& word : lines.value(line).simplified().split(' '))
            words.push_back(word.size());
        return words;
    };
    return lengths(lines.size() - 1) != lengths(lines.size() - 2);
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
        sink.fail(job.format->importCaption + QStringLiteral(" finns inte i det här programmet ännu"));
        return result;
    }
    if (job.format->oneKind && !job.input.oneKind()) {
        sink.fail(QStringLiteral("Bara en manértyp kan läsas in."));
        return result;
    }
    const QStringList all = files(job);
    for (const QString& file : all) {
        ++result.files;
        const QString name = Paths::nameOf(file);
        sink.beginFile(Paths::stemOf(file));
        LongRun run(QStringLiteral("Import av ") + name);
        sink.goOn = [&run] { return run.step(); };
        bool read = false;
        try {
            job.format->read(file, job, sink);
            read = true;
            if (sink.missedCode())
                sink.fail(QStringLiteral("Attribut fel"));
            if (job.format->openEnd && endsWithinLine(file)) {
                ++result.cut;
                sink.note(QStringLiteral("OBS!! %1 slutar mitt i en rad och kan vara avkapad.").arg(name));
            }
        } catch (const CutFileError& error) {
            ++result.cut;
            read = job.creates();
            if (read)
                sink.note(QStringLiteral("OBS!! %1: %2 Det som finns i filen är med.").arg(name, error.text()));
            else
                sink.fail(error.text());
        } catch (const ExchangeError& error) {
            sink.fail(error.text());
        } catch (const std::exception& error) {
            sink.fail(QStringLiteral("Inläsningsfel  ") + QString::fromUtf8(error.what()));
        }
        ++(read ? result.read : result.failed);
        sink.endFile();
        sink.goOn = {};
        if (run.cancelled())
            throw ExchangeError(QStringLiteral("Importen avbröts."));
    }
    if (const QString name = Paths::nameOf(pattern(job)); result.files == 0) {
        const bool any = name.contains(u'*') || name.contains(u'?'); // of which there may be none
        sink.note(QStringLiteral("%1Filen %2 saknades.").arg(any ? QString() : QStringLiteral("OBS!! "), name));
    }
    return result;
}

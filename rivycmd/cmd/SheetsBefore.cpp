#include "rivycmd/cmd/SheetsBefore.h"

#include "maplib/store/SheetFile.h"
#include "platform/base/FileError.h"
#include "platform/base/FileSwap.h"
#include "platform/base/Paths.h"
#include "platform/base/Text.h"

namespace {

const QString behind = QStringLiteral(".FORE"), listName = QStringLiteral("FORE.LST");

QStringList& run() {
    static QStringList paths;
    return paths;
}

QString stampOf(const QString& path) {
    const Files::Stamp stamp = Files::Stamp::of(path);
    return QStringLiteral("%1 %2").arg(stamp.size).arg(stamp.time);
}

QString listOf(const QString& folder) {
    return Paths::join(folder, listName);
}

// "Ekba0101.KAR;" and its size and time since the run.
QStringList entries(const QString& folder) {
    const QString list = listOf(folder);
    return Paths::fileExists(list) ? Text::readLines(list).lines : QStringList();
}

void drop(const QString& folder) {
    Files::remove(listOf(folder)); // first: without it the copies mean nothing
    for (const QString& copy : Paths::find(folder, u'*' + behind))
        Files::remove(copy);
}

} // namespace

void SheetsBefore::newRun() {
    run().clear();
}

QStringList SheetsBefore::ofThisRun() {
    return run();
}

bool SheetsBefore::keep(const QString& file) {
    const QString path = Paths::resolve(file), folder = Paths::folderOf(path);
    QStringList& kept = run();
    if (kept.contains(path))
        return true;
    if (std::none_of(kept.begin(), kept.end(), [&](const QString& p) { return Paths::folderOf(p) == folder; }))
        drop(folder);
    // An empty copy: there was no file.
    if (!(Paths::fileExists(path) ? Files::copy(path, path + behind) : Files::writeAll(path + behind, {})))
        return false;
    kept += path;
    return true;
}

void SheetsBefore::left(const QString& file) {
    const QString path = Paths::resolve(file), folder = Paths::folderOf(path), name = Paths::nameOf(path) + u';';
    QStringList list = entries(folder);
    list.removeIf([&](const QString& entry) { return entry.isEmpty() || entry.startsWith(name); });
    Text::writeLines(listOf(folder), list + QStringList{name + stampOf(path)});
}

QStringList SheetsBefore::kept(const QString& folder) {
    QStringList names;
    for (const QString& entry : entries(folder))
        if (!entry.isEmpty())
            names += entry.section(u';', 0, 0);
    return names;
}

QString SheetsBefore::takeBack(const QString& folder) {
    SheetLocks locks;
    const QStringList list = entries(folder);
    for (const QString& entry : list) {
        if (entry.isEmpty())
            continue;
        const QString name = entry.section(u';', 0, 0), path = Paths::join(folder, name);
        if (name.endsWith(QStringLiteral(".KAR"), Qt::CaseInsensitive) && !locks.take(path))
            return QStringLiteral("%1 är låst, och ingenting har ändrats").arg(name);
        if (stampOf(path) != entry.section(u';', 1))
            return QStringLiteral("%1 har ändrats efter körningen, och ingenting har lagts tillbaka").arg(name);
        if (!Paths::fileExists(path + behind))
            return QStringLiteral("%1 saknas, och ingenting har lagts tillbaka").arg(name + behind);
    }
    try {
        FileSwap swap(Paths::resolve(folder));
        for (const QString& name : kept(folder)) {
            const QString path = Paths::resolve(Paths::join(folder, name)), copy = path + behind,
                          moving = copy + Files::unfinished;
            const bool hadFile = Files::Stamp::of(copy).size > 0; // the copy itself stays until all is done
            if (hadFile && !Files::copy(copy, moving))
                return QStringLiteral("%1 kan inte läggas tillbaka").arg(name);
            swap.replace(path, hadFile ? moving : QString());
        }
        swap.commit();
    } catch (const FileError& error) {
        return error.text();
    }
    drop(folder);
    return {};
}

#include "platform/base/Paths.h"

#include "platform/base/Delivery.h"
#include "platform/base/FileError.h"
#include "platform/base/Files.h"
#include "platform/base/Lock.h"
#include "platform/base/Text.h"

#include <QCoreApplication>
#include <QDir>
#include <QDirIterator>
#include <QFile>
#include <QFileInfo>
#include <QMutex>
#include <QStandardPaths>
#include <algorithm>
#include <memory>

#ifndef Q_OS_WIN
#include <dirent.h>
#include <unistd.h>
#endif

namespace Paths {

namespace {

[[maybe_unused]] const QString started = startFolder(); // asked before anybody could change it

QMutex programFolderLock;
QString chosenProgramFolder;

bool isSeparator(QChar c) {
    return c == u'/' || c == u'\\';
}

qsizetype nameStart(const QString& path) {
    qsizetype at = path.size();
    while (at > 0 && !isSeparator(path[at - 1]) && !(at == 2 && path[1] == u':'))
        --at;
    return at;
}

qsizetype extensionStart(const QString& path) {
    const qsizetype point = path.lastIndexOf(u'.');
    return point >= nameStart(path) ? point : path.size();
}

#ifndef Q_OS_WIN
// Rules out most entries of a large folder before they are decoded: a letter and its other case are equally long.
bool mayBe(const char* entry, const QByteArray& name) {
    const auto lower = [](char c) { return c >= 'A' && c <= 'Z' ? char(c + 32) : c; };
    for (const char c : name) {
        if (*entry == '\0' || ((uchar(c) | uchar(*entry)) < 128 && lower(c) != lower(*entry)))
            return false;
        ++entry;
    }
    return *entry == '\0';
}

// A component's name as the folder has it, or nothing. Several that differ only in case: the first in order.
QString findIn(const QString& folder, const QString& name) {
    QString found;
    const QByteArray bytes = QFile::encodeName(name);
    const std::unique_ptr<DIR, int (*)(DIR*)> entries(opendir(QFile::encodeName(folder).constData()), closedir);
    while (const dirent* one = entries ? readdir(entries.get()) : nullptr) {
        if (!mayBe(one->d_name, bytes))
            continue;
        const QString entry = QFile::decodeName(one->d_name);
        if (Text::sameText(entry, name) && (found.isEmpty() || entry < found))
            found = entry;
    }
    return found;
}
#endif

QStringList matching(const QString& folder, const QString& masks, QDir::Filters filters) {
    const QString place = resolve(folder);
    QStringList patterns = Text::split(masks);
    for (QString& pattern : patterns)
        if (pattern == QLatin1String("*.*")) // every file, with or without a point in its name
            pattern = QStringLiteral("*");
    QStringList names;
    QDirIterator entries(place, filters | QDir::NoDotAndDotDot);
    while (entries.hasNext()) {
        entries.next();
        const QString name = entries.fileName();
        if (std::any_of(patterns.begin(), patterns.end(),
                        [&](const QString& p) { return Text::wildcardMatch(p, name, Qt::CaseInsensitive); }))
            names += name;
    }
    std::sort(names.begin(), names.end(), [](const QString& a, const QString& b) {
        const int order = Text::compare(a, b);
        return order != 0 ? order < 0 : a < b;
    });
    const QString start = place.endsWith(u'/') ? place : place + u'/';
    for (QString& name : names)
        name.prepend(start);
    return names;
}

QString userCopy() {
    return QStandardPaths::writableLocation(QStandardPaths::GenericDataLocation) + QStringLiteral("/gransyn");
}

// A read-only installation is copied for its user; the programs and libraries stay where they are. What the user has
// not changed in it follows newer versions.
QString copyForUser(const QString& installation) {
    const QString home = userCopy(), list = installation + QStringLiteral("/installation.lst"),
                  seen = home + QStringLiteral("/installation.seen");
    const auto version = Files::readAll(list);
    const bool there = QFileInfo::exists(home);
    if (there && (!version || Files::readAll(seen) == version || programRunsIn(installation)))
        return home;
    // Whole, or not at all: a copy that was broken off would be taken for the user's.
    const QString unfinished = home + QStringLiteral("~%1").arg(QCoreApplication::applicationPid());
    try {
        Files::Lock alone; // of several programs that start, one does it
        if (there && alone.take(home + QStringLiteral("/installation.lck"), Files::Lock::fromAnybody) !=
                         Files::Lock::State::Taken)
            return home;
        deliver(installation, there ? home : unfinished);
        Files::writeAll(there ? seen : unfinished + QStringLiteral("/installation.seen"),
                        version.value_or(QByteArray()));
    } catch (const FileError&) {
        QDir(unfinished).removeRecursively();
        return there ? home : installation;
    }
    // Another program may have finished the same copy meanwhile; then that one holds.
    if (!there && !QDir().rename(unfinished, home))
        QDir(unfinished).removeRecursively();
    return home;
}

} // namespace

bool hasDrive(QStringView path) {
    return path.size() >= 2 && path[1] == u':' && path[0].isLetter() && path[0].unicode() < 128;
}

QString resolve(const QString& path) {
    if (path.isEmpty())
        return {};
    QString native = path;
#ifndef Q_OS_WIN
    native.replace(u'\\', u'/');
    if (native == u'~' || native.startsWith(QLatin1String("~/"))) // as people write it
        native.replace(0, 1, QDir::homePath());
    // No drives here: such a path lies where nothing is, not in the current folder.
    if (hasDrive(native))
        native.prepend(u'/');
#endif
    native = QDir::cleanPath(QDir::isAbsolutePath(native) ? native : startFolder() + u'/' + native);
#ifndef Q_OS_WIN
    if (QFileInfo::exists(native))
        return native;
    // From the deepest folder that exists as written, look each further name up in any case.
    qsizetype end = native.lastIndexOf(u'/');
    while (end > 0 && !QFileInfo::exists(native.left(end)))
        end = native.lastIndexOf(u'/', end - 1);
    QString found = native.left(std::max<qsizetype>(end, 0));
    while (end < native.size()) {
        const qsizetype next = native.indexOf(u'/', end + 1);
        const qsizetype stop = next < 0 ? native.size() : next;
        const QString name = native.mid(end + 1, stop - end - 1);
        const QString exact = found + u'/' + name;
        const QString entry =
            QFileInfo::exists(exact) ? name : findIn(found.isEmpty() ? QStringLiteral("/") : found, name);
        if (entry.isEmpty())
            return exact + native.mid(stop);
        found += u'/' + entry;
        end = stop;
    }
    return found;
#else
    return native;
#endif
}

bool fileExists(const QString& path) {
    return !path.isEmpty() && QFileInfo(resolve(path)).isFile();
}

bool folderExists(const QString& path) {
    return !path.isEmpty() && QFileInfo(resolve(path)).isDir();
}

QString join(const QString& folder, const QString& name) {
    if (folder.isEmpty() || name.isEmpty())
        return folder.isEmpty() ? name : folder;
    qsizetype end = folder.size(), start = 0;
    while (end > 1 && isSeparator(folder[end - 1]))
        --end;
    while (start < name.size() && isSeparator(name[start]))
        ++start;
    const QChar separator = folder.contains(u'\\') && !folder.contains(u'/') ? u'\\' : u'/';
    const QString first = folder.left(end);
    return isSeparator(first.back()) ? first + name.mid(start) : first + separator + name.mid(start);
}

QString join(const QString& folder, const QString& sub, const QString& name) {
    return join(join(folder, sub), name);
}

QString folderOf(const QString& path) {
    return path.left(nameStart(path));
}

QString nameOf(const QString& path) {
    return path.mid(nameStart(path));
}

QString extensionOf(const QString& path) {
    return path.mid(extensionStart(path));
}

QString stemOf(const QString& path) {
    const qsizetype start = nameStart(path);
    return path.mid(start, extensionStart(path) - start);
}

QString withExtension(const QString& path, const QString& extension) {
    return path.left(extensionStart(path)) + extension;
}

bool samePath(const QString& a, const QString& b) {
    return resolve(a) == resolve(b);
}

QStringList find(const QString& folder, const QString& mask) {
    return matching(folder, mask, QDir::Files);
}

QStringList findFolders(const QString& folder, const QString& mask) {
    return matching(folder, mask, QDir::Dirs);
}

QString findInFolders(const QString& name, const QStringList& folders) {
    for (const QString& folder : folders) {
        const QString path = resolve(join(folder, name));
        if (!name.isEmpty() && QFileInfo(path).isFile())
            return path;
    }
    return {};
}

bool isPlainName(QStringView name) {
    if (name.isEmpty() || name == u"." || name == u"..")
        return false;
    for (const QChar c : name)
        if (isSeparator(c) || c == u':' || c.unicode() < 32 || c.unicode() == 127)
            return false;
    const QString stem = Text::upper(name.left(name.indexOf(u'.') < 0 ? name.size() : name.indexOf(u'.')).trimmed());
    static const QStringList devices{QStringLiteral("CON"), QStringLiteral("PRN"), QStringLiteral("AUX"),
                                     QStringLiteral("NUL")};
    const bool numbered = stem.size() == 4 && stem[3] >= u'1' && stem[3] <= u'9' &&
                          (stem.startsWith(QLatin1String("COM")) || stem.startsWith(QLatin1String("LPT")));
    return !numbered && !devices.contains(stem);
}

QString plainName(const QString& text, const QString& otherwise) {
    QString name = text.simplified();
    for (QChar& c : name)
        if (QStringView(u"/\\:*?\"<>|;=").contains(c))
            c = u'-';
    while (name.endsWith(u'.') || name.endsWith(u' '))
        name.chop(1);
    while (name.startsWith(u'.')) // hidden
        name.remove(0, 1);
    return isPlainName(name) ? name : otherwise;
}

QString programFolder() {
    const QMutexLocker guard(&programFolderLock);
    if (chosenProgramFolder.isEmpty()) {
        const QString named = qEnvironmentVariable("GRANSYN_HOME");
        if (!named.isEmpty()) {
            chosenProgramFolder = resolve(named);
        } else {
            const QString installation = QCoreApplication::applicationDirPath();
            chosenProgramFolder = QFileInfo(installation).isWritable() ? installation : copyForUser(installation);
        }
    }
    return chosenProgramFolder;
}

void setProgramFolder(const QString& folder) {
    const QMutexLocker guard(&programFolderLock);
    chosenProgramFolder = folder.isEmpty() ? folder : resolve(folder);
}

QString proposedFolder() {
    const QString folder = programFolder(),
                  documents = QStandardPaths::writableLocation(QStandardPaths::DocumentsLocation);
    return folder == userCopy() && QDir().mkpath(documents) ? documents : folder;
}

QString startFolder() {
    static const QString folder = QDir::currentPath();
    return folder;
}

QString hostProgram() {
    return QCoreApplication::instance() ? QCoreApplication::applicationFilePath()
                                        : QFileInfo(QStringLiteral("/proc/self/exe")).symLinkTarget();
}

QString sideProgram(const QString& name) {
    const QString beside = folderOf(hostProgram());
    const QString found = findInFolders(name, {beside, programFolder()});
    return found.isEmpty() ? join(beside, name) : found;
}

void nameRuntimeFolder() {
#ifndef Q_OS_WIN
    if (qEnvironmentVariableIsEmpty("XDG_RUNTIME_DIR"))
        qputenv("XDG_RUNTIME_DIR", QFile::encodeName(QDir::tempPath()) + "/runtime-" + QByteArray::number(geteuid()));
#endif
}

} // namespace Paths

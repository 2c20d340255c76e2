#include "platform/base/Delivery.h"

#include "platform/base/FileError.h"
#include "platform/base/Files.h"

#include <QCoreApplication>
#include <QCryptographicHash>
#include <QDir>
#include <QDirIterator>
#include <QMap>
#include <QSet>

namespace {

using Sums = QMap<QString, QByteArray>; // by the file's name from the folder on

QByteArray sumOf(const QString& path) {
    const auto bytes = Files::readAll(path);
    return bytes ? QCryptographicHash::hash(*bytes, QCryptographicHash::Sha256).toHex() : QByteArray();
}

Sums sumsOf(const QDir& folder) {
    Sums sums;
    QDirIterator files(folder.path(), QDir::Files, QDirIterator::Subdirectories);
    while (files.hasNext()) {
        const QString path = files.next();
        sums[folder.relativeFilePath(path)] = sumOf(path);
    }
    return sums;
}

Sums readList(const QString& path) {
    Sums sums;
    for (const QByteArray& line : Files::readAll(path).value_or(QByteArray()).split('\n'))
        if (const auto gap = line.indexOf("  "); gap > 0)
            sums[QString::fromUtf8(line.mid(gap + 2))] = line.left(gap);
    return sums;
}

QByteArray asList(const Sums& sums) {
    QByteArray list;
    for (auto file = sums.begin(); file != sums.end(); ++file)
        list += file.value() + "  " + file.key().toUtf8() + '\n';
    return list;
}

} // namespace

// A running program goes on writing into the files that it has open, whatever has taken their names.
bool programRunsIn(const QString& folder) {
    const QString start = QDir(folder).canonicalPath() + u'/',
                  own = QString::number(QCoreApplication::applicationPid());
    for (const QString& process : QDir(QStringLiteral("/proc")).entryList({QStringLiteral("[0-9]*")}, QDir::Dirs))
        if (process != own && QFile::symLinkTarget(QStringLiteral("/proc/%1/exe").arg(process)).startsWith(start))
            return true;
    return false;
}

QStringList deliver(const QString& made, const QString& folder) {
    const QDir from(made), to(folder);
    const QString listName = QStringLiteral("installation.lst"), listPath = to.filePath(listName);
    const Sums fresh = from.exists(listName) ? readList(from.filePath(listName)) : sumsOf(from);
    Sums delivered = readList(listPath);

    QSet<QString> properties;
    for (const QString& name : fresh.keys() + delivered.keys())
        if (name.section(u'/', 1).startsWith(QLatin1String("FAST"), Qt::CaseInsensitive) && name.endsWith(".btr"))
            properties += name.section(u'/', 0, 0);
    const auto unitOf = [&](const QString& name) {
        const QString top = name.section(u'/', 0, 0);
        return properties.contains(top) ? top : name;
    };
    const bool running = programRunsIn(folder);
    QSet<QString> changed; // units
    for (const QString& name : fresh.keys() + delivered.keys()) {
        const QString path = to.filePath(name);
        if (!QFile::exists(path))
            continue;
        // A journal beside a register holds what a program is writing, or had not finished when it was ended.
        const QByteArray now = sumOf(path);
        if (running || (now != fresh.value(name) && now != delivered.value(name)) ||
            QFile::exists(path + QStringLiteral("-journal")))
            changed += unitOf(name);
    }

    QStringList left;
    const auto stays = [&](const QString& name) {
        const QString unit = unitOf(name);
        if (changed.contains(unit) && !left.contains(unit) && fresh.value(name) != delivered.value(name))
            left += unit;
        return changed.contains(unit);
    };
    for (auto file = fresh.begin(); file != fresh.end(); ++file) {
        const QString path = to.filePath(file.key());
        if (stays(file.key()))
            continue;
        QString error;
        if (sumOf(path) != file.value() &&
            (!Files::makeFolder(QFileInfo(path).path()) || !Files::copy(from.filePath(file.key()), path, &error)))
            throw FileError(path + QStringLiteral(": ") + error);
        delivered[file.key()] = file.value();
    }
    for (const QString& name : delivered.keys())
        if (!fresh.contains(name) && !stays(name)) {
            Files::remove(to.filePath(name));
            delivered.remove(name);
        }
    QString error;
    if (!Files::writeAll(listPath, asList(delivered), &error))
        throw FileError(listPath + QStringLiteral(": ") + error);
    return left;
}

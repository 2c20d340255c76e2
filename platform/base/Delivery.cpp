#include "install/Delivery.h"

#include "install/Builder.h"
#include "platform/base/Files.h"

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

// A running program goes on writing into the files that it has open, whatever has taken their names.
bool programRunsIn(const QDir& folder) {
    const QString start = folder.canonicalPath() + u'/';
    for (const QString& process : QDir(QStringLiteral("/proc")).entryList({QStringLiteral("[0-9]*")}, QDir::Dirs))
        if (QFile::symLinkTarget(QStringLiteral("/proc/%1/exe").arg(process)).startsWith(start))
            return true;
    return false;
}

} // namespace

QStringList deliver(const QString& made, const QString& programFolder, const QStringList& properties) {
    const QDir from(made), to(programFolder);
    const QString listPath = to.filePath(QStringLiteral("installation.lst"));
    const Sums fresh = sumsOf(from);
    Sums delivered = readList(listPath);

    const auto unitOf = [&](const QString& name) {
        const QString folder = name.section(u'/', 0, 0);
        return properties.contains(folder) ? folder : name;
    };
    const bool running = programRunsIn(to);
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
            throw BuildError(path + QStringLiteral(": ") + error);
        delivered[file.key()] = file.value();
    }
    for (const QString& name : delivered.keys())
        if (!fresh.contains(name) && !stays(name)) {
            Files::remove(to.filePath(name));
            delivered.remove(name);
        }
    QString error;
    if (!Files::writeAll(listPath, asList(delivered), &error))
        throw BuildError(listPath + QStringLiteral(": ") + error);
    return left;
}

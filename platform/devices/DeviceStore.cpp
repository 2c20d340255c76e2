#include "platform/devices/DeviceStore.h"

#include "platform/base/Files.h"
#include "platform/base/Paths.h"
#include "platform/base/Text.h"

#include <QDirIterator>
#include <QFileInfo>
#include <QRegularExpression>
#include <algorithm>

QString FolderDevice::at(const QString& path) const {
    static const QRegularExpression separator(QStringLiteral("[/\\\\]"));
    return path.split(separator).contains(QStringLiteral("..")) ? QString() : Paths::join(folder_, path);
}

std::vector<DeviceStore::Entry> FolderDevice::find(const QString& mask) {
    const QString names = Paths::nameOf(mask) == QLatin1String("*.*") ? QStringLiteral("*") : Paths::nameOf(mask),
                  folder = at(Paths::folderOf(mask));
    std::vector<Entry> entries;
    QDirIterator files(Paths::resolve(folder),
                       QDir::AllEntries | QDir::Hidden | QDir::NoDotAndDotDot | QDir::NoSymLinks);
    while (!folder.isEmpty() && files.hasNext()) {
        files.next();
        const QFileInfo info = files.fileInfo();
        if (Text::wildcardMatch(names, info.fileName(), Qt::CaseInsensitive) && Paths::isPlainName(info.fileName()))
            entries.push_back({.name = info.fileName(),
                               .folder = info.isDir(),
                               .size = info.isDir() ? 0 : info.size(),
                               .written = info.lastModified(),
                               .created = info.birthTime()});
    }
    std::sort(entries.begin(), entries.end(),
              [](const Entry& a, const Entry& b) { return Text::compare(a.name, b.name) < 0; });
    return entries;
}

std::optional<QByteArray> FolderDevice::read(const QString& path) {
    return Files::readAll(at(path));
}

bool FolderDevice::write(const QString& path, QByteArrayView bytes) {
    return Files::writeAll(at(path), bytes);
}

bool FolderDevice::move(const QString& from, const QString& to) {
    return Files::rename(at(from), at(to));
}

bool FolderDevice::remove(const QString& path) {
    const QString file = at(path);
    return !file.isEmpty() && Files::remove(file);
}

bool FolderDevice::setTime(const QString& path, const QDateTime& time) {
    return Files::setTime(at(path), time);
}

bool FolderDevice::makeFolder(const QString& path) {
    const QString folder = Paths::resolve(at(path));
    return !folder.isEmpty() && (QDir(folder).exists() || QDir().mkdir(folder));
}

bool FolderDevice::removeFolder(const QString& path) {
    const QString folder = Paths::resolve(at(path));
    return !folder.isEmpty() && QDir().rmdir(folder);
}

bool replaceOnDevice(DeviceStore& to, const QString& path, QByteArrayView bytes, const QDateTime& time) {
    const QString temporary = Paths::withExtension(path, QStringLiteral(".$$$"));
    if (!to.write(temporary, bytes) || (time.isValid() && !to.setTime(temporary, time))) {
        to.remove(temporary);
        return false;
    }
    // Folders replace a file at once; phones want its name to be free.
    return to.move(temporary, path) || (to.remove(path) && to.move(temporary, path));
}

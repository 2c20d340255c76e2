#include "platform/devices/DeviceStore.h"

#include "platform/base/Files.h"
#include "platform/base/Paths.h"

#include <QFileInfo>

std::vector<DeviceStore::Entry> FolderDevice::find(const QString& mask) {
    const QString folder = Paths::join(folder_, Paths::folderOf(mask)), name = Paths::nameOf(mask);
    std::vector<Entry> entries;
    for (const QString& path : Paths::find(folder, name) + Paths::findFolders(folder, name)) {
        const QFileInfo info(path);
        entries.push_back({info.fileName(), info.isDir(), info.size(), info.lastModified()});
    }
    return entries;
}

std::optional<QByteArray> FolderDevice::read(const QString& path) {
    return Files::readAll(Paths::join(folder_, path));
}

bool FolderDevice::write(const QString& path, QByteArrayView bytes) {
    return Files::writeAll(Paths::join(folder_, path), bytes);
}

bool FolderDevice::move(const QString& from, const QString& to) {
    return Files::rename(Paths::join(folder_, from), Paths::join(folder_, to));
}

bool FolderDevice::remove(const QString& path) {
    return Files::remove(Paths::join(folder_, path));
}

bool FolderDevice::setTime(const QString& path, const QDateTime& time) {
    return Files::setTime(Paths::join(folder_, path), time);
}

bool replaceOnDevice(DeviceStore& to, const QString& path, QByteArrayView bytes, const QDateTime& time) {
    const QString temporary = Paths::withExtension(path, QStringLiteral(".$$$"));
    if (!to.write(temporary, bytes) || (time.isValid() && !to.setTime(temporary, time))) {
        to.remove(temporary);
        return false;
    }
    if (!to.find(path).empty() && !to.remove(path))
        return false;
    return to.move(temporary, path);
}

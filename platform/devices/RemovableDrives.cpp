#include "platform/devices/RemovableDrives.h"

#include "platform/base/Files.h"
#include "platform/base/Paths.h"

#include <QDir>
#include <QStandardPaths>
#include <QStorageInfo>
#include <QUrl>

namespace {

// Built-in card readers are no removable drives to the kernel, but a desktop mounts what a person puts in there.
bool isRemovable(const QStorageInfo& volume) {
    const QString root = volume.rootPath(), device = QFileInfo(QString::fromUtf8(volume.device())).fileName();
    if (root.startsWith(QLatin1String("/media/")) || root.startsWith(QLatin1String("/run/media/")))
        return true;
    const QString block = QFileInfo(QStringLiteral("/sys/class/block/") + device).canonicalFilePath();
    for (const QString& folder : {block, Paths::folderOf(block)}) // a partition has its drive above it
        if (!block.isEmpty() && Files::readAll(Paths::join(folder, QStringLiteral("removable"))) == "1\n")
            return true;
    return false;
}

} // namespace

std::vector<RemovableDrive> removableDrives() {
    std::vector<RemovableDrive> drives;
    for (const QStorageInfo& volume : QStorageInfo::mountedVolumes())
        if (volume.isValid() && volume.isReady() && isRemovable(volume))
            drives.push_back(
                {volume.displayName() == volume.rootPath() ? QDir(volume.rootPath()).dirName() : volume.displayName(),
                 volume.rootPath()});
    // Phones: "mtp:host=Samsung_Galaxy".
    const QDir mounted(QStandardPaths::writableLocation(QStandardPaths::RuntimeLocation) + QStringLiteral("/gvfs"));
    for (const QString& phone : mounted.entryList({QStringLiteral("mtp:*")}, QDir::Dirs))
        drives.push_back({QUrl::fromPercentEncoding(phone.section(u'=', 1).toUtf8()), mounted.filePath(phone)});
    return drives;
}

#include "kvstod2/exchange/devices/PortableDevice.h"

#include "kvstod2/exchange/devices/MapFolder.h"
#include "kvstod2/session/Library.h"
#include "platform/base/Files.h"
#include "platform/base/Format.h"
#include "platform/base/Paths.h"
#include "platform/base/Text.h"

#include <QFileInfo>

namespace {

constexpr int deepest = 100; // folders in folders

void log(const QString& format, std::initializer_list<FormatArg> arguments) {
    Library::instance().log().writeLine(FormatText(format, arguments));
}

QString allIn(const QString& folder) {
    return Paths::join(folder, QStringLiteral("*"));
}

} // namespace

PortableDevice::PortableDevice(std::unique_ptr<DeviceStore> store, const QString& name) : store_(std::move(store)) {
    if (const QString folder = FindMapFolder(*store_, name); !folder.isEmpty())
        mapFolder_ = idOf(folder);
}

std::optional<QString> PortableDevice::pathOf(const QString& id) const {
    if (id == QLatin1String("DEVICE"))
        return QString();
    bool isNumber = false;
    const int number = id.startsWith(u'o') ? id.mid(1).toInt(&isNumber) : -1;
    return isNumber && number >= 0 && number < paths_.size() ? std::optional(paths_[number]) : std::nullopt;
}

QString PortableDevice::idOf(const QString& path) {
    auto known = ids_.constFind(path);
    if (known == ids_.constEnd()) {
        known = ids_.insert(path, int(paths_.size()));
        paths_ += path;
    }
    return u'o' + QString::number(*known);
}

// Nothing for the device itself and for what is not there.
std::optional<DeviceStore::Entry> PortableDevice::entryOf(const QString& path) {
    if (!path.isEmpty())
        for (const DeviceStore::Entry& entry : store_->find(path))
            if (entry.name == Paths::nameOf(path))
                return entry;
    return std::nullopt;
}

QString PortableDevice::find(const QString& parent, const QString& name, bool foldersOnly) {
    if (const auto folder = pathOf(parent))
        for (const DeviceStore::Entry& entry : store_->find(allIn(*folder)))
            if ((entry.folder || !foldersOnly) && Text::sameText(entry.name, name)) {
                const QString id = idOf(Paths::join(*folder, entry.name));
                log(QStringLiteral("findobject {0} --> {1}"), {name, id});
                return id;
            }
    return {};
}

QString PortableDevice::FindFolder(const QString& parent, const QString& name) {
    return find(parent, name, true);
}
QString PortableDevice::FindFile(const QString& parent, const QString& name) {
    return find(parent, name, false);
}

std::vector<PortableDevice::File> PortableDevice::ListFiles(const QString& folder, const QString& mask) {
    std::vector<File> files;
    const auto path = pathOf(folder);
    if (!path)
        return files;
    for (const DeviceStore::Entry& entry : store_->find(allIn(*path)))
        if (entry.folder || Text::wildcardMatch(Text::lower(mask), Text::lower(entry.name)))
            files.push_back({idOf(Paths::join(*path, entry.name)), entry});
    log(QStringLiteral("{0} poster"), {int(files.size())});
    return files;
}

QStringList PortableDevice::Subfolder(const QString& folder) {
    QStringList names;
    for (const File& file : ListFiles(folder, QStringLiteral("*")))
        if (file.entry.folder && !file.entry.storage)
            names += file.entry.name;
    log(QStringLiteral("{0} subfolders {1}..."), {int(names.size()), names.join(u';')});
    return names;
}

QString PortableDevice::CreateFolder(const QString& parent, const QString& name) {
    if (const QString there = FindFolder(parent, name); !there.isEmpty())
        return there;
    const auto folder = pathOf(parent);
    if (!folder || !Paths::isPlainName(name))
        return {};
    const QString path = Paths::join(*folder, name);
    const QString id = store_->makeFolder(path) ? idOf(path) : QString();
    log(QStringLiteral("Folder {0}:{1} --> {2}"), {parent, name, id});
    return id;
}

QString PortableDevice::CopyFileToDevice(const QString& localFile, const QString& parent, const QString& name) {
    const auto folder = pathOf(parent);
    if (!folder || !Paths::isPlainName(name))
        return {};
    const QString old = FindFile(parent, name);
    const QString path = old.isEmpty() ? Paths::join(*folder, name) : *pathOf(old); // as the device spells it
    if (const auto there = entryOf(path); there && there->folder)
        return {};
    const auto bytes = Files::readAll(localFile);
    const QDateTime written = QFileInfo(Paths::resolve(localFile)).lastModified();
    return bytes && replaceOnDevice(*store_, path, *bytes, written) ? idOf(path) : QString();
}

bool PortableDevice::CopyFileFromDevice(const QString& file, const QString& localFile) {
    const QString path = pathOf(file).value_or(QString());
    const auto entry = entryOf(path);
    const auto bytes = entry && !entry->folder ? store_->read(path) : std::nullopt;
    return bytes && bytes->size() == entry->size && Files::writeAll(localFile, *bytes);
}

bool PortableDevice::DeleteFile(const QString& id) {
    const QString path = pathOf(id).value_or(QString());
    const auto entry = entryOf(path);
    const bool done = entry && !entry->storage && (entry->folder ? store_->removeFolder(path) : store_->remove(path));
    log(QStringLiteral("delete_object {0} success {1}"), {id, done});
    return done;
}

bool PortableDevice::removeTree(const QString& path, int depth) {
    if (depth > deepest)
        return false;
    bool emptied = true;
    for (const DeviceStore::Entry& entry : store_->find(allIn(path))) {
        const QString one = Paths::join(path, entry.name);
        const bool gone = !entry.storage && (entry.folder ? removeTree(one, depth + 1) : store_->remove(one));
        emptied = emptied && gone;
    }
    return emptied && store_->removeFolder(path);
}

bool PortableDevice::DeleteFolder(const QString& id) {
    const QString path = pathOf(id).value_or(QString());
    const auto entry = entryOf(path);
    return entry && entry->folder && !entry->storage && removeTree(path, 0);
}

#include "maplib/project/FIOce.h"

#include "platform/base/Files.h"
#include "platform/base/Paths.h"
#include "platform/base/Settings.h"
#include "platform/base/Text.h"

#include <QFileInfo>
#include <algorithm>

namespace {

const QString prefix = QStringLiteral("WinCe:");

std::function<std::unique_ptr<DeviceStore>()> deviceMaker;
std::unique_ptr<DeviceStore> connected;

QString namedFolder() {
    return Settings::text(Settings::root + QStringLiteral("\\Handdator"), QStringLiteral("Mapp"));
}

QString devicePath(const QString& path) {
    return FIOce::IsCePath(path) ? path.mid(prefix.size()) : path;
}

DeviceStore& device() {
    FIOce::Connect();
    return *connected;
}

[[noreturn]] void fail(const QString& text, const QString& path) {
    throw FileError(text.arg(path));
}

} // namespace

namespace FIOce {

bool IsCePath(const QString& path) {
    return path.startsWith(prefix);
}

void setDeviceMaker(std::function<std::unique_ptr<DeviceStore>()> maker) {
    deviceMaker = std::move(maker);
    connected.reset();
}

std::unique_ptr<DeviceStore> OpenDevice() {
    if (deviceMaker)
        return deviceMaker();
    const QString folder = namedFolder();
    return Paths::folderExists(folder) ? std::make_unique<FolderDevice>(folder) : nullptr;
}

void Connect() {
    if (!connected)
        connected = OpenDevice();
    if (!connected)
        throw FileError(
            QStringLiteral("Ingen kontakt med \"WinCe:\".") +
            (deviceMaker || !namedFolder().isEmpty() ? QString() : QStringLiteral(" ActiveSynk ej installerad.")));
}

std::vector<DeviceStore::Entry> FindEntries(const QString& path, bool files) {
    std::vector<DeviceStore::Entry> entries = device().find(devicePath(path));
    std::erase_if(entries, [&](const DeviceStore::Entry& entry) { return entry.folder == files; });
    return entries;
}

bool FileExists(const QString& path) {
    return !FindEntries(path, true).empty();
}

void WriteStream(const QString& path, QByteArrayView bytes) {
    if (!replaceOnDevice(device(), devicePath(path), bytes))
        fail(QStringLiteral("Kan ej skriva till filen: %1"), path);
}

QByteArray ReadStream(const QString& path) {
    const auto bytes = device().read(devicePath(path));
    if (!bytes)
        fail(QStringLiteral("Kan ej läsa filen: %1"), path);
    return *bytes;
}

void SaveStrings(const QString& path, const QStringList& lines) {
    QByteArray bytes;
    for (const QString& line : lines)
        bytes += Text::encode(line) + "\r\n";
    WriteStream(path, bytes);
}

QStringList LoadStrings(const QString& path) {
    return Text::splitLines(Text::decode(ReadStream(path)));
}

} // namespace FIOce

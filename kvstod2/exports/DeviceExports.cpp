#include "kvstod2/exports/Guard.h"

#include "kvstod2/exchange/devices/DeviceList.h"
#include "kvstod2/exchange/devices/PortableDevice.h"

#include <cstring>
#include <map>

static_assert(sizeof(MtpFileEntry) == 1092 && offsetof(MtpFileEntry, id) == 556);

namespace {

constexpr int yes = -1, done = 0xFFFF; // callers test the low 16 bits
constexpr size_t idRoom = 261;

std::map<int, std::unique_ptr<PortableDevice>> devices; // by handle
int lastHandle = 0;                                     // none is used twice

bool given(const char* text) {
    return text && *text;
}

// Calls `work` with the open device. 0 when there is none or an argument is missing.
template <class Work>
int onDevice(const char* scope, std::initializer_list<FormatArg> arguments, int handle,
             std::initializer_list<const char*> needed, Work work) noexcept {
    return guarded(scope, 0, [&] {
        const LogScope logged(library().log(), FormatText(QString::fromLatin1(scope), arguments));
        const auto device = devices.find(handle);
        if (device == devices.end() || !std::all_of(needed.begin(), needed.end(), given))
            return 0;
        return int(work(*device->second));
    });
}

// Cut at a whole letter, always with its end mark.
void copyText(QByteArray text, char* out, size_t room) {
    if (size_t(text.size()) >= room) {
        qsizetype end = qsizetype(room) - 1;
        while (end > 0 && (text[end] & 0xC0) == 0x80)
            --end;
        text.truncate(end);
    }
    memcpy(out, text.constData(), size_t(text.size()) + 1);
}

void copyText(const QString& text, uint16_t* out, qsizetype room) {
    qsizetype length = std::min(text.size(), room - 1);
    if (length > 0 && length < text.size() && text[length - 1].isHighSurrogate())
        --length;
    memcpy(out, text.utf16(), size_t(length) * 2);
}

int giveId(const QString& found, char* id) {
    copyText(found.toUtf8(), id, idRoom);
    return yes;
}

// 100 ns since 1601; 0 for no time.
void copyTime(const QDateTime& time, uint32_t (&out)[2]) {
    constexpr qint64 msTo1970 = 11644473600000;
    const quint64 ticks = time.isValid() ? quint64(time.toMSecsSinceEpoch() + msTo1970) * 10000 : 0;
    out[0] = uint32_t(ticks), out[1] = uint32_t(ticks >> 32);
}

MtpFileEntry entryOf(const PortableDevice::File& file) {
    MtpFileEntry entry{};
    const DeviceStore::Entry& from = file.entry;
    entry.attributes = from.storage ? 0x40 : from.folder ? 0x10 : 0x80;
    copyTime(from.created.isValid() ? from.created : from.written, entry.created);
    copyTime(from.written, entry.accessed);
    copyTime(from.written, entry.written);
    if (!from.folder)
        entry.sizeHigh = uint32_t(quint64(from.size) >> 32), entry.sizeLow = uint32_t(from.size);
    copyText(from.name, entry.name, std::size(entry.name));
    copyText(file.id, entry.id, std::size(entry.id));
    return entry;
}

} // namespace

int mtpDevices(unsigned capacity, char* names, char* ids) {
    return guarded("mtpDevices", 0, [&] {
        QStringList nameList, idList;
        for (const ListedDevice& device : DeviceList()) {
            nameList += device.name;
            idList += device.id;
        }
        const QByteArray allNames = nameList.join(u';').toUtf8(), allIds = idList.join(u';').toUtf8();
        const size_t length = size_t(std::max(allNames.size(), allIds.size()));
        if (length > 0 && length < capacity && names && ids) {
            copyText(allNames, names, capacity);
            copyText(allIds, ids, capacity);
        }
        return int(length);
    });
}

int mtpOpen(const char* device) {
    return guarded("mtpOpen", 0, [&] {
        const LogScope logged(library().log(), FormatText(QStringLiteral("mtpOpen({0})"), {device}));
        if (given(device))
            for (ListedDevice& listed : DeviceList())
                if (listed.id == text(device)) {
                    devices.emplace(lastHandle + 1,
                                    std::make_unique<PortableDevice>(std::move(listed.store), listed.name));
                    return ++lastHandle;
                }
        return 0;
    });
}

int mtpClose(int handle) {
    return guarded("mtpClose", 0, [&] {
        const LogScope logged(library().log(), FormatText(QStringLiteral("mtpClose({0})"), {handle}));
        devices.erase(handle);
        return 0;
    });
}

int mtpRitvy(int handle, char* id) {
    return onDevice("mtpRitvy({0})", {handle}, handle, {}, [&](PortableDevice& device) {
        return !id || device.mapFolder().isEmpty() ? 0 : giveId(device.mapFolder(), id);
    });
}

int mtpFolder(int handle, const char* parent, const char* name, char* id) {
    return onDevice(
        "mtpFolder({0}, {1}, {2})", {handle, parent, name}, handle, {parent, name}, [&](PortableDevice& device) {
            return !id || !device.knows(text(parent)) ? 0 : giveId(device.FindFolder(text(parent), text(name)), id);
        });
}

int mtpFile(int handle, const char* parent, const char* name, char* id) {
    return onDevice(
        "mtpFile({0}, {1}, {2})", {handle, parent, name}, handle, {parent, name}, [&](PortableDevice& device) {
            return !id || !device.knows(text(parent)) ? 0 : giveId(device.FindFile(text(parent), text(name)), id);
        });
}

int mtpCreateFolder(int handle, const char* parent, const char* name) {
    return onDevice(
        "mtpCreateFolder({0}, {1}, {2})", {handle, parent, name}, handle, {parent, name},
        [&](PortableDevice& device) { return device.CreateFolder(text(parent), text(name)).isEmpty() ? 0 : done; });
}

int mtpCopyFileToDevice(int handle, const char* localFile, const char* parent, const char* name) {
    return onDevice("mtpCopyFileToDevice({0}, {1}, {2}, {3})", {handle, localFile, parent, name}, handle,
                    {localFile, parent, name}, [&](PortableDevice& device) {
                        return device.CopyFileToDevice(text(localFile), text(parent), text(name)).isEmpty() ? 0 : done;
                    });
}

int mtpCopyFileFromDevice(int handle, const char* folder, const char* name, const char* localFile) {
    return onDevice("mtpCopyFileFromDevice({0}, {1}, {2}, {3})", {handle, folder, name, localFile}, handle,
                    {folder, name, localFile}, [&](PortableDevice& device) {
                        const QString file = device.FindFile(text(folder), text(name));
                        return device.CopyFileFromDevice(file, text(localFile)) ? done : 0;
                    });
}

int mtpCopyFileFromDevice1(int handle, const char* file, const char* localFile) {
    return onDevice(
        "mtpCopyFileFromDevice1({0}, {1}, {2})", {handle, file, localFile}, handle, {file, localFile},
        [&](PortableDevice& device) { return device.CopyFileFromDevice(text(file), text(localFile)) ? done : 0; });
}

int mtpFiles(int handle, const char* folder, const char* mask, MtpFileEntry* entries, unsigned capacity) {
    return onDevice("mtpFiles({0}, {1}, {2})", {handle, folder, mask}, handle, {folder, mask},
                    [&](PortableDevice& device) {
                        const auto files = device.ListFiles(text(folder), text(mask));
                        if (entries && files.size() <= capacity)
                            std::transform(files.begin(), files.end(), entries, entryOf);
                        return files.size();
                    });
}

int mtpSubfolders(int handle, const char* folder, char* out, int capacity) {
    return onDevice("mtpSubfolders({0}, {1})", {handle, folder}, handle, {folder}, [&](PortableDevice& device) {
        QStringList names = device.Subfolder(text(folder));
        names.removeIf([](const QString& name) { return name.contains(u';'); }); // would be taken for two
        const QByteArray all = names.join(u';').toUtf8();
        if (out && capacity > 0)
            copyText(all, out, size_t(capacity));
        return all.size();
    });
}

int mtpDeleteFolder(int handle, const char* folder) {
    return onDevice("mtpDeleteFolder({0}, {1})", {handle, folder}, handle, {folder},
                    [&](PortableDevice& device) { return device.DeleteFolder(text(folder)); });
}

int mtpDeleteFile(int handle, const char* file) {
    return onDevice("mtpDeleteFile({0}, {1})", {handle, file}, handle, {file},
                    [&](PortableDevice& device) { return device.DeleteFile(text(file)); });
}

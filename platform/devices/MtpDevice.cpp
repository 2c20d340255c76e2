#include "platform/devices/MtpDevice.h"

#include "platform/base/LongRun.h"
#include "platform/base/Paths.h"
#include "platform/base/Text.h"

#include <cstdlib>
#include <cstring>

namespace {

constexpr uint32_t top = 0xFFFFFFFF; // the folder above a storage's first ones

// Paths come with "\" or "/", with or without one at the start.
QString normal(QString path) {
    path.replace(u'\\', u'/');
    while (path.startsWith(u'/'))
        path.remove(0, 1);
    return path;
}

QString parentOf(const QString& path) {
    return path.left(std::max<qsizetype>(path.lastIndexOf(u'/'), 0));
}

QString taken(char* text) {
    const QString result = QString::fromUtf8(text);
    free(text);
    return result;
}

int showCopy(uint64_t done, uint64_t, const void* run) {
    auto& shown = *static_cast<LongRun*>(const_cast<void*>(run));
    shown.moveTo(qint64(done));
    return shown.cancelled();
}

uint16_t takeBytes(void*, void* bytes, uint32_t length, unsigned char* data, uint32_t* taken) {
    static_cast<QByteArray*>(bytes)->append(reinterpret_cast<const char*>(data), length);
    *taken = length;
    return LIBMTP_HANDLER_RETURN_OK;
}

uint16_t giveBytes(void*, void* left, uint32_t wanted, unsigned char* data, uint32_t* given) {
    auto& bytes = *static_cast<QByteArrayView*>(left);
    *given = uint32_t(std::min<qsizetype>(wanted, bytes.size()));
    memcpy(data, bytes.data(), *given);
    bytes = bytes.sliced(*given);
    return LIBMTP_HANDLER_RETURN_OK;
}

} // namespace

const MtpFunctions& libmtp() {
    static const bool once = (LIBMTP_Init(), true);
    Q_UNUSED(once);
    static constexpr MtpFunctions functions{LIBMTP_Detect_Raw_Devices,     LIBMTP_Open_Raw_Device_Uncached,
                                            LIBMTP_Release_Device,         LIBMTP_Get_Friendlyname,
                                            LIBMTP_Get_Files_And_Folders,  LIBMTP_Get_File_To_Handler,
                                            LIBMTP_Send_File_From_Handler, LIBMTP_Set_Object_Filename,
                                            LIBMTP_Create_Folder,          LIBMTP_Delete_Object};
    return functions;
}

std::vector<MtpDevice::Found> MtpDevice::all(const MtpFunctions& functions) {
    std::vector<Found> found;
    LIBMTP_raw_device_t* devices = nullptr;
    int count = 0;
    if (functions.detect(&devices, &count) != LIBMTP_ERROR_NONE)
        count = 0;
    for (int i = 0; i < count; ++i)
        if (LIBMTP_mtpdevice_t* device = functions.open(&devices[i])) {
            const LIBMTP_device_entry_t& kind = devices[i].device_entry;
            QString name = taken(functions.name(device));
            if (name.isEmpty())
                name = QString::fromUtf8(kind.product);
            found.push_back({QStringLiteral("%1.%2.%3.%4")
                                 .arg(kind.vendor_id)
                                 .arg(kind.product_id)
                                 .arg(devices[i].bus_location)
                                 .arg(devices[i].devnum),
                             name, std::unique_ptr<DeviceStore>(new MtpDevice(functions, device))});
        }
    free(devices);
    return found;
}

MtpDevice::~MtpDevice() {
    mtp_.release(device_);
}

std::vector<DeviceStore::Entry> MtpDevice::storages() {
    std::vector<Entry> entries;
    for (const LIBMTP_devicestorage_t* one = device_->storage; one; one = one->next) {
        QString name = QString::fromUtf8(one->StorageDescription).replace(u'/', u'-').replace(u'\\', u'-');
        if (name.isEmpty() || places_.value(name, {one->id, top}).storage != one->id)
            name += QStringLiteral("(%1)").arg(one->id, 0, 16); // two cards of one make
        places_.insert(name, {one->id, top});
        entries.push_back({.name = name, .folder = true, .storage = true});
    }
    return entries;
}

// Some devices list a folder among its own descendants.
bool MtpDevice::leadsBack(const QString& folder, const Place& place) const {
    for (QString above = folder; !above.isEmpty(); above = parentOf(above))
        if (places_.value(above).object == place.object)
            return true;
    return false;
}

std::optional<MtpDevice::Place> MtpDevice::placeOf(const QString& path) {
    if (!places_.contains(path))
        find(path);
    const auto known = places_.constFind(path);
    return known == places_.constEnd() ? std::nullopt : std::optional(*known);
}

std::optional<MtpDevice::Place> MtpDevice::folderOf(const QString& path) {
    const QString folder = parentOf(path);
    const auto place = folder.isEmpty() ? std::nullopt : placeOf(folder);
    return place && place->folder ? place : std::nullopt;
}

std::vector<DeviceStore::Entry> MtpDevice::find(const QString& mask) {
    const QString path = normal(mask), folder = parentOf(path), names = Paths::nameOf(path);
    std::vector<Entry> entries;
    if (folder.isEmpty()) {
        entries = storages();
    } else if (const auto place = folderOf(path)) {
        LIBMTP_file_t* next = nullptr;
        for (LIBMTP_file_t* file = mtp_.list(device_, place->storage, place->object); file; file = next) {
            next = file->next;
            const QString name = QString::fromUtf8(file->filename);
            const bool isFolder = file->filetype == LIBMTP_FILETYPE_FOLDER;
            const Place child{place->storage, file->item_id, isFolder};
            if (Paths::isPlainName(name) && !leadsBack(folder, child)) {
                places_.insert(folder + u'/' + name, child);
                entries.push_back({.name = name,
                                   .folder = isFolder,
                                   .size = isFolder ? 0 : qint64(file->filesize),
                                   .written = QDateTime::fromSecsSinceEpoch(file->modificationdate)});
            }
            free(file->filename);
            free(file);
        }
    }
    std::erase_if(entries,
                  [&](const Entry& entry) { return !Text::wildcardMatch(names, entry.name, Qt::CaseInsensitive); });
    return entries;
}

std::optional<QByteArray> MtpDevice::read(const QString& path) {
    const auto place = placeOf(normal(path));
    if (!place || place->folder)
        return std::nullopt;
    QByteArray bytes;
    LongRun run(QStringLiteral("Hämtar ") + Paths::nameOf(path));
    if (mtp_.read(device_, place->object, takeBytes, &bytes, showCopy, &run) != 0)
        return std::nullopt;
    return bytes;
}

bool MtpDevice::write(const QString& path, QByteArrayView bytes) {
    const QString to = normal(path);
    const auto folder = folderOf(to);
    if (!folder || (!find(to).empty() && !remove(to)))
        return false;
    QByteArray name = Paths::nameOf(to).toUtf8();
    LIBMTP_file_t file{};
    file.parent_id = folder->object;
    file.storage_id = folder->storage;
    file.filename = name.data();
    file.filesize = uint64_t(bytes.size());
    file.filetype = LIBMTP_FILETYPE_UNKNOWN;
    LongRun run(QStringLiteral("Skickar ") + Paths::nameOf(to), bytes.size());
    if (mtp_.write(device_, giveBytes, &bytes, &file, showCopy, &run) != 0)
        return false;
    places_.insert(to, {folder->storage, file.item_id, false});
    return true;
}

bool MtpDevice::move(const QString& from, const QString& to) {
    const QString old = normal(from), now = normal(to);
    const auto place = placeOf(old);
    if (!place || parentOf(old) != parentOf(now) || !find(now).empty() ||
        mtp_.rename(device_, place->object, Paths::nameOf(now).toUtf8().data()) != 0)
        return false;
    places_.remove(old);
    places_.insert(now, *place);
    return true;
}

bool MtpDevice::removeObject(const QString& path, bool folder) {
    const auto place = placeOf(path);
    if (!place || place->folder != folder || place->object == top || mtp_.remove(device_, place->object) != 0)
        return false;
    places_.remove(path);
    return true;
}

bool MtpDevice::remove(const QString& path) {
    return removeObject(normal(path), false);
}

bool MtpDevice::removeFolder(const QString& path) {
    const QString folder = normal(path); // the device would take all that is in it
    return find(folder + QStringLiteral("/*")).empty() && removeObject(folder, true);
}

bool MtpDevice::makeFolder(const QString& path) {
    const QString folder = normal(path);
    if (const auto there = placeOf(folder))
        return there->folder;
    const auto parent = folderOf(folder);
    const uint32_t made =
        parent ? mtp_.makeFolder(device_, Paths::nameOf(folder).toUtf8().data(), parent->object, parent->storage) : 0;
    if (made != 0)
        places_.insert(folder, {parent->storage, made});
    return made != 0;
}

bool MtpDevice::setTime(const QString&, const QDateTime&) {
    return true;
}

// A phone or another device without a drive letter, reached over USB through libmtp. Below its root lie its storages.
#pragma once

#include "platform/devices/DeviceStore.h"

#include <QHash>
#include <libmtp.h>
#include <memory>

// What is used of libmtp; a test plays a phone with a table of its own.
struct MtpFunctions {
    decltype(&LIBMTP_Detect_Raw_Devices) detect;
    decltype(&LIBMTP_Open_Raw_Device_Uncached) open;
    decltype(&LIBMTP_Release_Device) release;
    decltype(&LIBMTP_Get_Friendlyname) name;
    decltype(&LIBMTP_Get_Files_And_Folders) list;
    decltype(&LIBMTP_Get_File_To_Handler) read;
    decltype(&LIBMTP_Send_File_From_Handler) write;
    decltype(&LIBMTP_Set_Object_Filename) rename;
    decltype(&LIBMTP_Create_Folder) makeFolder;
    decltype(&LIBMTP_Delete_Object) remove;
};
const MtpFunctions& libmtp();

class MtpDevice : public DeviceStore {
public:
    struct Found {
        QString id, name; // the id holds as long as the device is plugged in
        std::unique_ptr<DeviceStore> device;
    };
    // All that can be opened: one that the desktop has mounted cannot.
    static std::vector<Found> all(const MtpFunctions& functions = libmtp());

    ~MtpDevice() override;
    MtpDevice(const MtpDevice&) = delete;
    MtpDevice& operator=(const MtpDevice&) = delete;

    std::vector<Entry> find(const QString& mask) override;
    std::optional<QByteArray> read(const QString& path) override; // the user may stop it
    bool write(const QString& path, QByteArrayView bytes) override;
    bool move(const QString& from, const QString& to) override; // within a folder only
    bool remove(const QString& path) override;
    bool setTime(const QString& path, const QDateTime& time) override; // true: the device keeps its own
    bool makeFolder(const QString& path) override;
    bool removeFolder(const QString& path) override;

private:
    MtpDevice(const MtpFunctions& functions, LIBMTP_mtpdevice_t* device) : mtp_(functions), device_(device) {}
    struct Place {
        uint32_t storage = 0, object = 0;
        bool folder = true;
    };
    std::optional<Place> placeOf(const QString& path);
    std::optional<Place> folderOf(const QString& path); // in which the path's last name lies
    bool leadsBack(const QString& folder, const Place& place) const;
    std::vector<Entry> storages();
    bool removeObject(const QString& path, bool folder);

    const MtpFunctions& mtp_;
    LIBMTP_mtpdevice_t* device_;
    QHash<QString, Place> places_; // by path without its first separator; what was listed need not be looked up again
};

// Files on a handheld device. A path that begins with "WinCe:" names one; the rest is its path on the device. Files are
// written under a temporary name first, so that a broken connection leaves the old one.
#pragma once

#include "maplib/project/MyFileCtrl.h"

#include <QDateTime>
#include <functional>
#include <memory>
#include <optional>
#include <vector>

// What a connection to a device can do. Paths are the device's own: "\Rivy\a.txt".
// A device that the system shows as a folder is a FolderDevice.
class DeviceStore {
public:
    struct Entry {
        QString name;
        bool folder = false;
        qint64 size = 0;
        QDateTime written;
    };
    virtual ~DeviceStore() = default;
    virtual std::vector<Entry> find(const QString& mask) = 0; // wildcards in the last part
    virtual std::optional<QByteArray> read(const QString& path) = 0;
    virtual bool write(const QString& path, QByteArrayView bytes) = 0; // creates or empties the file first
    virtual bool move(const QString& from, const QString& to) = 0;
    virtual bool remove(const QString& path) = 0;
    virtual bool setTime(const QString& path, const QDateTime& time) = 0;
};

class FolderDevice : public DeviceStore {
public:
    explicit FolderDevice(const QString& folder) : folder_(folder) {}
    std::vector<Entry> find(const QString& mask) override;
    std::optional<QByteArray> read(const QString& path) override;
    bool write(const QString& path, QByteArrayView bytes) override;
    bool move(const QString& from, const QString& to) override;
    bool remove(const QString& path) override;
    bool setTime(const QString& path, const QDateTime& time) override;

private:
    QString folder_;
};

namespace FIOce {

bool IsCePath(const QString& path); // exactly "WinCe:", in this case

// How a device is reached; asked at the first use and again after Disconnect(). The maker gives null when no device
// answers. Without a maker the device is the folder that the user's settings name, when they name one.
void setDeviceMaker(std::function<std::unique_ptr<DeviceStore>()> maker);
void Connect(); // throws FileError
void Disconnect();

// Paths with or without "WinCe:". All throw FileError.
std::vector<DeviceStore::Entry> FindEntries(const QString& path, bool files); // files or folders
bool FileExists(const QString& path);
bool DirectoryExists(const QString& path);
void MoveFile(const QString& from, const QString& to);
void DeleteFile(const QString& path);
void CopyToDevice(const QString& local, const QString& device);
void CopyFromDevice(const QString& device, const QString& local);
void WriteStream(const QString& path, QByteArrayView bytes);
QByteArray ReadStream(const QString& path);
void SaveStrings(const QString& path, const QStringList& lines);
QStringList LoadStrings(const QString& path);

} // namespace FIOce

// Files on a device beside the computer: a handheld, a phone, a folder that plays one.
#pragma once

#include <QByteArray>
#include <QDateTime>
#include <QString>
#include <optional>
#include <vector>

// What a connection to a device can do. Paths are the device's own: "\Rivy\a.txt".
// A device that the system shows as a folder is a FolderDevice.
class DeviceStore {
public:
    struct Entry {
        QString name;
        bool folder = false, storage = false; // a storage is a folder too: the phone's own memory, its card
        qint64 size = 0;
        QDateTime written = {}, created = {}; // `created` may be missing
    };
    virtual ~DeviceStore() = default;
    virtual std::vector<Entry> find(const QString& mask) = 0; // wildcards in the last part
    virtual std::optional<QByteArray> read(const QString& path) = 0;
    virtual bool write(const QString& path, QByteArrayView bytes) = 0; // creates or empties the file first
    virtual bool move(const QString& from, const QString& to) = 0;
    virtual bool remove(const QString& path) = 0;
    virtual bool setTime(const QString& path, const QDateTime& time) = 0;
    virtual bool makeFolder(const QString& path) = 0;   // in one that is there; true also when it was there
    virtual bool removeFolder(const QString& path) = 0; // an empty one
};

// Links in it are not followed: they lead out of the device, or in a circle.
class FolderDevice : public DeviceStore {
public:
    explicit FolderDevice(const QString& folder) : folder_(folder) {}
    std::vector<Entry> find(const QString& mask) override;
    std::optional<QByteArray> read(const QString& path) override;
    bool write(const QString& path, QByteArrayView bytes) override;
    bool move(const QString& from, const QString& to) override;
    bool remove(const QString& path) override;
    bool setTime(const QString& path, const QDateTime& time) override;
    bool makeFolder(const QString& path) override;
    bool removeFolder(const QString& path) override;

private:
    QString at(const QString& path) const; // empty for one that leads out
    QString folder_;
};

// Puts a file on the device under a temporary name, then in the old one's place, so that a broken connection leaves the
// old one. Without a valid `time` the device sets its own.
bool replaceOnDevice(DeviceStore& to, const QString& path, QByteArrayView bytes, const QDateTime& time = {});

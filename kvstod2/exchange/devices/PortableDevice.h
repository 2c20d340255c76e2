// An open device as the mtp functions show it: folders and files under ids instead of paths. An id is a number in this
// device's own list, so nothing from outside can name a place that was not shown.
#pragma once

#include "platform/devices/DeviceStore.h"

#include <QHash>
#include <QStringList>
#include <memory>
#include <optional>

class PortableDevice {
public:
    // Looks for the map program's folder, which may take long the first time.
    PortableDevice(std::unique_ptr<DeviceStore> store, const QString& name);

    struct File {
        QString id;
        DeviceStore::Entry entry;
    };
    const QString& mapFolder() const { return mapFolder_; }                // an id; empty: there is none
    bool knows(const QString& id) const { return pathOf(id).has_value(); } // "DEVICE" is the device itself

    // Directly below a folder, in any case; empty when there is none.
    QString FindFolder(const QString& parent, const QString& name);
    QString FindFile(const QString& parent, const QString& name); // file or folder
    // All folders and storages, and the files that fit the mask.
    std::vector<File> ListFiles(const QString& folder, const QString& mask);
    QStringList Subfolder(const QString& folder); // names

    // Each gives the id of what is there afterwards, empty after a failure.
    QString CreateFolder(const QString& parent, const QString& name);
    QString CopyFileToDevice(const QString& localFile, const QString& parent, const QString& name);

    bool CopyFileFromDevice(const QString& file, const QString& localFile); // a failure leaves the old local file
    bool DeleteFile(const QString& id);                                     // also an empty folder
    bool DeleteFolder(const QString& id); // with all in it; what cannot be deleted stays, and so do its folders

private:
    std::optional<QString> pathOf(const QString& id) const;
    QString idOf(const QString& path);
    std::optional<DeviceStore::Entry> entryOf(const QString& path);
    QString find(const QString& parent, const QString& name, bool foldersOnly);
    bool removeTree(const QString& path, int depth);

    std::unique_ptr<DeviceStore> store_;
    QStringList paths_; // by id
    QHash<QString, int> ids_;
    QString mapFolder_;
};

// Files on a handheld device. A path that begins with "WinCe:" names one; the rest is its path on the device. Files are
// written under a temporary name first, so that a broken connection leaves the old one.
#pragma once

#include "maplib/project/MyFileCtrl.h"
#include "platform/devices/DeviceStore.h"

#include <functional>
#include <memory>

namespace FIOce {

bool IsCePath(const QString& path); // exactly "WinCe:", in this case

// How a device is reached; asked at the first use. The maker gives null when no device
// answers. Without a maker the device is the folder that the user's settings name, when they name one.
void setDeviceMaker(std::function<std::unique_ptr<DeviceStore>()> maker);
std::unique_ptr<DeviceStore> OpenDevice(); // a connection of the caller's own; null when no device answers
void Connect();                            // throws FileError

// Paths with or without "WinCe:". All throw FileError.
std::vector<DeviceStore::Entry> FindEntries(const QString& path, bool files); // files or folders
bool FileExists(const QString& path);
void WriteStream(const QString& path, QByteArrayView bytes);
QByteArray ReadStream(const QString& path);
void SaveStrings(const QString& path, const QStringList& lines);
QStringList LoadStrings(const QString& path);

} // namespace FIOce

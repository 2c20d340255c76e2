#include "kvstod2/exchange/devices/DeviceList.h"

#include "platform/base/Paths.h"
#include "platform/base/Settings.h"
#include "platform/devices/MtpDevice.h"

#include <QUrl>

std::vector<ListedDevice> DeviceList() {
    std::vector<ListedDevice> devices;
    const auto add = [&](const char* kind, const QString& id, QString name, std::unique_ptr<DeviceStore> store) {
        devices.push_back(
            {QString::fromLatin1(kind + QUrl::toPercentEncoding(id)), name.replace(u';', u','), std::move(store)});
    };
    const QString key = Settings::root + QStringLiteral("\\Portabla enheter");
    for (const QString& name : Settings::names(key))
        if (const QString folder = Settings::text(key, name); Paths::folderExists(folder))
            add("folder:", name, name, std::make_unique<FolderDevice>(folder));
    for (MtpDevice::Found& phone : MtpDevice::all())
        add("phone:", phone.id, phone.name, std::move(phone.device));
    return devices;
}

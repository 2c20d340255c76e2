// The devices that are there now: folders that the user's settings name as devices, and phones.
#pragma once

#include "platform/devices/DeviceStore.h"

#include <memory>
#include <vector>

struct ListedDevice {
    QString id, name; // both without ";"
    std::unique_ptr<DeviceStore> store;
};
std::vector<ListedDevice> DeviceList();

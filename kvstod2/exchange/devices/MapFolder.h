// Finds the map program's folder on a device: named "Ritvy", else "pdx", with kartor.lst in it.
#pragma once

#include "platform/devices/DeviceStore.h"

// The folder's path on the device, empty when there is none or the user has stopped the search. MTP.INI in the program
// folder keeps where it was, by the device's name, and is asked first.
QString FindMapFolder(DeviceStore& device, const QString& deviceName);

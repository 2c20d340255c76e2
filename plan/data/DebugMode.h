// For developers: more logs and controls. The setting "Debug" of the user's settings, read once.
#pragma once

#include "platform/base/Settings.h"

inline bool& debugMode() {
    static bool on = Settings::boolean(Settings::root, QStringLiteral("Debug"), false);
    return on;
}

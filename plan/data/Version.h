// The program's name and version, as logs, exports and the about box give them.
#pragma once

#include <QString>

struct VersionInfo {
    int major = 0, minor = 0, release = 0, build = 0;
    QString product;
    QString text() const; // "1.0(0)"
};
const VersionInfo& GetVersionInfo();

#include "plan/data/Version.h"

#include <QVersionNumber>

QString VersionInfo::text() const {
    return QStringLiteral("%1.%2(%3)").arg(major).arg(minor).arg(release);
}

const VersionInfo& GetVersionInfo() {
    static const VersionInfo info = [] {
        const auto number = QVersionNumber::fromString(QStringLiteral(GRANSYN_VERSION));
        return VersionInfo{number.majorVersion(), number.minorVersion(), number.microVersion(), 0,
                           QStringLiteral("Gransyn")};
    }();
    return info;
}

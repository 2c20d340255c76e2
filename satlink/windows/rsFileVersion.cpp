#include "satlink/windows/rsFileVersion.h"

#include "platform/base/Paths.h"

#include <QCoreApplication>
#include <QFile>
#include <QFileInfo>
#include <QVersionNumber>
#ifdef Q_OS_UNIX
#include <dlfcn.h>
#endif

QString libraryFile() {
#ifdef Q_OS_UNIX
    Dl_info info;
    if (dladdr(reinterpret_cast<void*>(&libraryFile), &info) && info.dli_fname)
        return QFileInfo(QFile::decodeName(info.dli_fname)).absoluteFilePath();
#endif
    return {};
}

bool TrsFileVersion::read(const QString& file) {
    *this = {};
    QVersionNumber version;
    if (Paths::samePath(file, libraryFile()))
        version = QVersionNumber::fromString(QStringLiteral(GRANSYN_VERSION));
    else if (Paths::samePath(file, Paths::hostProgram()))
        version = QVersionNumber::fromString(QCoreApplication::applicationVersion());
    if (version.isNull())
        return false;
    major = version.majorVersion();
    minor = version.minorVersion();
    release = version.microVersion();
    build = version.segmentAt(3);
    text = QStringLiteral("%1.%2.%3").arg(major).arg(minor).arg(release);
    return true;
}

QString TrsFileVersion::full() const {
    return QStringLiteral("%1.%2").arg(text).arg(build);
}

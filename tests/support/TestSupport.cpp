#include "tests/support/TestSupport.h"

#include "platform/base/Files.h"
#include "platform/base/Paths.h"
#include "platform/base/Settings.h"

#include <QDir>
#include <QDirIterator>

namespace TestSupport {

QString sourceFolder() {
    return QStringLiteral(GRANSYN_SOURCE_DIR);
}

QString installationFolder() {
    return QStringLiteral(GRANSYN_HOME_DIR);
}

std::unique_ptr<QTemporaryDir> scratchHome() {
    auto folder = std::make_unique<QTemporaryDir>();
    Paths::setProgramFolder(folder->path());
    Settings::setFile(folder->filePath(QStringLiteral("settings.ini")));
    return folder;
}

std::unique_ptr<QTemporaryDir> copyOfInstallation() {
    auto folder = scratchHome();
    const QDir from(QStringLiteral(GRANSYN_INSTALLATION_DIR));
    QDirIterator files(from.path(), QDir::Files, QDirIterator::Subdirectories);
    while (files.hasNext()) {
        const QFileInfo file(files.next());
        const QString to = folder->filePath(from.relativeFilePath(file.filePath()));
        QDir().mkpath(QFileInfo(to).path());
        QFile::copy(file.filePath(), to);
        QFile::setPermissions(to, QFile::permissions(to) | QFile::WriteOwner | QFile::WriteUser);
    }
    return folder;
}

} // namespace TestSupport

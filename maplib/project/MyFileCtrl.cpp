#include "maplib/project/MyFileCtrl.h"

#include "maplib/project/FIOce.h"
#include "platform/base/Files.h"
#include "platform/base/Messages.h"
#include "platform/base/Paths.h"
#include "platform/base/Text.h"

#include <QFile>
#include <QFileInfo>

namespace MyFileCtrl {

bool FileExists(const QString& path) {
    return FIOce::IsCePath(path) ? FIOce::FileExists(path) : Paths::fileExists(path);
}

QStringList LoadStrings(const QString& path) {
    if (FIOce::IsCePath(path))
        return FIOce::LoadStrings(path);
    const Text::Lines file = Text::readLines(path);
    if (!file.ok)
        throw FileError(QStringLiteral("Kan ej läsa filen: %1").arg(path));
    return file.lines;
}

void SaveStrings(const QString& path, const QStringList& lines) {
    if (FIOce::IsCePath(path))
        FIOce::SaveStrings(path, lines);
    else if (!Text::writeLines(path, lines))
        throw FileError(QStringLiteral("Kan ej skriva till filen: %1").arg(path));
}

} // namespace MyFileCtrl

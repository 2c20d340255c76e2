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

bool DirectoryExists(const QString& path) {
    return FIOce::IsCePath(path) ? FIOce::DirectoryExists(path) : Paths::folderExists(path);
}

bool CopyFile(const QString& from, const QString& to) {
    if (FIOce::IsCePath(from) && FIOce::IsCePath(to))
        FIOce::WriteStream(to, FIOce::ReadStream(from));
    else if (FIOce::IsCePath(from))
        FIOce::CopyFromDevice(from, to);
    else if (FIOce::IsCePath(to))
        FIOce::CopyToDevice(from, to);
    else
        return CopyLocalFile(from, to);
    return true;
}

bool CopyLocalFile(const QString& from, const QString& to) {
    const QString target = Paths::folderExists(to) ? Paths::join(to, Paths::nameOf(from)) : to;
    if (!QFile(Paths::resolve(from)).open(QIODevice::ReadOnly)) {
        messages().error(QStringLiteral("Kan inte kopiera filen %1").arg(from));
        return false;
    }
    if (!Files::copy(from, target)) {
        messages().error(QStringLiteral("Kan inte skapa filen %1").arg(target));
        return false;
    }
    Files::setTime(target, QFileInfo(Paths::resolve(from)).lastModified());
    return true;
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

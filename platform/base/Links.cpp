#include "platform/base/Links.h"

#include "platform/base/Paths.h"

#include <QFileInfo>

bool Links::leadsOut(const QString& path) {
    const QFileInfo link(Paths::resolve(path));
    if (!link.isSymLink())
        return false;
    const QString target = link.canonicalFilePath(); // empty: there is no such file yet
    return target.isEmpty() || !target.startsWith(QFileInfo(link.path()).canonicalFilePath() + u'/');
}

void Links::clear(const QString& path) {
    if (const QFileInfo link(Paths::resolve(path)); link.isSymLink())
        QFile::remove(link.filePath());
}

#include "install/Builder.h"

#include "platform/base/Text.h"

#include <QDir>
#include <QDirIterator>
#include <QFile>

// Text files of the program folder lie under files/ in UTF-8. In the installation they are in code page 1252 with CR
// LF, but for scripts.
void Steps::files(const Place& place) {
    const QDir root(place.from(QStringLiteral("files")));
    QDirIterator it(root.path(), QDir::Files, QDirIterator::Subdirectories);
    while (it.hasNext()) {
        QFile file(it.next());
        if (!file.open(QIODevice::ReadOnly))
            throw BuildError(file.fileName() + QStringLiteral(": ") + file.errorString());
        QString text = QString::fromUtf8(file.readAll());
        if (!text.startsWith(QLatin1String("#!"))) // a script
            text.replace(QStringLiteral("\n"), QStringLiteral("\r\n"));
        place.save(root.relativeFilePath(file.fileName()), Text::encode(text));
    }
}

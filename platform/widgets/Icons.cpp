#include "platform/widgets/Icons.h"

#include <QFile>

static void loadIcons() {
    Q_INIT_RESOURCE(icons); // the library is static: nothing else would bring its pictures in
}

QIcon icon(const QString& name) {
    static const bool loaded = (loadIcons(), true);
    Q_UNUSED(loaded);
    const QString path = QStringLiteral(":/icons/%1.svg").arg(name);
    return QFile::exists(path) ? QIcon(path) : QIcon();
}

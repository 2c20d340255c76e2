#include "platform/widgets/Icons.h"

#include <QBuffer>
#include <QFile>
#include <QGuiApplication>
#include <QImageReader>
#include <QPainter>
#include <QPalette>
#include <QPixmap>

static void loadIcons() {
    Q_INIT_RESOURCE(icons); // the library is static: nothing else would bring its pictures in
}

// The lines of the pictures are nearly black, blue and green: the same in light.
static QByteArray lightened(QByteArray picture) {
    return picture.replace("#3b4148", "#c9ced4")
        .replace("#2467a8", "#6db0ee")
        .replace("#2f5d8a", "#8fb8dc")
        .replace("#2f7d32", "#6fc173")
        .replace("#b5342b", "#ea7a72");
}

bool desktopIsDark() {
    return QGuiApplication::palette().color(QPalette::Window).lightness() < 128;
}

QIcon icon(const QString& name) {
    static const bool loaded = (loadIcons(), true);
    Q_UNUSED(loaded);
    QFile file(QStringLiteral(":/icons/%1.svg").arg(name));
    if (!desktopIsDark() || !file.open(QIODevice::ReadOnly))
        return file.exists() ? QIcon(file.fileName()) : QIcon();
    QByteArray picture = lightened(file.readAll());
    QIcon icon;
    for (const int size : {16, 24, 32, 48, 64}) {
        QBuffer buffer(&picture);
        QImageReader reader(&buffer, "svg");
        reader.setScaledSize({size, size});
        const QPixmap whole = QPixmap::fromImageReader(&reader);
        QPixmap faint(whole.size());
        faint.fill(Qt::transparent);
        QPainter painter(&faint);
        painter.setOpacity(0.3);
        painter.drawPixmap(0, 0, whole);
        icon.addPixmap(whole);
        icon.addPixmap(faint, QIcon::Disabled);
    }
    return icon;
}

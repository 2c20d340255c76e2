// What a user sees of a running program: Qt loads this into it, and a test asks where things are and what they say.
// A line in is a widget's objectName or its text, or "focus"; a line out is its name, its middle on the screen and its
// text with tabs between, or nothing while it is not there or something lies over it.
#include <QApplication>
#include <QComboBox>
#include <QGenericPlugin>
#include <QLocalServer>
#include <QLocalSocket>
#include <QTimer>
#include <QWidget>

namespace {

QString textOf(const QWidget& widget) {
    for (const char* name : {"text", "currentText", "title", "windowTitle"})
        if (const QString text = widget.property(name).toString(); !text.isEmpty())
            return QString(text).remove(u'&').replace(u'\n', u' ');
    return {};
}

QPoint middleOf(const QWidget& widget) {
    return widget.mapToGlobal(widget.rect().center());
}

bool isSeen(const QWidget& widget) {
    const QWidget* there = widget.isVisible() ? QApplication::widgetAt(middleOf(widget)) : nullptr;
    return there && (there == &widget || widget.isAncestorOf(there));
}

QWidget* find(const QString& name) {
    if (name == "focus")
        return QApplication::focusWidget();
    QWidget* found = nullptr;
    for (QWidget* widget : QApplication::allWidgets())
        if ((widget->objectName() == name || (!found && textOf(*widget) == name)) && isSeen(*widget))
            found = widget;
    return found;
}

QByteArray answer(const QString& name) {
    const QWidget* widget = find(name);
    if (!widget)
        return "\n";
    const QPoint middle = middleOf(*widget);
    return QStringLiteral("%1\t%2\t%3\t%4\n")
        .arg(widget->objectName())
        .arg(middle.x())
        .arg(middle.y())
        .arg(textOf(*widget))
        .toUtf8();
}

class Eyes : public QGenericPlugin {
    Q_OBJECT
    Q_PLUGIN_METADATA(IID QGenericPluginFactoryInterface_iid FILE "eyes.json")

    QObject* create(const QString&, const QString& socket) override {
        auto* server = new QLocalServer;
        connect(server, &QLocalServer::newConnection, server, [server] {
            QLocalSocket* asked = server->nextPendingConnection();
            connect(asked, &QLocalSocket::readyRead, asked, [asked] {
                while (asked->canReadLine())
                    asked->write(answer(QString::fromUtf8(asked->readLine()).chopped(1)));
            });
        });
        QTimer::singleShot(0, server, [=] {
            server->listen(socket + u'-' + QCoreApplication::applicationFilePath().section(u'/', -1));
        });
        return server;
    }
};

} // namespace

#include "Eyes.moc"

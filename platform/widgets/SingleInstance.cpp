// A file of its own, as programs that may run several times need no network library.
#include "platform/base/Paths.h"
#include "platform/widgets/Application.h"

#include <QCryptographicHash>
#include <QDir>
#include <QLocalServer>
#include <QLocalSocket>
#include <QThread>

#include "moc_Application.cpp"

SingleInstance::SingleInstance(const QString& name, QObject* owner) : QObject(owner) {
    const QByteArray place = (Paths::programFolder() + QDir::homePath()).toUtf8();
    const QString key =
        name + u'-' + QString::fromLatin1(QCryptographicHash::hash(place, QCryptographicHash::Sha1).toHex().left(16));
    const QString folder = qEnvironmentVariable("XDG_RUNTIME_DIR", QDir::tempPath());
    const QString socket = QDir(folder).filePath(key);
    // Where no lock can be made, a second window is better than none.
    if (lock_.take(socket + QStringLiteral(".lock"), Files::Lock::fromAnybody) != Files::Lock::State::HeldByOther) {
        server_ = new QLocalServer(this);
        server_->setSocketOptions(QLocalServer::UserAccessOption);
        QLocalServer::removeServer(socket);
        server_->listen(socket);
        connect(server_, &QLocalServer::newConnection, this, [this] {
            while (QLocalSocket* caller = server_->nextPendingConnection())
                delete caller;
            Q_EMIT raised();
        });
        return;
    }
    // The running one may have its lock but not its socket yet.
    for (int attempt = 0; attempt < 20; ++attempt) {
        QLocalSocket call;
        call.connectToServer(socket);
        if (call.waitForConnected(500)) {
            call.waitForDisconnected(500);
            break;
        }
        QThread::msleep(50);
    }
}

SingleInstance::~SingleInstance() = default;

bool SingleInstance::first() const {
    return server_ != nullptr;
}

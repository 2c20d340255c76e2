#include "platform/devices/SerialLine.h"

#include "platform/base/Settings.h"

#include <QDeadlineTimer>
#include <QSerialPort>
#include <QSerialPortInfo>
#include <QThread>

#ifdef Q_OS_UNIX
#include <sys/ioctl.h>
#include <termios.h>
#endif

namespace {

class PortLine : public SerialLine {
public:
    explicit PortLine(QSerialPort* port) : port_(port) {
        QObject::connect(port_, &QSerialPort::readyRead, port_, [this] { take(); });
        QObject::connect(port_, &QSerialPort::errorOccurred, port_, [this](QSerialPort::SerialPortError error) {
            if (error == QSerialPort::ResourceError || error == QSerialPort::ReadError ||
                error == QSerialPort::WriteError)
                end();
        });
    }
    ~PortLine() override {
        port_->disconnect();
        port_->close();
        port_->deleteLater(); // it may be what is calling
    }

    bool write(QByteArrayView bytes) override {
        if (!port_->isOpen() || port_->write(bytes.data(), bytes.size()) != bytes.size())
            return false;
        port_->flush();
        return port_->isOpen();
    }
    bool setBaud(int baud) override { return port_->isOpen() && port_->setBaudRate(baud); }
    bool drain(int ms) override {
        const QDeadlineTimer deadline(ms);
        while (port_->isOpen() && port_->bytesToWrite() > 0)
            if (!port_->waitForBytesWritten(int(deadline.remainingTime())) && deadline.hasExpired())
                return false;
        while (port_->isOpen() && queued() > 0) {
            if (deadline.hasExpired())
                return false;
            QThread::msleep(1);
        }
        return port_->isOpen();
    }
    void poll() override {
        if (port_->isOpen())
            port_->waitForReadyRead(0);
    }

private:
    // Either handler may delete this line, so nothing is touched behind it.
    void take() {
        const QByteArray bytes = port_->readAll();
        const auto handler = received;
        if (handler && !bytes.isEmpty())
            handler(bytes);
    }
    void end() {
        const QString error = port_->errorString();
        port_->disconnect();
        port_->close();
        if (const auto handler = lost)
            handler(error);
    }
    // What the system still has to send.
    int queued() const {
        int bytes = 0;
#ifdef TIOCOUTQ
        if (ioctl(port_->handle(), TIOCOUTQ, &bytes) != 0)
            bytes = 0;
#endif
        return bytes;
    }

    QSerialPort* port_;
};

QSerialPort::Parity parityOf(LineSettings::Parity parity) {
    switch (parity) {
    case LineSettings::Even:
        return QSerialPort::EvenParity;
    case LineSettings::Odd:
        return QSerialPort::OddParity;
    case LineSettings::Mark:
        return QSerialPort::MarkParity;
    case LineSettings::Space:
        return QSerialPort::SpaceParity;
    case LineSettings::None:
        break;
    }
    return QSerialPort::NoParity;
}

} // namespace

std::unique_ptr<SerialLine> SerialLine::open(const LineSettings& settings, QString* error) {
    auto port = std::make_unique<QSerialPort>(systemName(settings.port));
    const bool opened = port->open(QIODevice::ReadWrite);
    if (!opened || !port->setBaudRate(settings.baud)) {
        if (error)
            *error = QStringLiteral("%1: %2").arg(port->portName(), port->errorString());
        return {};
    }
    port->setDataBits(QSerialPort::DataBits(settings.dataBits));
    port->setStopBits(settings.stopBits == 2 ? QSerialPort::TwoStop : QSerialPort::OneStop);
    port->setParity(parityOf(settings.parity));
    port->setFlowControl(QSerialPort::NoFlowControl);
    port->clearError();
    return std::make_unique<PortLine>(port.release());
}

QString SerialLine::systemName(const QString& port) {
    if (!port.startsWith(QStringLiteral("COM"), Qt::CaseInsensitive))
        return port;
    const QString named = Settings::text(Settings::root + QStringLiteral("\\Serial"), port);
    if (!named.isEmpty())
        return named;
#ifdef Q_OS_WIN
    return port.toUpper();
#else
    return QStringLiteral("/dev/ttyS%1").arg(port.mid(3).toInt() - 1);
#endif
}

QStringList SerialLine::ports() {
    QStringList names;
    for (int number = 1; number <= 9; ++number)
        names += QStringLiteral("COM%1").arg(number);
    for (const QSerialPortInfo& port : QSerialPortInfo::availablePorts())
        names += port.portName();
    names.removeDuplicates(); // where the system itself says COM
    return names;
}

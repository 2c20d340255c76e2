#include "satlink/TdmCom.h"

#include "platform/base/Messages.h"
#include "platform/base/Numbers.h"
#include "platform/base/Paths.h"
#include "platform/base/Settings.h"
#include "satlink/receivers/GpsGarmin.h"
#include "satlink/receivers/GpsMagellan.h"
#include "satlink/receivers/GpsNexus.h"
#include "satlink/receivers/GpsNexus2.h"
#include "satlink/windows/FPgBar.h"

#include <QApplication>
#include <QElapsedTimer>
#include <QEventLoop>
#include <QScopedValueRollback>
#include <QTimer>
#include <cmath>
#include <cstdio>
#include <stdexcept>

namespace {

// Ports need the event loop of an application object. A host that has none gets one that stays.
void needApplication() {
    static int count = 1;
    static char name[] = "satlink";
    static char* arguments[] = {name, nullptr};
    if (!QCoreApplication::instance())
        new QCoreApplication(count, arguments);
}

template <class Receiver> std::unique_ptr<TGpsCom> make(GpsLink& link) {
    return std::make_unique<Receiver>(link);
}

// The first that fits.
constexpr struct {
    const char* name;
    bool whole; // the setting is the name, not only a text with it
    int baud;
    std::unique_ptr<TGpsCom> (*make)(GpsLink& link);
} kinds[] = {{"GARMIN", true, 9600, make<TGpsGarminCom>},     {"MNS", false, 4800, make<TGpsNexusCom>},
             {"NAVIGATOR", false, 4800, make<TGpsNexus2Com>}, {"MAGELLAN", false, 4800, make<TGpsMagellanCom>},
             {"FOLLOWIT", false, 9600, make<TGpsNMEACom>},    {"", false, 4800, make<TGpsNMEACom>}};

int numberFrom(const QString& key, const char* name, int otherwise, int least, int most) {
    const QString text = Settings::text(key, QString::fromLatin1(name));
    const auto number = text.isEmpty() ? otherwise : Numbers::parseInt(text);
    if (!number || *number < least || *number > most)
        throw std::runtime_error(QStringLiteral("%1: %2").arg(QString::fromLatin1(name), text).toStdString());
    return int(*number);
}

// "COM10" is the first port: one digit counts.
QString portOf(const QString& text) {
    if (!text.startsWith(QStringLiteral("COM"), Qt::CaseInsensitive))
        return text;
    if (text.size() < 4 || text[3] < u'1' || text[3] > u'9')
        throw std::runtime_error("ComPort: " + text.toStdString());
    return text.left(4).toUpper();
}

} // namespace

QString satlinkKey(const char* section) {
    return QStringLiteral("SOFTWARE\\VINTREL\\satlink\\%1\\%2")
        .arg(Paths::nameOf(Paths::hostProgram()), QString::fromLatin1(section));
}

TdmCom::TdmCom() {
    if (const int status = ApplySettings())
        messages().error(QStringLiteral("GPS Settings: %1").arg(status));
}

TdmCom::~TdmCom() {
    callback = nullptr;
    callbackExt = nullptr;
    abortAll();
}

// ---- settings -------------------------------------------------------------------------------------------------------

void TdmCom::readSettings() {
    const QString key = satlinkKey("Setting");
    const QString name = Settings::text(key, QStringLiteral("GPSName"), QStringLiteral("NMEA")).toUpper();
    const auto* kind = kinds;
    while (kind->whole ? name != QLatin1String(kind->name) : !name.contains(QLatin1String(kind->name)))
        ++kind;
    settings_.baud = numberFrom(key, "Baud", kind->baud, 1, 4000000);
    settings_.port = portOf(Settings::text(key, QStringLiteral("ComPort"), QStringLiteral("Com1")));
    settings_.dataBits = numberFrom(key, "DataBits", 8, 5, 8);
    settings_.stopBits = numberFrom(key, "StopBits", 1, 1, 2);
    const QStringList parities{QStringLiteral("NONE"), QStringLiteral("EVEN"), QStringLiteral("ODD"),
                               QStringLiteral("MARK"), QStringLiteral("SPACE")};
    const auto parity = parities.indexOf(Settings::text(key, QStringLiteral("Parity"), parities[0]).toUpper());
    if (parity >= 0)
        settings_.parity = LineSettings::Parity(parity);
    receiver_ = kind->make(*this);
    receiver_->OnNewFix = [this](const TGpsFix& fix) { newFix(fix); };
}

int TdmCom::ApplySettings() {
    const bool goOn = realTime_;
    realTime_ = false;
    if (!closePort())
        return SatlinkPortNotClosed;
    try {
        receiver_.reset();
        readSettings();
    } catch (const std::exception& error) {
        failure = QString::fromUtf8(error.what());
        std::fprintf(stderr, "satlink: %s\n", error.what());
        return SatlinkSettings;
    }
    return goOn && realTimeOn() ? SatlinkPortSettings : SatlinkOk;
}

// ---- the port -------------------------------------------------------------------------------------------------------

bool TdmCom::openPort() {
    if (line_)
        return true;
    needApplication();
    line_ = SerialLine::open(settings_, &failure);
    if (!line_) {
        std::fprintf(stderr, "satlink: %s\n", qUtf8Printable(failure));
        return false;
    }
    line_->received = [this](QByteArrayView bytes) { received(bytes); };
    line_->lost = [this](const QString& text) {
        failure = text;
        std::fprintf(stderr, "satlink: %s\n", qUtf8Printable(text));
        abortAll();
    };
    return true;
}

bool TdmCom::closePort() {
    if (!line_)
        return true;
    const bool sent = line_->drain(int(std::max<qint64>(sentAt_ - now(), 0)) + 500);
    line_.reset();
    sentAt_ = 0;
    return sent;
}

double TdmCom::byteTime() const {
    const int bits = 1 + settings_.dataBits + (settings_.parity != LineSettings::None) + settings_.stopBits;
    return bits * 1000.0 / settings_.baud;
}

qint64 TdmCom::now() const {
    QElapsedTimer clock;
    clock.start();
    return clock.msecsSinceReference();
}

bool TdmCom::write(QByteArrayView bytes) {
    if (!line_ || !line_->write(bytes))
        return false;
    sentAt_ = std::max(sentAt_, now()) + qint64(std::ceil(double(bytes.size()) * byteTime()));
    return true;
}

bool TdmCom::setBaud(int baud) {
    if (!line_)
        return false;
    line_->drain(int(std::max<qint64>(sentAt_ - now(), 0)) + 100);
    for (const int rate : {baud, 4800})
        if (line_->setBaud(rate)) {
            settings_.baud = rate;
            return rate == baud;
        }
    messages().error(QStringLiteral("Setcomspeed exception: %1").arg(baud));
    return false;
}

void TdmCom::received(QByteArrayView bytes) {
    heard_ = true;
    if (receiver_)
        receiver_->DataReceived(bytes);
    if (loop_)
        loop_->quit();
}

void TdmCom::poll() {
    if (line_ && !busy())
        line_->poll();
}

void TdmCom::wait(qint64 until) {
    QEventLoop loop;
    const QScopedValueRollback<QEventLoop*> waiting(loop_, &loop);
    QTimer timer;
    timer.setSingleShot(true);
    timer.setTimerType(Qt::PreciseTimer);
    QObject::connect(&timer, &QTimer::timeout, &loop, &QEventLoop::quit);
    timer.start(int(std::max<qint64>(until - now(), 0)));
    // -1: the host is ending.
    if (loop.exec(windowed_ ? QEventLoop::AllEvents : QEventLoop::ExcludeUserInputEvents) != 0)
        receiver_->Abort();
}

// ---- transfers ------------------------------------------------------------------------------------------------------

int TdmCom::run(const Transfer& transfer) {
    if (busy())
        return SatlinkBusy;
    if (!receiver_)
        return SatlinkNoReceiver;
    const QScopedValueRollback<bool> transferring(transferring_, true);
    failure.clear();
    heard_ = false;
    if (!openPort())
        return transfer.portFailure;

    bool stopped = false; // by the user
    GpsProgress progress;
    std::unique_ptr<TfrmPgBar> window;
    if (transfer.owner && qobject_cast<QApplication*>(QCoreApplication::instance())) {
        window = std::make_unique<TfrmPgBar>(QWidget::find(transfer.owner));
        if (transfer.caption)
            window->setWindowTitle(Settings::text(satlinkKey("Lang"), QString::fromLatin1(transfer.caption),
                                                  QString::fromLatin1(transfer.usualCaption)));
        window->stopped = [&] { stopped = true, abort(); };
        progress = {[&](int count) { window->ProgressStart(count); }, [&] { window->ProgressStep(); }};
        window->show();
    }
    const QScopedValueRollback<bool> windowed(windowed_, window != nullptr);

    const TGpsCom::Operation operation(*receiver_);
    int status = SatlinkFailed;
    try {
        if (receiver_->findReceiver())
            status = transfer.work(*receiver_, progress);
    } catch (...) {
        closePort();
        throw;
    }
    if (!realTime_ && !closePort() && status == SatlinkOk)
        status = transfer.closeFailure;
    if (stopped)
        failure.clear();
    else if (failure.isEmpty() && !heard_)
        failure = QStringLiteral("Mottagaren på %1 svarar inte. Är den ansluten och påslagen?").arg(settings_.port);
    else if (failure.isEmpty() && status != SatlinkOk)
        failure = QStringLiteral("Mottagaren slutade svara.");
    return status;
}

void TdmCom::abort() {
    if (receiver_)
        receiver_->Abort();
    if (loop_)
        loop_->quit();
}

void TdmCom::abortAll() {
    realTime_ = false;
    abort();
    if (!transferring_) // else the transfer closes it
        closePort();
}

int TdmCom::realTimeOn() {
    if (busy())
        return SatlinkBusy;
    realTime_ = true;
    const int status = run({.portFailure = SatlinkFailed, .work = [](TGpsCom& receiver, const GpsProgress&) {
                                receiver.StartRealTime();
                                return int(receiver.brokenOff() ? SatlinkFailed : SatlinkOk);
                            }});
    if (status != SatlinkOk) {
        realTime_ = false;
        closePort();
    }
    return status;
}

int TdmCom::realTimeOff() {
    if (transferring_ && !calling_)
        return SatlinkBusy;
    realTime_ = false;
    if (receiver_)
        receiver_->StopRealTime();
    return transferring_ || closePort() ? SatlinkOk : SatlinkFailed;
}

void TdmCom::newFix(const TGpsFix& fix) {
    if (!realTime_)
        return;
    const QScopedValueRollback<int> calling(calling_, calling_ + 1);
    try {
        if (callback)
            callback(fix.latitude, fix.longitude, fix.altitude, fix.course, fix.speed);
        if (callbackExt)
            callbackExt(fix.latitude, fix.longitude, fix.altitude, fix.course, fix.speed, fix.verticalSpeed,
                        fix.positionError, fix.horizontalError, fix.verticalError, fix.hdop, fix.vdop, fix.pdop, 0, 0,
                        fix.geoidSeparation, fix.satellites, fix.tick, fix.status);
    } catch (...) { // the host's own
    }
}

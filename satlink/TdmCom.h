// What the library keeps between calls: the host's settings, the port, and the receiver with its lists. The port is
// open during a transfer, and from RealTimeOn to RealTimeOff.
#pragma once

#include "platform/devices/SerialLine.h"
#include "satlink/receivers/GpsCom.h"
#include "satlink/satlink.h"

#include <QWidget>

class QEventLoop;

class TdmCom : public GpsLink {
public:
    TdmCom(); // applies the settings, and says what is wrong with them
    ~TdmCom() override;

    int ApplySettings(); // a SatlinkStatus
    TGpsCom* receiver() const { return receiver_.get(); }
    // Nobody else may have the line: a transfer is running, or a callback.
    bool busy() const { return transferring_ || calling_; }

    struct Transfer {
        WId owner = 0;                 // its window shows the progress; 0: nobody does
        const char* caption = nullptr; // the setting with its caption, and what it is otherwise
        const char* usualCaption = "";
        int portFailure = SatlinkPortNotOpened, closeFailure = SatlinkOk;
        std::function<int(TGpsCom& receiver, const GpsProgress& progress)> work;
    };
    int run(const Transfer& transfer);

    int realTimeOn();
    int realTimeOff();
    void abort(); // the operation under way
    void abortAll();
    bool portOpen() const { return line_ != nullptr; }
    void poll(); // for hosts without an event loop

    RealTimeCallback callback = nullptr;
    RealTimeCallbackExt callbackExt = nullptr;

    QString failure; // of the last operation, for people; empty when the user ended it

    // The receivers' world.
    bool write(QByteArrayView bytes) override;
    bool setBaud(int baud) override;
    qint64 now() const override; // since the system started
    qint64 sentAt() const override { return sentAt_; }
    void wait(qint64 until) override;

private:
    void readSettings();
    bool openPort();
    bool closePort();
    void received(QByteArrayView bytes);
    void newFix(const TGpsFix& fix);
    double byteTime() const; // ms

    LineSettings settings_;
    std::unique_ptr<SerialLine> line_;
    std::unique_ptr<TGpsCom> receiver_;
    qint64 sentAt_ = 0;
    QEventLoop* loop_ = nullptr; // the one wait
    bool transferring_ = false, realTime_ = false, windowed_ = false, heard_ = false;
    int calling_ = 0;
};

// The host's section of the settings.
QString satlinkKey(const char* section);

// Garmin receivers: framed packets, each of them acknowledged. What a receiver can do and in which records it speaks is
// asked before every operation.
#pragma once

#include "satlink/receivers/GpsCom.h"

#include <QByteArray>
#include <array>
#include <optional>

// One packet on the wire: 16, id, size, data, checksum, 16, 3. A byte 16 between id and end comes twice.
struct GarminPacket {
    int id = 0;
    QByteArray data;

    QByteArray framed() const;
};

class GarminPacketReader {
public:
    // A whole packet that this byte ends. Noise and half packets are passed over.
    struct Found {
        GarminPacket packet;
        bool intact = false; // size and checksum are right
    };
    std::optional<Found> take(char byte);

private:
    QByteArray bytes_; // id, size, data, checksum
    bool inside_ = false, escape_ = false;
};

class TGpsGarminCom : public TGpsCom {
public:
    using TGpsCom::TGpsCom;

    // Status of an answer. The operations return it unless they say otherwise.
    enum Answer { Waiting = -1, Done = 0, Refused = -2, UnsupportedFormat = 1100 };

    void DataReceived(QByteArrayView bytes) override;
    int ReadTime() override;
    int ReadPosition() override;
    int ReadWaypoints(const GpsProgress& progress) override;
    int ReadTracks(const GpsProgress& progress) override;
    int ReadRoutes(const GpsProgress& progress) override;
    // The number of waypoints or points that the receiver has accepted, -1 when it takes none.
    int SendWaypoints(TWptList& list, const GpsProgress& progress) override;
    int SendTracks(const TTrackList& list, const GpsProgress& progress) override;
    // 0 when the receiver has accepted everything, Refused from the first packet that it has not.
    int SendRoutes(const TRteList& list, const GpsProgress& progress) override;
    int SendOneRoute(const TRteRec& route) override;
    int PowerOff() override;
    int StartRealTime() override;
    int StopRealTime() override;
    QString InfoText1() override; // what it calls itself
    QString InfoText2() override;
    QString InfoText3() override; // its program's version, times 100
    QString InfoText4() override; // product number

private:
    struct Protocol {
        int number = 0; // 0: the receiver has none that we speak
        std::array<int, 11> types{};
    };

    void handle(const GarminPacket& packet);
    void readProduct(QByteArrayView data);
    void readProtocols(QByteArrayView data);
    void readDate(QByteArrayView data);
    void readFix(QByteArrayView data);
    void readRoute(QByteArrayView data);
    void readRouteWaypoint(QByteArrayView data);
    void readWaypoint(QByteArrayView data);
    void readTrackPoint(QByteArrayView data);
    void answer(Answer status);
    void unsupported(const char* what);

    bool askProduct();
    bool knowsProduct();
    int command(int number);
    int read(int number);
    Answer sendAndWait(const GarminPacket& packet);
    Answer sendCount(int records) { return sendAndWait({27, number16(records) + '\0'}); }
    Answer sendEnd(int number) { return sendAndWait({12, QByteArray(1, char(number)) + QByteArray(2, '\0')}); }
    Answer sendRoute(const TRteRec& route);
    int sayUnsupported(int status);
    static QByteArray number16(int value);
    int trackType() const { return track_.types[track_.number == 301]; }

    GarminPacketReader reader_;
    int product_ = 0, version_ = 0;
    QString text1_, text2_;
    Protocol waypoint_, route_, track_;
    bool asked_ = false, protocolsKnown_ = false;

    Answer status_ = Waiting;   // of the last command
    Answer accepted_ = Waiting; // of the last packet sent
    bool answered_ = false, acknowledged_ = false;
    QString unsupported_; // said when the operation is over
    QString trackName_;
    int trackColour_ = 0;
};

// Navigator receivers: waypoints and routes both ways, tracks, and positions. The receiver chooses the line's speed, so
// it is looked for before every transfer.
#pragma once

#include "satlink/receivers/GpsCom.h"
#include "satlink/receivers/NexusPacket.h"

#include <QHash>

class TGpsNexus2Com : public TGpsCom {
public:
    using TGpsCom::TGpsCom;
    static constexpr int stopped = 1000; // the status after Abort

    bool findReceiver() override;
    void DataReceived(QByteArrayView bytes) override;
    int ReadTime() override { return status_; }
    int ReadPosition() override { return status_; }
    // The number of entries; -1 after silence, -1000 after Abort.
    int ReadWaypoints(const GpsProgress& progress) override;
    int ReadTracks(const GpsProgress& progress) override;
    int ReadRoutes(const GpsProgress& progress) override; // reads the waypoints, too: routes only name them
    int SendWaypoints(TWptList& list, const GpsProgress& progress) override; // 0, -1 or 1000
    // All ten routes of the receiver are replaced; more are not sent. Waypoints that have no place in the receiver yet
    // are sent first.
    int SendRoutes(const TRteList& list, const GpsProgress& progress) override;
    int StartRealTime() override;
    int StopRealTime() override;

private:
    void sentence(QByteArrayView text);
    void decode(const NexusPacket& packet);
    void decodePosition(ByteReader reader);
    void decodeCounts(ByteReader reader);
    void decodeRouteBlock(ByteReader reader);
    void decodeWaypoint(QByteArrayView data);
    void decodeDetails(ByteReader reader);
    void decodeTrackPoint(ByteReader reader);
    void nextBaud();
    void setBaud(int baud);

    int askAndWait(const NexusPacket& packet, int expected);
    int readList(int what, int& count);
    bool readBlock(int address);
    bool readRoute(int place);
    bool writeBlock(int address, QByteArrayView content);
    bool writeRoute(int place, const TRteRec& route);
    int sendWaypoint(TWptRec& waypoint);

    NexusPacketReader reader_{27};
    QByteArray text_; // a sentence that has begun
    int status_ = -1; // of the last question: 0 answered
    bool answered_ = false;
    int expected_ = 0; // the packet type that answers; 0: none
    bool linked_ = false, realTime_ = false;
    qint64 linkUntil_ = 0; // without a packet another speed is tried then
    int baud_ = 4800;

    static constexpr int unknown = -1;
    int waypointCount_ = 0, trackCount_ = 0; // announced; unknown for the list that is being asked for
    int trackNumber_ = 0;
    bool trackStarts_ = false;
    QHash<int, int> places_; // of waypoints in the list, by their slot in the receiver
    int freeSlot_ = 0;
    int block_ = 0; // the address of the route block that is asked for
    TRteRec route_;
    int routeLength_ = 0;
};

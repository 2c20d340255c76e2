// Nexus receivers: waypoints both ways, and positions.
#pragma once

#include "satlink/receivers/GpsCom.h"
#include "satlink/receivers/NexusPacket.h"

class TGpsNexusCom : public TGpsCom {
public:
    using TGpsCom::TGpsCom;

    void DataReceived(QByteArrayView bytes) override;
    int ReadTime() override { return answerStatus(); }
    int ReadPosition() override { return answerStatus(); }
    int ReadWaypoints(const GpsProgress& progress) override;
    int ReadTracks(const GpsProgress& progress) override;                    // it has none
    int ReadRoutes(const GpsProgress& progress) override;                    // nor these
    int SendWaypoints(TWptList& list, const GpsProgress& progress) override; // their number, or -1
    int SendRoutes(const TRteList&, const GpsProgress&) override { return -1; }
    int PowerOff() override { return answerStatus(); }
    int StartRealTime() override { return answerStatus(); } // it always tells its position
    int StopRealTime() override { return 0; }

private:
    int answerStatus() const { return answered_ ? 0 : -1; }
    void decode(const NexusPacket& packet);
    void decodePosition(ByteReader reader);
    void decodeSpeed(ByteReader reader);
    void decodeWaypoint(QByteArrayView data);
    bool send(int type, std::initializer_list<int> data);
    void wakeUp();
    void start(int direction);

    NexusPacketReader reader_{59};
    bool answered_ = false, atEnd_ = false;
    QByteArray linkBytes_ = QByteArray(2, 0); // the receiver's, for the next waypoint
};

// A Garmin receiver. Its protocol list is what it can do; without one it is an old receiver that only names its
// product.
#pragma once

#include "satlink/receivers/GpsGarmin.h"
#include "tests/satlink/receivers/Receiver.h"

#include <deque>

class GarminReceiver : public Receiver {
public:
    explicit GarminReceiver(int waypointType = 108);

    void hear(QByteArrayView bytes) override;
    void second() override;

    void put(const TWptList& list);
    void put(const TTrackList& list);
    void put(const TRteList& list);

    int product = 600, version = 410;
    QByteArray protocols; // "A100 D108 A201 D202 D108"
    // Packets as they went over the line, by the command that asks for them.
    std::vector<GarminPacket> waypoints, tracks, routes;
    int refuseFrom = -1; // the number of the packet sent to it from which on it refuses
    int announced = -1;  // what it says that it will send; -1: the truth
    int heardPackets = 0;

private:
    void answer(const GarminPacket& packet);
    void transfer(int command, const std::vector<GarminPacket>& packets);
    void next();

    GarminPacketReader reader_;
    std::deque<GarminPacket> queue_; // the first one waits for its acknowledgement
    std::vector<GarminPacket> coming_;
    bool live_ = false;
    int waypointType_;
};

// The packets of a digitizer tablet: five layouts that pack a place and the buttons of the puck into a few bytes. Bytes
// come as they like; noise and halves of packets are passed over.
#pragma once

#include <QByteArray>
#include <functional>

struct TabletReading {
    int x = 0, y = 0; // counts, y downward
    int button = -1;  // that has been released, 0 to 15; the place is that where it went down
};

class TabletPackets {
public:
    explicit TabletPackets(int type = 0, int maxY = 0); // maxY 0: y is not turned over
    void take(QByteArrayView bytes, const std::function<void(const TabletReading&)>& each);
    int length() const; // of a packet

private:
    TabletReading decode();

    int type_, maxY_;
    QByteArray packet_;
    int held_ = 0; // bits of the buttons that are down
    int x_ = 0, y_ = 0;
};

// A Nexus, and a Navigator, which only hears what comes at its own speed.
#pragma once

#include "satlink/receivers/NexusPacket.h"
#include "tests/satlink/receivers/Receiver.h"

#include <QMap>

class NexusReceiver : public Receiver {
public:
    void hear(QByteArrayView bytes) override;
    void second() override;

    void put(const TWptList& list);

    std::vector<QByteArray> waypoints; // the data of their packets

private:
    void answer(const NexusPacket& packet);
    void send(int type, const QByteArray& data) { speak(NexusPacket{type, data}.framed()); }
    NexusPacketReader reader_{59};
};

class NavigatorReceiver : public Receiver {
public:
    void hear(QByteArrayView bytes) override;
    void second() override;
    void lineSpeed(int baud) override { heard_ = baud == baud_; }

    void put(const TWptList& list);
    void put(const TTrackList& list);
    void put(const TRteList& list); // of waypoints that it has

    int baud_ = 19200;
    QMap<int, QByteArray> records, details; // by their addresses, without them
    std::vector<QByteArray> tracks;
    int droppedAnswers = 0; // of those to come: the program has to ask again

private:
    void answer(const NexusPacket& packet);
    void send(int type, const QByteArray& data);
    int freeSlot() const;
    NexusPacketReader reader_{27};
    bool heard_ = false;
};

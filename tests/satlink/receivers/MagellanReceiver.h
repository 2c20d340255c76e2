// A Magellan receiver. After "HANDON" it acknowledges every sentence and waits for the acknowledgement of its own.
#pragma once

#include "tests/satlink/receivers/Receiver.h"

#include <deque>

class MagellanReceiver : public Receiver {
public:
    void hear(QByteArrayView bytes) override;
    void second() override;

    void put(const TWptList& list);
    void put(const TTrackList& list);
    void put(const TRteList& list);

    // Bodies of sentences.
    std::vector<QByteArray> waypoints, tracks, routes;

private:
    void answer(const QByteArray& body);
    void send(const QByteArray& body);
    void next();

    QByteArray line_;
    std::deque<QByteArray> queue_;
    bool acknowledges_ = false, live_ = false;
};

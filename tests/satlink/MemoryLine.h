// A protocol and its receiver, joined in memory. The clock runs with the bytes and jumps over silence. What comes
// arrives in pieces of any size.
#pragma once

#include "satlink/receivers/GpsCom.h"
#include "tests/satlink/receivers/Receiver.h"

#include <QByteArray>
#include <random>

class MemoryLine : public GpsLink {
public:
    explicit MemoryLine(Receiver& receiver) : receiver_(receiver) {
        receiver.say = [this](QByteArrayView bytes) { inbox_.append(bytes.data(), bytes.size()); };
        receiver.lineSpeed(baud);
    }

    bool write(QByteArrayView bytes) override {
        now_ += bytes.size();
        if (pulled)
            return false;
        receiver_.hear(bytes);
        return true;
    }
    bool setBaud(int rate) override {
        rates.push_back(baud = rate);
        receiver_.lineSpeed(rate);
        return true;
    }
    void closed(int ms) { // what comes meanwhile is lost
        now_ += ms;
        inbox_.clear();
    }
    qint64 now() const override { return now_; }
    void wait(qint64 until) override {
        if (inbox_.isEmpty()) {
            now_ = std::min(until, now_ + 1000 - now_ % 1000);
            if (now_ % 1000 == 0)
                receiver_.second();
            return;
        }
        const QByteArray piece = inbox_.first(std::min<qsizetype>(inbox_.size(), 1 + qsizetype(random_() % 40)));
        inbox_.remove(0, piece.size());
        now_ += piece.size();
        com->DataReceived(piece);
    }

    TGpsCom* com = nullptr;
    int baud = 4800;
    std::vector<int> rates; // that the protocol has tried
    bool pulled = false;

private:
    Receiver& receiver_;
    QByteArray inbox_;
    qint64 now_ = 0;
    std::mt19937 random_{1};
};

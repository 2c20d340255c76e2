// The other ends of the line: receivers as they answer. They hold what is sent to them and give it back.
#pragma once

#include "satlink/lists/Lists.h"

#include <QByteArrayView>
#include <functional>

class Receiver {
public:
    virtual ~Receiver() = default;
    virtual void hear(QByteArrayView bytes) = 0;
    virtual void second() {}       // has passed: a position may be due
    virtual void lineSpeed(int) {} // baud, as the program has set it
    std::function<void(QByteArrayView bytes)> say;

    // It falls silent after so many bytes: a battery that ends.
    int battery = -1;

protected:
    void speak(QByteArrayView bytes) {
        if (battery >= 0) {
            bytes = bytes.first(std::min<qsizetype>(battery, bytes.size()));
            battery -= int(bytes.size());
        }
        if (!bytes.isEmpty())
            say(bytes);
    }
};

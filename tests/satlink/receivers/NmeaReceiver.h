// A receiver that says the sentences of a log, a second of them each second: up to the next one of the log's first
// kind.
#pragma once

#include "tests/satlink/receivers/Receiver.h"

#include <QFile>

class NmeaReceiver : public Receiver {
public:
    explicit NmeaReceiver(const QString& log) {
        QFile file(log);
        if (file.open(QIODevice::ReadOnly))
            lines_ = file.readAll().split('\n');
        lines_.removeAll({});
    }
    void hear(QByteArrayView) override {}
    void second() override {
        if (lines_.isEmpty())
            return;
        const QByteArray kind = lines_[0].left(6);
        do {
            speak(lines_[at_].trimmed() + "\r\n");
            at_ = (at_ + 1) % lines_.size();
        } while (at_ != 0 && !lines_[at_].startsWith(kind));
    }

private:
    QByteArrayList lines_;
    qsizetype at_ = 0;
};

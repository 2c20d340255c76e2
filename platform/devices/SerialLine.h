// A serial line: receivers and tablets speak over it, a script in their tests. Bytes come while events are handled, on
// the thread that opened the line; a program without an event loop calls poll().
#pragma once

#include <QByteArrayView>
#include <QString>
#include <QStringList>
#include <functional>
#include <memory>

struct LineSettings {
    QString port = QStringLiteral("COM1"); // or the system's own name
    int baud = 4800, dataBits = 8, stopBits = 1;
    enum Parity { None, Even, Odd, Mark, Space } parity = None;
};

class SerialLine {
public:
    virtual ~SerialLine() = default; // closes it; also in the middle of one of its handlers

    virtual bool write(QByteArrayView bytes) = 0; // returns at once; false when the line is gone
    virtual bool setBaud(int baud) = 0;           // false, and nothing changed, for a rate that the port refuses
    virtual bool drain(int ms) = 0;               // waits until the last byte has left; false when it did not in time
    virtual void poll() = 0;                      // takes in what has come, and lets no other event through

    std::function<void(QByteArrayView bytes)> received;
    std::function<void(const QString& error)> lost; // the cable was pulled: said once, nothing comes any more

    // Null when the port is missing, taken or forbidden, with the system's words. A port that only lacks one of the
    // line settings is opened all the same.
    static std::unique_ptr<SerialLine> open(const LineSettings& settings, QString* error = nullptr);

    // "COM3" is the machine's third port, or what the user's setting of that name says; other names are the system's
    // own.
    static QString systemName(const QString& port);
    // COM1 to COM9, then the ports that the machine has now.
    static QStringList ports();
};

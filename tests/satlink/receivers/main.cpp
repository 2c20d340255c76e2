// A receiver on a pseudo-terminal, to try programs on and to test them against others. Prints the terminal's name and
// answers there until it is stopped:
//     receiver [-b BAUD] garmin TYPE | magellan | navigator | nexus | nmea  [FILE ...]
// FILE: lists as satlink saves them; for nmea a log, a second of which is said each second. -b: as slow as that line.
#include "satlink/lists/ListFiles.h"
#include "tests/satlink/receivers/GarminReceiver.h"
#include "tests/satlink/receivers/MagellanReceiver.h"
#include "tests/satlink/receivers/NexusReceiver.h"
#include "tests/satlink/receivers/NmeaReceiver.h"
#include "tests/support/PseudoTerminal.h"

#include <QFile>
#include <QStringList>
#include <chrono>
#include <cstdio>
#include <thread>

using Clock = std::chrono::steady_clock;

namespace {

// A line carries one byte after the other, ten bits each.
class Brake {
public:
    explicit Brake(int baud) : baud_(baud) {}
    void carry(qsizetype bytes) {
        if (baud_ <= 0)
            return;
        free_ = std::max(free_, Clock::now()) + std::chrono::nanoseconds(bytes * 10000000000 / baud_);
        std::this_thread::sleep_until(free_);
    }

private:
    int baud_;
    Clock::time_point free_ = Clock::now();
};

// Whoever has no place for a kind of list leaves it.
template <class Made, class List> void put(Made& receiver, const List& list) {
    if constexpr (requires { receiver.put(list); })
        receiver.put(list);
}

template <class Made>
std::unique_ptr<Receiver> filled(const QStringList& files, std::unique_ptr<Made> receiver = std::make_unique<Made>()) {
    for (const QString& path : files) {
        QFile file(path);
        const QByteArray header = file.open(QIODevice::ReadOnly) ? file.readLine() : QByteArray();
        TWptList waypoints;
        TTrackList tracks;
        TRteList routes;
        if (header.startsWith("TRACKID") && ListFiles::load(tracks, path) == 0)
            put(*receiver, tracks);
        else if (header.startsWith("ROUTEID") && ListFiles::load(routes, path) == 0)
            put(*receiver, routes);
        else if (header.startsWith("WAYPOINTID") && ListFiles::load(waypoints, path) == 0)
            put(*receiver, waypoints);
        else
            std::fprintf(stderr, "%s: not a list\n", qUtf8Printable(path));
    }
    return receiver;
}

std::unique_ptr<Receiver> made(QStringList words) {
    const QString kind = words.isEmpty() ? QString() : words.takeFirst();
    if (kind == QStringLiteral("garmin")) {
        const int type = words.isEmpty() ? 108 : words.takeFirst().toInt();
        return filled(words, std::make_unique<GarminReceiver>(type));
    }
    if (kind == QStringLiteral("magellan"))
        return filled<MagellanReceiver>(words);
    if (kind == QStringLiteral("navigator"))
        return filled<NavigatorReceiver>(words);
    if (kind == QStringLiteral("nexus"))
        return filled<NexusReceiver>(words);
    if (kind == QStringLiteral("nmea"))
        return std::make_unique<NmeaReceiver>(words.value(0));
    return {};
}

} // namespace

int main(int count, char** arguments) {
    QStringList words;
    for (int i = 1; i < count; ++i)
        words += QString::fromLocal8Bit(arguments[i]);
    int baud = 0;
    if (words.value(0) == QStringLiteral("-b")) {
        baud = words.value(1).toInt();
        words.remove(0, 2);
    }
    const std::unique_ptr<Receiver> receiver = made(words);
    if (!receiver) {
        std::fprintf(stderr, "receiver [-b BAUD] garmin TYPE | magellan | navigator | nexus | nmea [FILE ...]\n");
        return 2;
    }
    PseudoTerminal terminal;
    Brake in(baud), out(baud);
    receiver->say = [&](QByteArrayView bytes) {
        out.carry(bytes.size());
        terminal.write(bytes);
    };
    std::printf("%s\n", qUtf8Printable(terminal.name()));
    std::fflush(stdout);
    for (Clock::time_point second = Clock::now() + std::chrono::seconds(1);;) {
        const auto left = std::chrono::ceil<std::chrono::milliseconds>(second - Clock::now()).count();
        const QByteArray bytes = terminal.read(int(std::max<qint64>(left, 0)));
        in.carry(bytes.size());
        receiver->lineSpeed(terminal.baud());
        if (!bytes.isEmpty())
            receiver->hear(bytes);
        if (Clock::now() >= second) {
            receiver->second();
            second += std::chrono::seconds(1);
        }
    }
}

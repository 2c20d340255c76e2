// A receiver on a pseudo-terminal, to try programs on and to test them against others. Prints the terminal's name and
// answers there until it is stopped:
//     receiver [-b BAUD] [-r RUNS] garmin TYPE | magellan | navigator | nexus | nmea  [FILE ...]
// FILE: lists as satlink saves them; for nmea a log, a second of which is said each second. -b: as slow as that line.
#include "satlink/lists/ListFiles.h"
#include "tests/satlink/receivers/GarminReceiver.h"
#include "tests/satlink/receivers/MagellanReceiver.h"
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

template <class Made> void fill(Made& receiver, const QStringList& files) {
    for (const QString& path : files) {
        QFile file(path);
        const QByteArray header = file.open(QIODevice::ReadOnly) ? file.readLine() : QByteArray();
        TWptList waypoints;
        TTrackList tracks;
        TRteList routes;
        if (header.startsWith("TRACKID") && ListFiles::load(tracks, path) == 0)
            receiver.put(tracks);
        else if (header.startsWith("ROUTEID") && ListFiles::load(routes, path) == 0)
            receiver.put(routes);
        else if (header.startsWith("WAYPOINTID") && ListFiles::load(waypoints, path) == 0)
            receiver.put(waypoints);
        else
            std::fprintf(stderr, "%s: not a list\n", qUtf8Printable(path));
    }
}

std::unique_ptr<Receiver> made(QStringList words) {
    const QString kind = words.isEmpty() ? QString() : words.takeFirst();
    if (kind == QStringLiteral("garmin")) {
        auto garmin = std::make_unique<GarminReceiver>(words.isEmpty() ? 108 : words.takeFirst().toInt());
        fill(*garmin, words);
        return garmin;
    }
    if (kind == QStringLiteral("magellan")) {
        auto magellan = std::make_unique<MagellanReceiver>();
        fill(*magellan, words);
        return magellan;
    }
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
        if (!bytes.isEmpty())
            receiver->hear(bytes);
        if (Clock::now() >= second) {
            receiver->second();
            second += std::chrono::seconds(1);
        }
    }
}

// How fast lists come from a receiver and go through files. Promised: on a line of 9600 baud at most a twentieth more
// than the bytes need; without that brake no longer than gpsbabel takes with the same receiver; a track of 200,000
// points loaded and saved no slower than ogr2ogr copies its file, and in memory at most twice as large.
#include "bench/Program.h"
#include "bench/Seconds.h"
#include "platform/base/Settings.h"
#include "satlink/lists/ListFiles.h"
#include "satlink/satlink.h"
#include "tests/satlink/MemoryLine.h"
#include "tests/satlink/receivers/GarminReceiver.h"

#include <QCoreApplication>
#include <QFile>
#include <QFileInfo>
#include <QProcess>
#include <QTemporaryDir>
#include <cmath>
#include <cstdio>

namespace {

long residentKilobytes() {
    QFile status("/proc/self/status");
    if (!status.open(QIODevice::ReadOnly))
        return 0;
    const QByteArray text = status.readAll();
    return text.mid(text.indexOf("VmRSS:") + 6, 15).trimmed().split(' ').first().toLong();
}

TWptList places(int count) {
    TWptList list;
    for (int i = 0; i < count; ++i) {
        TWptRec waypoint;
        waypoint.name = QStringLiteral("P%1").arg(i);
        waypoint.comment = QStringLiteral("Punkt %1").arg(i);
        waypoint.latitude = 57 + i * 1e-4;
        waypoint.longitude = 15 + i * 1e-4;
        list.append(waypoint);
    }
    return list;
}

// What a transfer of the list moves over the line, both ways.
struct CountingLine : MemoryLine {
    using MemoryLine::MemoryLine;
    qsizetype bytes = 0;
    bool write(QByteArrayView out) override {
        bytes += out.size();
        return MemoryLine::write(out);
    }
};
double lineSeconds(const TWptList& list, int baud) {
    GarminReceiver receiver;
    receiver.put(list);
    CountingLine line(receiver);
    receiver.say = [&, deliver = receiver.say](QByteArrayView in) {
        line.bytes += in.size();
        deliver(in);
    };
    TGpsGarminCom com(line);
    line.com = &com;
    com.ReadWaypoints({});
    return double(line.bytes) * 10 / baud;
}

class PlayedReceiver {
public:
    PlayedReceiver(const QStringList& arguments) {
        process_.start(RECEIVER, arguments);
        process_.waitForReadyRead();
        port = QString::fromLocal8Bit(process_.readLine()).trimmed();
        const QString key = QStringLiteral("SOFTWARE\\VINTREL\\satlink\\bench_satlink\\Setting");
        Settings::setText(key, QStringLiteral("GPSName"), QStringLiteral("Garmin"));
        Settings::setText(key, QStringLiteral("ComPort"), port);
        ReInitGps();
    }
    ~PlayedReceiver() {
        process_.kill();
        process_.waitForFinished();
    }
    QString port;

private:
    QProcess process_;
};

double readList(int expected) {
    int count = 0;
    const double time = seconds([&] { GetWaypointListFromGPS(0, &count); });
    if (count != expected)
        std::printf("only %d of %d waypoints came\n", count, expected);
    return time;
}

} // namespace

int main(int argc, char** argv) {
    const QTemporaryDir folder;
    qputenv("GRANSYN_SETTINGS", folder.filePath("settings.ini").toUtf8());
    QCoreApplication app(argc, argv);

    {
        const TWptList list = places(200);
        const QString file = folder.filePath("few.csv");
        ListFiles::save(list, file);
        const PlayedReceiver receiver({"-b", "9600", "garmin", "108", file});
        const double needed = lineSeconds(list, 9600), taken = readList(list.size());
        std::printf("200 waypoints at 9600 baud: %.2f s, their bytes need %.2f s: %.3f times\n", taken, needed,
                    taken / needed);
    }
    {
        const TWptList list = places(5000);
        const QString file = folder.filePath("many.csv");
        ListFiles::save(list, file);
        const PlayedReceiver receiver({"garmin", "108", file});
        const double ours = readList(list.size());
        const double theirs = seconds([&] {
            QProcess::execute("gpsbabel",
                              {"-i", "garmin", "-f", receiver.port, "-o", "csv", "-F", folder.filePath("x")});
        });
        std::printf("5000 waypoints without a brake: %.2f s, gpsbabel %.2f s: %.2f times\n", ours, theirs,
                    ours / theirs);
    }

    const QString file = folder.filePath("track.csv"), copy = folder.filePath("copy.csv");
    {
        TTrackList track;
        for (int i = 0; i < 200000; ++i) {
            TTrackRec point;
            point.name = QStringLiteral("Track%1").arg(i / 5000);
            point.newTrack = i % 5000 == 0;
            point.latitude = 57 + std::sin(i * 1e-4);
            point.longitude = 15 + std::cos(i * 1e-4);
            point.altitude = 200 + std::sin(i * 1e-2);
            point.time = 46000 + i / 86400.0;
            track.append(point);
        }
        ListFiles::save(track, file);
    }
    const long before = residentKilobytes();
    TTrackList track;
    const double loading = processorSeconds([&] { ListFiles::load(track, file); });
    const double memory = double(residentKilobytes() - before) * 1024 / double(QFileInfo(file).size());
    const double saving = processorSeconds([&] { ListFiles::save(track, copy); });
    const double ogr = run({"ogr2ogr", "-f", "CSV", folder.filePath("ogr.csv"), file}).processor;
    std::printf("track of %d points: loaded in %.3f s and saved in %.3f s, ogr2ogr %.3f s: %.2f times\n", track.size(),
                loading, saving, ogr, (loading + saving) / ogr);
    std::printf("in memory %.2f times its file\n", memory);
}

// The library as its hosts meet it: through the C interface, with receivers on pseudo-terminals, and beside other
// programs that speak to the same ones.
#include "satlink/Host.h"

#include "platform/base/Settings.h"
#include "platform/base/Text.h"
#include "tests/support/Hands.h"
#include "tests/support/PseudoTerminal.h"
#include "tests/support/TestSupport.h"

#include <QApplication>
#include <QProcess>
#include <QProgressBar>
#include <QTemporaryDir>
#include <QTest>
#include <QTimer>
#include <gmock/gmock.h>
#include <gtest/gtest.h>

using testing::HasSubstr;

namespace {

// The library has settings of its own and reads them where this says.
QString settingsFile() {
    static const QTemporaryDir folder;
    return folder.filePath("settings.ini");
}
const bool named = qputenv("GRANSYN_SETTINGS", settingsFile().toUtf8());

void set(const char* host, const char* name, const QString& value) {
    Settings::setText(QString("SOFTWARE\\VINTREL\\satlink\\%1\\Setting").arg(host), name, value);
}

class Interface : public testing::Test {
protected:
    QTemporaryDir folder;
    QProcess receiver;

    Interface() { Settings::setFile(settingsFile()); }
    ~Interface() override {
        AbortAll();
        stop();
    }
    void stop() {
        receiver.kill();
        receiver.waitForFinished();
    }
    void use(const QString& kind, const QString& port, int baud = 115200, const char* host = "test_satlink") {
        set(host, "GPSName", kind);
        set(host, "ComPort", port);
        set(host, "Baud", QString::number(baud));
        EXPECT_EQ(ReInitGps(), 0);
    }
    // Starts a receiver and returns its port.
    QString start(const QStringList& arguments) {
        stop();
        receiver.start(RECEIVER, arguments);
        EXPECT_TRUE(receiver.waitForReadyRead());
        return QString::fromLocal8Bit(receiver.readLine()).trimmed();
    }
    QString file(const char* name, const QStringList& lines = {}) const {
        const QString path = folder.filePath(name);
        EXPECT_TRUE(lines.isEmpty() || Text::writeLines(path, lines));
        return path;
    }
    QString waypoints() const {
        return file("w.csv", {"WAYPOINTID;LATITUDE;LONGITUDE;ALT;SYMBOL;COLOR;OPTION;DISTANCE;TYPE;DESCRIPTION",
                              "LADA;59.125;18.75;45;18;255;0;0;108;Vid ladan", "BRO;-33.5;-18.25;0;18;255;0;0;108;"});
    }
    QString gpsbabel(const QStringList& arguments) const {
        QProcess program;
        program.start("gpsbabel", arguments);
        EXPECT_TRUE(program.waitForFinished(60000));
        EXPECT_EQ(program.exitCode(), 0) << program.readAllStandardError().toStdString();
        return QString::fromUtf8(program.readAllStandardOutput());
    }
    static QStringList places() {
        QStringList all;
        char name[60], comment[60], *nameAt = name, *commentAt = comment;
        int nameLength = 59, commentLength = 59;
        double latitude, longitude, altitude;
        for (int status =
                 GetFirstWP(&nameAt, &nameLength, &commentAt, &commentLength, &latitude, &longitude, &altitude);
             status == 0;
             status = GetNextWP(&nameAt, &nameLength, &commentAt, &commentLength, &latitude, &longitude, &altitude)) {
            all += QString("%1 %2 %3 %4").arg(name).arg(latitude, 0, 'f', 4).arg(longitude, 0, 'f', 4).arg(comment);
            nameLength = commentLength = 59;
        }
        return all;
    }
};

} // namespace

// ---- beside other programs ------------------------------------------------------------------------------------------

TEST_F(Interface, SharesAGarminWithAnotherProgram) {
    const QString gpx =
        file("a.gpx", {R"(<gpx version="1.0" creator="x" xmlns="http://www.topografix.com/GPX/1/0">)",
                       R"(<wpt lat="59.5" lon="18.25"><name>EKEN</name><cmt>VIDEKEN</cmt></wpt></gpx>)"});
    for (const int type : {100, 101, 102, 103, 104, 107, 108, 109, 150, 151, 152, 154, 155}) {
        const QString port = start({"garmin", QString::number(type)});
        use("Garmin", port);
        gpsbabel({"-i", "gpx", "-f", gpx, "-o", "garmin", "-F", port});
        int count = 0;
        ASSERT_EQ(GetWaypointListFromGPS(0, &count), 0);
        ASSERT_EQ(count, 1) << type;
        EXPECT_EQ(places(), QStringList("EKEN 59.5000 18.2500 VIDEKEN")) << type;
        EXPECT_EQ(SendWP("BACKEN", "Vid backen", -33.5, -18.75, 12), 0);
        const QString back = gpsbabel({"-i", "garmin", "-f", port, "-o", "gpx", "-F", "-"});
        EXPECT_THAT(back.toStdString(), HasSubstr("lat=\"-33.49999")) << type;
        EXPECT_THAT(back.toStdString(), HasSubstr("<name>BACKEN</name>")) << type;
        EXPECT_THAT(back.toStdString(), HasSubstr("<cmt>Vid backen</cmt>")) << type;
    }
}

TEST_F(Interface, SharesTracksAndRoutesWithAnotherProgram) {
    const QString gpx =
        file("a.gpx", {R"(<gpx version="1.0" creator="x" xmlns="http://www.topografix.com/GPX/1/0">)",
                       R"(<rte><name>SLINGA</name><rtept lat="59.5" lon="18.25"><name>EKEN</name></rtept>)",
                       R"(<rtept lat="59.25" lon="18.5"><name>BRO</name></rtept></rte>)",
                       R"(<trk><name>SPAR</name><trkseg><trkpt lat="59.5" lon="18.25"><ele>45</ele>)",
                       R"(<time>2026-06-25T12:00:00Z</time></trkpt><trkpt lat="59.75" lon="18.25"><ele>46</ele>)",
                       R"(<time>2026-06-25T12:00:10Z</time></trkpt></trkseg></trk></gpx>)"});
    const QString port = start({"garmin", "108"});
    use("Garmin", port);
    for (const char* kind : {"-t", "-r"})
        gpsbabel({kind, "-i", "gpx", "-f", gpx, "-o", "garmin", "-F", port});

    int count = 0;
    ASSERT_EQ(GetTrackListFromGPS(0, &count), 0);
    EXPECT_EQ(count, 2);
    double latitude = 0, longitude = 0, altitude = 0;
    EXPECT_EQ(GetFirstTrackByName("spar", &latitude, &longitude, &altitude), 0);
    EXPECT_EQ(GetNextTrackByName("SPAR", &latitude, &longitude, &altitude), 0);
    EXPECT_NEAR(latitude, 59.75, 1e-6);
    EXPECT_EQ(altitude, 46);
    ASSERT_EQ(GetRouteListFromGPS(0, &count), 0);
    EXPECT_EQ(count, 1);

    BuildTrack(1, "", 0, 0, 0);
    EXPECT_EQ(BuildTrack(2, "NY", 59.5, 18.25, 10), 0);
    EXPECT_EQ(BuildTrack(2, "NY", 59.25, 18.25, 20), 0);
    EXPECT_EQ(SendTrack(0), 0);
    BuildRoute(1, "", "", "", 0, 0, 0);
    EXPECT_EQ(BuildRoute(2, "HEMVAG", "A", "", 59.5, 18.25, 0), 0);
    EXPECT_EQ(BuildRoute(2, "HEMVAG", "B", "", 59.75, 18.25, 0), 0);
    EXPECT_EQ(SendRoute(0), 0);
    const std::string back = gpsbabel({"-t", "-r", "-i", "garmin", "-f", port, "-o", "gpx", "-F", "-"}).toStdString();
    EXPECT_THAT(back, HasSubstr("<name>NY</name>"));
    EXPECT_THAT(back, HasSubstr("<trkpt lat=\"59.24999"));
    EXPECT_THAT(back, HasSubstr("<name>HEMVAG</name>"));
    EXPECT_THAT(back, HasSubstr("<rtept lat=\"59.74999"));
}

TEST_F(Interface, SharesAMagellanWithAnotherProgram) {
    const QString gpx =
        file("a.gpx", {R"(<gpx version="1.0" creator="x" xmlns="http://www.topografix.com/GPX/1/0">)",
                       R"(<wpt lat="59.5" lon="18.25"><name>EKEN</name><cmt>VIDEKEN</cmt></wpt></gpx>)"});
    const QString port = start({"magellan"});
    use("Magellan", port);
    gpsbabel({"-i", "gpx", "-f", gpx, "-o", "magellan", "-F", port});
    EXPECT_EQ(SendWP("BACKEN", "Vid, backen", -33.5, -18.75, 12), 0);
    int count = 0;
    ASSERT_EQ(GetWaypointListFromGPS(0, &count), 0);
    EXPECT_EQ(places(), QStringList({"EKEN 59.5000 18.2500 VIDEKEN", "BACKEN -33.5000 -18.7500 VID  BACKEN"}));
    EXPECT_THAT(gpsbabel({"-i", "magellan", "-f", port, "-o", "csv", "-F", "-"}).toStdString(),
                HasSubstr("-33.50000, -18.75000"));
    BuildTrack(2, "NY", 59.5, 18.25, 10);
    BuildTrack(2, "NY", 59.25, -18.25, 20);
    EXPECT_EQ(SendTrack(0), 0);
    EXPECT_THAT(gpsbabel({"-t", "-i", "magellan", "-f", port, "-o", "gpx", "-F", "-"}).toStdString(),
                HasSubstr("<trkpt lat=\"59.25"));
}

TEST_F(Interface, ServesAHostInPlainC) {
    const QString port = start({"magellan", waypoints()});
    use("Magellan", port, 115200, "plain_receiver_host");
    QProcess host;
    QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
    for (const char* name : {"DISPLAY", "WAYLAND_DISPLAY", "QT_QPA_PLATFORM"})
        environment.remove(name);
    host.setProcessEnvironment(environment);
    host.start(PLAIN_HOST, {SATLINK});
    ASSERT_TRUE(host.waitForFinished());
    EXPECT_EQ(host.exitCode(), 0) << host.readAllStandardError().toStdString();
    EXPECT_EQ(QString::fromUtf8(host.readAllStandardOutput()),
              "0 2\nLADA 59.1250 18.7500 Vid ladan\nBRO -33.5000 -18.2500 \n59.5000 18.2500 3.7\n");
}

// ---- ports that fail, hosts that hurry ------------------------------------------------------------------------------

TEST_F(Interface, SaysWhyNothingComes) {
    int count = 7;
    use("Garmin", "/dev/no such port");
    EXPECT_EQ(GetWaypointListFromGPS(0, &count), -1);
    EXPECT_THAT(ReceiverLibrary::failure().toStdString(), HasSubstr("no such port"));
    EXPECT_EQ(SendWP("A", "", 1, 1, 1), -50);
    EXPECT_EQ(SendRoute(0), -50);
    EXPECT_EQ(SendTrack(0), -1);
    EXPECT_EQ(RealTimeOn(), -1);
    char text[20], *at = text;
    EXPECT_EQ(GetGpsInfo(1, &at, &count), -50);
    EXPECT_EQ(GetRealTime(nullptr, nullptr, nullptr, nullptr, nullptr), -54);

    set("test_satlink", "ComPort", "COMX");
    EXPECT_EQ(ReInitGps(), -53);
    EXPECT_EQ(GetWaypointListFromGPS(0, &count), -100);
    EXPECT_EQ(GetFirstWP(&at, &count, &at, &count, nullptr, nullptr, nullptr), -100);

    use("NMEA", start({"garmin", "108"}));
    EXPECT_EQ(GetRouteListFromGPS(0, &count), 0) << "it has none";
    EXPECT_EQ(count, 0);
    EXPECT_THAT(ReceiverLibrary::failure().toStdString(), HasSubstr("Ingen mottagare är vald"));
    EXPECT_EQ(SendRoute(0), -100);
    EXPECT_EQ(SendTrack(0), -1);
}

TEST_F(Interface, NoticesAPulledCableAndWorksAgain) {
    const QString slow = start({"-b", "2400", "garmin", "108", waypoints()});
    use("Garmin", slow);
    QTimer::singleShot(700, [&] { receiver.kill(); });
    int count = 0;
    EXPECT_EQ(GetWaypointListFromGPS(0, &count), -1);
    use("Garmin", start({"garmin", "108", waypoints()}));
    EXPECT_EQ(GetWaypointListFromGPS(0, &count), 0);
    EXPECT_EQ(count, 2);
}

TEST_F(Interface, GivesTheLineToOneAtATime) {
    use("Garmin", start({"-b", "4800", "garmin", "108", waypoints()}));
    std::vector<int> answers;
    QTimer again;
    QObject::connect(&again, &QTimer::timeout, [&] {
        int other = 0;
        answers = {GetWaypointListFromGPS(0, &other),
                   GetRouteListFromGPS(0, &other),
                   SendRoute(0),
                   SendWP("", "", 1, 1, 1),
                   ReInitGps(),
                   ShowSettings(0),
                   RealTimeOn()};
        again.stop();
    });
    again.start(50);
    int count = 0;
    EXPECT_EQ(GetWaypointListFromGPS(0, &count), 0);
    EXPECT_EQ(count, 2);
    EXPECT_EQ(answers, std::vector<int>(7, -10));
}

TEST_F(Interface, ShowsATransferAndEndsItWithEscape) {
    use("Garmin", start({"-b", "1200", "garmin", "108", waypoints()}));
    QWidget window;
    window.show();
    QString caption;
    int maximum = 0;
    QTimer look;
    QObject::connect(&look, &QTimer::timeout, [&] {
        QWidget* progress = QApplication::activeModalWidget();
        if (!progress)
            return;
        caption = progress->windowTitle();
        maximum = progress->findChild<QProgressBar*>("pgbGpsDll")->maximum();
        if (maximum == 2) { // the receiver has said how many there are
            Hands::press(progress, Qt::Key_Escape);
            look.stop();
        }
    });
    look.start(20);
    int count = 0;
    EXPECT_EQ(ReceiverLibrary::read(ReceiverLibrary::Waypoints, &window, &count), -1);
    EXPECT_EQ(ReceiverLibrary::failure(), "");
    EXPECT_EQ(caption, "Reading waypoints");
    EXPECT_EQ(maximum, 2);
    EXPECT_FALSE(QApplication::activeModalWidget());
}

// ---- real time ------------------------------------------------------------------------------------------------------

namespace {
int calls = 0, statusInCallback = 0;
double lastLatitude = 0;
} // namespace

TEST_F(Interface, FollowsAPositionAndLetsACallbackEndIt) {
    use("NMEA", start({"nmea", TestSupport::sourceFolder() + "/install/files/Ekbacken/GPS/Promenad.nmea"}));
    calls = 0;
    EXPECT_EQ(SetCallback([](double latitude, double, double, double, double) { lastLatitude = latitude; }), 0);
    EXPECT_EQ(SetCallbackExt([](double, double, double, double, double, double, double, double, double, double, double,
                                double, double, double, double, int, int, int) {
                  int count = 0;
                  statusInCallback = GetTrackListFromGPS(0, &count);
                  if (++calls == 2)
                      RealTimeOff();
              }),
              0);
    EXPECT_EQ(RealTimeOn(), 0);
    EXPECT_EQ(ReInitGps(), 0) << "callbacks and real time stay";
    EXPECT_TRUE(QTest::qWaitFor([] { return calls == 2; }, 10000));
    EXPECT_EQ(statusInCallback, -10);
    EXPECT_EQ(GetRealTime(nullptr, nullptr, nullptr, nullptr, nullptr), -54);
    SetCallback(nullptr);
    SetCallbackExt(nullptr);
}

// ---- lists, texts, versions -----------------------------------------------------------------------------------------

TEST_F(Interface, CutsTextsToTheCallersBuffers) {
    use("NMEA", "COM1");
    const QString path = file("w.csv", {"", "ÅÄÖ;1;2;3;0;0;0;0;0;kommentar", "ABCDEF;4;5;6;0;0;0;0;0;"});
    ASSERT_EQ(LoadWptFromFile(path.toUtf8().data()), 0);
    char name[20] = "xxxxxxxxxxxxxxxxxxx", comment[20], *nameAt = name, *commentAt = comment;
    int nameLength = 3, commentLength = 4;
    double latitude = 0;
    EXPECT_EQ(GetFirstWP(&nameAt, &nameLength, &commentAt, &commentLength, &latitude, nullptr, nullptr), 0);
    EXPECT_STREQ(name, "Å") << "no half letter";
    EXPECT_EQ(nameLength, 2);
    EXPECT_STREQ(comment, "komm");
    nameLength = commentLength = 3;
    EXPECT_EQ(GetWpByName("abcdef", &nameAt, &nameLength, comment, &commentLength, &latitude, nullptr, nullptr), 0);
    EXPECT_STREQ(name, "ABC");
    EXPECT_EQ(latitude, 4);
    EXPECT_EQ(GetWpByName("x", &nameAt, &nameLength, comment, &commentLength, nullptr, nullptr, nullptr), -22);
    EXPECT_EQ(GetNextWP(&nameAt, &nameLength, &commentAt, &commentLength, nullptr, nullptr, nullptr), 0);
    EXPECT_EQ(GetNextWP(&nameAt, &nameLength, &commentAt, &commentLength, nullptr, nullptr, nullptr), -21);

    EXPECT_EQ(ReceiverLibrary::info(9), "-3");
    EXPECT_EQ(ReceiverLibrary::info(2).count('.'), 3);
    EXPECT_EQ(ReceiverLibrary::info(4), SATLINK);
    EXPECT_EQ(ReceiverLibrary::info(5), QCoreApplication::applicationFilePath());
    QCoreApplication::setApplicationVersion("2.3.4.5");
    EXPECT_EQ(ReceiverLibrary::info(3), "2.3.4.5");
    int size = 4;
    EXPECT_EQ(GetGpsInfo(3, &nameAt, &size), 0);
    EXPECT_STREQ(name, "2.3") << "the length is the buffer's";
    strcpy(name, "1234");
    EXPECT_EQ(GetCallingExeName(&nameAt), 4);
    EXPECT_STREQ(name, "test");
    *name = 0;
    EXPECT_EQ(GetCallingExeName(&nameAt), 0);
}

TEST_F(Interface, BuildsAndWalksTracksAndRoutes) {
    use("NMEA", "COM1");
    char names[40], *namesAt = names;
    int length = 39, count = 0;
    double latitude = 0, longitude = 0, altitude = 0;
    EXPECT_EQ(GetTrackNames(&namesAt, &length, &count), -30);
    EXPECT_EQ(GetFirstTrackByName("A", &latitude, &longitude, &altitude), -30);
    int place = 0;
    for (const char* name : {"A", "a", "B", "A"})
        EXPECT_EQ(BuildTrack(2, name, ++place, 2, 3), 0);
    EXPECT_EQ(BuildTrack(2, "A", qQNaN(), 2, 3), -34);
    EXPECT_EQ(BuildTrack(3, "", 0, 0, 0), 4);
    EXPECT_EQ(BuildTrack(4, "", 0, 0, 0), -3);
    EXPECT_EQ(GetTrackNames(&namesAt, &length, &count), 0);
    EXPECT_STREQ(names, "A;B;A");
    EXPECT_EQ(count, 3);
    EXPECT_EQ(GetFirstTrackByName("x", &latitude, &longitude, &altitude), -32);
    EXPECT_EQ(GetFirstTrackByName("a", &latitude, &longitude, &altitude), 0);
    EXPECT_EQ(GetNextTrackByName("a", &latitude, &longitude, &altitude), 0);
    EXPECT_EQ(GetNextTrackByName("a", &latitude, &longitude, &altitude), -33);
    EXPECT_EQ(latitude + longitude + altitude, 0);
    EXPECT_EQ(GetNextTrackByName("a", &latitude, &longitude, &altitude), 0);
    EXPECT_EQ(latitude, 4);
    EXPECT_EQ(GetNextTrackByName("a", &latitude, &longitude, &altitude), -32);

    char comment[20], *commentAt = comment;
    int commentLength = 19;
    EXPECT_EQ(GetRouteNames(&namesAt, &length), -40);
    ASSERT_EQ(LoadRteFromFile(file("r.csv", {"", "R1;A;1;2;3;0;0;0;0;0;", "R2;B;4;5;6;0;0;0;0;0;hem"}).toUtf8().data()),
              0);
    length = 0;
    EXPECT_EQ(GetRouteNames(&namesAt, &length), 0);
    EXPECT_STREQ(names, "R1;R2");
    EXPECT_EQ(
        GetFirstRouteByName("r2", &namesAt, &length, &commentAt, &commentLength, &latitude, &longitude, &altitude), 0);
    EXPECT_STREQ(comment, "hem");
    EXPECT_EQ(GetNextRouteByName(&namesAt, &length, &commentAt, &commentLength, &latitude, &longitude, &altitude), -41);
    EXPECT_EQ(GetFirstRouteByName("x", &namesAt, &length, &commentAt, &commentLength, &latitude, &longitude, &altitude),
              -42);

    EXPECT_EQ(ExportTrk2Mif(3, "a", ""), -3);
    EXPECT_EQ(ExportTrk2Mif(1, file("t.mif").toUtf8().data(), nullptr), 4);
    EXPECT_EQ(ImportMifTracks(file("t.mif").toUtf8().data()), 8);
    EXPECT_EQ(ExportRte2Mif(file("r.mif").toUtf8().data(), nullptr, nullptr), 2);
    EXPECT_EQ(SaveTrkToFile(file("no folder/t.csv").toUtf8().data()), -1);
}

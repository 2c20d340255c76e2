// Position sentences: what each sets, and a whole walk as another program reads it.
#include "satlink/receivers/GpsMagellan.h"
#include "tests/satlink/MemoryLine.h"
#include "tests/support/TestSupport.h"

#include <QFile>
#include <QJsonDocument>
#include <QJsonObject>
#include <QProcess>
#include <gtest/gtest.h>

namespace {

struct Silent : Receiver {
    void hear(QByteArrayView) override {}
};

// A descendant, as programs make them.
struct Listener : TGpsNMEACom {
    using TGpsNMEACom::TGpsNMEACom;
    QByteArray heard;
    void SentenceDone() override { heard += '+'; }
    void UnknownSentence() override { heard += '?'; }
};

class Nmea : public testing::Test {
protected:
    Silent receiver;
    MemoryLine line{receiver};
    Listener com{line};
    int fixes = 0;
    Nmea() {
        com.OnNewFix = [this](const TGpsFix&) { ++fixes; };
    }
    void say(QByteArrayView body) { com.DataReceived(Sentences::sentence(body)); }
};

} // namespace

TEST_F(Nmea, ReadsWhatEachSentenceTells) {
    say("GPGGA,123519,4807.038,N,01131.000,E,1,08,0.9,545.4,M,46.9,M,,");
    EXPECT_NEAR(com.fix.latitude, 48.1173, 1e-9);
    EXPECT_NEAR(com.fix.longitude, 11 + 31 / 60.0, 1e-9);
    EXPECT_EQ(com.fix.status, TGpsFix::Space);
    EXPECT_EQ(com.fix.satellites, 8);
    EXPECT_EQ(com.fix.hdop, 0.9);
    EXPECT_EQ(com.fix.altitude, 545.4);
    EXPECT_EQ(com.fix.geoidSeparation, 46.9);

    say("GPRMC,123520,V,4807.038,S,01131.000,W,022.4,010.0,230394,020.0,E,A");
    EXPECT_EQ(com.fix.status, TGpsFix::Invalid);
    EXPECT_NEAR(com.fix.latitude, -48.1173, 1e-9);
    EXPECT_NEAR(com.fix.speed, 41.4848, 1e-9);
    EXPECT_EQ(com.fix.course, 350) << "from 0 to 360";
    say("GPRMC,123520,A,4807.038,N,01131.000,E,022.4,084.4,230394,,,A");
    EXPECT_EQ(com.fix.course, 84.4);

    say("GPVTG,054.7,T,034.4,M,005.5,N,010.2,K");
    EXPECT_EQ(com.fix.course, 54.7);
    EXPECT_EQ(com.fix.speed, 10.2);
    say("GPVTG,,T,,M,0.0,N,0.1,K,A");
    EXPECT_EQ(com.fix.speed, 0.1) << "who stands still has no course";
    say("GNGLL,4916.4500001,N,12311.12,W,225444,A,A");
    EXPECT_NEAR(com.fix.latitude, 49 + 16.4500001 / 60, 1e-12) << "all decimals";
    EXPECT_EQ(com.heard, "++++++") << "a whole one each";
}

TEST_F(Nmea, TellsHowGoodAFixIs) {
    const struct {
        const char* body;
        int status, satellites;
    } cases[] = {
        {"GPGGA,1,,,,,1,03,1,1,M,1,M,,", TGpsFix::Plane, 0}, // no time of day: the rest is not read
        {"GPGGA,120000,5930,N,01815,E,1,03,1,1,M,1,M,,", TGpsFix::Plane, 3},
        {"GPGGA,120000,5930,N,01815,E,2,04,1,1,M,1,M,,", TGpsFix::SpaceDifferential, 4},
        {"GPGSA,A,3,02,05,07,,,,,,,,,,1.5,0.9,1.2", TGpsFix::SpaceDifferential, 3},
        {"GPGGA,120000,5930,N,01815,E,4,12,1,1,M,1,M,1,9", TGpsFix::SpaceDifferential, 12}, // RTK
        {"GPGGA,120000,5930,N,01815,E,1,04,1,1,M,1,M,,", TGpsFix::Space, 4},
        {"GNGSA,A,2,02,05,,,,,,,,,,,1.5,0.9,1.2,1", TGpsFix::Plane, 2},
        {"GNGSA,A,2,65,66,,,,,,,,,,,1.5,0.9,1.2,2", TGpsFix::Space, 4}, // one more system
        {"GPGGA,120001,,,,,0,00,99.9,,,,,,", TGpsFix::Invalid, 4},
        {"GPGSA,A,1,,,,,,,,,,,,,99.9,99.9,99.9", TGpsFix::Invalid, 0},
    };
    for (const auto& c : cases) {
        say(c.body);
        EXPECT_EQ(com.fix.status, c.status) << c.body;
        EXPECT_EQ(com.fix.satellites, c.satellites) << c.body;
    }
}

TEST_F(Nmea, PassesOverWhatIsNoSentence) {
    com.DataReceived(" $GPGGA,120000,5930,N,01815,E,1,04,1,1,M,1,M,,\r\n");
    com.DataReceived("$GPGGA,120000,5930,N,01815,E,1,04,1,1,M,1,M,,*00\r\n");
    com.DataReceived(QByteArray(10000, 'x') + "\r\n");
    EXPECT_EQ(com.fix.status, 0);
    say("GPGSV,1,1,01,02,41,120,40");
    EXPECT_EQ(com.heard, "?");
    com.DataReceived("$GPGGA,120000,5930,N,01815,E,1,04,1,1,M,1,M,,\r\n"); // without a checksum
    EXPECT_EQ(com.fix.status, TGpsFix::Space);
    EXPECT_EQ(com.ReadWaypoints({}), -100);
}

TEST_F(Nmea, AnnouncesAFixOnceACycle) {
    com.StartRealTime();
    const QByteArray gga = "GPGGA,120000,5930,N,01815,E,1,04,1,1,M,1,M,,", gll = "GPGLL,5930,N,01815,E,120000,A",
                     rmc = "GPRMC,120000,A,5930,N,01815,E,1,1,250626,,,A";
    for (int i = 0; i < 40; ++i) { // without the one that is waited for
        say(gll);
        say(gga);
    }
    EXPECT_GT(fixes, 20);
    EXPECT_LT(fixes, 40);
    com.StartRealTime();
    fixes = 0;
    for (int i = 0; i < 10; ++i) { // more than a thousand bytes a second
        say(rmc);
        say(gga);
        for (int k = 0; k < 40; ++k)
            say("GPGSV,1,1,04,02,41,120,40,02,41,120,40,02,41,120,40,02,41,120,40");
        say(gll);
    }
    EXPECT_EQ(fixes, 10);
}

TEST_F(Nmea, AgreesWithAnotherProgramOnAWalk) {
    const QString log = TestSupport::sourceFolder() + "/install/files/Ekbacken/GPS/Promenad.nmea";
    QProcess gpsdecode;
    gpsdecode.setStandardInputFile(log);
    gpsdecode.start("gpsdecode", QStringList());
    ASSERT_TRUE(gpsdecode.waitForFinished());
    QHash<QString, QJsonObject> expected; // by the time of day
    for (const QByteArray& row : gpsdecode.readAllStandardOutput().split('\n')) {
        const QJsonObject report = QJsonDocument::fromJson(row).object();
        if (report["class"] == "TPV" && report.contains("lat"))
            expected[report["time"].toString().mid(11, 8).remove(':')] = report;
    }
    ASSERT_GT(expected.size(), 80);

    QFile file(log);
    ASSERT_TRUE(file.open(QIODevice::ReadOnly));
    int compared = 0;
    while (!file.atEnd()) {
        const QByteArray row = file.readLine();
        com.DataReceived(row);
        if (!row.startsWith("$GPGLL")) // the last of a cycle
            continue;
        const auto theirs = expected.constFind(QString::fromLatin1(row.split(',')[5].left(6)));
        if (theirs == expected.constEnd()) {
            EXPECT_EQ(com.fix.status, TGpsFix::Invalid);
            continue;
        }
        const TGpsFix& ours = com.fix;
        EXPECT_NEAR(ours.latitude, (*theirs)["lat"].toDouble(), 1e-8);
        EXPECT_NEAR(ours.longitude, (*theirs)["lon"].toDouble(), 1e-8);
        EXPECT_NEAR(ours.altitude, (*theirs)["altMSL"].toDouble(), 1e-3);
        EXPECT_NEAR(ours.geoidSeparation, (*theirs)["geoidSep"].toDouble(), 1e-3);
        EXPECT_NEAR(ours.speed / 3.6, (*theirs)["speed"].toDouble(), 2e-3);
        EXPECT_NEAR(ours.course, (*theirs)["track"].toDouble(ours.course), 1e-3);
        EXPECT_EQ(ours.status, (*theirs)["status"].toInt(1) > 1 ? 5 : 3) << row.toStdString();
        ++compared;
    }
    EXPECT_EQ(compared, expected.size());
}

TEST(MagellanPositions, AreNmea) {
    Silent receiver;
    MemoryLine line(receiver);
    TGpsMagellanCom com(line);
    int fixes = 0;
    com.OnNewFix = [&](const TGpsFix&) { ++fixes; };
    line.closed(1234);
    com.DataReceived(Sentences::sentence("GPRMC,123520,A,4807.038,N,01131.000,E,022.4,350.0,230394,020.0,W"));
    EXPECT_EQ(com.fix.course, 10);
    EXPECT_EQ(com.fix.tick, 1234);
    EXPECT_EQ(fixes, 0);
    com.StartRealTime();
    com.DataReceived(Sentences::sentence("GPRMC,123520,A,4807.038,N,01131.000,E,022.4,350.0,230394,020.0,W"));
    EXPECT_EQ(fixes, 1);
}

TEST(MagellanSentences, AreReadAsReceiversSendThem) {
    const struct {
        const char* text;
        double degrees;
    } cases[] = {
        {"05907.40736", 59 + 7.40736 / 60}, {"5907.40736", 59 + 7.40736 / 60}, {"07.5", 7.5 / 60}, {"5930", 59.5}};
    for (const auto& c : cases)
        EXPECT_NEAR(Sentences::degreesOf(c.text).value_or(-1), c.degrees, 1e-12) << c.text;
    for (const char* none : {"", "x", "59-7.4", "nan"})
        EXPECT_FALSE(Sentences::degreesOf(none)) << none;
    EXPECT_EQ(Sentences::minutesText(-59.5), "5930");
    EXPECT_EQ(Sentences::minutesText(18.25), "1815");
    EXPECT_EQ(Sentences::minutesText(5.0000001), "0500.000006");
    EXPECT_EQ(Sentences::minutesText(118.9999999999), "11900");

    Silent receiver;
    MemoryLine line(receiver);
    TGpsMagellanCom com(line);
    const auto say = [&](QByteArrayView body) { com.DataReceived(Sentences::sentence(body)); };
    say("PMGNWPL,5907.40736,N,01804.5,E,100,F,LADA,Vid ladan,a");
    say("PMGNWPL,5908,N,01804.5,E,100,M,bro,,a");
    EXPECT_NEAR(com.waypoints[0].altitude, 30.48, 1e-9);
    say("PMGNRTE,2,1,c,1,LADA,a,BRO,a");
    say("PMGNRTE,2,2,c,1,OKÄND,a,lada");
    say("PMGNRTE,1,1,w,1,LADA");
    ASSERT_EQ(com.routes.size(), 1u);
    EXPECT_EQ(com.routes[0].waypoints.size(), 3);
}

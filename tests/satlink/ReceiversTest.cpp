// Every protocol against its receiver: what the receiver holds is read, and what is sent to it is there afterwards.
#include "platform/base/Messages.h"
#include "satlink/receivers/GpsMagellan.h"
#include "satlink/receivers/GpsNexus.h"
#include "satlink/receivers/GpsNexus2.h"
#include "tests/satlink/Described.h"
#include "tests/satlink/MemoryLine.h"
#include "tests/satlink/receivers/GarminReceiver.h"
#include "tests/satlink/receivers/MagellanReceiver.h"
#include "tests/satlink/receivers/NexusReceiver.h"

#include <gtest/gtest.h>

namespace {

template <class Com, class Other> struct Pair {
    Other receiver;
    MemoryLine line{receiver};
    Com com{line};
    template <class... Arguments> explicit Pair(Arguments... arguments) : receiver(arguments...) { line.com = &com; }
};

TWptRec place(const QString& name, double latitude, double longitude, double altitude = 0,
              const QString& comment = {}) {
    TWptRec waypoint;
    waypoint.name = name;
    waypoint.comment = comment;
    waypoint.latitude = latitude;
    waypoint.longitude = longitude;
    waypoint.altitude = altitude;
    waypoint.symbol = waypoint.displayOption = waypoint.colour = -1;
    return waypoint;
}

TWptList places() {
    TWptList list;
    list.append(place("LADA", 59.125, 18.75, 45, "2026-06-25 12:00:01"));
    list.append(place("BR\x10O", -33.5, -18.25));
    list.append(place("NOLL", 0.0625, 0.5, -12));
    return list;
}

TTrackList walk() {
    TTrackList list;
    for (int i = 0; i < 5; ++i) {
        TTrackRec point;
        point.name = i < 3 ? "Runt sjön" : "Hem";
        point.newTrack = i == 0 || i == 3;
        point.latitude = 59.5 + i / 1024.0;
        point.longitude = -18.25;
        point.altitude = 10 * i;
        point.time = 46198 + (43200 + i) / 86400.0;
        list.append(point);
    }
    return list;
}

TRteList trip() {
    TRteRec route;
    route.name = "7";
    route.number = 7;
    for (const int at : {0, 1, 2, 0}) // it ends where it began
        route.waypoints.append(places()[at]);
    TRteList list;
    list.push_back(route);
    return list;
}

// Name and place within a metre or two; what else a receiver keeps is its own affair.
template <class List> QStringList where(const List& list) {
    QStringList lines;
    for (const auto& entry : list)
        lines +=
            QStringLiteral("%1 %2 %3").arg(entry.name).arg(entry.latitude, 0, 'f', 4).arg(entry.longitude, 0, 'f', 4);
    return lines;
}

template <class Both> void readsAndSendsWaypoints(Both& both) {
    both.receiver.put(places());
    both.com.ReadWaypoints({});
    EXPECT_FALSE(both.com.brokenOff());
    EXPECT_EQ(where(both.com.waypoints), where(places()));

    TWptList other;
    other.append(place("EKEN", 59.25, -18.5, 100, "2026-06-25 12:00:02"));
    int steps = 0;
    EXPECT_GE(both.com.SendWaypoints(other, {{}, [&] { ++steps; }}), 0);
    EXPECT_FALSE(both.com.brokenOff());
    EXPECT_GE(steps, 1);
    both.com.ReadWaypoints({});
    ASSERT_FALSE(both.com.waypoints.isEmpty());
    EXPECT_EQ(where(both.com.waypoints).last(), where(other)[0]);
}

} // namespace

// ---- Garmin ---------------------------------------------------------------------------------------------------------

class GarminType : public testing::TestWithParam<int> {};

TEST_P(GarminType, KeepsWaypoints) {
    Pair<TGpsGarminCom, GarminReceiver> both(GetParam());
    readsAndSendsWaypoints(both);
    const TWptRec& back = both.com.waypoints.last();
    const bool comments = GetParam() != 105 && GetParam() != 106;
    EXPECT_EQ(back.comment, comments ? "2026-06-25 12:00:02" : "");
    EXPECT_EQ(back.altitude, GetParam() >= 108 ? 100 : 0);
    EXPECT_EQ(back.type, GetParam());
    for (const GarminPacket& packet : both.receiver.waypoints)
        EXPECT_LE(packet.data.size(), 255);
}

INSTANTIATE_TEST_SUITE_P(All, GarminType,
                         testing::Values(100, 101, 102, 103, 104, 105, 106, 107, 108, 109, 150, 151, 152, 154, 155),
                         [](const auto& info) { return "D" + std::to_string(info.param); });

TEST(Garmin, KeepsTracksAndRoutes) {
    Pair<TGpsGarminCom, GarminReceiver> both;
    both.receiver.put(walk());
    EXPECT_EQ(both.com.ReadTracks({}), 0);
    EXPECT_EQ(where(both.com.tracks), where(walk()));
    EXPECT_EQ(both.com.tracks[3].colour, 2);
    EXPECT_TRUE(both.com.tracks[3].newTrack);
    EXPECT_NEAR(both.com.tracks[4].time, walk()[4].time, 1e-8);
    const TTrackList read = both.com.tracks;
    EXPECT_EQ(both.com.SendTracks(read, {}), 5);
    both.com.ReadTracks({});
    EXPECT_EQ(described(both.com.tracks), described(read)) << "nothing creeps";

    both.receiver.put(trip());
    EXPECT_EQ(both.com.ReadRoutes({}), 0);
    ASSERT_EQ(both.com.routes.size(), 1u);
    EXPECT_EQ(where(both.com.routes[0].waypoints), where(trip()[0].waypoints));
    EXPECT_EQ(both.com.SendRoutes(both.com.routes, {}), 0);
    EXPECT_EQ(both.com.ReadRoutes({}), 0);
    EXPECT_EQ(both.com.routes[0].name, "7");
    EXPECT_EQ(both.com.routes[0].waypoints.size(), 4);
}

TEST(Garmin, KnowsOldReceiversByTheirProduct) {
    const struct {
        int product, version, type;
    } cases[] = {{29, 410, 102}, {29, 390, 101}, {72, 100, 104}, {71, 100, 155}, {1, 100, 100}};
    for (const auto& c : cases) {
        Pair<TGpsGarminCom, GarminReceiver> both(c.type);
        both.receiver.protocols.clear();
        both.receiver.product = c.product;
        both.receiver.version = c.version;
        both.receiver.put(places());
        EXPECT_EQ(both.com.ReadWaypoints({}), 0);
        EXPECT_EQ(where(both.com.waypoints), where(places())) << c.product;
        EXPECT_EQ(both.com.waypoints[0].type, c.type);
    }
}

TEST(Garmin, TellsTimePositionAndItself) {
    Pair<TGpsGarminCom, GarminReceiver> both;
    EXPECT_EQ(both.com.ReadTime(), 0);
    EXPECT_NEAR(both.com.fix.time, 46381 + (13 * 3600 + 14 * 60 + 15) / 86400.0, 1e-9);
    EXPECT_EQ(both.com.ReadPosition(), 0);
    EXPECT_NEAR(both.com.fix.latitude, 59.5, 1e-9);
    EXPECT_EQ(both.com.InfoText1() + '|' + both.com.InfoText2() + '|' + both.com.InfoText3() + '|' +
                  both.com.InfoText4(),
              "Provmottagare|Ver 4.10|410|600");
    int fixes = 0;
    both.com.OnNewFix = [&](const TGpsFix&) { ++fixes; };
    EXPECT_EQ(both.com.StartRealTime(), 0);
    EXPECT_EQ(fixes, 1);
    EXPECT_EQ(both.com.fix.altitude, 150);
    EXPECT_NEAR(both.com.fix.speed, 18, 1e-6);
    EXPECT_NEAR(both.com.fix.course, 36.87, 0.01);
    EXPECT_EQ(both.com.fix.status, 3);
    EXPECT_EQ(both.com.StopRealTime(), 0);
}

TEST(Garmin, SaysOnceThatAFormatIsUnknown) {
    Pair<TGpsGarminCom, GarminReceiver> both;
    both.receiver.put(places());
    both.receiver.protocols = "P0 L1 A100 D199 A101 D120 A201 D200 D108";
    ScriptedMessages messages;
    EXPECT_EQ(both.com.ReadWaypoints({}), TGpsGarminCom::UnsupportedFormat);
    EXPECT_TRUE(both.com.brokenOff());
    EXPECT_EQ(messages.said(), QStringList("Error: Unknown/Unsuported Waypoint format"));
    EXPECT_NE(both.com.SendRoutes(trip(), {}), 0);
    EXPECT_EQ(messages.last(), "Error: Unknown/Unsuported route data type");
    both.receiver.protocols = "P0 L1 A100 D108 A101 D120"; // categories are no waypoints
    EXPECT_EQ(both.com.ReadWaypoints({}), 0);
    EXPECT_EQ(both.com.SendTracks(walk(), {}), -1);
}

TEST(Garmin, SaysWhenTheReceiverRefuses) {
    Pair<TGpsGarminCom, GarminReceiver> both;
    both.receiver.refuseFrom = 3; // product, count and header are welcome
    EXPECT_EQ(both.com.SendRoutes(trip(), {}), TGpsGarminCom::Refused);
    both.receiver.heardPackets = 0;
    TWptList list = places();
    EXPECT_EQ(both.com.SendWaypoints(list, {}), 1);
    EXPECT_TRUE(both.com.brokenOff());
}

TEST(Garmin, PacketsSurviveTheirOwnSigns) {
    GarminPacketReader reader;
    const auto read = [&](const QByteArray& wire) {
        std::vector<GarminPacketReader::Found> all;
        for (const char byte : wire)
            if (auto found = reader.take(byte))
                all.push_back(*found);
        return all;
    };
    for (const QByteArray& data : {QByteArray("\x10\x03\x10\x10\x03", 5), QByteArray(), QByteArray(16, 'x'),
                                   QByteArray("\xCD", 1) /* checksum 16 */}) {
        const auto found = read("noise\x10" + GarminPacket{34, data}.framed());
        ASSERT_EQ(found.size(), 1u);
        EXPECT_TRUE(found[0].intact);
        EXPECT_EQ(found[0].packet.data, data);
    }
    QByteArray wrong = GarminPacket{34, "abc"}.framed();
    wrong[4] = 'x';
    ASSERT_EQ(read(wrong).size(), 1u);
    EXPECT_FALSE(read(wrong)[0].intact);
}

// ---- the others -----------------------------------------------------------------------------------------------------

TEST(Magellan, KeepsWaypointsTracksAndRoutes) {
    Pair<TGpsMagellanCom, MagellanReceiver> both;
    readsAndSendsWaypoints(both);
    EXPECT_EQ(both.com.waypoints.last().altitude, 100);

    both.receiver.put(walk());
    EXPECT_EQ(both.com.ReadTracks({}), 0);
    ASSERT_EQ(both.com.tracks.size(), 5);
    EXPECT_NEAR(both.com.tracks[4].latitude, walk()[4].latitude, 1e-6);
    EXPECT_NEAR(both.com.tracks[4].time, walk()[4].time, 1e-8);
    EXPECT_EQ(both.com.SendTracks(walk(), {}), 0);
    EXPECT_EQ(both.receiver.tracks.back(), "PMGNTRK,5930.234375,N,1815,W,,,,A");

    both.receiver.put(trip());
    EXPECT_EQ(both.com.ReadRoutes({}), 0);
    ASSERT_EQ(both.com.routes.size(), 1u);
    EXPECT_EQ(where(both.com.routes[0].waypoints), where(trip()[0].waypoints));
    both.receiver.routes.clear();
    EXPECT_EQ(both.com.SendRoutes(trip(), {}), 0);
    EXPECT_EQ(both.receiver.routes.size(), 2u);
    EXPECT_EQ(both.com.ReadRoutes({}), 0);
    EXPECT_EQ(where(both.com.routes[0].waypoints).size(), 4);
    EXPECT_EQ(both.com.SendRoutes({}, {}), -1001);
    EXPECT_EQ(both.com.InfoText1() + '|' + both.com.InfoText2() + '|' + both.com.InfoText3() + '|' +
                  both.com.InfoText4(),
              "Provmottagare|Magellan|5.36|37");
}

TEST(Nexus, KeepsWaypointsAndTellsItsPosition) {
    Pair<TGpsNexusCom, NexusReceiver> both;
    readsAndSendsWaypoints(both);
    TGpsFix fix;
    both.com.OnNewFix = [&](const TGpsFix& now) { fix = now; };
    both.com.ReadWaypoints({});
    EXPECT_NEAR(fix.latitude, 59.5, 1e-9);
    EXPECT_NEAR(fix.speed, 3.704, 1e-9);
    EXPECT_NEAR(fix.course, 90, 0.01);
}

TEST(Navigator, KeepsWaypointsTracksAndRoutes) {
    Pair<TGpsNexus2Com, NavigatorReceiver> both;
    ASSERT_TRUE(both.com.findReceiver());
    readsAndSendsWaypoints(both);
    EXPECT_EQ(both.com.waypoints.last().altitude, 100);
    EXPECT_EQ(both.com.waypoints.last().comment, "2026-06-25 12:00:02");

    both.receiver.put(walk());
    EXPECT_EQ(both.com.ReadTracks({}), 5);
    EXPECT_NEAR(both.com.tracks[4].latitude, walk()[4].latitude, 1e-5);
    EXPECT_NEAR(both.com.tracks[4].time, walk()[4].time, 1e-8);
    EXPECT_EQ(both.com.tracks[2].name + both.com.tracks[3].name, "Track1Track2");

    // A waypoint that was deleted leaves a gap in the numbers that routes use.
    both.receiver.records.remove(29);
    TRteRec route;
    route.name = "Slinga";
    for (int i = 0; i < 30; ++i)
        route.waypoints.append(place(QString("P%1").arg(i % 27), 59 + i % 27 / 64.0, 18));
    TRteList list;
    list.push_back(route);
    both.receiver.droppedAnswers = 1;
    EXPECT_EQ(both.com.SendRoutes(list, {}), 0);
    EXPECT_EQ(both.com.ReadRoutes({}), 1);
    ASSERT_EQ(both.com.routes.size(), 1u);
    EXPECT_EQ(both.com.routes[0].name, "Slinga");
    EXPECT_EQ(where(both.com.routes[0].waypoints), where(route.waypoints));
}

TEST(Navigator, IsLookedForAtEverySpeed) {
    Pair<TGpsNexus2Com, NavigatorReceiver> both;
    EXPECT_TRUE(both.com.findReceiver());
    EXPECT_EQ(both.line.rates, std::vector<int>({38400, 19200}));
    both.receiver.baud_ = 0;
    both.receiver.lineSpeed(19200);
    both.line.rates.clear();
    both.line.closed(60000);
    const qint64 before = both.line.now();
    EXPECT_FALSE(both.com.findReceiver());
    EXPECT_EQ(both.line.rates.size(), 5u);
    EXPECT_LE(both.line.now() - before, 31000);
    both.com.DataReceived("$PSILNPA,ACK38400*00\r\n");
    EXPECT_EQ(both.line.baud, 38400);
}

// ---- any of them ----------------------------------------------------------------------------------------------------

template <class Both> void isHonest(Both both) {
    both->receiver.put(places());
    both->com.findReceiver();
    both->com.ReadWaypoints({});
    ASSERT_EQ(both->com.waypoints.size(), 3);
    both->receiver.battery = 0;
    const qint64 before = both->line.now();
    both->com.ReadWaypoints({});
    EXPECT_TRUE(both->com.waypoints.isEmpty());
    EXPECT_FALSE(both->com.brokenOff()) << "it is off, and never began";
    EXPECT_LE(both->line.now() - before, 21000);

    bool cut = false;
    for (int battery = 40; battery < 800 && !cut; battery += 20) {
        both->receiver.battery = battery;
        both->com.ReadWaypoints({});
        cut = both->com.waypoints.size() == 2;
        const bool part = !both->com.waypoints.isEmpty() && both->com.waypoints.size() < 3;
        EXPECT_TRUE(!part || both->com.brokenOff()) << battery;
    }
    EXPECT_TRUE(cut);
    both->receiver.battery = -1;
    both->com.findReceiver();
    both->com.ReadWaypoints({});
    EXPECT_EQ(both->com.waypoints.size(), 3) << "the next one works";
    EXPECT_FALSE(both->com.brokenOff());

    both->line.pulled = true;
    TWptList list = places();
    EXPECT_TRUE(both->com.SendWaypoints(list, {}) < 0 || both->com.brokenOff());
}

TEST(Receivers, NeverPassAPartForTheWhole) {
    isHonest(std::make_unique<Pair<TGpsGarminCom, GarminReceiver>>());
    isHonest(std::make_unique<Pair<TGpsMagellanCom, MagellanReceiver>>());
    isHonest(std::make_unique<Pair<TGpsNexusCom, NexusReceiver>>());
    isHonest(std::make_unique<Pair<TGpsNexus2Com, NavigatorReceiver>>());
}

// Noise, and what was recorded from a receiver with bytes changed, lost and doubled.
template <class Both> void standsNoise(Both both) {
    ScriptedMessages messages;
    both->receiver.put(places());
    if constexpr (requires { both->receiver.put(walk()); })
        both->receiver.put(walk());
    both->com.findReceiver();
    QByteArray recorded;
    both->receiver.say = [&, deliver = both->receiver.say](QByteArrayView bytes) {
        recorded += bytes.toByteArray();
        deliver(bytes);
    };
    both->com.ReadWaypoints({});
    both->com.ReadTracks({});
    both->receiver.say = [](QByteArrayView) {};
    std::mt19937 random(7);
    for (int run = 0; run < 400; ++run) {
        QByteArray bytes = recorded;
        for (int i = 0; i < 10 && !bytes.isEmpty(); ++i) {
            const auto at = qsizetype(random() % quint32(bytes.size()));
            switch (random() % 3) {
            case 0:
                bytes[at] = char(random());
                break;
            case 1:
                bytes.remove(at, 1 + random() % 9);
                break;
            default:
                bytes.insert(at, bytes.mid(qsizetype(random() % quint32(bytes.size())), 1 + random() % 99));
            }
        }
        for (int i = 0; i < 300; ++i)
            bytes += char(random());
        both->com.DataReceived(bytes);
    }
    for (const TWptRec& waypoint : both->com.waypoints)
        EXPECT_TRUE(std::abs(waypoint.latitude) <= 400 && std::isfinite(waypoint.altitude));
}

TEST(Receivers, StandNoise) {
    standsNoise(std::make_unique<Pair<TGpsGarminCom, GarminReceiver>>());
    standsNoise(std::make_unique<Pair<TGpsMagellanCom, MagellanReceiver>>());
    standsNoise(std::make_unique<Pair<TGpsNexusCom, NexusReceiver>>());
    standsNoise(std::make_unique<Pair<TGpsNexus2Com, NavigatorReceiver>>());
}

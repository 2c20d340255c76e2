#include "MapWindowFixture.h"

#include "maplib/state/RivData.h"
#include "maplib/store/MapStore.h"
#include "plan/mapwindow/gps/GPSSupport.h"
#include "plan/mapwindow/gps/NmeaLog.h"
#include "plan/mapwindow/gps/gpsimport.h"
#include "plan/mapwindow/gps/mArea.h"
#include "plan/mapwindow/gps/nmea.h"
#include "platform/base/Files.h"
#include "tests/support/InWindow.h"

#include <QComboBox>
#include <QLineEdit>
#include <QPushButton>
#include <QTabWidget>
#include <numbers>

namespace {

// Places as GDAL has them in both grids.
TEST(GpsPlaces, LieWhereOthersHaveThem) {
    using namespace GPSSupport;
    TProjektion sweref;
    sweref.ellipsoid = TProjektion::Grs80;
    sweref.axis = 6378137, sweref.inverseFlattening = 298.257222101;
    sweref.meridian = "15", sweref.scale = 0.9996, sweref.falseEasting = 500000;
    const struct {
        double latitude, longitude;
        PointD rt90, sweref;
    } cases[] = {{60, 15, {1455074.11, 6653716.57}, {500000, 6651411.190}},
                 {66, 24, {1871249.32, 7346514.21}, {907351.981, 7349217.668}},
                 {56, 13.5, {1356182.57, 6210331.30}, {406452.276, 6207094.869}}};
    for (const auto& c : cases) {
        const Position position{c.latitude, c.longitude, 30},
            rt90 = RadiansToRt90({c.latitude * std::numbers::pi / 180, c.longitude * std::numbers::pi / 180, 30});
        EXPECT_NEAR(rt90.x, c.rt90.y, 1);
        EXPECT_NEAR(rt90.y, c.rt90.x, 1);
        EXPECT_EQ(rt90.z, 30);
        const auto at = MapGrid(Degrees, sweref).place(position), over = MapGrid(Rt90, sweref).place(rt90);
        ASSERT_TRUE(at && over);
        EXPECT_NEAR(at->x, c.sweref.x, 0.01);
        EXPECT_NEAR(at->y, c.sweref.y, 0.01);
        EXPECT_NEAR(over->x, c.sweref.x, 1);
        EXPECT_NEAR(over->y, c.sweref.y, 1);
    }
    EXPECT_NEAR(NmeaToDegrees(1803.5), 18.0583333, 1e-6);
}

class GpsImport : public MapWindow {
protected:
    // A place in the view, from 0 at the left to 1 at the right, as degrees between semicolons.
    QString place(double part) const {
        const Box seen = window->visible();
        const PointD world =
            RivData::ToWorld({seen.x0 + part * (double(seen.x1) - seen.x0), (double(seen.y0) + seen.y1) / 2});
        const auto degrees = RivMath::GridToLatLon(RivData::map().projection, world);
        return QString("%1;%2").arg(degrees->latitude, 0, 'f', 8).arg(degrees->longitude, 0, 'f', 8);
    }
    void import(const QString& name, const QString& text) {
        const QString path = home->filePath(name);
        ASSERT_TRUE(Files::writeAll(path, text.toUtf8()));
        inWindow([&](QDialog& dialog) {
            dialog.findChild<QTabWidget*>()->setCurrentIndex(1);
            dialog.findChild<QLineEdit*>("filename")->setText(path);
            if (name.endsWith(".ctr")) // tracks are chosen from
                inWindow([](QDialog& selection) { selection.accept(); });
            dialog.findChild<QPushButton*>("btnImport")->click();
        });
        gpsimport::ShowGpsImport(window);
    }
};

TEST_F(GpsImport, TracksBecomeLinesWhereTheyAreSeen) {
    const auto row = [&](double part, const char* begins) {
        return "T;" + place(part) + ";2024-05-01 08:00:00;210.0;0;" + begins + "\r\n";
    };
    user.answer(Answer::Yes); // the map may be written
    import("walk.ctr", "TRACKID;LATITUDE;LONGITUDE;DATETIME;ALT;COLOR;NEWTRACK\r\n" + row(-0.5, "True") +
                           row(0.2, "False") + row(0.4, "False") + row(0.5, "True") + row(0.6, "False") +
                           row(0.7, "False"));
    EXPECT_EQ(user.last(), "Error: 1 värden av 6 möjliga ligger utanför aktuell karta.");
    std::vector<size_t> nodes;
    for (const Line& line : mapStore().lines(90))
        nodes.push_back(line.nodes.size());
    EXPECT_EQ(nodes, (std::vector<size_t>{3, 2}));
    EXPECT_TRUE(mapStore().changed);
}

TEST_F(GpsImport, ALineEndsWhereTheRecordingPausedAndWhereItLeftTheMap) {
    const auto segment = [&](std::initializer_list<double> places) {
        QString text = "<trkseg>";
        for (const double part : places) {
            const QStringList degrees = place(part).split(';');
            text += "<trkpt lat=\"" + degrees[0] + "\" lon=\"" + degrees[1] + "\"/>";
        }
        return text + "</trkseg>";
    };
    user.choose(0);           // all tracks
    user.answer(Answer::Yes); // the map may be written
    import("walk.gpx",
           "<?xml version=\"1.0\"?>\n<gpx version=\"1.1\" xmlns=\"http://www.topografix.com/GPX/1/1\"><trk>" +
               segment({0.1, 0.2, 0.25}) + segment({0.6, 0.7, 1.2, 0.9, 0.8}) + "</trk></gpx>");
    std::vector<size_t> nodes;
    for (const Line& line : mapStore().lines(90))
        nodes.push_back(line.nodes.size());
    EXPECT_EQ(nodes, (std::vector<size_t>{2, 2, 3})) << user.last().toStdString();
}

TEST_F(GpsImport, WaypointsOfGpxBecomePointsAndWhatIsWrongChangesNothing) {
    const auto gpx = [&](const QString& height) {
        const QStringList degrees = place(0.5).split(';');
        return "<?xml version=\"1.0\"?>\n<gpx version=\"1.1\" xmlns=\"http://www.topografix.com/GPX/1/1\">"
               "<wpt lat=\"" +
               degrees[0] + "\" lon=\"" + degrees[1] + "\">" + height + "</wpt></gpx>";
    };
    const auto points = [] { return std::ranges::distance(mapStore().points(56)); };
    import("wrong height.gpx", gpx("<ele>högt</ele>"));
    EXPECT_TRUE(user.last().startsWith("Error: Rad 1")) << user.last().toStdString();
    EXPECT_EQ(points(), 0);
    user.answer(Answer::Yes); // the map may be written
    import("point.gpx", gpx("<ele>201.5</ele>"));
    EXPECT_EQ(user.last(), "Info: 1 värden har blivit inlagda.");
    import("no height.gpx", gpx(""));
    EXPECT_EQ(user.last(), "Info: 1 värden har blivit inlagda.");
    EXPECT_EQ(points(), 2);
    import("cut.cwp", "WAYPOINTID;LATITUDE\r\nA;57\r\n");
    EXPECT_TRUE(user.last().contains("För få datafält"));
    EXPECT_EQ(points(), 2);
}

TEST(NmeaLog, CutSentencesHaveNoPosition) {
    using namespace NmeaLog;
    const QStringList log{"$PASHR,POS,0,09,0837.00,5714.5,N,01459.5,E,211.4,,,*5A",
                          "$GPGLL,5714.5,N,01459.5,E,083700,A*2C",
                          "$GPGLL,,,,,083700,V*2C",
                          "$GPGGA,083700,5714.5,N,01459.5,E,1,09,1.2,211.4,M,32.6,M,,*5A",
                          "$GNGGA,083700,5714.5,N,01459",
                          "$GPGGA,083700,nan,N,01459.5,E,1",
                          "x$GPGGA,083700,5714.5,N,01459.5,E,1"};
    const struct {
        Format format;
        std::vector<bool> there;
        double height;
    } cases[] = {{AshtechPos, {true}, 211.4}, {Gll, {true, false}, 0}, {Gga, {true, false, false}, 211.4}};
    for (const auto& c : cases) {
        const auto found = positions(log, c.format);
        std::vector<bool> there;
        for (const auto& position : found)
            there.push_back(position.has_value());
        EXPECT_EQ(there, c.there);
        EXPECT_EQ(found[0]->x, 5714.5);
        EXPECT_EQ(found[0]->y, 1459.5);
        EXPECT_EQ(found[0]->z, c.height);
    }
}

TEST_F(GpsImport, EachSentenceOfALogBecomesAPoint) {
    const auto import = [&](const QString& file, int format) {
        inWindow([&](QDialog& dialog) {
            dialog.findChild<QLineEdit*>("Filnamn")->setText(file);
            dialog.findChild<QComboBox*>("Format")->setCurrentIndex(format);
            dialog.findChild<QPushButton*>("LasIn")->click();
        });
        nmea::ShowNmeaImport(window);
        return std::ranges::distance(mapStore().points(56));
    };
    const QString log = home->filePath("Ekbacken/GPS/Promenad.nmea");
    EXPECT_EQ(import(log, NmeaLog::AshtechPos), 0);
    EXPECT_EQ(user.last(), "Error: Kunde inte hitta någon data som passade enligt valt format!");
    user.answer(Answer::Yes); // the map may be written
    EXPECT_EQ(import(log, NmeaLog::Gga), 93);
    EXPECT_EQ(user.last(), "Warning: 2 punkter av 95 ligger utanför kartan."); // before the receiver knew its place
}

class MicroArea : public GpsImport {
protected:
    void import() {
        user.input(folder);
        mArea::ImportMicroArea();
    }
    void write(const char* name, const QByteArray& text) { ASSERT_TRUE(Files::writeAll(folder + name, text)); }
    static size_t points() { return size_t(std::ranges::distance(mapStore().points(56))); }
    QString folder;
    void SetUp() override {
        GpsImport::SetUp();
        folder = home->filePath("Ekbacken/GPS/microArea/");
    }
};

TEST_F(MicroArea, PointsBecomeLinesAndAreasByTheirNumbers) {
    user.answer(Answer::Yes); // the map may be written
    import();
    EXPECT_EQ(points(), 3u);
    ASSERT_EQ(std::ranges::distance(mapStore().lines(90)), 1);
    EXPECT_EQ(mapStore().lines(90).begin()->nodes.size(), 9u);
    ASSERT_EQ(std::ranges::distance(mapStore().areas(68)), 1);
    const Area& area = *mapStore().areas(68).begin();
    ASSERT_EQ(area.rings.size(), 2u);
    EXPECT_EQ(area.rings[0].nodes.size(), 12u);
    EXPECT_EQ(area.rings[1].nodes.size(), 7u);
    const PointD world = RivData::ToWorld(PointD(area.rings[0].nodes[0]));
    EXPECT_NEAR(world.x, 1450496.10, 0.1);
    EXPECT_NEAR(world.y, 6346175.00, 0.1);
}

TEST_F(MicroArea, AnAreaThatReachesOutOfTheMapIsLeftOutAndNamed) {
    user.answer(Answer::Yes);  // the map may be written
    window->centre({0, 0}, 1); // what is seen doesn't matter
    import();
    ASSERT_EQ(std::ranges::distance(mapStore().areas(68)), 1);
    const Box whole = mapStore().areas(68).begin()->box();
    window->showRectangle({0, 0, (whole.x0 + whole.x1) / 2, whole.y1 + 10});
    import();
    EXPECT_EQ(std::ranges::distance(mapStore().areas(68)), 1);
    EXPECT_TRUE(user.last().contains("Ytor som når utanför kartan har inte lagts in: A1."))
        << user.last().toStdString();
}

TEST_F(MicroArea, WhatIsDamagedChangesNothing) {
    const struct {
        const char* file;
        QByteArray text;
        const char* message;
    } cases[] = {{"linedata.txt", "L1;1;2;3;3;;5;6", "linedata.txt är inte hel"},
                 {"areadata.txt", "A1;4;5;6;A2;7;8;9;7;!;", "areadata.txt är inte hel"},
                 {"all.txt", "1;;;;;;;;;6346240.0;nan;2\r\n", "Rad 1 i all.txt"}};
    for (const auto& c : cases) {
        const auto whole = Files::readAll(folder + c.file);
        write(c.file, c.text);
        import();
        EXPECT_TRUE(user.last().contains(c.message)) << user.last().toStdString();
        EXPECT_FALSE(mapStore().changed);
        write(c.file, *whole);
    }
    Files::remove(folder + "all.txt");
    import();
    EXPECT_TRUE(user.last().startsWith("Error: Saknar ALL.TXT"));
}

TEST_F(MicroArea, WhatLiesOutsideOrIsUnknownIsLeftOutAndToldOf) {
    const QByteArray height = ";2\r\n", head = ";;;;;;;;;";
    write("all.txt", head + "1;1" + height + head + "6346240,5;1450395" + height + head + "6346250;1450400" + height +
                         head + "6346260;1450500" + height);
    write("linedata.txt", "L1;1;2;99;3;3;!;L2;1;4;4;!;");
    Files::remove(folder + "areadata.txt");
    user.answer(Answer::Yes); // the map may be written
    import();
    EXPECT_EQ(user.last(), "Warning: 1 punkter av 4 ligger utanför kartan.\r\n1 punktnummer finns inte i all.txt.");
    ASSERT_EQ(std::ranges::distance(mapStore().lines(90)), 1); // a single node is no line
    EXPECT_EQ(mapStore().lines(90).begin()->nodes.size(), 2u);
    EXPECT_EQ(points(), 1u); // and stays a point
}

} // namespace

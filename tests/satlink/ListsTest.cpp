// Lists and their files: what is written comes back, and GDAL reads it too.
#include "platform/base/Files.h"
#include "platform/base/Text.h"
#include "satlink/lists/ListFiles.h"
#include "satlink/lists/MifFiles.h"
#include "satlink/lists/String32.h"
#include "tests/satlink/Described.h"
#include "tests/support/FullDisk.h"

#include <QProcess>
#include <QTemporaryDir>
#include <gmock/gmock.h>
#include <gtest/gtest.h>

namespace {

TWptRec waypoint(const QString& name, double latitude, double longitude, const QString& comment = {}) {
    TWptRec result;
    result.name = name;
    result.comment = comment;
    result.latitude = latitude;
    result.longitude = longitude;
    result.altitude = 123.5;
    result.symbol = 8196;
    result.displayOption = -1;
    result.type = 108;
    result.distance = 50;
    return result;
}

TTrackRec trackPoint(const QString& name, double latitude, double longitude, bool newTrack = false) {
    TTrackRec result;
    result.name = name;
    result.latitude = latitude;
    result.longitude = longitude;
    result.altitude = 210.25;
    result.time = 46000.5;
    result.newTrack = newTrack;
    return result;
}

class ListFile : public testing::Test {
protected:
    QTemporaryDir folder;
    QString file(const char* name) const { return folder.filePath(QString::fromLatin1(name)); }
    void write(const char* name, const QStringList& lines) const { ASSERT_TRUE(Text::writeLines(file(name), lines)); }
    // What ogrinfo says about a file; empty when it has to warn.
    QString gdal(const char* name) const {
        QProcess ogrinfo;
        ogrinfo.start("ogrinfo", {"-ro", "-al", file(name)});
        EXPECT_TRUE(ogrinfo.waitForFinished());
        const QByteArray warnings = ogrinfo.readAllStandardError();
        EXPECT_EQ(warnings, "");
        return QString::fromUtf8(ogrinfo.readAllStandardOutput());
    }
};

} // namespace

TEST_F(ListFile, GivesWaypointsBack) {
    TWptList list;
    list.append(waypoint("Råhäll", 59.1234567, -18.7654321, "Vid \"gamla\" eken"));
    list.append(waypoint("TOM", -33.5, 18, ""));
    list.append(waypoint("A;B\nC", 1, 2, "rad\r\nbrytning"));
    ASSERT_EQ(ListFiles::save(list, file("a.cwp")), 0);
    TWptList back;
    ASSERT_EQ(ListFiles::load(back, file("a.cwp")), 0);
    list[2].name = "A B C";
    list[2].comment = "rad  brytning";
    EXPECT_EQ(described(back), described(list));

    ASSERT_EQ(ListFiles::load(back, file("a.cwp")), 0);
    EXPECT_EQ(back.size(), 3) << "the same waypoints once more";
    EXPECT_EQ(back.add(waypoint("TOM", -33.5, 18.1)), 3) << "elsewhere it is another one";
}

TEST_F(ListFile, ReadsWaypointsAsOtherProgramsAndPeopleLeaveThem) {
    write("a.cwp", {"anything", "A;59.5;18.25;;0;0;0;0;1;no altitude", "B;59.5;18.25;10;0;0;0;0;1;one;two",
                    "C;59.5;18.25", "D;nan;18.25;10;0;0;0;0;1;", "", "E; 59.5 ;+18.25;1e1;0;0;0;0;1"});
    TWptList list;
    ASSERT_EQ(ListFiles::load(list, file("a.cwp")), 0);
    ASSERT_EQ(list.size(), 2);
    EXPECT_EQ(list[0].comment, "one");
    EXPECT_EQ(list[1].name, "E");
    EXPECT_EQ(list[1].altitude, 10);
}

TEST_F(ListFile, GivesTracksBack) {
    TTrackList list;
    list.append(trackPoint("Runt sjön", 59.1, 18.1, true));
    list.append(trackPoint("Runt sjön", 59.2, 18.2));
    list.append(trackPoint("Runt sjön", 59.3, 18.3));
    list[1].time = 46000; // midnight
    list[2].time = 46000 + (13 * 3600 + 1) / 86400.0;
    ASSERT_EQ(ListFiles::save(list, file("a.ctr")), 0);
    EXPECT_EQ(Text::readLines(file("a.ctr")).lines,
              QStringList({"TRACKID;LATITUDE;LONGITUDE;DATETIME;ALT;COLOR;NEWTRACK",
                           "Runt sjön;59.1000000;18.1000000;2025-12-09 12:00:00;210.2500000;0;True",
                           "Runt sjön;59.2000000;18.2000000;2025-12-09;210.2500000;0;False",
                           "Runt sjön;59.3000000;18.3000000;2025-12-09 13:00:01;210.2500000;0;False"}));
    TTrackList back;
    ASSERT_EQ(ListFiles::load(back, file("a.ctr")), 0);
    EXPECT_EQ(described(back), described(list));

    write("b.ctr", {"", "T;1;2;2025-1-9 7:05;1e25;0;SANT", "T;1;3;2025-02-30;0;0;1", "T;1;3;2025-01-09 24:00:00;0;0;1",
                    "T;1;2;2025-01-09 07:05:00;0;0;nej", "T;1;3;2025-01-09;0;0;0"});
    TTrackList other;
    ASSERT_EQ(ListFiles::load(other, file("b.ctr")), 0);
    EXPECT_EQ(described(other),
              QStringList({"* T|1.0000000|2.0000000|0|45666.295138889", "T|1.0000000|3.0000000|0|45666"}));
}

TEST_F(ListFile, GivesRoutesBack) {
    TRteList routes;
    for (const char* name : {"R1", "r1"}) {
        TRteRec route;
        route.name = name;
        route.waypoints.append(waypoint("A", 59.1, 18.1, "hem"));
        route.waypoints.append(waypoint("B", 59.2, 18.2));
        route.waypoints.append(waypoint("A", 59.1, 18.1)); // it ends where it began
        EXPECT_GE(routes.add(route), 0);
        EXPECT_EQ(routes.add(route), -1);
    }
    ASSERT_EQ(ListFiles::save(routes, file("a.crt")), 0);
    Text::Lines lines = Text::readLines(file("a.crt"));
    lines.lines.insert(2, "R1;B;59.1"); // cut
    lines.lines += "";
    write("a.crt", lines.lines);
    TRteList back;
    ASSERT_EQ(ListFiles::load(back, file("a.crt")), 0);
    ASSERT_EQ(back.size(), 2u);
    for (int i = 0; i < 2; ++i) {
        EXPECT_EQ(back[size_t(i)].name, routes[size_t(i)].name);
        EXPECT_EQ(back[size_t(i)].number, i + 1);
        EXPECT_EQ(described(back[size_t(i)].waypoints), described(routes[size_t(i)].waypoints));
    }
}

TEST_F(ListFile, StaysAsItWasWhenTheNewOneCannotBeWritten) {
    write("a.cwp", {"old"});
    TWptList list;
    for (int i = 0; i < 100; ++i)
        list.append(waypoint("W", i, i));
    {
        const FullDisk full;
        EXPECT_EQ(ListFiles::save(list, file("a.cwp")), -10);
        EXPECT_EQ(MifFiles::exportWaypoints(list, file("a.mif"), {}), MifFiles::CannotWriteRecord);
    }
    EXPECT_EQ(Files::readAll(file("a.cwp")), "old\r\n");
    EXPECT_EQ(QDir(folder.path()).entryList(QDir::Files), QStringList("a.cwp"));
    EXPECT_EQ(ListFiles::save(list, file("missing/a.cwp")), -10);
    EXPECT_EQ(ListFiles::load(list, file("missing")), -10);
    EXPECT_EQ(MifFiles::exportWaypoints(list, file("missing/a.mif"), {}), MifFiles::CannotCreate);
}

TEST_F(ListFile, IsReadByGdal) {
    TWptList waypoints;
    waypoints.append(waypoint("Råhäll, \"norra\"", 59.1234567, 18.7654321,
                              "Lång kommentar om eken, bäcken och det som står vid dem"));
    waypoints.append(waypoint("B", 59, 18, ""));
    waypoints.append(waypoint("C", 59, 19, ""));
    TTrackList points;
    points.append(trackPoint("En punkt", 59, 18));
    points.append(trackPoint("Runt", 59, 18, true));
    points.append(trackPoint("Runt", 59.1, 18));
    points.append(trackPoint("Runt", 59, 18));
    TRteList routes;
    routes.push_back({1, "Väg", waypoints});
    routes.push_back({2, "Tom", {}});

    EXPECT_EQ(MifFiles::exportWaypoints(waypoints, file("w.mif"), "Symbol (34,255,9)"), 3);
    const QString w = gdal("w.mif");
    EXPECT_THAT(w.toStdString(), testing::HasSubstr("Feature Count: 3"));
    EXPECT_THAT(w.toStdString(), testing::HasSubstr("Råhäll, \"norra\""));
    EXPECT_THAT(w.toStdString(), testing::HasSubstr("Lång kommentar om eken, bäcken och det som står vid dem"));
    EXPECT_THAT(w.toStdString(), testing::HasSubstr("POINT (18.765432 59.123457)"));
    waypoints[1].comment = "grov, 12\"";
    EXPECT_EQ(MifFiles::exportTrackLines(points, file("t.mif"), {}), 4);
    const QString t = gdal("t.mif");
    EXPECT_THAT(t.toStdString(), testing::HasSubstr("Feature Count: 2"));
    EXPECT_THAT(t.toStdString(), testing::HasSubstr("LINESTRING (18 59,18.0 59.1,18 59)"));
    EXPECT_EQ(MifFiles::exportTrackPoints(points, file("p.mif"), {}), 4);
    EXPECT_THAT(gdal("p.mif").toStdString(), testing::HasSubstr("Feature Count: 4"));
    EXPECT_EQ(MifFiles::exportRoutes(routes, file("r.mif"), {}, {}), 3);
    EXPECT_THAT(gdal("r.mif").toStdString(), testing::HasSubstr("Feature Count: 4"));

    ASSERT_EQ(ListFiles::save(waypoints, file("w.csv")), 0);
    ASSERT_EQ(ListFiles::save(points, file("t.csv")), 0);
    ASSERT_EQ(ListFiles::save(routes, file("r.csv")), 0);
    EXPECT_THAT(gdal("w.csv").toStdString(), testing::HasSubstr("Feature Count: 3"));
    EXPECT_THAT(gdal("t.csv").toStdString(), testing::HasSubstr("Feature Count: 4"));
    EXPECT_THAT(gdal("r.csv").toStdString(), testing::HasSubstr("Feature Count: 3"));
}

TEST_F(ListFile, GivesMifTracksBackLineByLine) {
    TTrackList points;
    points.append(trackPoint("En \"punkt\", ensam", 59, 18, true));
    points.append(trackPoint("Runt", 59, 18, true));
    points.append(trackPoint("Runt", 59.1, 18));
    points.append(trackPoint("Runt", 59, 18));
    points.append(trackPoint("RUNT", 60, 18, true));
    points.append(trackPoint("RUNT", 60.1, 18));
    ASSERT_EQ(MifFiles::exportTrackLines(points, file("t.mif"), {}), 6);
    TTrackList back;
    ASSERT_EQ(MifFiles::importTracks(back, file("T.MIF")), 6);
    for (int i = 0; i < points.size(); ++i)
        points[i].altitude = 0;
    EXPECT_EQ(described(back), described(points));
}

TEST_F(ListFile, RefusesMifFilesThatItCannotUnderstand) {
    const QString degrees = "CoordSys Earth Projection 1, 104";
    TTrackList list;
    list.append(trackPoint("before", 1, 1));
    write("a.mif", {degrees, "Data", "Pline 2", "18 59", "18 60", "    Pen (1,2,0)"});
    EXPECT_EQ(MifFiles::importTracks(list, file("a.mif")), MifFiles::NoFile);
    write("a.mid", {"\"\",\"2025-01-01 00:00:00\""});
    EXPECT_EQ(MifFiles::importTracks(list, file("a.mif")), MifFiles::NoTrackName);
    write("a.mid", {"\"T\",\"\""});
    write("a.mif", {"CoordSys  Earth Projection 1, 104", "Pline 2", "18 59"});
    EXPECT_EQ(MifFiles::importTracks(list, file("a.mif")), MifFiles::NoDegrees);
    write("a.mif", {degrees, "Pline 2", "18 59", "18"});
    EXPECT_THROW(MifFiles::importTracks(list, file("a.mif")), std::runtime_error);
    write("a.mif", {degrees, "Point 18 59"});
    EXPECT_EQ(MifFiles::importTracks(list, file("a.mif")), 1);
    EXPECT_EQ(MifFiles::exportRoutes({}, file("none.mif"), {}, {}), 0);
    EXPECT_FALSE(QFile::exists(file("none.mif")));
}

TEST(String32, SplitsAndUnderstandsYes) {
    TextPieces pieces;
    EXPECT_EQ(SplitText("a;;b", ';', pieces), 2);
    EXPECT_EQ(pieces.size(), 3u);
    EXPECT_EQ(SplitText("a;b;", ';', pieces), 2);
    EXPECT_EQ(pieces.size(), 2u);
    EXPECT_EQ(SplitText("", ';', pieces), 1);
    EXPECT_EQ(pieces.size(), 1u);
    for (const char* yes : {"Ja", " true ", "SANT", "ok", "yes", "1", "-2"})
        EXPECT_TRUE(IsYesText(yes)) << yes;
    for (const char* no : {"", "0", "nej", "False", "1.5"})
        EXPECT_FALSE(IsYesText(no)) << no;
}

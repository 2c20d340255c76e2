#include "MapWindowFixture.h"

#include "maplib/state/RivData.h"
#include "maplib/store/Lagra.h"
#include "plan/mapwindow/gps/GPSSupport.h"
#include "plan/mapwindow/gps/gpsimport.h"
#include "platform/base/Files.h"
#include "tests/support/InWindow.h"

#include <QLineEdit>
#include <QPushButton>
#include <QTabWidget>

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
        const Position position{c.latitude, c.longitude, 30}, rt90 = DegreesToRt90(position);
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
            if (!name.endsWith(".gpx"))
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
    EXPECT_TRUE(Lagra::IsChanged());
}

TEST_F(GpsImport, WaypointsOfGpxBecomePointsAndWhatIsWrongChangesNothing) {
    const auto gpx = [&](const QString& height) {
        const QStringList degrees = place(0.5).split(';');
        return "<?xml version=\"1.0\"?>\n<gpx version=\"1.1\" xmlns=\"http://www.topografix.com/GPX/1/1\">"
               "<wpt lat=\"" +
               degrees[0] + "\" lon=\"" + degrees[1] + "\">" + height + "</wpt></gpx>";
    };
    const auto points = [] { return std::ranges::distance(mapStore().points(56)); };
    import("no height.gpx", gpx(""));
    EXPECT_TRUE(user.last().startsWith("Error: Rad 1")) << user.last().toStdString();
    EXPECT_EQ(points(), 0);
    user.answer(Answer::Yes); // the map may be written
    import("point.gpx", gpx("<ele>201.5</ele>"));
    EXPECT_EQ(user.last(), "Info: 1 värden har blivit inlagda.");
    EXPECT_EQ(points(), 1);
    import("cut.cwp", "WAYPOINTID;LATITUDE\r\nA;57\r\n");
    EXPECT_TRUE(user.last().contains("För få datafält"));
    EXPECT_EQ(points(), 1);
}

} // namespace

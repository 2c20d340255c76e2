#include "maplib/state/RivData.h"
#include "maplib/state/TabletSettings.h"
#include "plan/mapedit/devices/DigBord.h"
#include "plan/mapedit/devices/TabletFitting.h"
#include "platform/base/Files.h"
#include "tests/plan/mapedit/PlayedTablet.h"

#include <QFileInfo>
#include <QTemporaryDir>
#include <gtest/gtest.h>

namespace {

QStringList said(TabletPackets& packets, const QByteArray& bytes) {
    QStringList readings;
    packets.take(bytes, [&](const TabletReading& r) {
        readings << QStringLiteral("%1,%2").arg(r.x).arg(r.y) +
                        (r.button < 0 ? QString() : QStringLiteral(" %1").arg(r.button));
    });
    return readings;
}

TEST(Tablet, allLayoutsTellTheSame) {
    for (int type = 0; type < 5; ++type) {
        const PlayedTablet tablet{type, 4000};
        TabletPackets packets(type, tablet.maxY);
        // The place of a button is that where it went down; its number comes when it is up.
        EXPECT_EQ(said(packets, tablet.press(1234, 567, 5)),
                  QStringList({"1234,567", "1234,567", "1234,567", "1234,567 5"}))
            << type;
        // Noise, and half a packet before a whole one.
        const QByteArray packet = tablet.packet(3999, 1);
        EXPECT_EQ(said(packets, QByteArray("\x01\x02\x03", 3) + packet.left(3) + packet), QStringList("3999,1"))
            << type;
        EXPECT_EQ(said(packets, packet.left(2)), QStringList()) << type;
        EXPECT_EQ(said(packets, packet.mid(2)), QStringList("3999,1")) << type;
    }
}

TEST(Tablet, itsMenuHasTheFieldsOfItsLength) {
    const auto field = [](const TabletMenu& menu, int across, int along) {
        const auto found = menu.at((across + 0.5) * TabletMenu::cellWidth, (along + 0.5) * TabletMenu::cellHeight);
        return found ? QStringLiteral("%1 %2").arg(found->command).arg(found->number) : QString();
    };
    const TabletMenu small(300), middle(360), large(361);
    EXPECT_EQ(small.columns(), 28);
    EXPECT_EQ(middle.columns(), 42);
    EXPECT_EQ(large.columns(), 51);
    EXPECT_EQ(field(small, 0, 0), "0 -1");
    EXPECT_EQ(field(small, 5, 7), "7 -1");
    EXPECT_EQ(field(small, 0, 9), ""); // between two blocks
    EXPECT_EQ(field(small, 1, 10), "8 28");
    EXPECT_EQ(field(small, 1, 37), "8 -55");
    EXPECT_EQ(field(small, 2, 37), "9 27");
    EXPECT_EQ(field(small, 4, 33), "10 -23");
    EXPECT_EQ(field(small, 4, 34), "9 30");
    EXPECT_EQ(field(small, 4, 37), "9 -33");
    EXPECT_EQ(field(small, 5, 51), "22 -1");
    EXPECT_EQ(field(small, 5, 52), "");
    EXPECT_EQ(field(middle, 3, 49), "9 -41");
    EXPECT_FALSE(small.at(-1, 5));
}

class Fits : public testing::Test {
protected:
    Fits() {
        RivData::map() = MapState();
        TKartPara& para = RivData::map().para;
        para.origin = {1500000, 6400000};
        RivData::UpdateResolution();
        tabletSettings().tablet.type = 4;
        tabletSettings().tablet.maxX = 12000;
        tabletSettings().tablet.maxY = 12000;
    }
    MapSession session_;
    SessionScope scope_{session_};
};

// A map of 1:10 000, turned a little and 10 cm from the tablet's corner.
TEST_F(Fits, placesThatBelongTogetherGiveOne) {
    TInpassData data;
    const double metres = 0.0254 / 1000 * 10000, turn = 0.01; // of ground a count
    for (size_t i = 0; i < 4; ++i) {
        const PointD at(i < 2 ? 4000 : 8000, i == 0 || i == 3 ? 9000 : 5000); // y downward
        data.tablet[i] = at;
        data.map[i] = {1501000 + metres * (at.x * std::cos(turn) + at.y * std::sin(turn)),
                       6405000 - metres * (at.y * std::cos(turn) - at.x * std::sin(turn))};
    }
    data.inputScale = 10000;
    for (const auto type :
         {TInpassData::KeepScale, TInpassData::Helmert, TInpassData::Affine, TInpassData::Overdetermined}) {
        data.type = type;
        const auto result = TabletFitting::compute(data);
        ASSERT_TRUE(result) << type;
        const PointD world = RivData::ToWorld(result->fit(data.tablet[2]));
        EXPECT_NEAR(world.x, data.map[2].x, 1) << type;
        EXPECT_NEAR(world.y, data.map[2].y, 1) << type;
        EXPECT_NEAR(result->scaleX, 10000, 1) << type;
        EXPECT_NEAR(result->residuals.mean, 0, 0.001) << type;
    }
    data.tablet[1] = data.tablet[0];
    EXPECT_FALSE(TabletFitting::compute(data));

    const QTemporaryDir folder;
    const QString path = folder.filePath("A.INP");
    ASSERT_TRUE(TabletFitting::write(path, {data, {}}));
    EXPECT_EQ(QFileInfo(path).size(), 292);
    EXPECT_EQ(TabletFitting::read(path), (TabletFitting::Records{data, {}}));
    Files::writeAll(path, Files::readAll(path)->left(200));
    EXPECT_FALSE(TabletFitting::read(path));
}

TEST_F(Fits, theWindowLiesOnTheTabletsCorner) {
    const auto fit = TabletFitting::automatic({0, 0, 2000, 1000});
    ASSERT_TRUE(fit);
    const double edge = 1 / 0.0254;
    EXPECT_NEAR((*fit)({12000 - edge, 0}).x, 2000, 0.01);
    EXPECT_NEAR((*fit)({12000 - edge, 0}).y, 0, 0.01);
    EXPECT_NEAR((*fit)({0, 0}).x, 0, 0.01);
    const auto menu = TabletFitting::ofMenu({100, 100}, {100, 5000});
    ASSERT_TRUE(menu);
    EXPECT_NEAR((*menu)({100, 5000}).x, 6 * TabletMenu::cellWidth, 0.01);
    EXPECT_FALSE(TabletFitting::ofMenu({100, 100}, {500, 100}));
}

TEST_F(Fits, definitionsWithoutATabletLeaveTheMouse) {
    TDigbordPara tablet = tabletSettings().tablet;
    EXPECT_TRUE(tablet.usable());
    TDigbordPara again;
    again.read(tablet.write());
    EXPECT_EQ(again.maxX, 12000);
    EXPECT_EQ(again.type, 4);
    for (const int type : {-1, 5, 99}) {
        tablet.type = type;
        EXPECT_FALSE(tablet.usable()) << type;
    }
    tabletSettings().tablet.port = 99;
    EXPECT_EQ(digBord().open(), DigBord::Opened::NoPort);
    tabletSettings().tablet.maxX = 0;
    EXPECT_EQ(digBord().open(), DigBord::Opened::NoTablet);
}

} // namespace

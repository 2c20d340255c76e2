#include "plan/mapedit/tools/RamRutnat.h"

#include "tests/maplib/store/StoreFixture.h"

namespace {

class FrameOfMap : public MapTest {
protected:
    void SetUp() override {
        MapState& map = RivData::map();
        map.wide = true;
        map.unitMm = map.para.unitMm = 0.1;
        map.para.scale = 10000;
        map.para.origin = {1450100, 6346900};
        map.updateResolution();
        TDelbladRec& sheet = map.sheet(1, 1);
        sheet.exists = true;
        sheet.x0 = sheet.y0 = 0;
        sheet.w = sheet.h = 5000;
        sheet.m = 1;
    }
    static int lines(int code) {
        return int(std::distance(mapStore().lines(code).begin(), mapStore().lines(code).end()));
    }
    static constexpr Box area{-1000, -1000, 10000, 10000};
};

} // namespace

TEST_F(FrameOfMap, RunsRoundItsExtentWithCutCorners) {
    EXPECT_EQ(RamRutnat::draw({.frame = true, .frameCode = 5}, {0, 0, 600, 400}, area, false), "");
    EXPECT_EQ(text(), "linje 5 0,0 600,0 600,400 0,400 0,0\n");
    mapStore().clear();
    RamRutnat::draw({.frame = true, .frameCode = 5, .radius = 0.3}, {0, 0, 600, 400}, area, false);
    EXPECT_EQ(text(), "linje 5 3,0 597,0 600,3 600,397 597,400 3,400 0,397 0,3 3,0\n");
    EXPECT_EQ(RamRutnat::draw({.frame = true}, area, area, true), "Ramen får ej plats på ritarean");
}

TEST_F(FrameOfMap, MeridiansLeanAndAreCutAtTheSide) {
    RamRutnat::draw({.meridians = true, .lineCode = 6, .columnWidth = 20, .angle = 45}, {0, 0, 600, 300}, area, false);
    EXPECT_EQ(text(), "linje 6 400,300 600,100\nlinje 6 200,300 500,0\n");
}

TEST_F(FrameOfMap, AGridHasLettersAndFigures) {
    RamRutnat::draw({.meridians = true,
                     .rows = true,
                     .lineCode = 6,
                     .byCount = true,
                     .columnCount = 3,
                     .rowCount = 2,
                     .labels = true,
                     .labelHeight = 2},
                    {0, 0, 600, 400}, area, false);
    EXPECT_EQ(lines(6), 2 + 1 + 1);
    EXPECT_EQ(RamRutnat::labelAfter("9"), "10");
    EXPECT_EQ(RamRutnat::labelAfter("A"), "B");
}

TEST_F(FrameOfMap, KilometresOfTheGridStandOnTheFrame) {
    // A map unit is a metre: 3 km by 2 km hold two eastings and two northings on each side.
    RamRutnat::draw({.frame = true, .frameCode = 5, .kilometres = true, .tickCode = 30}, {0, 0, 2900, 1950}, area,
                    false);
    EXPECT_EQ(lines(30), 2 * 2 + 2 * 2);
    const QString all = text();
    for (const char* number : {"\"1451\"", "\"1452\"", "\"6346\"", "\"6345\""})
        EXPECT_EQ(all.count(QString::fromUtf8(number)) >= 2, true) << number << all.toStdString();
}

TEST(MeridianConvergence, IsNoneOnTheCentralMeridian) {
    EXPECT_NEAR(RamRutnat::MeridianConvergence({1500000, 6400000}, {}), 0, 1e-6);
    EXPECT_NEAR(RamRutnat::MeridianConvergence({1600000, 6400000}, {}), -1.42, 0.01);
    TProjektion sweref;
    sweref.meridian = "15", sweref.scale = 0.9996, sweref.falseEasting = 500000;
    EXPECT_NEAR(RamRutnat::MeridianConvergence({500000, 6360000}, sweref), 0, 1e-6);
    EXPECT_NEAR(RamRutnat::MeridianConvergence({600000, 6360000}, sweref), -1.40, 0.01);
}

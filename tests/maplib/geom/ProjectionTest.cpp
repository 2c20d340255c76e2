#include "maplib/geom/Projection.h"

#include <gtest/gtest.h>
#include <numbers>

using namespace RivMath;

namespace {

constexpr double radian = std::numbers::pi / 180;

TProjektion grs80(const char* meridian, double scale, double falseNorthing, double falseEasting) {
    return {0,     TProjektion::Grs80, 6378137,     298.257222101, QString::fromLatin1(meridian),
            scale, falseNorthing,      falseEasting};
}

const TProjektion sweref99Tm = grs80("15", 0.9996, 0, 500000);
const TProjektion rt90; // 2.5 gon V

} // namespace

// Places and their grid coordinates as PROJ 9 gives them; the fourth is the mapping authority's own control point.
TEST(Projection, GridsAgreeWithControlPointsToAMillimetre) {
    const struct {
        TProjektion projection;
        double latitude, longitude;
        PointD grid;
    } cases[] = {
        {sweref99Tm, 56, 13.5, {406452.275707739, 6207094.86870441}},
        {sweref99Tm, 60, 15, {500000, 6651411.1902397}},
        {sweref99Tm, 66, 24, {907351.980807237, 7349217.66753724}},
        {grs80("133507.692", 1.00000254, -6226307.864, 84182.879), 66, 24, {555304.016555361, 1135809.41380333}},
        {grs80("12", 1, 0, 150000), 56, 13.5, {243585.158355604, 6209578.70018449}},
        {grs80("1415", 1, 0, 150000), 63, 18, {339943.324738499, 6993925.75627441}},
        {grs80("2315", 1, 0, 150000), 66, 24, {184052.89650691, 7323042.79094848}},
        {rt90, 56, 13.5, {1356012.42861378, 6210323.76257796}},
        {rt90, 66, 24, {1871046.96569653, 7346349.03623266}},
    };
    for (const auto& c : cases) {
        const PointD grid =
            GeodeticToGrid(GeodeticToGridPara(c.projection), {c.latitude * radian, c.longitude * radian});
        EXPECT_NEAR(grid.x, c.grid.x, 0.001);
        EXPECT_NEAR(grid.y, c.grid.y, 0.001);
        const Geodetic back = GridToGeodetic(GridToGeodeticPara(c.projection), c.grid);
        EXPECT_NEAR(back.latitude / radian, c.latitude, 1e-8);
        EXPECT_NEAR(back.longitude / radian, c.longitude, 2e-8);
    }
}

TEST(Projection, Rt90AndSweref99MeetWithinTheDirectProjectionsAccuracy) {
    // 63 N 18 E in SWEREF 99; RT 90 by the seven-parameter transformation.
    const PointD sweref{651916.852467005, 6989134.04810984}, old{1611210.76335606, 6989652.24825333};
    const auto there = TransformBetweenSystems(SetupProjectionPair(rt90, sweref99Tm), old);
    ASSERT_TRUE(there);
    EXPECT_LT(Distance(*there, sweref), 0.3);
    const auto back = TransformBetweenSystems(SetupProjectionPair(sweref99Tm, rt90), *there);
    ASSERT_TRUE(back);
    EXPECT_LT(Distance(*back, old), 0.001);
}

TEST(Projection, OtherBesselGridsGoOverRt90) {
    TProjektion neighbour = rt90; // RT 90 0 gon
    neighbour.meridian = QStringLiteral("180329.8");
    const PointD place{1611210.763, 6989652.248}; // in RT 90 2.5 gon V
    const auto inNeighbour = TransformBetweenSystems(SetupProjectionPair(rt90, neighbour), place);
    ASSERT_TRUE(inNeighbour);
    EXPECT_GT(Distance(*inNeighbour, place), 100000);

    const auto direct = TransformBetweenSystems(SetupProjectionPair(rt90, sweref99Tm), place);
    const ProjectionPair detour = SetupProjectionPair(neighbour, sweref99Tm);
    EXPECT_TRUE(detour.source.overRt90);
    const auto round = TransformBetweenSystems(detour, *inNeighbour);
    ASSERT_TRUE(direct && round);
    EXPECT_LT(Distance(*direct, *round), 0.001);
    const auto home = TransformBetweenSystems(SetupProjectionPair(sweref99Tm, neighbour), *round);
    ASSERT_TRUE(home);
    EXPECT_LT(Distance(*home, *inNeighbour), 0.001);
}

TEST(Projection, APlaceWithoutImageIsNoPlace) {
    const ProjectionPair pair = SetupProjectionPair(rt90, sweref99Tm);
    EXPECT_FALSE(TransformBetweenSystems(pair, {std::nan(""), 6500000}));
    EXPECT_FALSE(TransformBetweenSystems(pair, {1e12, 1e12}));
    EXPECT_FALSE(GridToLatLon(rt90, {1e12, 0}));
}

TEST(Projection, LatitudesOfABesselGridAreSweref99) {
    const auto place = GridToLatLon(rt90, {1611210.76335606, 6989652.24825333});
    ASSERT_TRUE(place);
    EXPECT_NEAR(place->latitude, 63, 5e-6);
    EXPECT_NEAR(place->longitude, 18, 5e-6);
}

TEST(Projection, SameProjectionNeedsAMeridian) {
    TProjektion other = rt90;
    EXPECT_TRUE(SameProjection(rt90, other));
    other.falseEasting += 1;
    EXPECT_FALSE(SameProjection(rt90, other));
    other = rt90;
    other.meridian.clear();
    EXPECT_FALSE(SameProjection(other, other));
}

TEST(Projection, AngleTextsAreRead) {
    const struct {
        const char* text;
        double degrees;
    } cases[] = {{"154829.8", 15 + 48 / 60.0 + 29.8 / 3600},
                 {"-154829.8", -(15 + 48 / 60.0 + 29.8 / 3600)},
                 {"1548.5", 15 + 48.5 / 60},
                 {"1548", 15.8},
                 {"10530", 105.5},
                 {"1053000", 105.5},
                 {"15.5", 15.5},
                 {"15,5", 15.5},
                 {"15", 15},
                 {"105", 105}};
    for (const auto& c : cases)
        EXPECT_NEAR(ParseDmsDegrees(QString::fromLatin1(c.text)), c.degrees, 1e-12) << c.text;
    for (const char* text : {"", "-", "15x", ".5", "1.2.3", "15 48", "999999999", "154829.8E1"})
        EXPECT_FALSE(ParseDms(QString::fromLatin1(text))) << text;
}

TEST(Projection, AngleTextsAreWrittenAsTheyAreRead) {
    const struct {
        double degrees;
        const char* text;
    } cases[] = {{15.5, "1530"},
                 {15.75, "1545"},
                 {15, "15"},
                 {105, "105"},
                 {15.015625, "150056.25"},
                 {15.1, "1506"},
                 {-15.5, "-1530"},
                 {15 + 48 / 60.0 + 29.8 / 3600, "154829.8"},
                 {5.5, "0530"},
                 {0, "0"},
                 {14.9999999999, "15"}};
    for (const auto& c : cases) {
        EXPECT_EQ(FormatDms(c.degrees).toStdString(), c.text);
        EXPECT_NEAR(ParseDmsDegrees(FormatDms(c.degrees)), c.degrees, 1e-9);
    }
}

TEST(Projection, ArcTanhStaysFinite) {
    EXPECT_EQ(ArcTanh(1), 99999999.99);
    EXPECT_EQ(ArcTanh(-2), -99999999.99);
    EXPECT_NEAR(ArcTanh(0.5), std::atanh(0.5), 1e-15);
}

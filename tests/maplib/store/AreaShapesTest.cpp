#include "maplib/store/AreaShapes.h"
#include "maplib/geom/RivMath.h"

#include <gtest/gtest.h>
#include <numbers>
#include <random>

using namespace AreaShapes;

namespace {

Nodes rect(int x0, int y0, int x1, int y1) {
    return {{x0, y0}, {x1, y0}, {x1, y1}, {x0, y1}, {x0, y0}};
}

double size(const Nodes& ring) {
    double twice = 0;
    for (size_t i = 0; i + 1 < ring.size(); ++i)
        twice += double(ring[i].x) * ring[i + 1].y - double(ring[i + 1].x) * ring[i].y;
    return std::abs(twice) / 2;
}

double size(const Rings& rings) {
    double sum = 2 * size(rings.front());
    for (const Nodes& ring : rings)
        sum -= size(ring);
    return sum;
}

double size(const std::vector<Rings>& areas) {
    double sum = 0;
    for (const Rings& rings : areas)
        sum += size(rings);
    return sum;
}

// A ring around (x, y) with uneven radius.
Nodes blob(std::mt19937& random, int x, int y) {
    Nodes ring;
    for (int i = 0; i < 40; ++i) {
        const double angle = i * std::numbers::pi / 20, r = 300 + int(random() % 300);
        ring.push_back({x + int(r * std::cos(angle)), y + int(r * std::sin(angle))});
    }
    ring.push_back(ring.front());
    return ring;
}

TEST(AreaShapes, ScanLinesCrossWhereTheAreaBeginsAndEnds) {
    const Rings diamond{{{0, 10}, {10, 0}, {20, 10}, {10, 20}, {0, 10}}};
    EXPECT_EQ(crossings(diamond, 10), (std::vector<qint32>{0, 20}));
    EXPECT_EQ(crossings(diamond, 0), std::vector<qint32>()); // only touches
    const Rings withHole{rect(0, 0, 30, 30), rect(10, 10, 20, 20)};
    EXPECT_EQ(crossings(withHole, 15), (std::vector<qint32>{0, 10, 20, 30}));
    EXPECT_TRUE(inside(withHole, {5, 15}));
    EXPECT_FALSE(inside(withHole, {15, 15}));
    EXPECT_FALSE(inside(withHole, {0, 15})); // left edge
    EXPECT_TRUE(inside(withHole, {30, 15})); // right edge
}

TEST(AreaShapes, LabelPointsHaveRoom) {
    EXPECT_EQ(innerPoint({rect(0, 0, 100, 40)}), (Node{50, 20}));
    EXPECT_EQ(innerPoint({rect(0, 0, 100, 40)}, Node{10, 10}), (Node{10, 10}));
    EXPECT_FALSE(innerPoint({rect(0, 0, 3, 1000000)})); // and no long search for it
    // Two towers on a thin base: the middle height has room only in a tower.
    const Nodes u{{0, 0}, {20, 0}, {20, 98}, {80, 98}, {80, 0}, {100, 0}, {100, 100}, {0, 100}, {0, 0}};
    EXPECT_EQ(innerPoint({u}), (Node{10, 50}));
}

TEST(AreaShapes, RingsAreRegroupedIntoAreasWithTheirHoles) {
    std::vector<Ring> rings;
    for (const Nodes& ring : {rect(40, 40, 60, 60), rect(200, 0, 250, 50), rect(0, 0, 100, 100), rect(45, 45, 55, 55)})
        rings.emplace_back(ring);
    const auto areas = regroup(rings);
    ASSERT_EQ(areas.size(), 3u);
    EXPECT_EQ(areas[0].size(), 2u); // the large one and its hole
    for (const auto& area : areas)
        if (area.front().nodes == rect(45, 45, 55, 55)) { // an island in the hole
            EXPECT_EQ(area.size(), 1u);
        }
}

TEST(AreaShapes, ALineIsClippedAtTheBoundary) {
    const Rings box{rect(0, 0, 100, 100)};
    const Node up{0, -32765};
    struct {
        const char* what;
        Nodes line;
        Side side;
        std::vector<Nodes> inside, outside;
    } const cases[] = {
        {"through",
         {{-50, 50}, {150, 50}},
         Side::Across,
         {{{0, 50}, {100, 50}}},
         {{{-50, 50}, {0, 50}}, {{100, 50}, {150, 50}}}},
        {"inside", {{10, 10}, {50, 50}}, Side::Inside, {{{10, 10}, {50, 50}}}, {}},
        {"outside", {{110, 10}, {150, 50}}, Side::Outside, {}, {{{110, 10}, {150, 50}}}},
        {"on the boundary, a little off", {{0, 1}, {100, -1}}, Side::Outside, {}, {{{0, 1}, {100, -1}}}},
        {"into it and along it",
         {{50, 50}, {50, 0}, {90, 0}},
         Side::Across,
         {{{50, 50}, {50, 0}}},
         {{{50, 0}, {90, 0}}}},
        {"a tip of two units", {{50, 50}, {50, 102}}, Side::Inside, {{{50, 50}, {50, 100}}}, {}},
        {"with a gap",
         {{50, -20}, {50, -10}, up, {50, 50}, up, {50, 60}},
         Side::Across,
         {{{50, 0}, up, {50, 50}, up, {50, 60}}},
         {{{50, -20}, {50, -10}, up, {50, 0}}}},
    };
    for (const auto& c : cases) {
        const ClippedLine clipped = clipLine(c.line, box);
        EXPECT_EQ(clipped.side, c.side) << c.what;
        EXPECT_EQ(clipped.inside, c.inside) << c.what;
        EXPECT_EQ(clipped.outside, c.outside) << c.what;
    }
}

TEST(AreaShapes, AnAreaIsCutWithItsHoles) {
    const Rings area{rect(0, 0, 100, 100), rect(60, 40, 80, 60)};
    const CutAreas cut = AreaShapes::cut(area, {rect(70, -10, 200, 110)});
    ASSERT_TRUE(cut.ok);
    EXPECT_EQ(cut.side, Side::Across);
    EXPECT_EQ(size(cut.inside), 30 * 100 - 10 * 20);
    EXPECT_EQ(size(cut.outside), 70 * 100 - 10 * 20);
    // A hole in the tool leaves an island of the area.
    EXPECT_EQ(size(AreaShapes::cut({rect(0, 0, 100, 100)}, {rect(-9, -9, 200, 200), rect(20, 20, 40, 40)}).outside),
              400);
}

TEST(AreaShapes, BoundariesDigitisedTwiceCountAsOne) {
    const Nodes stand = rect(0, 0, 1000, 1000);
    const Nodes neighbour{{1001, -1}, {2000, 0}, {2000, 1000}, {999, 1001}, {1002, 500}, {1001, -1}};
    EXPECT_EQ(cut({stand}, {neighbour}).side, Side::Outside);
    const Nodes same{{1, 1}, {1000, -1}, {999, 1000}, {500, 1002}, {-1, 999}, {1, 1}};
    EXPECT_EQ(cut({stand}, {same}).side, Side::Inside);
    const auto joined = merge({stand}, {neighbour});
    ASSERT_TRUE(joined);
    EXPECT_EQ(joined->size(), 1u); // no slivers along the common boundary
    EXPECT_NEAR(size(*joined), 2e6, 2000);
    EXPECT_FALSE(merge({stand}, {rect(1000, 1000, 2000, 2000)})); // meet in a corner
    EXPECT_FALSE(merge({stand}, {rect(1010, 0, 2000, 2000)}));
}

TEST(AreaShapes, PartsOfACutAddUpToTheArea) {
    std::mt19937 random(3);
    for (int i = 0; i < 200; ++i) {
        const Rings a{blob(random, 0, 0)}, b{blob(random, int(random() % 800) - 400, int(random() % 800) - 400)};
        const CutAreas parts = cut(a, b);
        ASSERT_TRUE(parts.ok);
        EXPECT_NEAR(size(parts.inside) + size(parts.outside), size(a), 4000) << i;
        if (const auto both = merge(a, b)) {
            EXPECT_NEAR(size(*both), size(a) + size(b) - size(parts.inside), 8000) << i;
        }
        for (const Rings& part : parts.inside)
            if (const auto at = innerPoint(part)) {
                EXPECT_TRUE(inside(a, *at)) << i;
                EXPECT_TRUE(inside(b, *at)) << i;
            }
    }
}

} // namespace

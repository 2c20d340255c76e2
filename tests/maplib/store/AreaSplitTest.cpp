#include "maplib/store/AreaSplit.h"
#include "maplib/geom/RivMath.h"

#include <gtest/gtest.h>
#include <random>

namespace {

double areaOf(const AreaShapes::Rings& rings) {
    double sum = 0;
    for (size_t r = 0; r < rings.size(); ++r) {
        double twice = 0;
        for (size_t i = 1; i < rings[r].size(); ++i)
            twice += double(rings[r][i - 1].x) * rings[r][i].y - double(rings[r][i].x) * rings[r][i - 1].y;
        sum += (r ? -1 : 1) * std::abs(twice) / 2;
    }
    return sum;
}

const AreaShapes::Rings square{{{0, 0}, {1000, 0}, {1000, 1000}, {0, 1000}, {0, 0}},
                               {{100, 100}, {200, 100}, {200, 200}, {100, 100}}};

TEST(AreaSplit, goesAlongTheLineFromBoundaryToBoundary) {
    const auto parts = AreaShapes::split(square, {{500, -100}, {500, 400}, {600, 500}, {600, 1100}});
    ASSERT_EQ(parts.size(), 2u);
    EXPECT_EQ(parts[0].size() + parts[1].size(), 3u); // the hole lies in one of them
    EXPECT_DOUBLE_EQ(areaOf(parts[0]) + areaOf(parts[1]), areaOf(square));
    for (const auto& part : parts)
        for (const Node node : {Node{500, 0}, Node{500, 400}, Node{600, 500}, Node{600, 1000}})
            EXPECT_GT(std::count(part[0].begin(), part[0].end(), node), 0) << node.x << ',' << node.y;
}

TEST(AreaSplit, goesThroughAHole) {
    const auto parts = AreaShapes::split(square, {{150, -100}, {150, 1100}});
    ASSERT_EQ(parts.size(), 2u);
    EXPECT_NEAR(areaOf(parts[0]) + areaOf(parts[1]), areaOf(square), 100);
}

// A strip along the shore of a lake, with an islet's pond in it.
TEST(AreaSplit, goesFromAHoleToTheSameHole) {
    const AreaShapes::Rings shore{{{0, 0}, {1000, 0}, {1000, 1000}, {0, 1000}, {0, 0}},
                                  {{300, 300}, {600, 300}, {600, 600}, {300, 600}, {300, 300}},
                                  {{650, 400}, {680, 400}, {680, 430}, {650, 400}}};
    const auto parts = AreaShapes::split(shore, {{550, 350}, {700, 350}, {700, 500}, {550, 500}});
    ASSERT_EQ(parts.size(), 2u);
    EXPECT_EQ(parts[0].size(), 2u);
    EXPECT_EQ(parts[1].size(), 2u);
    EXPECT_DOUBLE_EQ(areaOf(parts[1]), 100 * 150 - 450);
    EXPECT_DOUBLE_EQ(areaOf(parts[0]) + areaOf(parts[1]), areaOf(shore));
    EXPECT_EQ(AreaShapes::split(shore, {{550, 350}, {700, 350}, {700, 500}}).size(), 1u);
}

TEST(AreaSplit, leavesTheAreaWhenTheLineEndsWithin) {
    EXPECT_EQ(AreaShapes::split(square, {{500, -100}, {500, 400}}).size(), 1u);
    EXPECT_EQ(AreaShapes::split(square, {{-100, -100}, {-100, 400}}).size(), 1u);
}

TEST(AreaSplit, theSumStaysWhateverTheLine) {
    std::mt19937 random(7);
    std::uniform_int_distribution<int> place(-300, 1300);
    for (int round = 0; round < 300; ++round) {
        Nodes line;
        for (int i = 0; i < 4; ++i)
            line.push_back({place(random), place(random)});
        const Nodes lake{{300, 300}, {700, 300}, {700, 700}, {300, 700}, {300, 300}};
        for (const AreaShapes::Rings& area : {AreaShapes::Rings{square[0]}, {square[0], lake}}) {
            double sum = 0;
            for (const auto& part : AreaShapes::split(area, line))
                sum += areaOf(part);
            EXPECT_NEAR(sum, areaOf(area), 4000) << round; // cuts are rounded to whole units
        }
    }
}

TEST(AreaSplit, aNodeComesOntoTheSegmentItLiesOn) {
    EXPECT_EQ(AreaShapes::withNode(square[0], {500, 0}),
              (Nodes{{0, 0}, {500, 0}, {1000, 0}, {1000, 1000}, {0, 1000}, {0, 0}}));
    EXPECT_FALSE(AreaShapes::withNode(square[0], {1000, 0}));
    EXPECT_FALSE(AreaShapes::withNode(square[0], {500, 50}));
}

} // namespace

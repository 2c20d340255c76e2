#include "maplib/geometry/ArcList.h"

#include <gtest/gtest.h>

namespace {

double farthest(const Nodes& nodes, const Nodes& from) { // how far the nodes lie from a line
    double most = 0;
    for (const Node& node : nodes) {
        double least = 1e9;
        for (size_t i = 1; i < from.size(); ++i)
            least = std::min(least, RivMath::FootOn(node, from[i - 1], from[i]).distance);
        most = std::max(most, least);
    }
    return most;
}

TEST(ArcList, aStraightStretchIsPulledOut) {
    const auto list = ArcList::along({{0, 0}, {1000, 0}}, Node{-500, 0}, Node{1500, 0}, 1, 3);
    ASSERT_TRUE(list);
    EXPECT_EQ(list->curve(), (Nodes{{0, 0}, {1000, 0}}));
    const Nodes bow = list->moved(list->apex, {400, 300}).curve();
    EXPECT_EQ(bow.front(), Node(0, 0));
    EXPECT_EQ(bow.back(), Node(1000, 0));
    EXPECT_LT(farthest({{400, 300}, {200, 225}}, bow), 2);
    EXPECT_FALSE(ArcList::along({{0, 0}, {30, 0}}, {}, {}, 10, 3)); // three pixels
}

TEST(ArcList, aBentStretchKeepsItsShape) {
    for (const double depth : {300.0, -500.0}) {
        Nodes bay;
        for (int i = 0; i <= 40; ++i)
            bay.push_back(RivMath::RoundCoord(PointD(i * 50, depth * std::sin(M_PI * i / 40))));
        const auto list = ArcList::along(bay, Node{-50, 0}, Node{2050, 0}, 1, 3);
        ASSERT_TRUE(list);
        EXPECT_LT(farthest(bay, list->curve()), std::abs(depth) / 10);
        EXPECT_LE(list->places.size(), 7u);
        // With the apex go the places beside it.
        const ArcList flatter = list->moved(list->apex, {1000, 0});
        EXPECT_LT(farthest(flatter.curve(), {{0, 0}, {2000, 0}}), std::abs(depth) / 10);
    }
}

TEST(ArcList, aNotchIsAsWideAsItsLine) {
    const auto list = ArcList::along({{0, 0}, {40, 0}}, {}, {}, 1, 10);
    ASSERT_TRUE(list && list->corner);
    EXPECT_EQ(list->moved(list->apex, {33, -50}).curve(),
              (Nodes{{0, 0}, {8, -10}, {8, -40}, {20, -50}, {32, -40}, {32, -10}, {40, 0}}));
}

TEST(ArcList, aClosedCurveKeepsFourPlaces) {
    const Nodes square{{0, 0}, {1000, 0}, {1000, 1000}, {0, 1000}, {0, 0}};
    auto list = ArcList::around(square, 1);
    ASSERT_TRUE(list);
    EXPECT_LT(farthest(square, list->curve()), 1);
    EXPECT_EQ(list->curve().front(), list->curve().back());
    EXPECT_FALSE(list->mayRemove(0));
    const int added = list->add(list->nearest({1000, 1000}), {1200, 500});
    EXPECT_EQ(list->places[size_t(added)], Node(1200, 500));
    EXPECT_LT(farthest({{1200, 500}}, list->curve()), 1);
    EXPECT_TRUE(list->mayRemove(0));
    while (list->mayAdd())
        list->add(0, {0, int(-10 * list->places.size())});
    EXPECT_EQ(list->places.size(), 21u);
    EXPECT_FALSE(ArcList::around({{0, 0}, {2, 0}, {2, 2}, {0, 0}}, 1));
}

} // namespace

#include "maplib/geom/RivMath.h"

#include <gtest/gtest.h>

using namespace RivMath;

namespace {

constexpr double sqrt2 = 1.4142135623730951;

void expectNear(PointD a, PointD b, double within = 1e-9) {
    EXPECT_NEAR(a.x, b.x, within);
    EXPECT_NEAR(a.y, b.y, within);
}

// The vertices that a parallel line comes out with.
std::vector<PointD> beside(const std::vector<PointD>& line, bool firstSide, double distance) {
    ParallelLine parallel(line.front());
    std::vector<PointD> result;
    for (std::size_t i = 1; i < line.size(); ++i)
        if (const auto corner = parallel.Step(line[i], firstSide, distance)) {
            EXPECT_EQ(corner->starts, result.empty());
            result.push_back(corner->p);
        }
    if (const auto end = parallel.Result()) {
        result.push_back(end->p);
        if (end->last)
            result.push_back(*end->last);
    }
    return result;
}

} // namespace

TEST(RivMath, CoordinatesRoundHalvesToEvenAndStayInRange) {
    const struct {
        double value;
        qint32 rounded;
    } cases[] = {
        {2.5, 2}, {3.5, 4}, {-0.5, 0}, {-40000, -32000}, {40000, 40000}, {2e9, 1000000000}, {std::nan(""), -32000}};
    for (const auto& c : cases)
        EXPECT_EQ(RoundCoord(c.value), c.rounded) << c.value;
}

TEST(RivMath, NearerIsMeasuredAlongTheLongerAxisOverTheWholeRange) {
    quint32 best = 10;
    EXPECT_FALSE(KeepIfNearer({0, 0}, {3, 10}, best));
    EXPECT_TRUE(KeepIfNearer({0, 0}, {3, -9}, best));
    EXPECT_EQ(best, 9u);
    best = 4000000000u;
    EXPECT_TRUE(KeepIfNearer({-2000000000, 0}, {1000000000, 0}, best));
    EXPECT_EQ(best, 3000000000u);
}

TEST(RivMath, BearingsRunCounterClockwiseFromEast) {
    EXPECT_EQ(Bearing({0, 0}, {0, 0}), 1.570796327);
    EXPECT_EQ(Bearing({0, 0}, {-1, 0}), 3.14159265359);
    EXPECT_NEAR(BearingDegrees({0, 0}, {1, 1}), 45, 1e-6);
    EXPECT_NEAR(BearingDegrees({0, 0}, {-1, -1}), 225, 1e-6);
    EXPECT_NEAR(BearingDegrees({0, 0}, {1, -1}), 315, 1e-6);
}

TEST(RivMath, PointAlongASegment) {
    EXPECT_EQ(PointAlongInt({0, 0}, {10, 0}, 10, 2.5), (Node{2, 0}));
    EXPECT_EQ(PointAlongInt({0, 0}, {10, 0}, 10, -5), (Node{-5, 0}));
    EXPECT_EQ(PointAlong({1, 1}, {4, 5}, 0, 3), (PointD{4, 5}));
}

TEST(RivMath, AFrameMapsThereAndBack) {
    const Frame frame({10, 20}, {13, 24}); // direction (0.6, 0.8)
    expectNear(frame.WorldToFrame({13, 24}), {5, 0});
    expectNear(frame.WorldToFrame({10.8, 19.4}), {0, 1}); // to the right of the direction
    expectNear(frame.FrameToWorld(frame.WorldToFrame({-7, 3})), {-7, 3});
    const Frame none({5, 5}, {5, 5});
    EXPECT_FALSE(none);
    expectNear(none.WorldToFrame({7, 5}), {2, 0});
}

TEST(RivMath, CrossingsBeyondTheSegmentsFallBackToTheirEnds) {
    const Segment level{{0, 0}, {10, 0}};
    const struct {
        Segment a, b;
        PointD crossing;
    } cases[] = {
        {level, {{5, -5}, {5, 5}}, {5, 0}},
        {level, {{15, 10}, {15, 20}}, {15, 0}}, // the corner that both make when drawn on
        {level, {{15, 20}, {15, 10}}, {15, 10}},
        {level, {{-15, 1}, {-15, 2}}, {0, 0}},
        {level, {{0, 5}, {10, 5}}, {10, 0}},                // parallel
        {{{0, 0}, {1e9, 1}}, {{0, 9}, {1e9, 9}}, {1e9, 1}}, // crosses out of any map
    };
    for (const auto& c : cases)
        expectNear(LineIntersection(c.a, c.b), c.crossing, 1e-6);
}

TEST(RivMath, ParallelLinesHaveMitredCorners) {
    const std::vector<PointD> corner{{0, 0}, {10, 0}, {10, 0}, {10, 10}};
    EXPECT_EQ(beside(corner, true, 1), (std::vector<PointD>{{0, 1}, {9, 1}, {9, 10}}));
    EXPECT_EQ(beside(corner, false, 1), (std::vector<PointD>{{0, -1}, {11, -1}, {11, 10}}));
    EXPECT_EQ(beside({{0, 0}, {5, 0}, {10, 0}}, true, 2), (std::vector<PointD>{{0, 2}, {5, 2}, {10, 2}}));
    EXPECT_EQ(beside({{0, 0}, {5, 0}}, true, 2), (std::vector<PointD>{{0, 2}, {5, 2}}));
    EXPECT_TRUE(beside({{3, 3}, {3, 3}}, true, 2).empty());
}

TEST(RivMath, AParallelLineLeavesOutBitsThatWouldTurnRound) {
    // The short step of 1 has no room inside a band of 3.
    const auto inner = beside({{0, 0}, {10, 0}, {10, 1}, {20, 1}, {20, 20}}, true, 3);
    for (std::size_t i = 1; i < inner.size(); ++i)
        EXPECT_GE(inner[i].x + 1e-9, inner[i - 1].x);
    EXPECT_EQ(inner.back(), (PointD{17, 20}));
    // A line that turns back on itself has no crossing; the other side begins where the first ended.
    EXPECT_EQ(beside({{0, 0}, {10, 0}, {0, 0}}, true, 1), (std::vector<PointD>{{0, 1}, {10, 1}, {0, -1}}));
}

TEST(RivMath, FittedTransformationsTakeTheControlPointsHome) {
    const double turn = 10 / sqrt2;
    const struct {
        TPassPunkter points;
        int exact; // pairs that must fit exactly
    } cases[] = {
        {{0, 1, {{{1, 2}}}, {{{11, 22}}}}, 1},
        {{1, 2, {{{0, 0}, {5, 0}}}, {{{100, 100}, {100 + turn, 100 + turn}}}}, 2},
        {{2, 1, {{{0, 0}, {10, 0}}}, {{{5, 5}, {5, 25}}}}, 2}, // points at the same height
        {{2, 1, {{{1, 1}, {4, 5}}}, {{{-3, 7}, {9, 2}}}}, 2},
        {{3, 1, {{{0, 0}, {10, 0}, {0, 10}}}, {{{1, 1}, {21, 2}, {3, 31}}}}, 3},
        {{4, 1, {{{0, 0}, {10, 0}, {10, 10}, {0, 10}}}, {{{5, 5}, {25, 5}, {25, 25}, {5, 25}}}}, 4},
    };
    for (const auto& c : cases) {
        const auto para = FitTransformation(c.points);
        ASSERT_TRUE(para) << c.points.kind;
        for (int i = 0; i < c.exact; ++i)
            expectNear((*para)(c.points.source[std::size_t(i)]), c.points.target[std::size_t(i)], 1e-6);
    }
}

TEST(RivMath, ARotationKeepsItsScaleWhenTheTargetsDisagree) {
    const auto para = FitTransformation({1, 1, {{{0, 0}, {10, 0}}}, {{{0, 0}, {0, 30}}}});
    ASSERT_TRUE(para);
    expectNear((*para)({10, 0}), {0, 10}, 1e-7);
}

TEST(RivMath, ControlPointsThatSettleNothingAreRefused) {
    const TPassPunkter cases[] = {
        {2, 1, {{{3, 3}, {3, 3}}}, {{{0, 0}, {1, 1}}}},
        {3, 1, {{{0, 0}, {1, 3}, {2, 6}}}, {{{0, 0}, {1, 0}, {0, 1}}}},
        {4, 1, {{{0.1, 0.3}, {0.2, 0.6}, {0.3, 0.9}, {0.7, 2.1}}}, {}},
        {5, 1, {}, {}},
        {-1, 1, {}, {}},
    };
    for (const auto& points : cases)
        EXPECT_FALSE(FitTransformation(points)) << points.kind;
}

TEST(RivMath, ResidualsTellHowFarOffTheFourthPointPulls) {
    const TPassPunkter points{4, 1, {{{0, 0}, {10, 0}, {10, 10}, {0, 10}}}, {{{0, 0}, {10, 0}, {10, 14}, {0, 10}}}};
    const auto para = FitTransformation(points);
    ASSERT_TRUE(para);
    const Residuals off = TransformResiduals(points, *para, 2);
    EXPECT_NEAR(off.mean, 2, 1e-9); // one unit at each corner
    expectNear(off.each[2], {0, -2});
    EXPECT_EQ(TransformResiduals({2, 1, {}, {}}, *para, 2).mean, 0);
    EXPECT_EQ(ApplyTransformation({{0.5, 1, 0, 0, 0, 1}}, {2, 3}), (Node{2, 3}));
}

#include "maplib/geometry/Kontr1.h"

#include <gtest/gtest.h>

namespace {

std::vector<Nodes> nodesOf(const auto& lines) {
    std::vector<Nodes> result;
    for (const auto& line : lines)
        result.push_back(line.nodes);
    return result;
}

TEST(Kontr1, DistanceToTheNearestOfSeveralLines) {
    const std::vector<Line> lines{Line({{0, 0}, {100, 0}}), Line({{0, 50}, {100, 50}})};
    EXPECT_EQ(Kontr1::NearestLineDistance(lines, {100, 0}), 0);
    EXPECT_EQ(Kontr1::NearestLineDistance(lines, {50, 40}), 10);
    EXPECT_EQ(Kontr1::NearestLineDistance(lines, {103, 4}), 5);
    EXPECT_EQ(Kontr1::NearestLineDistance({}, {1, 1}), Kontr1::noLines);
}

TEST(Kontr1, LinesAreSplitWhereOthersEndOnThem) {
    std::vector<CheckedLine> lines;
    lines.emplace_back(Nodes{{0, 0}, {100, 0}, {200, 0}});
    lines.emplace_back(Nodes{{50, 90}, {50, 3}});   // ends close to the first
    lines.emplace_back(Nodes{{101, 90}, {101, 2}}); // close to a node of it
    lines.emplace_back(Nodes{{198, 90}, {198, 1}}); // too near its end
    int changed = 0;
    Kontr1::SplitAtLineEnds(lines, {5, 2}, [&](int) { ++changed; });
    EXPECT_EQ(changed, 2);
    EXPECT_EQ(nodesOf(lines), (std::vector<Nodes>{{{0, 0}, {50, 0}},
                                                  {{50, 0}, {100, 0}},
                                                  {{100, 0}, {200, 0}},
                                                  {{50, 90}, {50, 3}},
                                                  {{101, 90}, {101, 2}},
                                                  {{198, 90}, {198, 1}}}));
}

TEST(Kontr1, LinesThatMeetAreJoinedStraightOn) {
    const Kontr1::JoinPara connect{true, {}, {}}, apart;
    struct {
        const char* what;
        std::vector<Line> lines;
        Kontr1::JoinPara para;
        int joins;
        std::vector<Nodes> after;
    } cases[] = {
        {"bridged",
         {Line({{0, 0}, {10, 0}}), Line({{20, 2}, {12, 2}})},
         connect,
         1,
         {{{0, 0}, {10, 0}, {12, 2}, {20, 2}}}},
        {"lengthened to the crossing",
         {Line({{0, 0}, {10, 0}}), Line({{12, 9}, {12, 2}})},
         apart,
         1,
         {{{0, 0}, {12, 0}, {12, 9}}}},
        {"closed",
         {Line({{0, 0}, {50, 0}, {50, 50}, {0, 1}})},
         connect,
         1,
         {{{0, 0}, {50, 0}, {50, 50}, {0, 1}, {0, 0}}}},
        {"the two that continue each other",
         {Line({{0, 50}, {0, 0}}), Line({{-50, 0}, {0, 0}}), Line({{0, 0}, {50, 1}})},
         connect,
         1,
         {{{-50, 0}, {0, 0}, {50, 1}}, {{0, 50}, {0, 0}}}},
        {"too far apart",
         {Line({{0, 0}, {10, 0}}), Line({{15, 0}, {20, 0}})},
         connect,
         0,
         {{{15, 0}, {20, 0}}, {{0, 0}, {10, 0}}}},
    };
    for (auto& c : cases) {
        EXPECT_EQ(Kontr1::MergeLines(c.lines, 5, c.para), c.joins) << c.what;
        EXPECT_EQ(nodesOf(c.lines), c.after) << c.what;
    }
}

} // namespace

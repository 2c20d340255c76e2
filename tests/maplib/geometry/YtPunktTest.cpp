#include "maplib/geometry/YtPunkt.h"
#include "maplib/store/AreaShapes.h"

#include <gtest/gtest.h>

using YtPunkt::Meeting;

namespace {

double sizeOf(const Nodes& ring) {
    double twice = 0;
    for (size_t i = 0; i + 1 < ring.size(); ++i)
        twice += double(ring[i].x) * ring[i + 1].y - double(ring[i + 1].x) * ring[i].y;
    return std::abs(twice) / 2;
}

const std::vector<Line> crossed{Line({{0, 0}, {200, 0}}), Line({{0, 100}, {200, 100}}), Line({{10, -20}, {10, 120}}),
                                Line({{190, -20}, {190, 120}}), Line({{100, 0}, {100, 97}})}; // 3 short of the line

} // namespace

TEST(YtPunkt, LinesAreFollowedRoundAPlace) {
    const struct {
        const char* what;
        std::vector<Line> lines;
        Meeting meeting;
        Node at;
        double size;
        const char* error;
    } cases[] = {
        {"crossing lines, one a little short", crossed, Meeting::Anywhere, {50, 50}, 9000, ""},
        {"its neighbour", crossed, Meeting::Anywhere, {150, 50}, 9000, ""},
        {"beside a node", {Line({{0, 0}, {50, 50}, {0, 100}, {0, 0}})}, Meeting::Anywhere, {10, 50}, 2500, ""},
        {"common nodes",
         {Line({{0, 0}, {100, 0}, {100, 100}, {0, 100}, {0, 0}}), Line({{100, 0}, {200, 0}, {200, 100}, {100, 100}})},
         Meeting::CommonNodes,
         {150, 50},
         10000,
         ""},
        {"only at ends the first ring is passed by without a turn",
         {Line({{0, 0}, {100, 0}, {100, 100}, {0, 100}, {0, 0}}), Line({{100, 0}, {200, 0}, {200, 100}, {100, 100}})},
         Meeting::LineEnds,
         {50, 50},
         10000,
         ""},
        {"beyond an island",
         {Line({{0, 0}, {300, 0}, {300, 100}, {0, 100}, {0, 0}}), Line({{50, 40}, {90, 40}, {90, 60}, {50, 40}})},
         Meeting::Anywhere,
         {200, 50},
         30000,
         ""},
        {"nothing to the west", {Line({{0, 0}, {0, 100}})}, Meeting::Anywhere, {-5, 50}, 0, "Linje saknas"},
        {"an open line", {Line({{0, 0}, {0, 100}, {100, 100}})}, Meeting::Anywhere, {50, 50}, 0, "Linjeslut"},
        {"a bridge",
         {Line({{0, 0}, {300, 0}, {300, 100}, {0, 100}, {0, 0}}), Line({{50, 40}, {90, 40}, {90, 60}, {50, 40}}),
          Line({{0, 0}, {50, 40}})},
         Meeting::Anywhere,
         {200, 50},
         0,
         "Bro till en ö"},
        {"a line twice",
         {Line({{0, 0}, {100, 0}, {100, 100}, {0, 0}}), Line({{100, 0}, {100, 100}})},
         Meeting::CommonNodes,
         {60, 30},
         0,
         "Spetsig vinkel eller 2 linjer ovan på varandra"},
    };
    for (const auto& c : cases) {
        const YtPunkt::Face face = YtPunkt::Network(c.lines, c.meeting, 5).face(c.at);
        EXPECT_EQ(face.error, QString::fromUtf8(c.error)) << c.what;
        EXPECT_EQ(sizeOf(face.ring), c.size) << c.what;
    }
}

TEST(YtPunkt, IslandsAreTheOutermostPartsWithin) {
    const std::vector<Line> lines{Line({{0, 0}, {300, 0}, {300, 100}, {0, 100}, {0, 0}}),
                                  Line({{50, 20}, {90, 20}, {90, 60}, {50, 60}, {50, 20}}),
                                  Line({{60, 30}, {80, 30}, {80, 50}, {60, 30}}), // within the island
                                  Line({{200, 20}, {210, 30}})};                  // no island, but no face either
    YtPunkt::Network network(lines, Meeting::Anywhere, 1);
    const auto islands = network.islands(network.face({150, 50}).ring);
    ASSERT_EQ(islands.size(), 2u);
    EXPECT_EQ(sizeOf(islands[0].ring) + sizeOf(islands[1].ring), 1600);
    EXPECT_EQ((islands[0].error + islands[1].error), QStringLiteral("Linjeslut"));
    network.bridges = true;
    EXPECT_EQ(network.face({150, 50}).ring.size(), 5u);
}

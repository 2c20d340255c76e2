#include "maplib/geom/LineFollower.h"
#include "maplib/geom/RivMath.h"

#include <gtest/gtest.h>
#include <numbers>
#include <random>

namespace {

// The places of a pointer that moves along the line from one node to the next.
void walk(LineFollower& follower, Node from, Node to) {
    for (int i = 1; i <= 10; ++i)
        follower.moveTo({from.x + (to.x - from.x) * i / 10, from.y + (to.y - from.y) * i / 10});
}

TEST(LineFollower, goesRoundARingOnceAndBack) {
    std::mt19937 random(3);
    for (int round = 0; round < 200; ++round) {
        const int count = 3 + round % 9;
        Nodes ring;
        for (int i = 0; i < count; ++i) {
            const double angle = 2 * std::numbers::pi * i / count, far = 2000 + int(random() % 3000);
            ring.push_back({qint32(far * std::cos(angle)), qint32(far * std::sin(angle))});
        }
        ring.push_back(ring.front());
        const size_t start = random() % size_t(count);
        const Node entry{(ring[start].x + ring[start + 1].x) / 2, (ring[start].y + ring[start + 1].y) / 2};
        const bool backward = round % 2;

        Nodes way; // every node once
        for (size_t i = 1; i <= size_t(count); ++i)
            way.push_back(ring[(start + i) % size_t(count)]);
        if (backward)
            std::reverse(way.begin(), way.end());
        LineFollower follower(ring, entry, {10, 10});
        Node at = entry;
        for (const Node& next : way)
            walk(follower, std::exchange(at, next), next);
        walk(follower, at, entry);
        walk(follower, entry, way.front()); // too far: it stays where it has come round
        Nodes path = follower.path();
        ASSERT_EQ(path.size(), way.size() + 2) << round;
        EXPECT_EQ(path.front(), path.back()) << round;
        EXPECT_TRUE(std::equal(way.begin(), way.end(), path.begin() + 1)) << round;

        walk(follower, entry, way.back());
        for (size_t i = way.size() - 1; i > 0; --i)
            walk(follower, way[i], way[i - 1]);
        EXPECT_EQ(follower.path().size(), 2u) << round;
        EXPECT_EQ(follower.path().back(), way.front()) << round;
    }
}

} // namespace

#include "maplib/geom/SegmentIndex.h"
#include "maplib/geom/SegmentGrid.h"

#include <gtest/gtest.h>
#include <map>
#include <random>

// On random segments of very different sizes, some of them moved or split, the index finds what a plain walk finds; so
// does the grid with those that are there at the end.
TEST(SegmentIndex, FindsWhatAPlainWalkFinds) {
    std::mt19937 random(14);
    const auto any = [&](int from, int to) { return std::uniform_int_distribution(from, to)(random); };
    for (const int reach : {300, 32000, 1000000000}) {
        SegmentIndex index;
        std::map<quint64, SegmentIndex::Entry> now;
        for (int i = 0; i < 800; ++i) {
            const int size = any(0, 3) ? 20 : reach;
            const Node a{any(-32000, reach), any(-32000, reach)};
            const Node b{std::min(a.x + any(0, size), reach), std::max(a.y - any(0, size), -32000)};
            const quint32 name = quint32(any(1, 500));
            const SegmentIndex::Entry entry{quint64(name) << 40, name, a, b};
            index.add(entry);
            now[entry.order] = entry;
        }
        SegmentGrid grid(64);
        grid.build(now.size(), [&](auto add) {
            for (const auto& [order, entry] : now)
                add(entry.id, Box::of(entry.a, entry.b));
        });
        for (int i = 0; i < 400; ++i) {
            const Node corner{any(-32000, reach), any(-32000, reach)};
            Box box = Box::of(corner, {any(0, 1) ? corner.x + 9 : any(-32000, reach), corner.y + any(0, reach / 9)});
            if (i == 0)
                box = {-32767, -32767, 2147483647, 2147483647};
            std::vector<quint32> expected, found;
            for (const auto& [order, entry] : now)
                if (Box::of(entry.a, entry.b).meets(box))
                    expected.push_back(entry.id);
            quint64 last = 0;
            index.near(box, [&](const SegmentIndex::Entry& entry) {
                EXPECT_GT(entry.order, last);
                last = entry.order;
                if (Box::of(now[entry.order].a, now[entry.order].b).meets(box)) // else it only was here
                    found.push_back(entry.id);
                return true;
            });
            ASSERT_EQ(found, expected);
            SegmentGrid::Ids sorted;
            grid.find(box, 0, sorted);
            ASSERT_EQ(std::vector<quint32>(sorted.begin(), sorted.end()), expected);
        }
    }
}

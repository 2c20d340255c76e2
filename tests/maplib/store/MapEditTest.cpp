#include "StoreFixture.h"

#include "maplib/store/MapEdit.h"

namespace {

class Editing : public MapTest {
protected:
    static Line line(int at) { return Line({{at, 0}, {at, 9}}); }
    static QString firstNodes(int code) {
        QStringList all;
        for (const Line& line : mapStore().lines(code))
            all += QString::number(line.nodes.front().x);
        return all.join(u' ');
    }
};

TEST_F(Editing, TheMapChangesAtTheEndOrNotAtAll) {
    MapEdit first;
    for (const int at : {3, 2, 1})
        first.add(5, line(at));
    EXPECT_EQ(firstNodes(5), "");
    EXPECT_TRUE(first.commit());
    EXPECT_EQ(firstNodes(5), "1 2 3"); // newest first

    {
        MapEdit left;
        left.remove(left.lines(5).front());
    }
    EXPECT_EQ(firstNodes(5), "1 2 3");

    MapEdit edit, late;
    const std::vector<Ref<Line>> lines = edit.lines(5);
    edit.change(lines[1])->nodes.edit().front().x = 20; // it keeps its place
    edit.move(lines[2], 6);
    edit.remove(lines[0]);
    EXPECT_EQ(edit.find(lines[0]), nullptr);
    const auto changed = edit.commit();
    ASSERT_TRUE(changed);
    EXPECT_EQ(changed->x0, 1);
    EXPECT_EQ(changed->x1, 20);
    EXPECT_EQ(firstNodes(5), "20");
    EXPECT_EQ(firstNodes(6), "3");
    EXPECT_TRUE(mapStore().find({lines[1], {}, 0})); // references hold

    late.remove(lines[2]);
    EXPECT_FALSE(late.commit()); // somebody else was there
    EXPECT_EQ(firstNodes(6), "3");
}

TEST_F(Editing, WhatChangesNothingIsNoChange) {
    MapEdit first;
    first.add(ObjectType::Symbol, 7, TextGroup{"33", {TextPlacement()}, {}});
    first.add(7, PointObject{{5, 5}, {}, {}});
    first.commit();
    mapStore().changed = false;
    MapEdit same;
    for (const Ref<TextGroup> symbol : same.objects<TextGroup>(ObjectType::Symbol, 7))
        same.change(symbol)->name = "33";
    const auto changed = same.commit();
    ASSERT_TRUE(changed);
    EXPECT_TRUE(changed->empty());
    EXPECT_FALSE(mapStore().changed);

    MapEdit moved;
    moved.move(moved.objects<TextGroup>(ObjectType::Symbol, 7).front(), 8); // among the symbol strings
    moved.commit();
    EXPECT_TRUE(mapStore().hasObjects(ObjectType::Symbol, 8));
    EXPECT_TRUE(mapStore().changed);
}

} // namespace

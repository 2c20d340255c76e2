#include "maplib/geometry/BlockLib.h"
#include "tests/maplib/store/StoreFixture.h"

using BlockLib::Block;

namespace {

class BlockLibOnMap : public MapTest {
protected:
    static Block inBox(Block::Kind kind, std::array<Node, 2> at = {}) {
        Block block;
        block.kind = kind;
        block.box = Box{0, 0, 100, 100};
        block.at = at;
        return block;
    }
    static Block with(Block block, auto change) {
        change(block);
        return block;
    }
};

} // namespace

TEST_F(BlockLibOnMap, EachKindChangesWhatLiesInTheBlock) {
    const Block recodeLines = with(inBox(Block::Recode), [&](Block& b) {
        b.type = ObjectType::Line;
        b.code = 1;
        b.target = 7;
    });
    const struct {
        const char* what;
        Block block;
        const char *before, *after;
    } cases[] = {
        {"moved, but what crosses the edge stays", inBox(Block::Move, {Node{5, 6}}),
         "linje 1 10,10 20,10\nlinje 1 10,10 100,10\npunkt 2 3,3 mot 4,3\n",
         "linje 1 15,16 25,16\nlinje 1 10,10 100,10\npunkt 2 8,9 mot 9,9\n"},
        {"deleted", inBox(Block::Delete), "linje 1 10,10 20,10\nlinje 2 10,10 200,10\nyta 3 1,1 9,1 9,9 1,1\n",
         "linje 2 10,10 200,10\n"},
        {"scaled from the corner", inBox(Block::Scale, {Node{200, 0}}), "linje 1 10,10 20,10\n",
         "linje 1 20,20 40,20\n"},
        {"scaled both ways", inBox(Block::ScaleBoth, {Node{200, 50}}), "linje 1 10,10 20,10\n", "linje 1 20,5 40,5\n"},
        {"east turned south", inBox(Block::Rotate, {Node{0, 50}}), "linje 1 10,20 30,20\n", "linje 1 -20,10 -20,30\n"},
        {"copied with its holes, without attributes", inBox(Block::Copy, {Node{100, 0}}),
         "yta 3 1,1 90,1 90,90 1,1 hål 20,10 30,10 30,20 20,10\n",
         "yta 3 101,1 190,1 190,90 101,1 hål 120,10 130,10 130,20 120,10\n"
         "yta 3 1,1 90,1 90,90 1,1 hål 20,10 30,10 30,20 20,10\n"},
        {"mirrored copy", inBox(Block::Mirror, {Node{50, 0}, Node{50, 100}}), "linje 1 10,10 20,30\n",
         "linje 1 90,10 80,30\nlinje 1 10,10 20,30\n"},
        {"recoded", recodeLines, "linje 1 10,10 20,10\nlinje 1 10,10 200,10\nlinje 2 5,5 6,6\n",
         "linje 1 10,10 200,10\nlinje 2 5,5 6,6\nlinje 7 10,10 20,10\n"},
        {"recoded to nothing", with(recodeLines, [](Block& b) { b.target = -1; }),
         "linje 1 10,10 20,10\nlinje 2 5,5 6,6\n", "linje 2 5,5 6,6\n"},
        {"everything enlarged, the dashes too",
         with(inBox(Block::Factor, {Node{1, 1}}),
              [](Block& b) {
                  b.box.reset();
                  b.factor = 2;
              }),
         "linje 1 10,10 streck=7 500,10 glapp 600,10\n", "linje 1 21,21 streck=14 1001,21 glapp 1201,21\n"},
        {"a transformation takes the nodes inside",
         with(inBox(Block::Transform), [](Block& b) { b.place = [](Node n) {
                                                          return Node{n.x, n.y + 1};
                                                      }; }),
         "linje 1 10,10 200,10\nlinje 1 10,20 20,20\n", "linje 1 10,11 200,10\nlinje 1 10,21 20,21\n"},
        {"or only whole objects",
         with(inBox(Block::Transform),
              [](Block& b) {
                  b.place = [](Node n) { return Node{n.x, n.y + 1}; };
                  b.whole = true;
              }),
         "linje 1 10,10 200,10\nlinje 1 10,20 20,20\n", "linje 1 10,10 200,10\nlinje 1 10,21 20,21\n"},
        {"middles aligned in whole units", with(inBox(Block::Align), [](Block& b) { b.alignment = 1; }),
         "linje 1 10,10 15,10\n", "linje 1 48,10 53,10\n"},
    };
    for (const auto& c : cases) {
        mapStore().clear();
        load(QString::fromUtf8(c.before));
        EXPECT_TRUE(BlockLib::ProcessBlock(c.block)) << c.what;
        EXPECT_EQ(text(), QString::fromUtf8(c.after)) << c.what;
    }
}

TEST_F(BlockLibOnMap, CuttingKeepsExactlyWhatLiesInTheRectangle) {
    const struct {
        const char *what, *before, *after;
    } cases[] = {
        {"out and in again", "linje 1 50,50 150,50 150,80 50,80 attribut \"A\"\n",
         "linje 1 100,80 50,80 attribut \"A\"\nlinje 1 50,50 100,50 attribut \"A\"\n"},
        {"inside and outside", "linje 1 1,1 99,99\nlinje 1 101,1 101,99\npunkt 2 100,50\npunkt 2 101,50\n",
         "linje 1 1,1 99,99\npunkt 2 100,50\n"},
        {"a gap over the edge", "linje 1 10,10 glapp 150,10 150,20 glapp 10,20\n",
         "linje 1 100,20 10,20\nlinje 1 10,10 glapp 100,10\n"},
        {"a corner one unit outside", "yta 3 50,50 101,50 101,90 50,90 50,50\n",
         "yta 3 100,90 50,90 50,50 100,50 100,90\n"},
        {"two arms", "yta 3 50,10 150,10 150,40 50,40 50,30 140,30 140,20 50,20 50,10\n", nullptr},
    };
    for (const auto& c : cases) {
        mapStore().clear();
        load(QString::fromUtf8(c.before));
        EXPECT_TRUE(BlockLib::ProcessBlock(inBox(Block::CutOutside))) << c.what;
        if (c.after)
            EXPECT_EQ(text(), QString::fromUtf8(c.after)) << c.what;
        else
            EXPECT_EQ(text().count(QStringLiteral("yta")), 2) << c.what;
    }
}

TEST_F(BlockLibOnMap, WhatCannotBeDoneChangesNothing) {
    const char* before = "linje 1 10,10 90,10\npunkt 2 50,50\n";
    load(QString::fromUtf8(before));
    const Block refused[] = {
        inBox(Block::Scale, {Node{19, 0}}),
        inBox(Block::ScaleBoth, {Node{100, 500}}),
        with(inBox(Block::Scale, {Node{50, 0}}),
             [](Block& b) {
                 b.box = Box{5, 0, 5, 100};
             }),
        inBox(Block::Rotate, {Node{0, 0}}),
        with(inBox(Block::Rotate, {Node{0, 50}}), [](Block& b) { b.view = b.box; }),
        inBox(Block::Mirror, {Node{3, 3}, Node{3, 3}}),
        inBox(Block::Move, {Node{32000, 0}}),
        with(inBox(Block::Transform),
             [](Block& b) { b.place = [](Node n) { return RivMath::RoundCoord(-1e6 * PointD(n)); }; }),
    };
    for (const Block& block : refused)
        EXPECT_FALSE(BlockLib::ProcessBlock(block)) << block.kind;
    EXPECT_EQ(text(), QString::fromUtf8(before));
    EXPECT_FALSE(mapStore().changed);
}

TEST_F(BlockLibOnMap, TextsMoveAndChangeTheirCodePlacementByPlacement) {
    load(QStringLiteral(
        "text 8 \"Namn\" plats \"A\" 10,200 10,200 10,200 läge=7 plats \"B\" 900,50 900,50 900,50 läge=7\n"));
    const auto wide = [](Block& b) { b.box = Box{0, 0, 400, 400}; };
    const auto start = [](int code, size_t i) { return mapStore().texts(code).begin()->placements[i].start; };
    ASSERT_TRUE(BlockLib::ProcessBlock(with(inBox(Block::Move, {Node{1, 0}}), wide)));
    EXPECT_EQ(start(8, 0), (Node{11, 200}));
    EXPECT_EQ(start(8, 1), (Node{900, 50}));
    ASSERT_TRUE(BlockLib::ProcessBlock(with(inBox(Block::Recode), [&](Block& b) {
        wide(b);
        b.type = ObjectType::Text;
        b.code = 8;
        b.target = 9;
    })));
    ASSERT_FALSE(mapStore().texts(9).empty());
    EXPECT_EQ(start(8, 0), (Node{900, 50}));
    EXPECT_EQ(start(9, 0), (Node{11, 200}));
    EXPECT_EQ(mapStore().texts(9).begin()->name, QStringLiteral("Namn"));
    Block measure;
    measure.kind = Block::Extent;
    const auto extent = BlockLib::ProcessBlock(measure);
    ASSERT_TRUE(extent);
    EXPECT_LE(extent->x0, 11);
    EXPECT_GE(extent->x1, 900);
}

TEST(BlockLibTransformation, ThroughPointsAndBetweenProjections) {
    MapState map;
    map.para.origin = {1500000, 6600000};
    BlockLib::Transformation wanted;
    EXPECT_FALSE(BlockLib::PrepareTransformation(wanted, map));
    wanted.type = BlockLib::Transformation::FittedToPoints;
    wanted.points.source = {PointD(1500000, 6600000), PointD(1500900, 6600000)};
    wanted.points.target = {PointD(1500900, 6600000), PointD(1500900, 6601800)};
    const auto fitted = BlockLib::PrepareTransformation(wanted, map);
    ASSERT_TRUE(fitted);
    EXPECT_NEAR(fitted->place({0, 0}).x, 2000, 1e-6);
    EXPECT_NEAR(fitted->place({2000, 0}).y, -4000, 1e-6);
    EXPECT_NEAR(fitted->scaleX, 30000, 1e-6);

    wanted.type = BlockLib::Transformation::Projection;
    wanted.target = map.projection;
    EXPECT_FALSE(BlockLib::PrepareTransformation(wanted, map));
    wanted.target = {0, TProjektion::Grs80, 6378137, 298.257222101, QStringLiteral("15"), 0.9996, 0, 500000};
    const auto projected = BlockLib::PrepareTransformation(wanted, map);
    ASSERT_TRUE(projected);
    EXPECT_NEAR(projected->place({0, 0}).x, 0, 1e-6);
    EXPECT_NEAR(projected->place({1000, 1000}).x, 1000, 20);
    EXPECT_NEAR(projected->place({1000, 1000}).y, 1000, 20);
}

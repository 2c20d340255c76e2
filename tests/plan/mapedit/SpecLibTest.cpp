#include "plan/mapedit/tools/SpecLib.h"
#include "maplib/draw/ToolScript.h"
#include "plan/mapedit/edit/ToolState.h"
#include "plan/mapedit/tools/TypedTransform.h"
#include "tests/maplib/store/StoreFixture.h"

namespace {

using BlockLib::Block;

class Blocks : public MapTest {
protected:
    QString after(const char* map, Block block, const char* script) {
        load(map);
        ToolScript user{QString(script)};
        SpecLib::Blocks(user, {block, {}});
        return text().trimmed();
    }
    template <class Tool> QString drawn(Tool tool, const char* script) {
        toolState() = {};
        load("");
        RivData::map().unitMm = 0.5;
        ToolScript user{QString(script)};
        tool(user);
        return text().trimmed();
    }
};

TEST_F(Blocks, whatLiesInARectangleOrAnAreaIsWorkedOn) {
    const char* map = "linje 5 10,10 20,10\nlinje 5 500,10 520,10";
    const char* stand = "linje 5 10,10 20,10\nlinje 5 500,10 520,10\nyta 7 0,0 100,0 100,100 0,100 0,0";
    const char* bounded = "linje 5 200,120 200,180\nlinje 5 100,120 100,180\nlinje 5 50,120 300,120\n"
                          "yta 7 100,100 200,100 200,200 100,200 100,100";
    const struct {
        const char* what;
        const char* map;
        Block::Kind kind;
        const char *script, *after;
        std::optional<Answer> answer = {};
    } cases[] = {
        {"moved", map, Block::Move, "vit 0,0; vit 100,100; vit 50,0", "linje 5 60,10 70,10\nlinje 5 500,10 520,10"},
        {"from a place to a place", map, Block::Move, "vit 0,0; vit 100,100; grön 10,10; vit 10,30",
         "linje 5 10,30 20,30\nlinje 5 500,10 520,10"},
        {"given up", map, Block::Move, "vit 0,0; vit 100,100; röd 50,0", map},
        {"nothing there", map, Block::Move, "vit 200,0; vit 300,100; vit 50,0", map},
        {"turned", map, Block::Rotate, "vit 0,0; vit 100,100; vit 0,90",
         "linje 5 -10,10 -10,20\nlinje 5 500,10 520,10"},
        {"about another place", map, Block::Rotate, "vit 0,0; vit 100,100; grön 10,10; vit 10,90",
         "linje 5 10,10 10,20\nlinje 5 500,10 520,10"},
        {"scaled", map, Block::Scale, "vit 0,0; vit 100,100; vit 200,9", "linje 5 20,20 40,20\nlinje 5 500,10 520,10"},
        {"not deleted", map, Block::Delete, "vit 0,0; vit 100,100; vit 0,0", map, Answer::No},
        {"deleted", map, Block::Delete, "vit 0,0; vit 100,100; vit 0,0", "linje 5 500,10 520,10", Answer::Yes},
        {"in a stand, which stays", stand, Block::Delete, "grön 50,2; grön 50,2; vit 0,0",
         "linje 5 500,10 520,10\nyta 7 0,0 100,0 100,100 0,100 0,0", Answer::Yes},
        {"in an area drawn for it", map, Block::Delete, "röd 0,0; vit 90,0; vit 0,90; blå 0,0; vit 0,0",
         "linje 5 500,10 520,10", Answer::Yes},
        {"scaled in an area that isn't at the map's corner", "linje 5 0,0 20,0\nlinje 5 210,210 220,210", Block::Scale,
         "röd 200,200; vit 300,200; vit 300,300; vit 200,300; blå 0,0; vit 400,9",
         "linje 5 0,0 20,0\nlinje 5 220,220 240,220"},
        {"turned there", "linje 5 0,0 20,0\nlinje 5 210,210 220,210", Block::Rotate,
         "röd 200,200; vit 300,200; vit 300,300; vit 200,300; blå 0,0; vit 200,290",
         "linje 5 0,0 20,0\nlinje 5 190,210 190,220"},
        {"all but a stand, which keeps its boundary", bounded, Block::CutOutside, "grön 150,102; grön 150,102; vit 0,0",
         "linje 5 100,120 200,120\nlinje 5 200,120 200,180\nlinje 5 100,120 100,180\n"
         "yta 7 100,100 200,100 200,200 100,200 100,100",
         Answer::Yes},
        {"in a stand, not on its boundary", bounded, Block::Delete, "grön 150,102; grön 150,102; vit 0,0", bounded,
         Answer::Yes},
    };
    for (const auto& c : cases) {
        if (c.answer)
            messages.answer(*c.answer);
        Block block;
        block.kind = c.kind;
        EXPECT_EQ(after(c.map, block, c.script), QString(c.after))
            << c.what << messages.said().join('\n').toStdString();
    }
}

// However narrow the block is.
TEST_F(Blocks, anAngleIsTyped) {
    const auto forget = qScopeGuard([] { askTransform() = {}; });
    askTransform() = [](TypedTransform& values, int, const std::function<bool(const TypedTransform&)>& show) {
        values.degrees = 5;
        return show(values);
    };
    Block block;
    block.kind = Block::Rotate;
    EXPECT_EQ(after("linje 5 10,10 10,1000", block, "vit 0,0; vit 20,1010; blå 0,0"), QString("linje 5 9,11 -77,997"));
}

// 1 mm on the map are 2 units.
TEST_F(Blocks, symbolsAreDrawnToScale) {
    EXPECT_EQ(drawn(SpecLib::ShootingRange, "vit 0,0; vit 100,0"),
              QString("linje 2 100,-1 100,1\nlinje 2 0,0 96,0\nyta 0 100,0 96,-1 96,1 100,0"));
    EXPECT_EQ(drawn(SpecLib::SportsGround, "vit 0,0; vit 100,0; vit 50,60; blå 0,0; vit 0,0"),
              QString("linje 0 0,0 100,0 100,60 0,60 0,0\nlinje 1 99,31 99,29\nlinje 1 1,31 1,29"));
    const QString rounded =
        drawn(SpecLib::SportsGround, "vit 0,0; vit 100,0; vit 50,60; vit 120,30; blå 50,10; röd 0,0");
    EXPECT_TRUE(rounded.startsWith("linje 0 10,10 90,10 90,50 10,50 10,10\nlinje 0 0,0 100,0 109,3 "))
        << rounded.toStdString();
    EXPECT_TRUE(rounded.contains(" 120,33 ") && rounded.contains(" -20,27 ")) << rounded.toStdString();
    EXPECT_EQ(drawn(SpecLib::Dam, "vit 0,0; vit 100,0; blå 100,9"), QString("linje 0 0,1 100,1 100,0 0,0 0,1"));
}

TEST_F(Blocks, placesOfATransformationArePointedOut) {
    TPassPunkter pairs;
    ToolScript user(QStringLiteral("vit 0,0; vit 100,0; vit 50,60; vit 120,30"));
    EXPECT_EQ(SpecLib::controlPoints(user, pairs, 1, 2), SpecLib::Pointed::All);
    EXPECT_EQ(pairs.target[0], RivData::ToWorld({100, 0}));
    EXPECT_EQ(pairs.source[1], RivData::ToWorld({50, 60}));
    EXPECT_EQ(SpecLib::controlPoints(user, pairs, 1, 2), SpecLib::Pointed::GivenUp);
}

} // namespace

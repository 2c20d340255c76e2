#include "PassFixture.h"
#include "maplib/draw/ToolScript.h"
#include "maplib/symbology/LagraMan.h"
#include "plan/mapedit/edit/MapChange.h"
#include "plan/mapedit/tools/YtLib.h"
#include "plan/mapedit/tools/YtPunktVerktyg.h"

namespace {

class Drawing : public PassTest {
protected:
    void check(const PassCase& c) {
        SCOPED_TRACE(c.what);
        EXPECT_EQ(after(c.map, c.script), QString(c.after));
        const QString all = said.join(u'\n');
        qsizetype at = 0;
        for (const QString& part : QString(c.said).split(';', Qt::SkipEmptyParts)) {
            const qsizetype found = all.indexOf(part, at);
            EXPECT_GE(found, 0) << part.toStdString() << " is not said after place " << at << " of\n"
                                << all.toStdString();
            at = std::max(found, at);
        }
    }
};

TEST_F(Drawing, whatIsDrawnStandsAndNothingElse) {
    const char* square = "yta 7 0,0 300,0 300,300 0,300 0,0";
    for (const PassCase& c : std::initializer_list<PassCase>{
             {"a line", "", "kör linjer 0 30; vit 1,2; pek 5,5; vit 10,2; vit 10,2; vit 10,9; blå 50,50",
              "linje 30 1,2 10,2 10,9", "Börja;Rak linje | Båge | Följ linje/yta | Avsluta;Börja"},
             {"the end keeps the line", "", "kör linjer 0 30; vit 1,2; vit 10,2; ord #SELEKTERA", "linje 30 1,2 10,2"},
             {"one click is no line", "", "kör linjer 0 30; vit 1,2; blå 9,9", ""},
             {"an area closes itself", "", "kör ytor 0 7; vit 0,0; vit 9,0; vit 9,9; blå 0,0", "yta 7 0,0 9,0 9,9 0,0"},
             {"two nodes are no area", "", "kör ytor 0 7; vit 0,0; vit 9,0; blå 0,0", ""},
             {"inside an area of the same code a hole is made", square,
              "kör ytor 0 7; vit 10,10; vit 20,10; vit 20,20; blå 0,0",
              "yta 7 0,0 300,0 300,300 0,300 0,0 hål 10,10 20,10 20,20 10,10", "status: Ö i en yta skapas"},
             {"a hole may not reach out", square, "kör ytor 0 7; vit 10,10; vit 20,10; vit 20,400; blå 0,0", square,
              "Hålet utanför yttre begränsningslinjen."},
             {"another code makes an area of its own", "yta 8 0,0 300,0 300,300 0,0",
              "kör ytor 0 7; vit 210,10; vit 220,10; vit 220,20",
              "yta 7 210,10 220,10 220,20 210,10\nyta 8 0,0 300,0 300,300 0,0"},
         })
        check(c);
}

TEST_F(Drawing, goesAlongWhatLiesThere) {
    const char* road = "linje 5 0,0 100,0 200,0 200,100 200,200";
    const auto with = [](const char* line) {
        return (std::string("linje 5 0,0 100,0 200,0 200,100 200,200\n") + line);
    };
    const std::string followed = with("linje 30 10,50 60,50 100,0 200,0 200,80 150,150");
    const std::string entry = with("linje 30 10,50 100,0 150,150");
    const std::string backed = with("linje 30 10,50 150,150");
    const std::string begun = with("linje 30 50,0 100,0 150,0 150,90");
    for (const PassCase& c : std::initializer_list<PassCase>{
             {"the path grows and shrinks with the pointer", road,
              "kör linjer 0 30; vit 10,50; vit 60,50; grön 101,3; grön 101,3; pek 199,180; pek 150,2; pek 199,60; "
              "vit 199,80; vit 150,150",
              followed.c_str(), "Sök efter annan yta/linje;Gå ur | Återställ | Gå ur med ingångspunkten"},
             {"the entry alone", road, "kör linjer 0 30; vit 10,50; grön 101,3; grön 101,3; grön 199,80; vit 150,150",
              entry.c_str()},
             {"Återställ takes nothing along", road,
              "kör linjer 0 30; vit 10,50; grön 101,3; grön 101,3; röd 199,80; vit 150,150", backed.c_str()},
             {"Backa takes the last node away", road,
              "kör linjer 0 30; vit 10,50; vit 70,50; grön 101,3; blå 0,0; vit 150,150", backed.c_str()},
             {"a line begins there", road, "kör linjer 0 30; grön 50,3; grön 50,3; vit 150,3; vit 150,90",
              begun.c_str()},
             {"nothing near: the pass is over", road, "kör linjer 0 30; grön 900,900", road,
              "status: Går ej att följa"},
         })
        check(c);
    RivData::DrawOptions().followMode = 2; // the first node snaps without a question
    const std::string snapped = with("linje 30 50,0 50,90");
    check({"no menu", road, "kör linjer 0 30; grön 50,8; vit 50,90", snapped.c_str(), "Avsluta på en linje"});
}

TEST_F(Drawing, aBoundaryGoesOnAlongTheNextLine) {
    // Along two sides of one area, over to a line that crosses it, and along that.
    const char* map = "linje 5 250,-50 250,50 400,50\nyta 7 0,0 200,0 300,0 300,300 0,0";
    EXPECT_EQ(
        after(map, "kör ytor 0 9; vit 100,-90; grön 150,2; grön 150,2; pek 210,1; grön 240,1; "
                   "grön 250,20; pek 250,45; blå 300,50"),
        QString("linje 5 250,-50 250,0 250,50 300,50 400,50\nyta 7 0,0 150,0 200,0 250,0 300,0 300,50 300,300 0,0\n"
                "yta 9 100,-90 150,0 200,0 250,0 250,50 300,50 100,-90"));
}

// Three stands, a road and a name on an empty sheet, as one draws a property.
TEST_F(Drawing, aPieceOfForestFromNothing) {
    TManerDef boundary(ObjectType::Line);
    boundary.Code = 5;
    boundary.Name = "Gräns";
    boundary.AreaBoundary = 1;
    LagraMan::Set()->add(boundary);
    YtPunkt::parameters() = {};
    const QString map = after("", R"(
        kör linjer 0 5
        vit 0,0; vit 600,20; vit 590,300; vit 0,310; vit 0,0; blå 0,0
        vit 290,-10; vit 330,150; vit 300,320; blå 0,0
        kör ytor 0 7
        röd 100,100; vit 0,0; vit 0,0
        röd 500,100; vit 0,0; vit 0,0
        grön 598,60; grön 598,60; pek 594,200; vit 592,250; vit 800,260; vit 800,40; blå 0,0
        kör linjer 0 35
        vit 20,150; vit 580,170; blå 0,0
        kör texter 0 7
        skriv Ekbacken
        röd 0,0; vit 100,200)");
    std::vector<Nodes> rings;
    for (const Area& area : mapStore().areas(7))
        rings.push_back(area.rings.front().nodes);
    ASSERT_EQ(rings.size(), 3u) << map.toStdString() << said.join('\n').toStdString();
    int shared = 0;
    for (const Nodes& own : rings)
        for (const Nodes& other : rings)
            for (const Node& node : own)
                if (&own != &other && AreaShapes::distanceToBoundary({other}, node) < 2) {
                    ++shared;
                    EXPECT_NE(std::find(other.begin(), other.end(), node), other.end())
                        << node.x << ',' << node.y << '\n'
                        << map.toStdString();
                }
    EXPECT_GE(shared, 10) << map.toStdString();
    EXPECT_TRUE(map.contains("linje 35 20,150 580,170")) << map.toStdString();
    EXPECT_TRUE(map.contains("\"Ekbacken\" 100,200")) << map.toStdString();
}

TEST_F(Drawing, measuresWhatIsNotKept) {
    RivData::map().unitGround = 0.5;
    const auto measured = [&](ObjectType type, const char* script) {
        ToolScript user{QString(script)};
        return YtLib::MeasureAreaOrLength(user, type);
    };
    load("linje 5 0,0 200,0\nyta 7 400,400 500,400 500,500 400,500 400,400");
    const QString before = text();
    EXPECT_EQ(measured(ObjectType::Line, "vit 0,50; vit 200,50; blå 0,0"), 100);
    EXPECT_NEAR(measured(ObjectType::Area, "vit 0,50; vit 100,50; vit 100,150; vit 0,150; blå 0,0"), 0.25, 0.003);
    EXPECT_EQ(measured(ObjectType::Line, "blå 50,3; blå 50,3"), 100);
    EXPECT_NEAR(measured(ObjectType::Area, "gul 450,450; blå 450,450"), 0.25, 0.003);
    EXPECT_EQ(measured(ObjectType::Line, "vit 0,0"), 0);
    EXPECT_EQ(text(), before);
}

TEST_F(Drawing, aChangeIsWholeOrNone) {
    load("linje 5 0,0 9,0\nlinje 5 0,5 9,5");
    MapEdit other;
    const LineRef first{other.lines(5)[0], {}, 0}, second{other.lines(5)[1], {}, 0};
    MapChange lost;
    lost.replace(second, 5, Line({{1, 1}, {2, 2}}));
    lost.remove(first);
    other.remove(first.line); // by somebody else, meanwhile
    other.commit();
    const QString left = text();
    EXPECT_FALSE(lost.commit());
    EXPECT_EQ(text(), left);

    RivData::map().fileActive = false;
    MapChange locked;
    locked.add(5, Line({{1, 1}, {2, 2}}));
    EXPECT_FALSE(locked.commit());
    EXPECT_EQ(text(), left);
    EXPECT_TRUE(messages.last().contains("låst")) << messages.last().toStdString();
}

} // namespace

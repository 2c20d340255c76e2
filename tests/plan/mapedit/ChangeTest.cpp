#include "PassFixture.h"
#include "maplib/symbology/LagraMan.h"
#include "plan/mapedit/edit/MapChange.h"
#include "plan/mapedit/edit/ToolState.h"
#include "plan/mapedit/tools/Figures.h"
#include "plan/mapedit/tools/YtPunktVerktyg.h"

namespace {

class Changing : public PassTest {
protected:
    void check(const PassCase& c) {
        SCOPED_TRACE(c.what);
        EXPECT_EQ(after(c.map, c.script), QString(c.after)) << said.join('\n').toStdString();
        EXPECT_TRUE(said.join('\n').contains(c.said)) << said.join('\n').toStdString();
    }
};

TEST_F(Changing, linesAreFetched) {
    const char* road = "linje 5 0,0 100,0 200,0 300,0";
    for (const PassCase& c : std::initializer_list<PassCase>{
             {"deleted", road, "kör linjer 0 30; blå 150,3; blå 150,3", "", "Börja ändra | Ta bort"},
             {"kept", road, "kör linjer 0 30; blå 150,3; röd 150,3", road},
             {"Escape keeps it", road, "kör linjer 0 30; blå 150,3; ord #RITALLT", road},
             {"nothing there", road, "kör linjer 0 30; blå 150,900", road, "status: Linje saknas"},
             {"a part is drawn anew", road,
              "kör linjer 0 30; blå 50,3; grön 50,3; vit 100,50; vit 200,50; grön 250,3; blå 0,0",
              "linje 5 0,0 50,0 100,50 200,50 250,0 300,0", "Skifta blinkningen"},
             {"the end is drawn anew", road, "kör linjer 0 30; blå 250,3; grön 250,3; vit 250,90; blå 0,0; blå 0,0",
              "linje 5 0,0 100,0 200,0 250,0 250,90"},
             {"split", road, "kör linjer 0 30; blå 150,3; grön 150,3; gul 0,0",
              "linje 5 150,0 200,0 300,0\nlinje 5 0,0 100,0 150,0"},
             {"its end meets a road", "linje 5 0,0 100,0\nlinje 6 106,-50 106,50",
              "kör linjer 0 30; blå 98,3; grön 100,0; gul 0,0", "linje 5 0,0 106,0\nlinje 6 106,-50 106,50",
              "Anslut automatiskt"},
             {"a gap", road, "kör linjer 0 30; blå 50,3; grön 50,3; blå 150,3; blå 0,0",
              "linje 5 150,0 200,0 300,0\nlinje 5 0,0 50,0"},
             {"the other part goes", road, "kör linjer 0 30; blå 50,3; grön 50,3; blå 150,3; vit 0,0; blå 0,0",
              "linje 5 50,0 100,0 150,0"},
         })
        check(c);
    check({"joined", "linje 5 0,0 100,0\nlinje 5 150,0 300,0", "kör linjer 0 30; blå 90,3; gul 160,3; grön 160,3",
           "linje 5 0,0 100,0 150,0 300,0"});
    check({"joined where they would meet", "linje 5 0,0 200,0\nlinje 5 300,50 300,200",
           "kör linjer 0 30; blå 190,3; gul 300,60; blå 300,60", "linje 5 0,0 300,0 300,200"});
}

TEST_F(Changing, areasAreFetched) {
    const char* stand = "yta 7 0,0 300,0 300,300 0,300 0,0";
    for (const PassCase& c : std::initializer_list<PassCase>{
             {"deleted", stand, "kör ytor 0 7; gul 150,150; blå 150,150", "", "Hämta yta - Peka i"},
             {"a side is drawn anew", stand, "kör ytor 0 7; blå 100,2; grön 100,2; vit 150,50; blå 200,2; blå 0,0",
              "yta 7 0,0 100,0 150,50 200,0 300,0 300,300 0,300 0,0", "Avsluta på ytan"},
             {"merged",
              "yta 7 0,0 300,0 300,300 0,300 0,0 attribut \"A\" ankare 50,50\nyta 7 300,0 600,0 600,300 300,300 300,0",
              "kör ytor 0 7; gul 150,150; gul 450,150; grön 450,150",
              "yta 7 0,0 300,0 600,0 600,300 300,300 0,300 0,0 attribut \"A\" ankare 50,50"},
         })
        check(c);
}

TEST_F(Changing, aStandIsSplitAlongARoad) {
    const QString map = after("linje 5 150,-50 150,350\nyta 7 0,0 300,0 300,300 0,300 0,0 attribut \"A\" ankare 50,50\n"
                              "yta 8 0,300 300,300 300,600 0,300",
                              "kör ytor 9 7; gul 100,100; grön 150,100; grön 150,100");
    EXPECT_EQ(map.count("attribut \"A\""), 2) << map.toStdString();                // both halves have the key
    EXPECT_TRUE(map.contains("yta 8 0,300 150,300 300,300")) << map.toStdString(); // neighbours share the new node
    EXPECT_TRUE(map.contains("linje 5 150,-50 150,0 150,300 150,350")) << map.toStdString();
    EXPECT_TRUE(said.contains("status: Uppdelat i 2 nya ytor.")) << said.join('\n').toStdString();
}

TEST_F(Changing, bothHalvesOfAStandHaveTheirNumberInside) {
    const QString map =
        after("linje 5 150,-50 150,350\nyta 7 0,0 300,0 300,300 0,300 0,0 attribut \"A\" ankare 150,100",
              "kör ytor 9 7; gul 100,100; grön 150,50; grön 150,50");
    const auto anchor = [&](int half) { return map.section("ankare ", half, half).section(',', 0, 0).toInt(); };
    const auto [left, right] = std::minmax({anchor(1), anchor(2)});
    EXPECT_TRUE(left > 50 && left < 100 && right > 200 && right < 250) << map.toStdString();
}

TEST_F(Changing, aSplitKeepsOfItsLineWhatLiesInTheStand) {
    const QString map = after("linje 5 150,-50 150,350\nyta 7 0,0 300,0 300,300 0,300 0,0",
                              "kör ytor 9 7; gul 100,100; grön 150,100; blå 150,100");
    EXPECT_TRUE(map.startsWith("linje 5 150,0 150,300\n")) << map.toStdString();
    EXPECT_EQ(map.count("yta 7"), 2) << map.toStdString();
}

TEST_F(Changing, theBufferHasWhatWasDeletedLast) {
    const char* stand = "yta 7 0,0 300,0 300,300 0,300 0,0 attribut \"A\" ankare 50,50";
    const QString map = QString("linje 5 150,-50 150,350\n") + stand;
    after(map, "kör ytor 0 7; gul 100,100; blå 100,100; kör linjer 0 5; blå 150,3; blå 150,3");
    EXPECT_EQ(text(), "");
    ASSERT_TRUE(deletedObjects().area && deletedObjects().line);
    MapEdit edit;
    edit.add(7, *deletedObjects().area);
    edit.add(5, *deletedObjects().line);
    edit.commit();
    EXPECT_EQ(text().trimmed(), map);
    // A stand that is split isn't deleted: a copy of it would have its key twice.
    after(map, "kör ytor 9 7; gul 100,100; grön 150,100; grön 150,100");
    EXPECT_FALSE(deletedObjects().area);
}

TEST_F(Changing, aWayAlongLinesDividesTheStandThatIsPointedAt) {
    const char* map = "linje 6 -50,150 350,150\nyta 7 0,0 300,0 300,300 0,300 0,0";
    const QString way = "kör ytor 9 12; röd 100,150; grön -50,150; vit 350,150; "; // it ends outside
    EXPECT_EQ(after(map, way + "vit 900,900; vit 100,50; grön 100,50").count("yta 7"), 2)
        << said.join('\n').toStdString();
    EXPECT_EQ(after(map, way + "röd 100,50"), QString(map));
}

TEST_F(Changing, whatLiesUnderALakeIsMasked) {
    const char* map = "yta 7 0,0 300,0 300,300 0,300 0,0\nyta 9 100,100 400,100 400,200 100,200 100,100";
    const QString masked = after(map, "kör ytor 9 7; svar ja; gul 350,150; blå 350,150; grön 0,0; blå 0,0");
    EXPECT_EQ(masked, "yta 7 300,100 100,100 100,200 300,200 300,300 0,300 0,0 300,0 300,100\n"
                      "yta 9 100,100 300,100 400,100 400,200 300,200 100,200 100,100") // both have the shore's nodes
        << said.join('\n').toStdString();
    EXPECT_EQ(after(map, "kör ytor 9 7; gul 350,150; blå 350,150; grön 0,0; ord #RITALLT"), QString(map));
    // The lake itself is picked: it goes, and nothing is masked.
    EXPECT_EQ(after(map, "kör ytor 9 7; gul 350,150; blå 350,150; blå 350,150; grön 350,150"),
              "yta 7 0,0 300,0 300,300 0,300 0,0");
    // Merged with the stand, and masked: what lies under both is the ditch.
    EXPECT_EQ(after(QString(map) + "\nlinje 5 -50,150 450,150",
                    "kör ytor 9 7; gul 350,150; gul 50,50; grön 50,50; vit 20,150; grön 20,150; röd 0,0")
                  .section('\n', 0, 1),
              "linje 5 400,150 450,150\nlinje 5 -50,150 0,150")
        << said.join('\n').toStdString();
    EXPECT_EQ(toolState().code(ObjectType::Line), 0); // new lines don't get the ditch's code
    EXPECT_EQ(toolState().code(ObjectType::Area), 9);
}

TEST_F(Changing, aNewLakeSharesItsNodesWithTheStandsItMeets) {
    const QString map = after("linje 5 200,100 400,100 400,500 200,500 200,100\n"
                              "yta 7 0,0 300,0 300,300 0,300 0,0\nyta 8 300,0 600,0 600,300 300,300 300,0\n"
                              "yta 9 600,300 600,600 0,600 0,300 300,300 600,300",
                              "kör ytor 9 12; svar ja; röd 205,100; blå 205,100; grön 0,0; blå 0,0");
    const QString shore = "200,100 300,100 400,100 400,300 400,500 200,500 200,300 200,100";
    EXPECT_TRUE(map.startsWith("linje 5 " + shore)) << map.toStdString();
    EXPECT_TRUE(map.endsWith("yta 12 " + shore)) << map.toStdString();
}

TEST_F(Changing, wholeObjectsAndTheirNodes) {
    const char* hut = "yta 7 0,0 300,0 300,300 0,300 0,0 hål 10,10 20,10 20,20 10,10 attribut \"A\" ankare 50,50";
    for (const PassCase& c : std::initializer_list<PassCase>{
             {"moved", hut, "kör ytor 3 7; grön 100,2; blå 0,0; pek 50,50; grön 100,200",
              "yta 7 100,200 400,200 400,500 100,500 100,200 hål 110,210 120,210 120,220 110,210 attribut \"A\" ankare "
              "150,250",
              "Utför flyttningen"},
             {"turned", "linje 5 0,0 100,0", "kör linjer 3 5; grön 50,2; blå 0,0; vit 0,0; pek 100,0; grön 0,100",
              "linje 5 0,0 0,100"},
             {"a fifth is refused", "linje 5 0,0 100,0",
              "kör linjer 3 5; grön 50,2; blå 0,0; vit 0,0; vit 100,0; grön 20,0", "linje 5 0,0 100,0",
              "Ej tillåtit att förminska så mycket."},
             {"a node is moved", "linje 5 0,0 50,0 100,0",
              "kör linjer 3 5; grön 50,2; grön 50,2; grön 50,2; vit 50,40; blå 0,0", "linje 5 0,0 50,40 100,0"},
             {"a node is added", "linje 5 0,0 100,0",
              "kör linjer 3 5; grön 50,2; grön 50,2; vit 5,2; vit 50,5; vit 50,40; blå 0,0", "linje 5 0,0 50,40 100,0"},
             {"a node is added beyond the end", "linje 5 0,0 100,0",
              "kör linjer 3 5; grön 50,2; grön 50,2; vit 95,2; vit 120,5; vit 120,5; blå 0,0",
              "linje 5 0,0 100,0 120,5"},
             {"a node is added on the side that ends in the first one", "yta 7 0,0 300,0 300,300 0,300 0,0",
              "kör ytor 3 7; grön 100,2; grön 100,2; vit 2,10; vit 2,90; vit 20,90; blå 0,0",
              "yta 7 0,0 300,0 300,300 0,300 20,90 0,0"},
             {"a node is deleted", "linje 5 0,0 50,0 100,0",
              "kör linjer 3 5; grön 50,2; grön 50,2; vit 50,2; blå 0,0; blå 0,0", "linje 5 0,0 100,0"},
             {"a house", "", "kör ytor 3 7; vit 0,0; vit 100,0; vit 90,50; blå 0,0", "yta 7 0,0 100,0 100,50 0,50 0,0"},
             {"with a wing as wide as the last one", "",
              "kör ytor 3 7; vit 0,0; vit 100,0; vit 90,50; röd 0,0; vit 300,0; vit 400,0; grön 300,9; vit 350,0; vit "
              "0,90; röd 0,0",
              "yta 7 300,0 400,0 400,50 350,50 350,90 300,90 300,0\nyta 7 0,0 100,0 100,50 0,50 0,0"},
             {"a wall", "", "kör linjer 3 5; vit 0,0; vit 100,0; blå 0,0", "linje 5 0,0 100,0"},
             {"straight sides", "", "kör ytor 3 7; röd 0,0; vit 100,0; vit 100,100; grön 0,0",
              "yta 7 0,0 100,0 100,100 0,0"},
             {"another code", "linje 5 0,0 100,0", "kör linjer 1 9; blå 50,2; blå 50,2", "linje 9 0,0 100,0"},
         })
        check(c);
    EXPECT_EQ(after("", "kör ytor 3 7; röd 0,0; blå 200,0").count(','), 41); // a circle
    EXPECT_EQ(after("", "kör ytor 3 7; röd 0,0; gul 200,0").count(','), 57);
    EXPECT_TRUE(after("", "kör ytor 3 7; röd 0,0; röd 200,0; blå 90,50").contains(" 100,50 ")); // an ellipse
    const QString lens = after("", "kör ytor 3 7; röd 0,0; röd 100,30; röd 200,0; röd 100,-30; grön 0,0");
    EXPECT_GT(lens.count(','), 12) << lens.toStdString();
}

TEST_F(Changing, neighboursFollowTheirBoundary) {
    const char* stands = "yta 7 0,0 300,0 300,150 300,300 0,300 0,0\nyta 8 600,0 600,300 300,300 300,150 300,0 600,0";
    for (const PassCase& c : std::initializer_list<PassCase>{
             {"a node is moved", stands,
              "kör ytor 3 7; grön 2,100; grön 2,100; grön 300,150; vit 340,150; grön 300,0; vit 320,0; blå 0,0",
              "yta 7 0,0 320,0 340,150 300,300 0,300 0,0\nyta 8 600,0 600,300 300,300 340,150 320,0 600,0"},
             {"added", stands, "kör ytor 3 7; grön 2,100; grön 2,100; vit 300,150; vit 300,200; vit 330,220; blå 0,0",
              "yta 7 0,0 300,0 300,150 330,220 300,300 0,300 0,0\n"
              "yta 8 600,0 600,300 300,300 330,220 300,150 300,0 600,0"},
             {"deleted", stands, "kör ytor 3 7; grön 2,100; grön 2,100; vit 300,150; blå 300,150; blå 0,0",
              "yta 7 0,0 300,0 300,300 0,300 0,0\nyta 8 600,0 600,300 300,300 300,0 600,0"},
             {"given up", stands, "kör ytor 3 7; grön 2,100; grön 2,100; grön 300,150; vit 340,150; röd 0,0", stands},
         })
        check(c);
}

// 1 mm on the map are 33 units.
TEST_F(Changing, linesGetCompany) {
    const char* road = "linje 5 0,0 300,0";
    for (const PassCase& c : std::initializer_list<PassCase>{
             {"a double line", "", "kör linjer 5 30; vit 0,0; vit 300,0; blå 0,0",
              "linje 30 0,-17 300,-17\nlinje 30 0,17 300,17", "Vägslut | Avsluta"},
             {"that ends", "", "kör linjer 5 30; vit 0,0; vit 300,0; grön 0,0", "linje 30 0,-17 300,-17 300,17 0,17"},
             {"a band", "", "kör ytor 5 7; vit 0,0; vit 300,0; grön 0,0; vit 0,0",
              "yta 7 0,17 300,17 300,-17 0,-17 0,17", "Linjer också - Vägslut"},
             {"beside a road", road, "kör linjer 5 30; grön 100,2; blå 100,2; vit 0,0; blå 0,0",
              "linje 5 0,0 300,0\nlinje 30 0,33 300,33", "Skifta sida"},
             {"a part, at a new distance", road,
              "kör linjer 5 30; grön 100,2; grön 100,2; vit 100,50; grön 200,2; grön 0,0; grön 0,0",
              "linje 5 0,0 300,0\nlinje 30 100,50 200,50\nlinje 30 100,-50 200,-50",
              "status: Nytt avstånd : 1,50mm (=23m)"},
             {"joined", "linje 5 0,0 100,0\nlinje 5 150,0 300,0", "kör linjer 5 30; röd 90,3; blå 160,3; grön 160,3",
              "linje 5 0,0 100,0 150,0 300,0"},
             {"a fetched line joins with its near end", "linje 5 0,0 100,0\nlinje 5 150,0 300,0",
              "kör linjer 0 5; blå 20,3; gul 160,3; grön 160,3", "linje 5 0,0 100,0 150,0 300,0"},
             {"also when another line was found first", "linje 5 0,0 100,0\nlinje 5 150,0 300,0\nlinje 5 0,80 30,80",
              "kör linjer 0 5; blå 20,3; gul 10,83; vit 160,3; grön 160,3",
              "linje 5 0,0 100,0 150,0 300,0\nlinje 5 0,80 30,80"},
             {"joined at the ends that were pointed at", "linje 5 0,0 100,0\nlinje 5 150,0 300,0",
              "kör linjer 5 30; röd 5,3; blå 160,3; grön 160,3", "linje 5 100,0 0,0 150,0 300,0"},
             {"a stroke across", road, "kör linjer 4 30; grön 100,2; blå 100,50",
              "linje 5 0,0 300,0\nlinje 30 100,17 100,-17", "Enkel | Dubbel"},
             {"at its end, to one side, longer", road, "kör linjer 4 30; svar 6; grön 300,0; vit 0,0; grön 300,50",
              "linje 5 0,0 300,0\nlinje 30 300,0 300,100", "Skriv längden på strecket"},
             {"slanted", road, "kör linjer 4 30; vit 100,2; grön 130,40", "linje 5 0,0 300,0\nlinje 30 100,0 110,13"},
             {"a gap", road, "kör linjer 9 30; grön 200,2; grön 200,2; grön 100,2; grön 0,0",
              "linje 5 0,0 100,0 glapp 200,0 glapp 300,0", "Ta bort uppehåll"},
             {"all but a part", road, "kör linjer 9 30; grön 200,2; grön 200,2; grön 100,2; vit 0,0; grön 0,0",
              "linje 5 0,0 glapp 100,0 glapp 200,0 glapp 300,0"},
             {"no gap any more", "linje 5 0,0 100,0 glapp 200,0 glapp 300,0",
              "kör linjer 9 30; grön 50,2; blå 50,2; grön 0,0", "linje 5 0,0 100,0 200,0 300,0"},
             {"parted in a gap", "linje 5 0,0 100,0 glapp 200,0 glapp 300,0",
              "kör linjer 0 5; blå 150,2; grön 150,2; gul 150,2",
              "linje 5 150,0 glapp 200,0 glapp 300,0\nlinje 5 0,0 100,0 glapp 150,0"},
             {"and at its end", "linje 5 0,0 100,0 glapp 200,0 glapp 300,0",
              "kör linjer 0 5; blå 200,2; grön 200,2; gul 200,2", "linje 5 200,0 300,0\nlinje 5 0,0 100,0 glapp 200,0"},
             {"a ring opened in its gap", "linje 5 0,0 100,0 glapp 200,0 glapp 300,0 300,300 0,0",
              "kör linjer 0 5; blå 120,2; grön 120,2; blå 150,2; blå 0,0",
              "linje 5 150,0 glapp 200,0 glapp 300,0 300,300 0,0 100,0 glapp 120,0"},
             {"no symbols to turn", road, "kör linjer 9 30; vit 50,2", road, "status: Linje saknas"},
         })
        check(c);
}

TEST(ClosedFigures, areAsSmoothAsTheirSizeAsksFor) {
    EXPECT_EQ(Figures::circle({0, 0}, 10000).size(), 61u);
    const Figures::Smallest pen{.pixel = 1, .pen = 0.1, .area = false, .unitMm = 0.03};
    EXPECT_NEAR(pen.radius(0.5), 0.35 / 0.03, 1e-9); // else it would not be seen
    EXPECT_EQ(Figures::circle({0, 0}, pen.radius(0.5)).size(), 13u);
    const Nodes egg = Figures::ellipse({0, 0}, {100, 0}, {30, 40}, false);
    for (const Node corner : {Node{0, 0}, {100, 0}, {30, 40}, {30, -40}})
        EXPECT_NE(std::find(egg.begin(), egg.end(), corner), egg.end()) << corner.x << ',' << corner.y;
}

TEST_F(Changing, whatChangesAnAreaChangesItsNeighboursToo) {
    const char* stands =
        "linje 5 300,0 300,300\nyta 7 0,0 300,0 300,300 0,300 0,0\nyta 8 600,0 600,300 300,300 300,0 600,0";
    // Drawn once, from 300,100 by 350,150 to 300,200; then for the other stand and the line between them.
    EXPECT_EQ(
        after(stands, "kör ytor 3 7; blå 2,100; grön 300,100; vit 350,150; blå 300,200; blå 0,0; "
                      "grön 598,100; blå 0,0; grön 300,50; blå 0,0")
            .toStdString(),
        "linje 5 300,0 300,100 350,150 300,200 300,300\nyta 7 0,0 300,0 300,100 350,150 300,200 300,300 0,300 0,0\n"
        "yta 8 600,0 600,300 300,300 300,200 350,150 300,100 300,0 600,0")
        << said.join('\n').toStdString();
    // From corner to corner the stand on the other side is offered first, not one that touches the corner.
    const QString four =
        after("yta 7 0,300 300,300 300,600 0,600 0,300\nyta 7 300,300 600,300 600,600 300,600 300,300\n"
              "yta 7 0,0 300,0 300,300 0,300 0,0\nyta 7 300,0 600,0 600,300 300,300 300,0",
              "kör ytor 3 7; blå 2,100; grön 300,0; vit 350,150; blå 300,300; blå 0,0; grön 0,0; blå 0,0");
    EXPECT_EQ(four.count("350,150"), 2) << four.toStdString();
    EXPECT_TRUE(four.endsWith("yta 7 300,300 350,150 300,0 600,0 600,300 300,300")) << four.toStdString();
}

TEST_F(Changing, partsGoAlongOtherLines) {
    check({"followed", "linje 5 0,0 300,0\nlinje 6 100,-50 100,90 200,90 200,-50",
           "kör linjer 4 5; blå 50,2; grön 50,2; röd 100,60; grön 100,60; vit 200,40; grön 250,2; blå 0,0",
           "linje 5 0,0 50,0 100,60 100,90 200,90 200,40 250,0 300,0\nlinje 6 100,-50 100,90 200,90 200,-50",
           "Följa en linje"});
}

TEST_F(Changing, placesArePulledToWhereTheyBelong) {
    const char* square = "linje 5 0,0 100,0 100,100 0,100";
    const QString turned = "kör linjer 3 5; grön 50,2; blå 0,0; vit 0,0; vit 100,0; vit 200,0; ";
    for (const PassCase& c : std::initializer_list<PassCase>{
             {"two pairs", square, "kör linjer 3 5; grön 50,2; blå 0,0; vit 0,0; vit 100,0; grön 200,0",
              "linje 5 0,0 200,0 200,200 0,200", "Utför skalningen(2)"},
         })
        check(c);
    EXPECT_EQ(after(square, turned + "grön 0,200; grön 0,100").toStdString(), "linje 5 0,0 200,0 200,100 0,100")
        << said.join('\n').toStdString();
    EXPECT_EQ(after(square, turned + "grön 0,200; vit 0,100; grön 200,100; grön 200,300").toStdString(),
              "linje 5 0,-50 200,50 200,250 0,150")
        << said.join('\n').toStdString();
}

TEST_F(Changing, symbolsTurnToTheOtherSide) {
    TManerDef fence(ObjectType::Line);
    fence.Code = 5;
    fence.Name = "Stängsel";
    fence.LineKind = TManerDef::SymbolLine;
    LagraMan::Set()->add(fence);
    EXPECT_TRUE(after("linje 5 0,0 300,0", "kör linjer 9 30; vit 50,2; blå 0,0").startsWith("linje 5 300,0"));
}

TEST_F(Changing, anAreaIsBuiltRoundAPoint) {
    TManerDef boundary(ObjectType::Line);
    boundary.Code = 5;
    boundary.Name = "Gräns";
    boundary.AreaBoundary = 1;
    LagraMan::Set()->add(boundary);
    YtPunkt::parameters() = {};
    const QString lines = "linje 5 0,0 300,0 300,300\nlinje 5 0,-10 0,300 310,300";
    const auto area = [&](const QString& map, const QString& script) {
        return after(map, "kör ytor 0 7; " + script).section("yta 7 ", 1);
    };
    EXPECT_EQ(area(lines, "röd 100,100; vit 0,0; vit 0,0"), "0,300 0,0 300,0 300,300 0,300")
        << said.join('\n').toStdString();
    EXPECT_EQ(area(lines, "röd 100,100; vit 0,0; röd 0,0"), "");
    EXPECT_EQ(area(lines, "röd -100,100; vit 0,0"), "");
    EXPECT_TRUE(said.contains("Error: Fel: Linje saknas")) << said.join('\n').toStdString();

    const QString there = lines + "\nyta 7 300,0 300,300 0,300 0,0 300,0";
    EXPECT_EQ(area(there, "röd 100,100; blå 0,0"), ""); // taken away
    EXPECT_TRUE(said.contains("status: En yta tas bort"));

    const QString open = "linje 5 0,0 300,0 300,200\nlinje 5 0,-10 0,300 310,300\nlinje 5 0,150 100,150";
    EXPECT_EQ(area(open, "röd 20,50; vit 0,0; röd 0,0"), ""); // a line ends
    EXPECT_EQ(area(open, "röd 20,50; vit 0,0; grön 0,0; vit 300,299; blå 0,0; blå 0,0; vit 0,0"),
              "0,150 0,0 300,0 300,300 0,300 0,150")
        << said.join('\n').toStdString();

    YtPunkt::parameters().islands = 1;
    const QString island = lines + "\nlinje 5 100,100 200,100 200,200 100,200 100,90"; // runs past its corner
    EXPECT_EQ(area(island, "röd 20,50; vit 0,0; vit 0,0"), "0,300 0,0 300,0 300,300 0,300");
    EXPECT_TRUE(said.contains("Error: Öar som saknas i ytan, som därför är för stor: 1"))
        << said.join('\n').toStdString();
    YtPunkt::parameters() = {};

    YtPunkt::parameters().verifyCrossings = true;
    const QString crossed = lines + "\nlinje 5 0,150 300,150";
    EXPECT_EQ(area(crossed, "röd 20,50; vit 0,0; vit 0,0; vit 0,0; vit 0,0; vit 0,0"), "0,150 0,0 300,0 300,150 0,150");
    EXPECT_EQ(area(crossed, "röd 20,50; vit 0,0; vit 0,0; grön 0,0; vit 0,0; vit 0,0; grön 0,0; vit 0,0; vit 0,0"),
              "0,150 0,0 300,0 300,150 300,300 0,300 0,150")
        << said.join('\n').toStdString(); // straight on at the crossing
    YtPunkt::parameters() = {};
}

TEST_F(Changing, curvesGoThroughTheirPoints) {
    const QString map = after("", "kör linjer 0 30; vit 0,0; röd 100,0; röd 200,100; röd 100,200; blå 0,0");
    EXPECT_TRUE(map.startsWith("linje 30 0,0")) << map.toStdString();
    EXPECT_TRUE(map.endsWith(" 100,200")) << map.toStdString();
    EXPECT_GT(map.count(','), 8) << map.toStdString();
}

TEST_F(Changing, pointsArePlacedAndMoved) {
    for (const PassCase& c : std::initializer_list<PassCase>{
             {"straight", "", "kör punkter 0 3; röd 10,20", "punkt 3 10,20", "Vriden | Rak"},
             {"turned", "", "kör punkter 0 3; vit 10,20; pek 50,20; vit 60,20", "punkt 3 10,20 mot 60,20"},
             {"given up", "", "kör punkter 0 3; vit 10,20; röd 60,20", ""},
             {"on a line", "linje 5 0,0 99,0", "kör punkter 0 3; grön 40,5; grön 50,5; röd 0,0",
              "linje 5 0,0 99,0\npunkt 3 50,0"},
             {"five in a row", "", "kör punkter 0 3; svar 5; grön 0,0; vit 100,0; röd 0,0",
              "punkt 3 100,0\npunkt 3 75,0\npunkt 3 50,0\npunkt 3 25,0\npunkt 3 0,0"},
             {"moved", "punkt 3 10,20 mot 20,20", "kör punkter 0 3; blå 10,20; grön 10,20; pek 30,30; vit 50,60",
              "punkt 3 50,60 mot 60,60"},
             {"back where it was", "punkt 3 10,20 mot 20,20",
              "kör punkter 0 3; blå 10,20; grön 10,20; pek 30,30; röd 50,60", "punkt 3 10,20 mot 20,20"},
             {"deleted", "punkt 3 10,20", "kör punkter 0 3; blå 10,20; blå 10,20", ""},
             {"none", "", "kör punkter 0 3; blå 10,20", "", "status: Punkter saknas"},
         })
        check(c);
}

} // namespace

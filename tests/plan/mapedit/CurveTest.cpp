#include "PassFixture.h"
#include "maplib/draw/ToolScript.h"
#include "maplib/store/MapSearch.h"
#include "maplib/symbology/LagraMan.h"
#include "plan/mapedit/tools/CirkelVerktyg.h"

namespace {

class Curves : public PassTest {};

const Nodes road{{0, 0}, {1000, 0}, {2000, 0}, {3000, 0}};

double nearestTo(const Nodes& line, Node at) {
    double least = 1e9;
    for (size_t i = 1; i < line.size(); ++i)
        least = std::min(least, RivMath::FootOn(at, line[i - 1], line[i]).distance);
    return least;
}

TEST_F(Curves, aSectionIsPulledOutOfItsLine) {
    const NodeEdit::Section section{0, {500, 0}, 2, {2500, 0}};
    ToolScript drag("pek 1500,200; vit 1500,400");
    const auto bow = Cirkel::ShapeSection(drag, road, section, false, -1);
    ASSERT_TRUE(bow);
    EXPECT_EQ(bow->front(), section.p1);
    EXPECT_EQ(bow->back(), section.p2);
    EXPECT_LT(nearestTo(*bow, {1500, 400}), 2);

    ToolScript given("pek 1500,200; röd 1500,400"), left("pek 1500,200");
    EXPECT_FALSE(Cirkel::ShapeSection(given, road, section, false, -1));
    EXPECT_FALSE(Cirkel::ShapeSection(left, road, section, false, -1));
}

TEST_F(Curves, marksMoveOutToNearNodes) {
    const double reach = MapSearch::snapDistance();
    const int near = int(reach) - 1, far = int(reach) + 5;
    const NodeEdit::Section section{0, {near, 0}, 2, {3000 - near, 0}}, middle{0, {far, 0}, 2, {3000 - far, 0}};
    EXPECT_EQ(Cirkel::OntoNodes(road, section, false).p1, road.front());
    EXPECT_EQ(Cirkel::OntoNodes(road, section, false).p2, road.back());
    EXPECT_EQ(Cirkel::OntoNodes(road, middle, false).p1, middle.p1);
    EXPECT_EQ(Cirkel::OntoNodes(road, middle, false).p2, middle.p2);
    // Where everything else goes, out is the other way.
    const NodeEdit::Section inner{0, {1000 - near, 0}, 2, {2000 + near, 0}};
    EXPECT_EQ(Cirkel::OntoNodes(road, inner, true).p1, road[1]);
    EXPECT_EQ(Cirkel::OntoNodes(road, inner, true).p2, road[2]);
}

TEST_F(Curves, theRestOfARingBecomesACurve) {
    const Nodes ring{{0, 0}, {1000, 0}, {1000, 1000}, {0, 1000}, {0, 0}};
    const NodeEdit::Section section{1, {1000, 200}, 1, {1000, 800}};
    ToolScript agreed("blå 0,0");
    const auto rest = Cirkel::ShapeSection(agreed, ring, section, true, -1);
    ASSERT_TRUE(rest);
    EXPECT_EQ(rest->front(), section.p1);
    EXPECT_EQ(rest->back(), section.p2);
    EXPECT_LT(nearestTo(*rest, {0, 500}), 60);
}

TEST_F(Curves, placesOfAClosedCurveAreAddedMovedAndTakenAway) {
    const Nodes square{{0, 0}, {1000, 0}, {1000, 1000}, {0, 1000}, {0, 0}};
    // A new place beside that at (1000, 1000), and the whole curve 100 to the right.
    ToolScript user("vit 1000,1000; vit 1000,700; vit 1400,500; gul 0,0; pek 50,0; grön 100,0; blå 0,0");
    const auto curve = Cirkel::ShapeClosed(user, square, -1);
    ASSERT_TRUE(curve);
    EXPECT_EQ(curve->front(), curve->back());
    EXPECT_LT(nearestTo(*curve, {1500, 500}), 2);
    EXPECT_LT(nearestTo(*curve, {100, 0}), 2);
    EXPECT_EQ(user.steps.front().white, "Hämta bågpunkt");
    EXPECT_EQ(user.steps[1].blue, ButtonLabels::none); // four places are the least

    ToolScript tiny;
    EXPECT_FALSE(Cirkel::ShapeClosed(tiny, {{0, 0}, {3, 0}, {3, 3}, {0, 0}}, -1));
}

TEST_F(Curves, aDashIsMadeShorter) {
    TManerDef ditch(ObjectType::Line);
    ditch.Code = 21;
    ditch.Name = QStringLiteral("Dike");
    ditch.LineKind = TManerDef::Dashed;
    ditch.DashLength = float(40 * RivData::UnitMm());
    ditch.GapLength = float(20 * RivData::UnitMm());
    LagraMan::Set()->add(ditch);
    const char* before = "linje 5 0,50 400,50\nlinje 21 0,0 400,0";
    const QString fitted = after(before, "kör linjer 9 21; blå 38,3; blå 38,3; blå 40,0");
    const QString moved = after(before, "kör linjer 9 21; blå 38,3; blå 38,3; pek 30,0; vit 25,0; blå 0,0");
    EXPECT_NE(moved, fitted);
    EXPECT_TRUE(moved.contains("linje 21 0,0 ")) << moved.toStdString();
    EXPECT_TRUE(said.contains("Flytta ett streckslut | Återställ | Flytta ett streckslut | Fastställ"))
        << said.join('\n').toStdString();
    QString down = after(moved, "kör linjer 3 21; grön 60,3; blå 0,0; grön 0,100"); // and when the ditch is moved
    EXPECT_EQ(down.replace(",100", ",0"), moved);
    // It stays so when a stand gives the ditch a node.
    QString beside = after(moved, "kör ytor 0 7; vit 200,0; vit 300,-200; vit 100,-200; blå 0,0");
    EXPECT_TRUE(beside.section('\n', 1, 1).contains(" 200,0 ")) << beside.toStdString();
    EXPECT_EQ(beside.remove(" 200,0").section('\n', 0, 1), moved) << beside.toStdString();
    EXPECT_EQ(after(before, "kör linjer 9 21; blå 38,3; blå 38,3; vit 25,0; röd 0,0"), QString(before));
    after(before, "kör linjer 9 21; blå 38,48");
    EXPECT_TRUE(said.contains("status: Linje saknas")) << said.join('\n').toStdString(); // it has no dashes
}

} // namespace

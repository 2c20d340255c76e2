#include "StoreFixture.h"

#include "maplib/store/LagraYt.h"

namespace {

// Squares of 100 units: one of code 4 with the key A, one of code 5 to the right of it with the key B.
class Areas : public MapTest {
protected:
    void SetUp() override {
        load("yta 4 0,0 100,0 100,100 0,100 0,0 attribut \"A\" ankare 20,20 stil 2,25,0,0,0,0,0\n"
             "yta 5 100,0 200,0 200,100 100,100 100,0 attribut \"B\" ankare 150,50 stil 2,25,0,0,0,0,0\n");
    }
    static void stand(int code) {
        Lagra::SelectCode(Lagra::Areas, code);
        ASSERT_TRUE(Lagra::FirstArea());
    }
    static void cutter(const Nodes& ring) {
        Area area;
        area.rings.emplace_back(ring);
        LagraYt::NoteArea(area);
    }
};

const Nodes rightHalf{{60, -10}, {160, -10}, {160, 110}, {60, 110}, {60, -10}};

} // namespace

TEST_F(Areas, ACutGivesAreasWithTheSameKeyAndALabelInside) {
    cutter(rightHalf);
    stand(4);
    ASSERT_EQ(LagraYt::CutArea(true), 0);
    Lagra::DeleteRing();
    Lagra::SelectCode(Lagra::Areas, 7);
    EXPECT_TRUE(LagraYt::StoreResultAreas());
    EXPECT_FALSE(LagraYt::StoreResultAreas());
    ASSERT_TRUE(Lagra::CurrentArea());
    const Area& part = *Lagra::CurrentArea();
    EXPECT_EQ(part.box(), (Box{60, 0, 100, 100}));
    EXPECT_EQ(part.attributes.front().data[0], 'A');
    EXPECT_TRUE(part.box().contains(part.attributes.front().anchor));
    EXPECT_EQ(Lagra::AreasWithKey("A").size(), 1u);

    EXPECT_TRUE(Lagra::RestoreUndoArea(false, 4)); // the whole area is still to be had
    ASSERT_EQ(LagraYt::CutArea(false), 0);
    EXPECT_TRUE(LagraYt::StoreResultAreas());
    EXPECT_EQ(Lagra::CurrentArea()->box(), (Box{0, 0, 60, 100}));
    EXPECT_EQ(Lagra::CurrentArea()->attributes.front().anchor, (Node{20, 20}));
    EXPECT_EQ(Lagra::CurrentArea()->attributes.front().style[0], 2);

    cutter({{-10, -10}, {110, -10}, {110, 110}, {-10, 110}, {-10, -10}});
    stand(4);
    EXPECT_EQ(LagraYt::CutArea(true), 1);
    stand(5);
    cutter({{300, 0}, {400, 0}, {400, 90}, {300, 0}});
    EXPECT_EQ(LagraYt::CutArea(false), 2);
}

TEST_F(Areas, ACutAreaStillSharesItsNodesWithItsNeighbours) {
    const Node shared{0, 50}; // on a straight side
    Lagra::ClearAll();
    load("yta 4 0,0 100,0 100,100 0,100 0,50 0,0\n");
    cutter(rightHalf);
    stand(4);
    ASSERT_EQ(LagraYt::CutArea(false), 0);
    ASSERT_TRUE(LagraYt::StoreResultAreas());
    const Nodes& ring = Lagra::CurrentArea()->rings.front().nodes;
    EXPECT_NE(std::find(ring.begin(), ring.end(), shared), ring.end());
}

TEST_F(Areas, NeighboursBecomeOneAreaWithTheSavedOnesKey) {
    stand(5);
    Lagra::SaveRestoreArea(true);
    EXPECT_FALSE(LagraYt::MergeWithSavedArea(5, 5)); // with itself
    stand(4);
    ASSERT_TRUE(LagraYt::MergeWithSavedArea(5, 4));
    EXPECT_FALSE(Lagra::CodeHasObjects(2, 4));
    stand(5);
    EXPECT_EQ(Lagra::CurrentArea()->box(), (Box{0, 0, 200, 100}));
    EXPECT_EQ(Lagra::CurrentArea()->attributes.front().data[0], 'B');
    EXPECT_FALSE(Lagra::NextArea());

    Lagra::ClearAll();
    load("yta 5 0,0 10,0 10,10 0,0\nyta 4 300,0 400,0 400,90 300,0\n");
    stand(5);
    Lagra::SaveRestoreArea(true);
    stand(4);
    const QString before = text();
    EXPECT_FALSE(LagraYt::MergeWithSavedArea(5, 4));
    EXPECT_EQ(text(), before);
}

TEST_F(Areas, AHoleMustLieInsideAndHaveAShape) {
    const struct {
        Nodes ring;
        bool stays;
        const char* said;
    } cases[]{{{{10, 10}, {40, 10}, {40, 40}, {10, 10}}, true, ""},
              {{{150, 10}, {180, 10}, {180, 40}, {150, 10}}, false, "Error: Hålet utanför yttre begränsningslinjen."},
              {{{80, 10}, {180, 10}, {180, 40}, {80, 10}}, false, "Error: Hålet utanför yttre begränsningslinjen."},
              {{{10, 10}, {40, 10}, {10, 10}}, false, ""}};
    for (const auto& c : cases) {
        messages.clear();
        stand(4);
        const size_t before = Lagra::CurrentArea()->rings.size();
        Lagra::NewHole(c.ring[0]);
        for (size_t i = 1; i < c.ring.size(); ++i)
            Lagra::AddNode(c.ring[i]);
        EXPECT_EQ(LagraYt::CheckHole(), c.stays);
        EXPECT_EQ(messages.last(), QString::fromUtf8(c.said));
        EXPECT_EQ(Lagra::CurrentArea()->rings.size(), before + c.stays);
    }
}

TEST_F(Areas, RingsThatLieApartBecomeAreasOfTheirOwn) {
    Lagra::ClearAll();
    load("yta 4 0,0 40,0 40,40 0,0 hål 100,0 200,0 200,100 100,0 hål 150,10 190,10 190,50 150,10 attribut \"A\" ankare "
         "180,5\n");
    stand(4);
    EXPECT_EQ(LagraYt::RegroupRings(), 1);
    EXPECT_EQ(Lagra::CurrentArea()->rings.size(), 2u);
    EXPECT_EQ(Lagra::CurrentArea()->box().x0, 100);
    EXPECT_EQ(Lagra::AreasWithKey("A").size(), 2u);
    EXPECT_EQ(Lagra::NextArea(), (Node{0, 0}));
    EXPECT_TRUE(LagraYt::OutsideAllAreas({50, 50}));
    EXPECT_FALSE(LagraYt::OutsideAllAreas({30, 10}));
    EXPECT_EQ(Lagra::CurrentArea()->box().x0, 0);
}

TEST_F(Areas, ALineIsCutIntoLinesInsideAndOutside) {
    cutter(rightHalf);
    Lagra::PutLine(3, Line({{0, 50}, {100, 50}, {100, 60}, {0, 60}}));
    const LineRef line = Lagra::CurrentLineRef();
    const auto [in, out] = LagraYt::LineAgainstAreas(4);
    EXPECT_FALSE(out);
    EXPECT_EQ(Lagra::CurrentLineRef(), line);
    ASSERT_EQ(LagraYt::ClipLineByArea(), 0);
    Lagra::DeleteLine();
    for (const bool inside : {true, false}) {
        Lagra::SelectCode(Lagra::Lines, inside ? 10 : 11);
        while (LagraYt::StoreClippedPieces(inside))
            ;
    }
    LagraYt::FreeClipResults();
    EXPECT_TRUE(text().startsWith("linje 10 60,50 100,50 100,60 60,60\nlinje 11 60,60 0,60\nlinje 11 0,50 60,50\n"))
        << text().toStdString();
    Lagra::PutLine(3, Line({{0, 50}, {10, 50}}));
    EXPECT_EQ(LagraYt::ClipLineByArea(), 2);
}

TEST_F(MapTest, TextsAreWalkedRenamedAndMovedBetweenCodes) {
    load("text 3 \"Ekbacken\" plats \"Ek\" 1,1 1,1 1,1 läge=5 plats \"backen\" 2,2 2,2 2,2 läge=5\n"
         "text 3 \"Sjön\" plats \"Sjön\" 3,3 3,3 3,3 läge=7 böjd längs 1,1 9,9\n");
    LagraTxt::Buffer().code = 3;
    LagraTxt::FindGroupByText("EKBACKEN");
    EXPECT_FALSE(LagraTxt::Buffer().newGroup);
    EXPECT_EQ(LagraTxt::CountPlacements(), 2);
    LagraTxt::SaveRestoreCursor(true);
    ASSERT_TRUE(LagraTxt::NextGroup());
    ASSERT_TRUE(LagraTxt::FirstBendNode());
    EXPECT_EQ(LagraTxt::NextBendNode(), (Node{9, 9}));
    LagraTxt::SetBendNode({8, 8});
    EXPECT_FALSE(LagraTxt::NextBendNode());
    LagraTxt::MoveGroupToCode(7);
    LagraTxt::SaveRestoreCursor(false);
    EXPECT_EQ(LagraTxt::GetGroupText(), "Ekbacken");
    LagraTxt::SetGroupText("Eken");
    LagraTxt::ReplaceGroupText();
    LagraTxt::MoveCodeChain(true, 3, 9);
    LagraTxt::MoveCodeChain(true, 7, 500); // no such code: the texts stay
    LagraTxt::MoveCodeChain(false, 9, 9);
    EXPECT_EQ(text(), "text 7 \"Sjön\" plats \"Sjön\" 3,3 3,3 3,3 läge=7 böjd längs 1,1 8,8\n"
                      "text 9 \"Eken\" plats \"Ek\" 1,1 1,1 1,1 läge=5 plats \"backen\" 2,2 2,2 2,2 läge=5\n");
}

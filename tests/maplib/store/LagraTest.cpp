#include "StoreFixture.h"

#include "maplib/store/LagraEdi.h"
#include "maplib/store/LagraYt.h"
#include "maplib/symbology/LagraMan.h"

#include <QTemporaryDir>
#include <random>

namespace {

QString walk() {
    QString text;
    for (Node p = Lagra::FirstLine(); p; p = Lagra::NextLine())
        text += QStringLiteral("%1,%2 ").arg(p.x).arg(p.y);
    return text;
}

TEST_F(MapTest, ACodeWithoutLinesLeavesNoneCurrent) {
    load("linje 3 1,1 2,2\n");
    Lagra::SelectCode(Lagra::Lines, 3);
    ASSERT_TRUE(Lagra::FirstLine());
    Lagra::SelectCode(Lagra::Lines, 4);
    EXPECT_FALSE(Lagra::FirstLine());
    Lagra::DeleteLine();
    EXPECT_EQ(text(), "linje 3 1,1 2,2\n");
}

TEST_F(MapTest, NewestLineComesFirstAndTheEndKeepsTheLastCurrent) {
    Lagra::SelectCode(Lagra::Lines, 5);
    for (int i : {1, 2, 3})
        Lagra::PutLine(5, Line({{i, 0}, {i, 9}}));
    EXPECT_EQ(walk(), "3,0 2,0 1,0 ");
    EXPECT_EQ(Lagra::FirstNode(), (Node{1, 0}));
    EXPECT_TRUE(Lagra::IsChanged());
}

TEST_F(MapTest, SecondSetIsApartUntilItIsMergedAheadOfTheMap) {
    load("linje 1 1,1 2,2\npunkt 1 1,1\ntext 1 \"A\" plats \"A\" 0,0 0,0 0,0 läge=1\n");
    Lagra::SelectCode(Lagra::Lines, 1);
    {
        const ObjectSetScope second;
        EXPECT_FALSE(Lagra::FirstLine());
        Lagra::PutLine(1, Line({{5, 5}, {6, 6}}));
        LagraTxt::Buffer().code = 1;
        LagraTxt::SetPlacementText("B");
        LagraTxt::NewText();
    }
    EXPECT_EQ(walk(), "5,5 1,1 ");
    EXPECT_EQ(mapStore().texts(1).begin()->placements[0].text, "B");
}

TEST_F(MapTest, OneLineCanBeTakenBackAndReferencesToDeletedOnesReadAsNone) {
    load("linje 1 1,1 2,2\nlinje 1 3,3 4,4\nlinje 1 5,5 6,6\n");
    Lagra::SelectCode(Lagra::Lines, 1);
    Lagra::FirstLine();
    const LineRef gone = Lagra::CurrentLineRef();
    Lagra::DeleteLine();
    EXPECT_EQ(Lagra::ResumeAfterDeletedLine(), (Node{3, 3}));
    Lagra::DeleteLine();
    EXPECT_EQ(mapStore().find(gone), nullptr);
    EXPECT_TRUE(Lagra::RestoreUndoLine(2));
    EXPECT_FALSE(Lagra::RestoreUndoLine(2));
    EXPECT_EQ(text(), "linje 1 5,5 6,6\nlinje 2 3,3 4,4\n");
}

TEST_F(MapTest, RingsLeaveAndComeBack) {
    const QString map =
        "yta 4 0,0 90,0 90,90 0,0 hål 50,10 60,10 60,20 50,10 hål 70,10 80,10 80,20 70,10 attribut \"nyckel\" "
        "ankare 60,50\n";
    load(map);
    EXPECT_EQ(text(), map);
    Lagra::SelectCode(Lagra::Areas, 4);
    Lagra::FirstArea();
    Lagra::NextLine();
    Lagra::DeleteRing();
    EXPECT_EQ(Lagra::ResumeAfterDeletedLine(), (Node{70, 10}));
    Lagra::FirstRing();
    Lagra::DeleteRing();
    EXPECT_EQ(text(), "");
    EXPECT_TRUE(Lagra::UndoBufferFilled(2));
    EXPECT_TRUE(Lagra::RestoreUndoArea(5));
    EXPECT_EQ(text(), "yta 5 0,0 90,0 90,90 0,0 hål 70,10 80,10 80,20 70,10 attribut \"nyckel\" ankare 60,50\n");
}

TEST_F(MapTest, ACursorScopePutsEveryCursorBackWhileItsPlacesFollowTheLine) {
    load("linje 1 0,0 10,0 20,0\nlinje 1 7,7 8,8\npunkt 3 1,1\n");
    Lagra::SelectCode(Lagra::Lines, 1);
    Lagra::FirstLine();
    Lagra::NextNode();
    Lagra::NextNode();
    {
        const CursorScope cursors;
        Lagra::SelectCode(Lagra::Lines, 1);
        Lagra::FirstLine();
        Lagra::NextNode();
        Lagra::InsertMarker({5, 0}, 3, Node::gapMarker);
        Lagra::NextLine();
        LagraPun::SelectCode(3);
        LagraPun::FirstPoint();
    }
    EXPECT_FALSE(Lagra::NextNode()); // it stood on the last one
    EXPECT_FALSE(LagraPun::GetPoint());
}

TEST_F(MapTest, PointsAreWalkedNewestFirstAndTheLastDeletedComesBack) {
    LagraPun::SelectCode(9);
    LagraPun::AddPoint({1, 1});
    LagraPun::AddPoint({2, 2}, {3, 3});
    LagraPun::AddPoint({4, 4});
    LagraPun::FirstPoint();
    LagraPun::DeletePoint();
    EXPECT_EQ(LagraPun::ResumeAfterDeletedPoint().towards, (Node{3, 3}));
    LagraPun::DeletePoint();
    Lagra::SetChanged(false);
    EXPECT_TRUE(LagraPun::RestoreUndoPoint(8));
    EXPECT_TRUE(Lagra::IsChanged());
    EXPECT_EQ(text(), "punkt 8 2,2 mot 3,3\npunkt 9 1,1\n");
}

// ---- finding ----

TEST_F(MapTest, AreasAreFoundByTheirKeyAlsoAfterItHasChanged) {
    load("yta 1 0,0 9,0 9,9 0,0 attribut \"A\"\nyta 5 0,0 9,0 9,9 0,0 attribut \"A\"\nyta 6 0,0 9,0 9,9 0,0 attribut "
         "\"B\"\n");
    EXPECT_EQ(Lagra::AreasWithKey("A").size(), 2u);
    ASSERT_EQ(Lagra::AreasWithKey("B").size(), 1u);
    EXPECT_EQ(Lagra::AreasWithKey("B")[0].code, 6);
    Lagra::SetCurrentArea(Lagra::AreasWithKey("B")[0].area);
    Lagra::ChangeAttributesOfCurrent(ObjectType::Area)->front().setBytes("A");
    Lagra::SetChanged(true);
    EXPECT_EQ(Lagra::AreasWithKey("A").size(), 3u);
}

// However areas come, go and change their colour, the search gives what a walk over the map gives.
TEST_F(MapTest, AreasAreFoundByTheirKeyWhateverHappensToThem) {
    std::mt19937 random(3);
    const auto any = [&](int below) { return int(random() % unsigned(below)); };
    for (int step = 0; step < 2000; ++step) {
        const QByteArray key(1, char('A' + any(6)));
        const auto found = Lagra::AreasWithKey(key);
        std::vector<std::pair<int, Ref<Area>>> walked, searched;
        for (int code = 0; code < 200; ++code)
            for (auto area = mapStore().areas(code).begin(); area != mapStore().areas(code).end(); ++area)
                if (!area->attributes.empty() && area->attributes.front().data[0] == key[0])
                    walked.emplace_back(code, area.ref());
        for (const Lagra::KeyedArea& area : found)
            searched.emplace_back(area.code, area.area);
        ASSERT_EQ(searched, walked) << step;

        const int code = any(20) ? any(5) : MapStore::workArea;
        if (found.empty() || any(4) == 0) {
            Area area;
            area.rings.emplace_back(Nodes{{0, 0}, {9, 0}, {9, 9}, {0, 0}});
            area.attributes.emplace_back().setBytes(key);
            Lagra::PutArea(code, area);
            continue;
        }
        Lagra::SetCurrentArea(found[size_t(any(int(found.size())))].area);
        switch (any(4)) {
        case 0: // another colour
            Lagra::DeleteRing();
            Lagra::RestoreUndoArea(code);
            break;
        case 1:
            Lagra::PutArea(code, Area(*Lagra::CurrentArea()));
            break;
        case 2:
            Lagra::DeleteRing();
            break;
        case 3:
            Lagra::ChangeAttributesOfCurrent(ObjectType::Area)->front().setBytes(QByteArray(1, char('A' + any(6))));
            Lagra::SetChanged(true);
        }
    }
}

TEST_F(MapTest, ObjectsUnderWorkAreNoChangeOfTheMap) {
    load("linje 1 0,0 9,0\n");
    const auto changes = [](int line, int area) {
        Lagra::SetChanged(false);
        Lagra::PutLine(line, Line({{0, 0}, {9, 0}, {9, 9}}));
        Lagra::FirstNode();
        Lagra::InsertMarker({5, 0}, 3, Node::gapMarker);
        Lagra::DeleteLine();
        Area mask;
        mask.rings.emplace_back(Nodes{{0, 0}, {9, 0}, {9, 9}, {0, 0}});
        Lagra::PutArea(area, mask);
        Lagra::FirstRing();
        Lagra::DeleteRing();
        return Lagra::IsChanged();
    };
    EXPECT_FALSE(changes(MapStore::workLine, MapStore::workArea));
    EXPECT_TRUE(changes(1, MapStore::workArea));
    EXPECT_TRUE(changes(MapStore::workLine, 1));
}

TEST_F(MapTest, CodesWithoutADefinitionCanBePicked) {
    TManerDef known(ObjectType::Line);
    known.Code = 3;
    known.LayerClass = 5;
    LagraMan::Set()->add(known);
    LagraMan::RebuildLevelTables(*LagraMan::Set());
    load("linje 7 0,0 1000,0\n");
    Lagra::SelectCode(Lagra::Lines, 3);
    EXPECT_EQ(Lagra::FindLineAt({500, 3}, 0, 20, 399), 7);
}

TEST_F(MapTest, PickingTakesTheNearestLineAndStepsOnAtTheSamePlace) {
    load("linje 1 0,0 1000,0\nlinje 2 0,8 1000,8\nlinje 3 0,400 1000,400\n");
    RivData::DrawOptions().searchScope = 0;
    Lagra::SelectCode(Lagra::Lines, 3);
    EXPECT_EQ(Lagra::FindLineAt({500, 3}, 0, 20, 399), 1);
    EXPECT_EQ(Lagra::FindLineAt({500, 200}, 0, 20, 399), Node::none);
    Lagra::SetSearchMode(true);
    QList<int> hits;
    for (int i = 0; i < 4; ++i)
        hits << Lagra::FindLineAt({500, 3}, 0, 20, 399);
    EXPECT_EQ(hits, (QList<int>{1, 2, Node::none, 1}));
    RivData::map().selection.codes[1][1] = false; // a hidden code is not found
    Lagra::SetSearchMode(false);
    EXPECT_EQ(Lagra::FindLineAt({500, 3}, 0, 20, 399), 2);
}

TEST_F(MapTest, ClicksAtOnePlaceStepThroughPointsAndAreas) {
    load("punkt 1 5,5\npunkt 2 5,5\n"
         "yta 1 0,0 9,0 9,9 0,9 0,0\nyta 2 0,0 9,0 9,9 0,9 0,0\nyta 3 0,0 9,0 9,9 0,9 0,0\n");
    RivData::DrawOptions().searchScope = 0;
    LagraPun::SetCycling(true);
    QList<int> points, areas;
    for (int i = 0; i < 4; ++i)
        points << LagraPun::FindPointAt({5, 5}, 0, 199).code;
    EXPECT_EQ(points, (QList<int>{1, 2, Node::none, 1}));
    for (int i = 0; i < 5; ++i)
        areas << LagraYt::FindAreaAtPoint(i == 0, {5, 5});
    EXPECT_EQ(areas, (QList<int>{1, 2, 3, 2, 3}));
}

TEST_F(MapTest, ALineAndABoundaryAtOnePlaceArePickedInTurn) {
    load("linje 5 0,0 100,0\nyta 7 0,0 100,0 100,100 0,0 hål 70,20 80,20 80,30 70,20\n");
    QSet<int> found;
    for (int i = 0; i < 4; ++i)
        found << Lagra::FindObjectAt(1, {50, 2});
    EXPECT_EQ(found, (QSet<int>{5, 1007}));
    EXPECT_EQ(Lagra::FindObjectAt(2, {75, 21}), 1007);
    EXPECT_EQ(Lagra::CurrentLine()->nodes.front(), (Node{70, 20}));
    EXPECT_EQ(Lagra::FindObjectAt(9, {50, 2}), Node::none);
    Lagra::SelectCode(Lagra::Areas, 3);
    EXPECT_EQ(Lagra::FindAreaRingAt({50, 2}), 7);
    RivData::DrawOptions().searchScope = 2; // the current code alone
    EXPECT_EQ(Lagra::FindAreaRingAt({50, 2}), Node::none);
    RivData::DrawOptions().searchScope = 1;
}

TEST_F(MapTest, AnEndIsConnectedToTheLineItNearlyReaches) {
    load("linje 1 0,0 95,0\nlinje 1 100,-50 100,50\n");
    Lagra::SelectCode(Lagra::Lines, 1);
    Lagra::FirstLine();
    EXPECT_EQ(Lagra::ConnectedEnd(0, {95, 0}), (Nodes{{0, 0}, {100, 0}}));
    EXPECT_EQ(Lagra::ConnectedEnd(0, {50, 0}), Nodes());
}

// ---- texts ----

TEST_F(MapTest, ASecondTextJoinsItsGroupAndTheLastPlacementTakesItAway) {
    LagraTxt::Buffer().code = 7;
    LagraTxt::SetGroupText("Ekbacken");
    LagraTxt::Buffer().placement.style = LetterStyle{3, 25};
    for (const char* text : {"Ek", "Åsen"}) {
        LagraTxt::SetPlacementText(text);
        LagraTxt::NewText();
    }
    ASSERT_TRUE(LagraTxt::FirstGroup());
    EXPECT_EQ(LagraTxt::CountPlacements(), 2);
    EXPECT_EQ(LagraTxt::GetPlacementText(), "Åsen");
    EXPECT_EQ(LagraTxt::Buffer().placement.style, (LetterStyle{3, 25}));
    LagraTxt::DeletePlacement();
    EXPECT_TRUE(LagraTxt::ResumeAfterDeletedPlacement());
    EXPECT_EQ(LagraTxt::GetPlacementText(), "Ek");
    EXPECT_TRUE(LagraTxt::RestoreUndoText(7, 3));
    EXPECT_EQ(LagraTxt::CountPlacements(), 2);
    LagraTxt::DeletePlacement();
    LagraTxt::FirstPlacement();
    LagraTxt::DeletePlacement();
    EXPECT_FALSE(LagraTxt::FirstGroup());
    EXPECT_TRUE(LagraTxt::Buffer().newGroup);
    EXPECT_TRUE(LagraTxt::RestoreUndoText(8, 3));
    EXPECT_EQ(text(), "text 8 \"Ekbacken\" plats \"Ek\" 0,0 0,0 0,0 läge=1 egen=3,25\n");
}

TEST_F(MapTest, LetterWidthsOfAnOlderFileAreReorderedAndADamagedOneChangesNothing) {
    const QTemporaryDir folder;
    ByteWriter file;
    file.i16(1);
    for (int font = 0; font < 10; ++font) {
        file.zeros(16);
        for (int style = 0; style < 4; ++style) {
            file.bytes(QByteArray("Liberation Sans").leftJustified(41, '\0'));
            for (int c = 0; c < 256; ++c)
                file.i16(font * 1000 + c);
        }
        file.zeros(18);
    }
    file.zeros(10); // ten names without letters
    const QString name = folder.filePath("BOKSTBRE.TAB");
    ASSERT_TRUE(Files::writeAll(name, file.data()));
    EXPECT_FALSE(LagraTxt::LoadLetterWidths({}, {}));
    ASSERT_TRUE(LagraTxt::LoadLetterWidths("/nowhere", folder.path()));
    const auto& plain = LagraTxt::Widths().fonts[2][0];
    EXPECT_EQ(plain.faceName, "Liberation Sans");
    EXPECT_EQ(plain.widths['A'], 2065);
    EXPECT_EQ(plain.widths[0xc5], 2000 + 0x8f); // Å
    EXPECT_EQ(LagraTxt::Widths().fontNames[0], "Arial");

    ASSERT_TRUE(Files::writeAll(folder.filePath("BOKSTBR2.TAB"), QByteArrayView(file.data()).first(9000)));
    EXPECT_FALSE(LagraTxt::LoadLetterWidths(folder.path(), {}));
    EXPECT_EQ(LagraTxt::Widths().fonts[2][0].widths['A'], 2065);
}

} // namespace

#include "StoreFixture.h"

#include "maplib/store/MapSearch.h"
#include "maplib/symbology/LagraMan.h"

#include <QTemporaryDir>
#include <random>

namespace {

TEST_F(MapTest, SecondSetIsApartUntilItIsMergedAheadOfTheMap) {
    load("linje 1 1,1 2,2\npunkt 1 1,1\ntext 1 \"A\" plats \"A\" 0,0 0,0 0,0 läge=1\n");
    {
        const ObjectSetScope second;
        EXPECT_TRUE(mapStore().lines(1).empty());
        addObject(1, Line({{5, 5}, {6, 6}}));
        TextPlacement text;
        text.text = "B";
        addObject(ObjectType::Text, 1, {{}, {text}, {}});
    }
    const auto lines = mapStore().lines(1);
    EXPECT_EQ(lines.begin()->nodes.front(), (Node{5, 5}));
    EXPECT_EQ(std::distance(lines.begin(), lines.end()), 2);
    EXPECT_EQ(mapStore().texts(1).begin()->placements[0].text, "B");
}

// ---- finding ----

TEST_F(MapTest, AreasAreFoundByTheirKeyAlsoAfterItHasChanged) {
    load("yta 1 0,0 9,0 9,9 0,0 attribut \"A\"\nyta 5 0,0 9,0 9,9 0,0 attribut \"A\"\nyta 6 0,0 9,0 9,9 0,0 attribut "
         "\"B\"\n");
    EXPECT_EQ(mapStore().areasWithKey("A").size(), 2u);
    ASSERT_EQ(mapStore().areasWithKey("B").size(), 1u);
    EXPECT_EQ(mapStore().areasWithKey("B")[0].code, 6);
    MapEdit edit;
    edit.change(mapStore().areasWithKey("B")[0].area)->attributes.front().setBytes("A");
    edit.commit();
    EXPECT_EQ(mapStore().areasWithKey("A").size(), 3u);
}

// However areas come, go and change their colour, the search gives what a walk over the map gives.
TEST_F(MapTest, AreasAreFoundByTheirKeyWhateverHappensToThem) {
    std::mt19937 random(3);
    const auto any = [&](int below) { return int(random() % unsigned(below)); };
    for (int step = 0; step < 2000; ++step) {
        const QByteArray key(1, char('A' + any(6)));
        const auto found = mapStore().areasWithKey(key);
        std::vector<std::pair<int, Ref<Area>>> walked, searched;
        for (int code = 0; code < 200; ++code)
            for (auto area = mapStore().areas(code).begin(); area != mapStore().areas(code).end(); ++area)
                if (!area->attributes.empty() && area->attributes.front().data[0] == key[0])
                    walked.emplace_back(code, area.ref());
        for (const KeyedArea& area : found)
            searched.emplace_back(area.code, area.area);
        ASSERT_EQ(searched, walked) << step;

        const int code = any(5);
        if (found.empty() || any(4) == 0) {
            Area area;
            area.rings.emplace_back(Nodes{{0, 0}, {9, 0}, {9, 9}, {0, 0}});
            area.attributes.emplace_back().setBytes(key);
            addObject(code, area);
            continue;
        }
        const KeyedArea one = found[size_t(any(int(found.size())))];
        MapEdit edit;
        switch (any(3)) {
        case 0: // another colour
            edit.move(one.area, code);
            break;
        case 1:
            edit.remove(one.area);
            break;
        case 2:
            edit.change(one.area)->attributes.front().setBytes(QByteArray(1, char('A' + any(6))));
        }
        edit.commit();
    }
}

TEST_F(MapTest, CodesWithoutADefinitionCanBePicked) {
    TManerDef known(ObjectType::Line);
    known.Code = 3;
    known.LayerClass = 5;
    LagraMan::Set()->add(known);
    LagraMan::RebuildLevelTables(*LagraMan::Set());
    load("linje 7 0,0 1000,0\n");
    EXPECT_EQ(MapSearch::lineAt({500, 3}, {.chosen = 3}).code, 7);
}

TEST_F(MapTest, PickingTakesTheNearestLineAndStepsOnAtTheSamePlace) {
    load("linje 1 0,0 1000,0\nlinje 2 0,8 1000,8\nlinje 3 0,400 1000,400\n");
    RivData::DrawOptions().searchScope = 0;
    const MapSearch::NearLine near{.chosen = 3};
    EXPECT_EQ(MapSearch::lineAt({500, 3}, near).code, 1);
    EXPECT_FALSE(MapSearch::lineAt({500, 200}, near));
    MapSearch::LineSteps steps;
    QList<int> hits;
    for (int i = 0; i < 4; ++i)
        hits << MapSearch::lineAt({500, 3}, near, &steps).code;
    EXPECT_EQ(hits, (QList<int>{1, 2, -1, 1}));
    RivData::map().selection.codes[1][1] = false; // a hidden code is not found
    EXPECT_EQ(MapSearch::lineAt({500, 3}, near).code, 2);
}

TEST_F(MapTest, ClicksAtOnePlaceStepThroughPointsTextsAndAreas) {
    load("punkt 1 5,5\npunkt 2 5,5\n"
         "yta 0 0,0 9,0 9,9 0,9 0,0 attribut \"1\" stil 32,0,0,0,0,0,0\n" // a theme's pattern
         "yta 1 0,0 9,0 9,9 0,9 0,0\nyta 2 0,0 9,0 9,9 0,9 0,0\nyta 3 0,0 9,0 9,9 0,9 0,0\n"
         "text 3 \"A\" plats \"A\" 5,5 5,5 5,5 plats \"B\" 6,5 6,5 6,5\n");
    RivData::DrawOptions().searchScope = 0;
    MapSearch::PointSteps pointSteps;
    MapSearch::AreaSteps areaSteps;
    MapSearch::TextSteps textSteps;
    QList<int> points, areas;
    QStringList texts;
    for (int i = 0; i < 4; ++i)
        points << MapSearch::pointAt({5, 5}, 0, &pointSteps).code;
    EXPECT_EQ(points, (QList<int>{1, 2, -1, 1}));
    for (int i = 0; i < 5; ++i)
        areas << MapSearch::areaAround({5, 5}, &areaSteps).code;
    EXPECT_EQ(areas, (QList<int>{1, 2, 3, 2, 3}));
    EXPECT_EQ(MapSearch::ringAt({0, 5}, {}).code, 1);
    for (int i = 0; i < 3; ++i)
        if (const auto found = MapSearch::textAt({5, 5}, ObjectType::Text, &textSteps))
            texts << mapStore().find(found.text)->text;
    EXPECT_EQ(texts, (QStringList{"A", "B"}));
    load("yta 0 0,0 9,0 9,9 0,9 0,0 attribut \"1\" stil 32,0,0,0,0,0,0\nyta 1 0,0 9,0 9,9 0,9 0,0\n");
    areaSteps = {};
    MapSearch::LineSteps ringSteps;
    areas.clear();
    for (int i = 0; i < 2; ++i)
        areas << MapSearch::areaAround({5, 5}, &areaSteps).code << MapSearch::ringAt({0, 5}, {}, &ringSteps).code;
    EXPECT_EQ(areas, (QList<int>{1, 1, -1, -1})) << "another click at a stand is not for its pattern";
    load("yta 0 20,0 29,0 29,9 20,9 20,0 attribut \"1\" stil 32,0,0,0,0,0,0\n"); // one that lies alone
    EXPECT_EQ(MapSearch::areaAround({25, 5}).code, 0);
}

TEST_F(MapTest, ALineAndABoundaryAtOnePlaceArePickedInTurn) {
    load("linje 5 0,0 100,0\nyta 7 0,0 100,0 100,100 0,0 hål 70,20 80,20 80,30 70,20\n");
    MapSearch::LineSteps steps;
    QStringList found;
    for (int i = 0; i < 2; ++i) {
        const auto line = MapSearch::lineOrRingAt({50, 2}, {}, 0, &steps);
        found << (line.area() ? "yta" : "linje") + QString::number(line.code);
    }
    found.sort();
    EXPECT_EQ(found, (QStringList{"linje5", "yta7"}));
    const MapSearch::NearLine near{.chosen = 3, .step = 10};
    const auto hole = MapSearch::ringAt({75, 21}, near);
    EXPECT_EQ(hole.code, 7);
    EXPECT_EQ(mapStore().find(hole.line)->nodes.front(), (Node{70, 20}));
    RivData::DrawOptions().searchScope = 2; // the chosen code alone
    EXPECT_FALSE(MapSearch::ringAt({50, 2}, near));
    RivData::DrawOptions().searchScope = 1;
}

TEST_F(MapTest, AnEndIsConnectedToTheLineItNearlyReaches) {
    load("linje 1 0,0 95,0\nlinje 1 100,-50 100,50\n");
    const Ref<Line> line = mapStore().lines(1).begin().ref();
    EXPECT_EQ(MapSearch::connectedEnd(line, 1, 0, {95, 0}), (Nodes{{0, 0}, {100, 0}}));
    EXPECT_EQ(MapSearch::connectedEnd(line, 1, 0, {50, 0}), Nodes());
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

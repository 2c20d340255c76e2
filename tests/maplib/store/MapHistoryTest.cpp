#include "StoreFixture.h"

#include "maplib/store/MapHistory.h"
#include "maplib/store/SheetFile.h"

#include <QTemporaryDir>
#include <random>

namespace {

class History : public MapTest {
protected:
    void SetUp() override { mapHistory().begin(); }
    static QByteArray bytes() {
        ByteWriter file;
        LagraFil::WriteKar(file, false);
        return file.data();
    }
    static LineRef line(int code, int at) { return {addObject(code, Line({{at, 0}, {at, 9}})), {}, 0}; }
};

// One of the many ways in which the map is changed, tools, windows and imports alike.
void change(std::mt19937& random) {
    const auto any = [&](int below) { return int(random() % unsigned(below)); };
    const auto one = [&](const auto& objects) {
        return objects.empty() ? typename std::decay_t<decltype(objects)>::value_type()
                               : objects[random() % objects.size()];
    };
    const int code = any(4);
    MapEdit edit;
    switch (any(12)) {
    case 0:
        addObject(code, Line({{any(99), 0}, {any(99), 9}, {0, Node::gapMarker}, {any(99), 20}}));
        return;
    case 1: {
        Area area;
        area.rings.emplace_back(Nodes{{0, 0}, {any(90) + 9, 0}, {9, 9}, {0, 0}});
        area.rings.emplace_back(Nodes{{1, 1}, {2, 1}, {2, 2}, {1, 1}});
        area.attributes.emplace_back().setBytes(QByteArray(1, char('A' + any(5))));
        addObject(code, std::move(area));
        return;
    }
    case 2:
        addObject(code, PointObject{{any(99), any(99)}, {}, {}});
        return;
    case 3: {
        TextPlacement text;
        text.text = QString::number(any(99));
        addObject(any(2) ? ObjectType::Text : ObjectType::Symbol, code, {{}, {text}, {}});
        return;
    }
    case 4:
        edit.remove(one(edit.lines(code)));
        break;
    case 5:
        if (const Ref<Area> area = one(edit.areas(code)); area && any(2)) {
            Area whole = *edit.find(area);
            whole.rings.resize(1); // the hole alone
            edit.replace(area, std::move(whole));
        } else {
            edit.remove(area);
        }
        break;
    case 6:
        for (const KeyedArea& area : mapStore().areasWithKey(QByteArray(1, char('A' + any(5)))))
            edit.move(area.area, code);
        break;
    case 7:
        if (Area* area = edit.change(one(edit.areas(code))))
            area->attributes.front().setBytes("B");
        break;
    case 8:
        if (PointObject* point = edit.change(one(edit.points(code))))
            point->at = {any(99), 1};
        break;
    case 9:
        if (const Ref<TextGroup> text = one(edit.objects<TextGroup>(ObjectType::Text, code)))
            any(2) ? edit.remove(text) : edit.move(text, any(4));
        break;
    case 10:
        edit.replace(one(edit.lines(code)), Line({{1, 1}, {any(9) + 2, 2}}));
        break;
    default:
        const ObjectSetScope imported;
        addObject(code, Line({{any(99), 3}, {4, 4}}));
        return;
    }
    edit.commit();
}

} // namespace

TEST_F(History, EveryStepIsTakenBackToTheLastByteAndDoneAgain) {
    std::mt19937 random(5);
    for (int round = 0; round < 20; ++round) {
        mapHistory().begin();
        std::vector<QByteArray> states{bytes()};
        while (states.size() < 45) {
            for (int changes = int(random() % 4); changes >= 0; --changes)
                change(random);
            const QByteArray now = bytes();
            if (mapHistory().settle())
                states.push_back(now);
            else
                ASSERT_EQ(now, states.back());
        }
        for (size_t i = states.size() - 1; i-- > 0;) {
            ASSERT_TRUE(mapHistory().undo());
            ASSERT_EQ(bytes(), states[i]) << round << ' ' << i;
        }
        EXPECT_FALSE(mapHistory().undo());
        for (size_t i = 1; i < states.size(); ++i) {
            ASSERT_TRUE(mapHistory().redo());
            ASSERT_EQ(bytes(), states[i]) << round << ' ' << i;
        }
        EXPECT_FALSE(mapHistory().redo());
        for (int back = int(random() % 30); back > 0; --back) // where the next round goes on
            mapHistory().undo();
    }
}

TEST_F(History, WhatBelongsTogetherIsOneStep) {
    {
        const MapStep whole;
        line(1, 10);
        EXPECT_FALSE(mapHistory().settle()); // the map is at rest, but the command is not over
        const MapStep part;
        line(2, 20);
    }
    line(3, 30);
    EXPECT_TRUE(mapHistory().settle());
    const quint64 step = mapHistory().lastStep();
    line(3, 40);
    EXPECT_TRUE(mapHistory().settle(true)); // it goes on
    EXPECT_EQ(mapHistory().lastStep(), step);
    EXPECT_EQ(mapHistory().undo(), (Box{30, 0, 40, 9})); // where it is drawn anew
    EXPECT_EQ(text(), "linje 1 10,0 10,9\nlinje 2 20,0 20,9\n");
    mapHistory().undo();
    EXPECT_EQ(text(), "");
    line(4, 50); // what was taken back is gone for good
    EXPECT_FALSE(mapHistory().redo());
    EXPECT_EQ(text(), "linje 4 50,0 50,9\n");
}

TEST_F(History, ReferencesComeBackWithTheirObjectAndNeverMeanAnother) {
    const LineRef first = line(1, 10);
    mapHistory().settle();
    MapEdit edit;
    edit.remove(first.line);
    edit.commit();
    const LineRef second = line(1, 20);
    mapHistory().undo();
    ASSERT_TRUE(mapStore().find(first));
    EXPECT_EQ(mapStore().find(first)->nodes.front(), (Node{10, 0}));
    EXPECT_FALSE(mapStore().find(second));
    line(1, 30);
    EXPECT_FALSE(mapStore().find(second));
}

TEST_F(History, ASheetThatIsReadAgainKeepsItsSteps) {
    const QTemporaryDir folder;
    const QString file = folder.filePath("SKOG0101.KAR");
    RivData::map().fileActive = true;
    sheetFile().setPath(file);
    const auto readAgain = [] {
        mapStore().clear();
        mapHistory().begin();
        ASSERT_EQ(LagraFil::LoadMap(), LagraFil::LoadResult::Loaded);
    };
    line(1, 10);
    line(1, 20);
    mapHistory().settle();
    ASSERT_TRUE(LagraFil::SaveMap());
    const QByteArray saved = bytes();
    auto aside = mapHistory().aside();
    readAgain();
    mapHistory().back(*aside);
    EXPECT_EQ(bytes(), saved);
    EXPECT_FALSE(mapStore().changed);

    // Another program has written it meanwhile: one step more.
    aside = mapHistory().aside();
    readAgain();
    line(7, 70);
    ASSERT_TRUE(LagraFil::SaveMap());
    readAgain();
    mapHistory().back(*aside);
    EXPECT_TRUE(text().contains("linje 7"));
    mapHistory().undo();
    EXPECT_EQ(bytes(), saved);
    mapHistory().undo();
    EXPECT_EQ(text(), "");
}

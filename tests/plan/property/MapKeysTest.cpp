#include "plan/data/property/MapKeys.h"

#include "maplib/definitions/SheetIndex.h"
#include "maplib/state/RivData.h"
#include "maplib/store/KarText.h"
#include "plan/data/property/StandRows.h"
#include "plan/data/property/Stands.h"
#include "tests/plan/property/PropertyFixture.h"

// Two sheets with an area each, of the stands 5/1 and 5/2.
class MapKeysTest : public PropertyTest {
protected:
    void SetUp() override {
        PropertyTest::SetUp();
        MapState state;
        SheetIndex::setDefaults(state);
        state.sheet(1, 2) = state.sheet(1, 1);
        ASSERT_TRUE(Files::writeAll(file("Lill0000"), SheetIndex::write(state)));
        for (const char* number : {"1", "2"}) {
            ASSERT_TRUE(InfogaAvd({"5", number}, plan()));
            MapContents map;
            QString error;
            ASSERT_TRUE(KarText::toMap(QStringLiteral("karta attribut\nyta 106 0,0 90,0 90,90 0,0 attribut \"%1\" "
                                                      "ankare 50,40\n")
                                           .arg(HelaNyckel(plan())),
                                       map, error))
                << error.toStdString();
            ByteWriter bytes;
            KarFile::write(bytes, map);
            ASSERT_TRUE(Files::writeAll(file(QStringLiteral("Lill010%1.KAR").arg(number)), bytes.data()));
        }
    }
    QString file(const QString& name) { return home->filePath("Lillskog/" + name); }
    StandKey key(const char* number) { return keyOf({"5", number}, plan()); }
    // The stand numbers of the areas, sheet by sheet.
    QString onMap() {
        QString numbers;
        for (const MapKeys::Area& area : MapKeys::areas(plan().project()))
            numbers += area.key.part(StandKey::AVDNR) + ' ';
        return numbers.trimmed();
    }
};

TEST_F(MapKeysTest, AreasFollowStandsThatChangePlaces) {
    EXPECT_EQ(onMap(), "1 2");
    ASSERT_TRUE(BytNycklar({{key("1"), key("2")}, {key("2"), key("1")}}, plan()));
    EXPECT_EQ(onMap(), "2 1");
    ASSERT_TRUE(BytNycklar({{key("1"), key("7")}}, plan()));
    EXPECT_EQ(onMap(), "2 7");
    EXPECT_FALSE(QFile::exists(file("KARTNYCK.btr")) || QFile::exists(file("Lill0101.$AR")));
    EXPECT_EQ(says.said(), QStringList());
}

TEST_F(MapKeysTest, AreasOfADeletedStandDoNotGoToTheOneThatGetsItsNumber) {
    ASSERT_TRUE(RaderaBestand({key("2").text()}, plan()));
    ASSERT_TRUE(BytNycklar({{key("1"), key("2")}}, plan())) << says.last().toStdString();
    EXPECT_EQ(onMap(), "2");
}

TEST_F(MapKeysTest, ASheetThatSomebodyHoldsStopsTheChangeBeforeItBegins) {
    ASSERT_TRUE(Files::writeAll(file("Lill0102.$AR"), "Kalle\r\nkontoret\r\n17\r\n"));
    QString window; // of this program's map
    MapKeys::setWindow({[&] { return window += "released ", true; }, [&] { window += "reads again"; }});
    EXPECT_FALSE(BytNycklar({{key("1"), key("8")}, {key("2"), key("9")}}, plan()));
    MapKeys::setWindow({});
    EXPECT_EQ(window, "released reads again");
    EXPECT_TRUE(says.last().contains("Kalle på datorn kontoret")) << says.last().toStdString();
    EXPECT_TRUE(FindHelaNyckel(key("1").text(), plan()));
    EXPECT_EQ(onMap(), "1 2");
}

// As after a program that died between two sheets: the first one is not changed again.
TEST_F(MapKeysTest, WhatWasNotCarriedOutIsDoneWhenThePropertyIsOpened) {
    ASSERT_TRUE(QDir().mkpath(file("Lill0102.KA$"))); // where the second sheet would be written
    ASSERT_TRUE(BytNycklar({{key("1"), key("2")}, {key("2"), key("1")}}, plan()));
    EXPECT_TRUE(says.last().contains("nästa gång fastigheten öppnas")) << says.last().toStdString();
    EXPECT_EQ(onMap(), "2 2");
    ASSERT_TRUE(QDir().rmdir(file("Lill0102.KA$")));
    ASSERT_TRUE(open());
    EXPECT_EQ(onMap(), "2 1");
    EXPECT_FALSE(QFile::exists(file("KARTNYCK.btr")));
}

TEST_F(MapKeysTest, ACopyUnderAnotherNameHasItsMap) {
    ASSERT_TRUE(Files::copyInto(home->filePath("Lillskog"), home->filePath("Kopia av Lillskog")));
    ASSERT_TRUE(plan().OppnaAllaReg(home->path(), "Kopia av Lillskog", "2024"));
    EXPECT_EQ(onMap(), "1 2");
}

// As when the program died before it had put the handheld's sheets in place.
TEST_F(MapKeysTest, WhatACallerWasToCarryOutIsDoneWhenThePropertyIsOpened) {
    const std::vector<KeyChange> changes{{key("1"), key("7")}};
    {
        StandRows rows(plan());
        rows.rename(changes, StandRows::Map::StaysAsItIs);
        EXPECT_NE(rows.commit(changes), nullptr);
    }
    EXPECT_EQ(onMap(), "1 2");
    ASSERT_TRUE(open());
    EXPECT_EQ(onMap(), "7 2");
}

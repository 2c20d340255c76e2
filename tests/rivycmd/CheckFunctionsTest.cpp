// Check functions on small maps.
#include "rivycmd/check/CheckSheet.h"
#include "tests/maplib/store/StoreFixture.h"

namespace {

class CheckFunctionsOnMap : public MapTest {
protected:
    void SetUp() override { RivData::SelectAll(); }
    static void onlySelect(ObjectType type, std::initializer_list<int> codes) {
        RivData::map().selection.setAll(false);
        for (int code : codes)
            RivData::map().selection.codes[std::size_t(type)][std::size_t(code)] = true;
    }
    int run(void (*function)(CheckSheet&)) {
        counters = {};
        CheckSheet sheet(para, counters, orders);
        function(sheet);
        EXPECT_EQ(sheet.error, QString());
        int count = 0;
        for (const auto& type : counters)
            for (const CodeCount& code : type)
                count += code.count;
        return count;
    }
    CheckParameters para;
    CheckCounters counters{};
    CodeOrders orders;
};

const char everything[] =
    "linje 3 0,0 100,0\nlinje 3 0,0 300,0\nlinje 4 0,9 9,9\npunkt 5 1,1\npunkt 6 2,2\n"
    "yta 7 0,0 100,0 100,100 0,100 0,0\ntext 8 \"A\" plats \"A\" 0,0 0,0 0,0 läge=1 plats \"B\" 1,1 1,1 1,1 läge=1\n"
    "symbol 9 \"\" plats \"12\" 0,0 0,0 0,0 läge=5\n";

} // namespace

TEST_F(CheckFunctionsOnMap, CountSelectedObjectsAndTheirSizes) {
    load(everything);
    RivData::map().unitGround = 2;
    para.lengths = true;
    EXPECT_EQ(run(CheckFunctions::countObjects), 9);
    EXPECT_DOUBLE_EQ(counters[1][3].size, 800);
    EXPECT_NEAR(counters[2][7].size, 4, 0.05);
    onlySelect(ObjectType::Text, {8});
    EXPECT_EQ(run(CheckFunctions::countObjects), 2);
    EXPECT_FALSE(Lagra::IsChanged());
}

TEST_F(CheckFunctionsOnMap, RemoveWhatIsNotSelected) {
    load(everything);
    onlySelect(ObjectType::Line, {4});
    RivData::map().unitMm = 0.05;
    para.limits.length = 5; // 100 units
    EXPECT_EQ(run(CheckFunctions::removeUnselected), 7);
    EXPECT_EQ(text(), "linje 3 0,0 300,0\nlinje 4 0,9 9,9\n");
    para.limits = {};
    run(CheckFunctions::removeUnselected);
    EXPECT_EQ(text(), "linje 4 0,9 9,9\n");
}

TEST_F(CheckFunctionsOnMap, RecodeMovesEachObjectOnce) {
    load("linje 1 0,0 1,0\nlinje 1 0,0 99,0\nlinje 2 0,0 2,0\nlinje 3 0,0 3,0\npunkt 1 1,1\npunkt 2 2,2\n");
    orders.of(ObjectType::Line, 1).target = 2;
    orders.of(ObjectType::Line, 2).target = 3;
    orders.of(ObjectType::Line, 3).target = -1;
    orders.of(ObjectType::Point, 1).target = 9;
    RivData::map().unitMm = 1;
    para.limits.length = 50;
    run(CheckFunctions::recode);
    EXPECT_EQ(text(), "linje 1 0,0 99,0\nlinje 2 0,0 1,0\nlinje 3 0,0 2,0\npunkt 2 2,2\npunkt 9 1,1\n");
    EXPECT_TRUE(Lagra::IsChanged());
}

TEST_F(CheckFunctionsOnMap, DuplicatesGoOnce) {
    load("linje 1 0,0 9,0 9,9\nlinje 1 9,9 9,0 0,0\nlinje 1 9,0 9,9\nlinje 2 0,0 9,0\nlinje 2 5,5 6,6\n"
         "punkt 3 1,1\npunkt 3 1,1\npunkt 4 1,1\n"
         "yta 5 0,0 9,0 9,9 0,0\nyta 5 0,0 9,0 9,9 0,0\n"
         "text 6 \"A\" plats \"A\" 0,0 0,0 0,0 läge=1\ntext 6 \"A\" plats \"A\" 0,0 0,0 0,0 läge=1\n"
         "text 6 \"A\" plats \"A\" 1,0 1,0 1,0 läge=1\n");
    EXPECT_EQ(run(CheckFunctions::removeDuplicates), 5);
    EXPECT_EQ(text().count(u'\n'), 8);
    para.duplicatesAmongAll = true;
    EXPECT_EQ(run(CheckFunctions::removeDuplicates), 1);
    EXPECT_FALSE(text().contains(QStringLiteral("linje 2 0,0 9,0")));
}

TEST_F(CheckFunctionsOnMap, FilteredAreasThatShrinkToNothingGo) {
    load("linje 1 0,0 50,0 100,0 100,100\nyta 2 0,0 100,0 100,100 0,100 0,0 hål 10,10 20,10 20,10 10,10\n"
         "yta 3 0,0 50,0 100,0 0,0\n");
    run(CheckFunctions::filterLines);
    EXPECT_EQ(text(), "linje 1 0,0 100,0 100,100\nyta 2 0,0 100,0 100,100 0,100 0,0\n");
    EXPECT_EQ(counters[1][1].count, 4);
    EXPECT_EQ(counters[1][1].second, 3);
}

TEST_F(CheckFunctionsOnMap, LinesThatMeetAreJoined) {
    load("linje 1 1000,1000 1100,1000\nlinje 1 1101,1000 1200,1000\nlinje 2 1200,1000 1300,1000\n");
    RivData::map().unitGround = 0.5;
    para.join.connect = true;
    EXPECT_EQ(run(CheckFunctions::joinLines), 1);
    EXPECT_EQ(mapStore().lines(1).begin()->nodes.size(), 4u);
}

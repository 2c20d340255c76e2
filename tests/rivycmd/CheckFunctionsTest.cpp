// Check functions on small maps.
#include "maplib/project/ProjUtil.h"
#include "maplib/symbology/LagraMan.h"
#include "platform/base/Text.h"
#include "rivycmd/check/AdvancedSelection.h"
#include "rivycmd/check/CheckRun.h"
#include "tests/maplib/store/StoreFixture.h"
#include "tests/support/TestSupport.h"

#include <QDir>
#include <QFile>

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
        CheckSheet sheet(para, counters, orders, actions);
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
    ActionFile actions{{}};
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
    EXPECT_FALSE(mapStore().changed);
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
    EXPECT_TRUE(mapStore().changed);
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

TEST_F(CheckFunctionsOnMap, CleaningKeepsWhatOnlyOneObjectSays) {
    using namespace CheckFunctions;
    const QString west = "yta 5 0,0 100,0 100,100 0,100 0,0", east = "yta 5 100,0 200,0 200,100 100,100 100,0";
    const struct {
        const char* what;
        void (*function)(CheckSheet&);
        QStringList before; // objects; "= A": with that record
        QStringList left;   // the records of those that are left, sorted; "-": none
        int told = 0;       // places that a person must look at
    } cases[] = {
        {"neighbours", mergeAreas, {west + "=1", east + "=2"}, {"1", "2"}},
        {"one is no stand", mergeAreas, {west, east + "=2"}, {"2"}},
        {"two parts of a stand", mergeAreas, {west + "=1", east + "=1"}, {"1"}},
        {"equal stands", removeDuplicates, {west + "=1", west + "=1"}, {"1"}},
        {"the first has a key", removeDuplicates, {west + "=1", west}, {"1"}},
        {"the last has a key", removeDuplicates, {west, west + "=1"}, {"1"}},
        {"two keys on one place", removeDuplicates, {west + "=1", west, west + "=2"}, {"1", "2"}, 1},
        {"points", removeDuplicates, {"punkt 3 1,1=A", "punkt 3 1,1", "punkt 3 1,1=B"}, {"A", "B"}, 1},
        {"equal lines", removeDuplicates, {"linje 3 0,0 9,0=A", "linje 3 9,0 0,0", "linje 3 0,0 9,0=B"}, {"A", "B"}, 1},
        {"on a longer line", removeDuplicates, {"linje 3 0,0 9,0=A", "linje 3 0,0 9,0 20,0"}, {"-", "A"}},
        {"on a longer one that says it too", removeDuplicates, {"linje 3 0,0 9,0=A", "linje 3 0,0 9,0 20,0=A"}, {"A"}},
        {"roads meet", joinLines, {"linje 3 0,0 90,0=A", "linje 3 90,0 200,0=B", "linje 3 200,0 300,0"}, {"A", "B"}},
        {"a road goes on",
         trimStubs,
         {"linje 3 0,0 90,0=A", "linje 3 90,0 200,0=B", "linje 3 200,0 300,0"},
         {"A", "B"}},
        {"a short road", trimStubs, {"linje 3 0,0 90,0 200,0=A", "linje 3 90,0 90,8=B"}, {"A", "B"}},
        {"a stub of the road itself", trimStubs, {"linje 3 0,0 90,0 200,0=A", "linje 3 90,0 90,8=A"}, {"A"}},
        {"under another", cutOverlaps, {"linje 3 0,0 9,0=A", "linje 4 0,0 9,0"}, {"A"}},
        {"under one that says it too", cutOverlaps, {"linje 3 0,0 9,0=A", "linje 4 0,0 9,0=A"}, {"A"}},
        {"a small stand", filterLines, {"yta 5 0,0 50,0 100,0 0,0=1", "yta 5 0,9 50,9 100,9 0,9"}, {"1"}},
        {"a small closed line", filterLines, {"linje 3 0,0 9,0 0,0=A"}, {"A"}},
        {"a point gets another code", exchangePointsTexts, {"punkt 3 1,1=A"}, {"A"}},
        {"there and back", splitLines, {"linje 3 0,0 5,400 1,0"}, {"-"}},
        {"a bridge", splitLines, {"linje 3 0,0 90,0", "linje 3 90,0 91,0=A", "linje 3 91,0 200,0"}, {"-", "-", "A"}},
    };
    para.topology.stubLength = 5;
    para.exchange = {{0, 3, {}}, {0, 5, {}}};
    for (const auto& c : cases) {
        QString map;
        for (const QString& object : c.before)
            map += object.section(u'=', 0, 0) +
                   (object.contains(u'=') ? " attribut \"" + object.section(u'=', 1) + '"' : QString()) + u'\n';
        mapStore().clear();
        load(map);
        actions = ActionFile({});
        run(c.function);
        QStringList left;
        for (const QString& object : text().split(u'\n', Qt::SkipEmptyParts))
            left << (object.contains(" attribut ") ? object.section(u'"', 1, 1) : QStringLiteral("-"));
        left.sort();
        EXPECT_EQ(left, c.left) << c.what << '\n' << text().toStdString();
        EXPECT_EQ(actions.count(), c.told) << c.what;
    }
}

TEST_F(CheckFunctionsOnMap, FilteredAreasThatShrinkToNothingGo) {
    load("linje 1 0,0 50,0 100,0 100,100\nyta 2 0,0 100,0 100,100 0,100 0,0 hål 10,10 20,10 20,10 10,10\n"
         "yta 3 0,0 50,0 100,0 0,0\n");
    run(CheckFunctions::filterLines);
    EXPECT_EQ(text(), "linje 1 0,0 100,0 100,100\nyta 2 0,0 100,0 100,100 0,100 0,0\n");
    EXPECT_EQ(counters[1][1].count, 4);
    EXPECT_EQ(counters[1][1].second, 3);
}

TEST_F(CheckFunctionsOnMap, GapsGoAndASheetWithoutAnyIsNotChanged) {
    load("linje 1 0,0 50,0 100,0\n");
    EXPECT_EQ(run(CheckFunctions::removeGaps), 0);
    EXPECT_FALSE(mapStore().changed);
    addObject(2, Line({{0, 9}, {0, Node::gapMarker}, {50, 9}, {0, Node::gapMarker}, {99, 9}}));
    EXPECT_GT(run(CheckFunctions::removeGaps), 0);
    EXPECT_EQ(text(), "linje 1 0,0 50,0 100,0\nlinje 2 0,9 50,9 99,9\n");
    EXPECT_TRUE(mapStore().changed);
}

TEST_F(CheckFunctionsOnMap, LinesThatMeetAreJoined) {
    load("linje 1 1000,1000 1100,1000\nlinje 1 1101,1000 1200,1000\nlinje 2 1200,1000 1300,1000\n");
    RivData::map().unitGround = 0.5;
    para.join.connect = true;
    EXPECT_EQ(run(CheckFunctions::joinLines), 1);
    EXPECT_EQ(mapStore().lines(1).begin()->nodes.size(), 4u);
}

TEST(CheckSettingsFile, IsReadAsItWasWritten) {
    const auto home = TestSupport::copyOfInstallation();
    MapSession map;
    const SessionScope scope(map);
    const ScriptedMessages said;
    ASSERT_TRUE(ProjUtil::LoadStartSettings(home->filePath(QStringLiteral("RIVYSTAR.INI"))));
    runState() = {};
    runState().para.interactive = false;
    const auto again = [](const QStringList& lines) {
        CheckRun run({}, {});
        EXPECT_TRUE(run.prepare());
        EXPECT_EQ(KommTolk::InterpretCommandFile('K', {}, {}, run, &lines), KommTolk::End::Menu);
        return run.settingsLines();
    };
    const QStringList written =
        again({QStringLiteral("BASKAT: Ekbacken FILVAL: '0101,0102,0103,0104,0105,0106' SELEKT: A 'R STÄDA'"),
               QStringLiteral("DELA: '2;1;J' PROJEKTION: '0;1;0;0;15;0.9996;0;500000' STARTMENY:")});
    EXPECT_EQ(written,
              (QStringList{QStringLiteral("#KARTA ;"),
                           QStringLiteral("BASKAT: %ACTBASKAT%  FILVAL: '0101,0102,0103,0104,0105,0106'"),
                           QStringLiteral("SELEKT: A 'R STÄDA'"),
                           {},
                           QStringLiteral("#FUNKTIONER ;"),
                           QStringLiteral("DELA: '2;1;J'  PROJEKTION: '0;1;0;0;15;0.9996;0;500000'  STARTMENY: "),
                           {}}));
    EXPECT_EQ(again(written), written);
    runState() = {};
}

TEST_F(CheckFunctionsOnMap, AnAdvancedSelectionSaysWhatEachFunctionWorksOn) {
    const auto home = TestSupport::scratchHome();
    ProjUtil::ActiveProject().projectFolder = home->path();
    ProjUtil::ProjectLevels() = {home->path()};
    QDir(home->path()).mkpath(ProjUtil::settingsFolder);
    const auto read = [&](const char* text, const char* function) {
        EXPECT_TRUE(Text::writeLines(home->filePath(QStringLiteral("RITVY.UBE/SaX.INS")),
                                     QString::fromUtf8(text).split(u'\n')));
        return KontHant::ReadAdvancedSelection(QStringLiteral("R X"), QString::fromUtf8(function), orders);
    };
    const auto selected = [](ObjectType type, int code) { return RivData::IsCodeSelected(type, code); };

    const char* file =
        "p1\nDELA|TABORTOBJEKT för båda\nl30\nL4 väg\nDELAEJ\nL12\nBYTAOBJEKT\nL1 2\nP3 -\nY5 6 ; hage\nSLUT\nL900";
    ASSERT_TRUE(read(file, "DELA"));
    EXPECT_TRUE(selected(ObjectType::Line, 12) && selected(ObjectType::Line, 30) && selected(ObjectType::Line, 4));
    EXPECT_FALSE(selected(ObjectType::Point, 1) || selected(ObjectType::Line, 1));
    EXPECT_LT(orders.of(ObjectType::Line, 30).order, orders.of(ObjectType::Line, 4).order);
    EXPECT_FALSE(orders.of(ObjectType::Line, 12).takesPart);
    ASSERT_TRUE(read(file, "TABORTOBJEKT"));
    EXPECT_FALSE(selected(ObjectType::Line, 12));
    ASSERT_TRUE(read(file, "BYTAOBJEKT"));
    EXPECT_EQ(orders.of(ObjectType::Line, 1).target, 2);
    EXPECT_EQ(orders.of(ObjectType::Line, 2).target, 2);
    EXPECT_EQ(orders.of(ObjectType::Point, 3).target, -1);
    EXPECT_EQ(orders.of(ObjectType::Area, 5).target, 6);
    for (const char* wrong : {"BYTAOBJEKT\nL400 1", "BYTAOBJEKT\nS1 100", "BYTAOBJEKT\nL1", "BYTAOBJEKT\nL1 x"})
        EXPECT_FALSE(read(wrong, "BYTAOBJEKT")) << wrong;
    EXPECT_FALSE(KontHant::ReadAdvancedSelection(QStringLiteral("R BORTA"), QStringLiteral("DELA"), orders));
    EXPECT_TRUE(selected(ObjectType::Symbol, 99));
}

TEST_F(CheckFunctionsOnMap, AMapMadeAnewLeavesTheOldOneAside) {
    const auto home = TestSupport::scratchHome();
    runState() = {};
    runState().para.interactive = false;
    ProjUtil::ActiveProject().projectFolder = home->path();
    TDelbladUrval sheets;
    MapKeys keys(sheets);
    const QString key = QStringLiteral("SKAPAKARTA"), name = QStringLiteral("Norra");
    const auto make = [&] {
        return keys.value(key, name, 1)->ok &&
               keys.value(key, QStringLiteral("10000;10000;0.01;1450;1453;6344;6347;1;1;1;1;32"), 2)->ok;
    };
    ASSERT_TRUE(make());
    for (const char* file : {"Norra/Norr0101.KAR", "Norra/AV22024.btr"})
        ASSERT_TRUE(Files::writeAll(home->filePath(QString::fromUtf8(file)), "x"));
    EXPECT_FALSE(make());
    messages.answer(Answer::Yes);
    ASSERT_TRUE(make());
    const auto exists = [&](const char* file) { return QFile::exists(home->filePath(QString::fromUtf8(file))); };
    EXPECT_TRUE(exists("~Norra/Norr0000") && exists("~Norra/Norr0101.KAR") && exists("~Norra/KART.INI"));
    EXPECT_TRUE(exists("Norra/Norr0000") && exists("Norra/AV22024.btr"));
    EXPECT_FALSE(exists("Norra/Norr0101.KAR"));
    runState() = {};
}

TEST_F(CheckFunctionsOnMap, LinesAreSplitJoinedAndTrimmed) {
    load("linje 1 0,0 100,0\nlinje 2 50,-50 50,50\nlinje 3 103,0 200,0\n");
    RivData::map().unitGround = 0.5;
    para.topology.storeConnections = true;
    run(CheckFunctions::splitLines);
    EXPECT_EQ(text(),
              "linje 1 0,0 50,0\nlinje 1 50,0 102,0\nlinje 2 50,-50 50,0\nlinje 2 50,0 50,50\nlinje 3 102,0 200,0\n");
    EXPECT_EQ(actions.count(), 1); // then they are connected

    mapStore().clear();
    load("linje 1 0,0 100,0 200,0\nlinje 2 100,0 100,5\nlinje 3 5,5 9,9\n");
    EXPECT_EQ(run(CheckFunctions::trimStubs), 1);
    EXPECT_FALSE(text().contains(QStringLiteral("linje 2")));
    para.topology.markPoint = 12;
    EXPECT_EQ(run(CheckFunctions::findLooseEnds), 4);
    EXPECT_TRUE(text().contains(QStringLiteral("punkt 12 5,5 mot 9,9")));
}

TEST_F(CheckFunctionsOnMap, ALineThatStandsAsideOnlySplitsOthers) {
    const char* map = "linje 3 0,0 100,0\nlinje 12 50,-50 50,50\nlinje 12 70,50 70,0\n";
    load(map);
    orders.of(ObjectType::Line, 12).takesPart = false;
    run(CheckFunctions::splitLines);
    EXPECT_EQ(text(), "linje 3 0,0 70,0\nlinje 3 70,0 100,0\nlinje 12 50,-50 50,50\nlinje 12 70,50 70,0\n");
}

TEST_F(CheckFunctionsOnMap, OfLinesOnTopOfEachOtherTheFirstOneYields) {
    const char* map = "linje 3 0,0 50,0 100,0 150,0 attribut \"A\"\nlinje 7 50,0 100,0\n";
    load(map);
    EXPECT_EQ(run(CheckFunctions::cutOverlaps), 1);
    EXPECT_EQ(text(), "linje 3 0,0 50,0 attribut \"A\"\nlinje 3 100,0 150,0 attribut \"A\"\nlinje 7 50,0 100,0\n");
    mapStore().clear();
    load(map);
    orders.of(ObjectType::Line, 7).order = 1;
    EXPECT_EQ(run(CheckFunctions::cutOverlaps), 1);
    EXPECT_FALSE(text().contains(QStringLiteral("linje 7")));
    // Beside it within the tolerance; what crosses it stays.
    orders = {};
    mapStore().clear();
    load("linje 3 0,0 100,0\nlinje 7 30,3 60,3\nlinje 8 80,-50 80,50\n");
    RivData::map().unitMm = 0.1;
    para.overlapTolerance = 0.5;
    EXPECT_EQ(run(CheckFunctions::cutOverlaps), 1);
    EXPECT_EQ(text(), "linje 3 0,0 30,0\nlinje 3 60,0 100,0\nlinje 7 30,3 60,3\nlinje 8 80,-50 80,50\n");
}

TEST_F(CheckFunctionsOnMap, NeighbouringAreasShareALine) {
    load("yta 5 0,0 100,0 100,100 0,100 0,0\nyta 5 100,0 200,0 200,100 100,100 100,0\nlinje 20 9,9 8,8\n");
    onlySelect(ObjectType::Area, {5});
    for (int area = 0; area < 200; ++area)
        orders.of(ObjectType::Area, area).target = area == 5 ? 20 : -1;
    para.outlines.clearFirst = true;
    const auto selection = RivData::map().selection;
    EXPECT_EQ(run(CheckFunctions::areasToLines), 2);
    EXPECT_TRUE(RivData::map().selection == selection);
    EXPECT_EQ(text().count(QStringLiteral("100,0 100,100")) + text().count(QStringLiteral("100,100 100,0")),
              1 + 2); // the line and the areas themselves
    EXPECT_EQ(text().count(QStringLiteral("yta 5")), 2);
}

TEST_F(CheckFunctionsOnMap, ParallelLinesAndCrossStrokes) {
    RivData::map().unitMm = 0.1;
    RivData::map().sheet(1, 1) = {true, 0, 0, 1000, 1000, 1, 4, {}, {}, 0};
    para.parallel = {5, 6, 1, true, true};
    load("linje 5 100,100 200,100 attribut \"Allén\"\nlinje 5 50,50 50,50\n");
    EXPECT_EQ(run(CheckFunctions::parallelLines), 2);
    EXPECT_EQ(text(), "linje 6 100,110 200,110 attribut \"Allén\"\nlinje 6 100,90 200,90 attribut \"Allén\"\n");
    // Beyond the sheet's edge there is none, and none on the line itself either.
    mapStore().clear();
    load("linje 5 5,100 5,200\n");
    EXPECT_EQ(run(CheckFunctions::parallelLines), 1);
    EXPECT_EQ(text(), "linje 6 15,100 15,200\n");
    mapStore().clear();
    load("linje 5 100,100 200,100 200,200\n");
    para.ticks = {5, 6, 2, true, false};
    EXPECT_EQ(run(CheckFunctions::crossStrokes), 3);
    EXPECT_EQ(text(), "linje 5 100,100 200,100 200,200\nlinje 6 100,110 100,90\nlinje 6 193,107 207,93\n"
                      "linje 6 190,200 210,200\n");
    para.ticks.last = false;
    EXPECT_EQ(run(CheckFunctions::crossStrokes), 2);
}

TEST_F(CheckFunctionsOnMap, NeighbouringAreasBecomeOne) {
    load("yta 5 0,0 100,0 100,100 0,100 0,0\nyta 5 500,0 600,0 600,100 500,0\nyta 5 100,0 200,0 200,100 100,100 100,0\n"
         "yta 5 200,0 300,0 300,100 200,100 200,0\nyta 6 0,100 100,100 100,200 0,100\n");
    EXPECT_EQ(run(CheckFunctions::mergeAreas), 2);
    EXPECT_EQ(text().count(QStringLiteral("yta 5")), 2);
    const Box widest = mapStore().areas(5).begin()->box();
    EXPECT_TRUE(widest == (Box{0, 0, 300, 100}));
}

TEST_F(CheckFunctionsOnMap, AreasFromPointsTellWhatIsMissingAndTakeNoNameAway) {
    TManerDef boundary(ObjectType::Line);
    boundary.Code = 3;
    boundary.Name = "Gräns";
    boundary.AreaBoundary = 1;
    LagraMan::Set()->add(boundary);
    para.areaFromPoint.islands = 1;
    load(
        "linje 3 0,0 800,0 800,800 0,800 0,0\nlinje 3 300,300 500,300 500,500 300,500 300,280\n" // runs past its corner
        "punkt 101 100,100 attribut \"Storhygget\"\npunkt 102 900,900\n");
    for (const int missing : {2, 1}) { // the second time the area is there
        CheckSheet sheet(para, counters, orders, actions);
        CheckFunctions::areasFromPoints(sheet);
        EXPECT_EQ(sheet.remarks.size(), missing);
        EXPECT_TRUE(text().contains("Storhygget"));
        EXPECT_TRUE(text().contains("yta 101 "));
    }
}

TEST_F(CheckFunctionsOnMap, PointsMoveTurnAndSnap) {
    RivData::map().unitMm = 0.1;
    load("punkt 3 0,0\npunkt 3 50,50 mot 150,50\n");
    para.move = {3, 1, 2, 90};
    EXPECT_EQ(run(CheckFunctions::movePoints), 2);
    EXPECT_EQ(text(), "punkt 3 10,-20 mot 10,80\npunkt 3 60,30 mot 60,130\n");

    mapStore().clear();
    load("linje 1 0,0 200,0\npunkt 3 50,15 mot 60,15\npunkt 3 80,30 mot 80,50\npunkt 3 90,5\n");
    para.snap = {1, 3, 2, 2, false, false, false, false};
    EXPECT_EQ(run(CheckFunctions::snapPoints), 1);
    EXPECT_EQ(counters[0][3].second, 1);
    EXPECT_EQ(actions.count(), 1);
    EXPECT_EQ(text(), "linje 1 0,0 200,0\npunkt 3 50,0 mot 60,0\npunkt 3 80,30 mot 80,50\npunkt 3 90,5\n");
    // Along its own direction a point goes to where the line crosses it, and then lies across the line.
    para.snap = {1, 3, 5, 5, true, false, true, true};
    run(CheckFunctions::snapPoints);
    EXPECT_TRUE(text().contains(QStringLiteral("punkt 3 80,0 mot 80,100\npunkt 3 90,0 mot 90,")));
}

TEST_F(CheckFunctionsOnMap, TextsAreAlignedMarkedAndExchanged) {
    const auto textAt = [](const char* code, const char* word, int x) {
        return QStringLiteral("text %1 \"\" plats \"%2\" %3,0 %3,0 %3,0 läge=7\n")
            .arg(QString::fromUtf8(code), QString::fromUtf8(word))
            .arg(x);
    };
    RivData::map().unitMm = 0.1;
    load(textAt("4", "Ek", 0) + textAt("4", "ek", 100) + textAt("4", "EK", 900) + textAt("4", "Al", 10));
    para.sameTexts = {0, 30, 6, 7};
    EXPECT_EQ(run(CheckFunctions::markSameTexts), 1);
    EXPECT_TRUE(text().startsWith(QStringLiteral("punkt 6 0,0\ntext")));

    para.alignment = {u'1', u'9'};
    EXPECT_EQ(run(CheckFunctions::alignTexts), 4);
    const TextPlacement& now = mapStore().texts(4).begin()->placements[0];
    EXPECT_EQ(now.alignment, 3);
    EXPECT_GT(now.start.x, 0);       // its upper right corner now
    EXPECT_NEAR(now.anchor.x, 0, 1); // and it stands where it stood

    mapStore().clear();
    load("punkt 3 5,6\npunkt 3 7,8 mot 9,8\n");
    para.exchange = {{0, 3, {}}, {1, 4, {}}};
    EXPECT_EQ(run(CheckFunctions::exchangePointsTexts), 2);
    EXPECT_EQ(text().count(QStringLiteral("plats \"P3\"")), 2);
    para.exchange = {{1, 4, QStringLiteral("P3")}, {0, 9, {}}};
    EXPECT_EQ(run(CheckFunctions::exchangePointsTexts), 2);
    EXPECT_EQ(text().count(QStringLiteral("punkt 9")), 2);
    para.exchange = {{0, 9, {}}, {2, 100, {}}};
    CheckSheet wrong(para, counters, orders, actions);
    CheckFunctions::exchangePointsTexts(wrong);
    EXPECT_FALSE(wrong.error.isEmpty());
    EXPECT_EQ(text().count(QStringLiteral("punkt 9")), 2);
}

TEST_F(CheckFunctionsOnMap, AStoppedFunctionLeavesTheSheetAsItWas) {
    load("linje 1 0,0 100,0\nlinje 1 50,-50 50,50\nlinje 2 20,-50 20,50\n");
    const QString before = text();
    mapStore().changed = false;
    messages.cancelAfter(2);
    messages.answer(Answer::Yes);
    CheckSheet sheet(para, counters, orders, actions);
    EXPECT_THROW(CheckFunctions::splitLines(sheet), CheckStopped);
    EXPECT_EQ(text(), before);
    EXPECT_FALSE(mapStore().changed);
}

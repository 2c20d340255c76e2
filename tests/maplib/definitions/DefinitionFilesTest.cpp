#include "maplib/MapSession.h"
#include "maplib/definitions/DefFiler.h"
#include "maplib/definitions/RivDef.h"
#include "maplib/definitions/SheetIndex.h"
#include "maplib/project/ProjUtil.h"
#include "maplib/state/Meny.h"
#include "maplib/state/RivData.h"
#include "platform/base/Files.h"
#include "platform/base/Messages.h"
#include "platform/base/Text.h"
#include "tests/support/Print.h"
#include "tests/support/TestSupport.h"

#include <QTemporaryDir>
#include <gtest/gtest.h>

namespace {

// A project with the map FAST12 in a scratch folder.
class Definitions : public testing::Test {
protected:
    void SetUp() override {
        auto& project = ProjUtil::ActiveProject();
        project.projectFolder = project.startFolder = folder_.path();
        project.mapName = QStringLiteral("FAST12");
        ProjUtil::ProjectLevels() = {folder_.path()};
        Files::makeFolder(ProjUtil::MapFolder());
    }
    void kartIni(const QStringList& lines) {
        ASSERT_TRUE(Text::writeLines(ProjUtil::MapFolder() + QStringLiteral("/KART.INI"), lines));
    }
    void rivDef(const RivDefFile& def) {
        ASSERT_TRUE(Files::writeAll(folder_.path() + QStringLiteral("/RIVDEF.DAT"), def.write()));
    }

    QTemporaryDir folder_;
    MapSession map_;
    SessionScope scope_{map_};
    ScriptedMessages said_;
};

} // namespace

TEST(SheetIndex, TheDefaultsAre304BytesWithOneSheet) {
    MapState map;
    SheetIndex::setDefaults(map);
    const QByteArray bytes = SheetIndex::write(map);
    ASSERT_EQ(bytes.size(), 304);
    ByteReader in(bytes);
    EXPECT_EQ(in.bytes(8).toByteArray(), QByteArray("RIV0000\0", 8));
    const auto words = [&](int count) {
        std::vector<int> list;
        for (int i = 0; i < count; ++i)
            list.push_back(in.i16());
        return list;
    };
    EXPECT_EQ(words(3), (std::vector<int>{10, 10, 47}));
    EXPECT_EQ(in.u8(), 0); // sheet 0101 has a record
    EXPECT_EQ(in.u8(), 1);
    EXPECT_EQ(words(6), (std::vector<int>{100, 100, 2447, 3424, 2, 4}));
    in.skip(32 + 2);
    EXPECT_EQ(in.bytes(99).toByteArray(), QByteArray(99, '\1'));
    EXPECT_EQ(words(2), (std::vector<int>{42, 20}));
    EXPECT_EQ(in.f64(), 0.03);
    EXPECT_EQ(in.f64(), 15000);
    EXPECT_EQ(in.f64(), 10000);
}

TEST(SheetIndex, AWideIndexComesBackAndAnotherMapStaysAlone) {
    MapState map;
    SheetIndex::setDefaults(map);
    map.wide = true;
    map.sheet(10, 10) = {true, 400000, -20, 5, 6, 7, 8, {1450000.5, 6346900}, {1451000, 6345900}, -3};
    map.para.origin = {1450000, 6346900};
    map.projection.meridian = QStringLiteral("1234567890.12345"); // fills its place
    map.symbolFactors[2] = 1.5;
    MapState other;
    ASSERT_TRUE(SheetIndex::read(SheetIndex::write(map), other));
    EXPECT_EQ(other.sheets, map.sheets);
    EXPECT_EQ(other.para.origin.y, 6346900);
    EXPECT_EQ(other.projection.meridian, map.projection.meridian);
    EXPECT_EQ(other.symbolFactors, map.symbolFactors);
    EXPECT_DOUBLE_EQ(other.unitGround, 0.45);
}

TEST(SheetIndex, DamagedBytesChangeNothing) {
    MapState map;
    SheetIndex::setDefaults(map);
    const QByteArray good = SheetIndex::write(map);
    map.para.scale = 5000;
    for (const int length : {8, 13, 60, 200, 303 - 2 - 58}) {
        EXPECT_FALSE(SheetIndex::read(good.first(length), map)) << length;
        EXPECT_EQ(map.para.scale, 5000) << length;
    }
}

TEST_F(Definitions, AnIndexThatDoesNotFitOrIsOlderIsNotWritten) {
    DefFiler::DefaultSheetIndex();
    ASSERT_TRUE(DefFiler::SaveSheetIndex());
    const QString path = DefFiler::SheetIndexPath(folder_.path(), QStringLiteral("FAST12"));
    EXPECT_TRUE(path.endsWith(QStringLiteral("FAST0000")));
    RivData::map().sheet(1, 2) = {true, 40000, 0, 100, 100, 1, 4, {}, {}, 0};
    EXPECT_FALSE(DefFiler::SaveSheetIndex());
    EXPECT_EQ(Files::readAll(path)->size(), 304);

    ASSERT_TRUE(Files::writeAll(path, QByteArray("RIV1988 and more")));
    ASSERT_TRUE(DefFiler::LoadSheetIndex());
    EXPECT_TRUE(RivData::map().oldIndex);
    EXPECT_FALSE(DefFiler::SaveSheetIndex());
    EXPECT_EQ(Files::readAll(path)->size(), 16);
}

// Projects are moved, and opened by others: the file then names folders that aren't there.
TEST_F(Definitions, TheProgramFolderInUseAlwaysBelongsToAProject) {
    const auto programs = TestSupport::copyOfInstallation();
    const QString program = programs->path(), own = folder_.path(), base = own + QStringLiteral("/bas");
    ASSERT_TRUE(Files::makeFolder(base + QStringLiteral("/RITVY.UBE")));
    auto def = *RivDefFile::read(*Files::readAll(program + QStringLiteral("/RIVDEF.DAT")));
    const struct {
        QStringList named, chain;
    } cases[] = {{{".", program}, {own, program}},
                 {{".", "/borta"}, {own, program}},
                 {{"/borta/Planer", "/borta"}, {own, program}},
                 {{"."}, {own, program}},
                 {{".", "./bas"}, {own, program, base}}, // a base folder of its own stays what "R" means
                 {{".", "./bas", "/borta"}, {own, base, program}}};
    for (const auto& [named, chain] : cases) {
        def.projects = named;
        rivDef(def);
        EXPECT_EQ(DefFiler::LoadProject(own), chain.last() == program) << named.join(u' ').toStdString(); // fonts
        EXPECT_EQ(ProjUtil::ProjectLevels(), chain);
    }
    ASSERT_TRUE(Files::remove(own + QStringLiteral("/RIVDEF.DAT")));
    EXPECT_FALSE(DefFiler::LoadProject(own));
}

TEST_F(Definitions, RivDefLiesAsTheBridgePatchesIt) {
    RivDefFile def;
    def.settings[RivDefFile::Maner] = QStringLiteral("R SKOG");
    def.projects = {QStringLiteral("C:\\Små"), QString(300, u'x')};
    def.menuLines = {QStringLiteral("2 A#ZOOM  Zooma")};
    const QByteArray bytes = def.write();
    ByteReader in(bytes);
    EXPECT_EQ(in.i16(), 0);
    EXPECT_EQ(in.i16(), 10);
    for (int i = 0; i < 10; ++i)
        in.skip(in.u8());
    EXPECT_EQ(in.i16(), 2);
    EXPECT_EQ(in.u8(), 6);

    const auto read = RivDefFile::read(bytes);
    ASSERT_TRUE(read);
    EXPECT_EQ(read->projects[0], def.projects[0]);
    EXPECT_EQ(read->projects[1].size(), 255);
    EXPECT_EQ(read->menuLines, def.menuLines);
    EXPECT_EQ(read->block[RivDefFile::Keys].size(), 336);
    for (qsizetype length = 0; length < bytes.size(); length += 11)
        EXPECT_FALSE(RivDefFile::read(bytes.first(length))) << length;
}

TEST_F(Definitions, TheMapsOwnSettingsComeBeforeTheProjects) {
    RivDefFile def;
    def.settings[RivDefFile::Maner] = QStringLiteral("R SKOG");
    def.settings[RivDefFile::Attribut] = QStringLiteral("P BEST");
    rivDef(def);
    kartIni({QStringLiteral("Titel=Hemma"), QStringLiteral("Maner=K EGEN"), QStringLiteral("PlotlogFarg=fel rad")});
    EXPECT_EQ(DefFiler::ManerPath(), ProjUtil::MapFolder() + QStringLiteral("/M_EGEN.INS"));
    EXPECT_EQ(DefFiler::MapSettingPath(DefFiler::Setting::PlotlogFarg, false, true), QString());
    ASSERT_TRUE(DefFiler::LoadRivDef({}, false));
    EXPECT_EQ(DefFiler::AttributePath(false, false), QStringLiteral("P BEST"));
}

TEST_F(Definitions, DrawingOptionsAreKeptButTheRedrawModesAreNot) {
    RivDefFile def;
    def.projects = {QStringLiteral(".")};
    def.block[RivDefFile::Drawing] = TDrawOptions().write();
    rivDef(def);
    TDrawOptions& options = RivData::DrawOptions();
    options.grid = options.gridLocked = options.redrawModes = true;
    options.gridWidth = 0.25;
    options.searchScope = 2;
    options.textPointColour = 7;
    ASSERT_TRUE(DefFiler::SaveDrawOptions());
    options = {};
    ASSERT_TRUE(DefFiler::LoadRivDef({}, false));
    EXPECT_TRUE(options.grid && options.gridLocked && options.widthsByMm);
    EXPECT_FALSE(options.redrawModes);
    EXPECT_EQ(options.gridWidth, 0.25);
    EXPECT_EQ(options.searchScope, 2);
    EXPECT_EQ(options.textPointColour, 7);
}

TEST_F(Definitions, LockLinesFollowTheKeysOfKartIni) {
    const QStringList keys{QStringLiteral("Titel="),           QStringLiteral("Maner="),
                           QStringLiteral("PlotlogSvartVit="), QStringLiteral("PlotlogFarg="),
                           QStringLiteral("Plotlog4Film="),    QStringLiteral("PlotlogFlerFilm="),
                           QStringLiteral("RitLista="),        QStringLiteral("Raster=")};
    const QStringList locks{QStringLiteral("Sparr01=0101 L5"), QStringLiteral("Sparr02=kort"),
                            QStringLiteral("Sparr03=??05 Y"), QStringLiteral("Annat"),
                            QStringLiteral("Sparr04=0202 P1")};
    const QStringList expected{QStringLiteral("0101 L5"), QStringLiteral("??05 Y")};
    kartIni(keys + locks); // older: in place of "Attribut="
    EXPECT_EQ(DefFiler::ReadKartIni().locks, expected);
    kartIni(keys + QStringList{QStringLiteral("Attribut=R BEST")} + locks);
    EXPECT_EQ(DefFiler::ReadKartIni().locks, expected);
    EXPECT_EQ(DefFiler::KartIni().values[8], QStringLiteral("R BEST"));
}

TEST_F(Definitions, ASheetIsClosedForTheCodesOfTheFirstLockLineThatFits) {
    kartIni(QStringList(8, QStringLiteral("x")) +
            QStringList{QStringLiteral("Sparr01=0101 L5"), QStringLiteral("Sparr02=?? 5 Y"),
                        QStringLiteral("Sparr03=0101 P1"), QStringLiteral("Sparr04=1?09 T2")});
    DefFiler::ReadKartIni();
    const struct {
        int row, column;
        ObjectType type;
        int code;
        bool blocked;
    } cases[]{{1, 1, ObjectType::Line, 5, true},  {1, 1, ObjectType::Point, 1, false},
              {10, 5, ObjectType::Area, 7, true}, {3, 5, ObjectType::Area, 0, true},
              {10, 9, ObjectType::Text, 2, true}, {1, 9, ObjectType::Text, 2, true},
              {1, 10, ObjectType::Text, 2, false}};
    ScriptedMessages said;
    for (const auto& c : cases) {
        DefFiler::ApplySheetLocks(c.row, c.column);
        EXPECT_EQ(Meny::IsCodeBlocked(c.type, c.code), c.blocked) << c.row << ' ' << c.column;
    }
    EXPECT_EQ(said.said().first(), QStringLiteral("Error: Objektet \"5. \" är spärrad för inmatning."));
}

#include "maplib/definitions/Extent.h"
#include "maplib/definitions/Extracts.h"
#include "maplib/state/RivData.h"
#include "maplib/project/CmdPUtil.h"
#include "maplib/project/ProjUtil.h"
#include "platform/base/Files.h"
#include "platform/base/Paths.h"
#include "platform/base/Text.h"
#include "tests/support/TestSupport.h"

#include <gtest/gtest.h>

using namespace FrmUtbre;

namespace {

// A map with one sheet from (0, 0) to (2000, 1000) at a metre a unit, its corner at 1500000 east, 6500000 north.
class ExtentTest : public testing::Test {
protected:
    ExtentTest() : home_(TestSupport::scratchHome()) {
        ProjUtil::ActiveProject().projectFolder = home_->path();
        ProjUtil::ActiveProject().mapName = QStringLiteral("Skog");
        folder = ProjUtil::MapFolder();
        Files::makeFolder(folder);
        MapState& map = RivData::map();
        map.sheet(1, 1) = {true, 0, 0, 1000, 500, 2, 4, {}, {}, 0};
        map.para.unitMm = 1;
        map.para.scale = 1000;
        map.para.origin = {1500000, 6500000};
        map.updateResolution();
    }
    QString file(const char* name) const { return Paths::join(folder, QString::fromLatin1(name)); }

    std::unique_ptr<QTemporaryDir> home_;
    QString folder;
    MapSession session_;
    SessionScope scope_{session_};
};

const MapRect sheet{1, 1, 1999, 999};

// The line's values as the interpreter hands them over; nothing when one is refused.
std::optional<TUtbredning> parse(const QString& line) {
    TUtbredning extent;
    qsizetype at = 0;
    EXPECT_EQ(CmdPUtil::NextKey(at, line), QStringLiteral("KAPREKT"));
    bool ok = true, more = true;
    for (int number = 1; more; ++number) {
        const auto value = CmdPUtil::NextToken(at, line);
        if (!value)
            return {};
        const ValueResult result = ParseKapRekt(*value, number, extent);
        ok = ok && result.ok;
        more = result.wantsMore;
    }
    return ok ? std::optional(extent) : std::nullopt;
}

TUtbredning extentOf(char kind) {
    TUtbredning extent;
    extent.kind = kind;
    return extent;
}

} // namespace

TEST_F(ExtentTest, SettingsLinesComeBackAsTheyWere) {
    for (const char* text : {"KapRekt: B", "KapRekt: -", "KapRekt: A", "KapRekt: M", "KapRekt: E 'Norra skogen'",
                             "KapRekt: I 3 10", "KapRekt: K 1500.1000 1501.0000 6499.5000 6499.9000"}) {
        const auto extent = parse(QString::fromLatin1(text));
        ASSERT_TRUE(extent) << text;
        EXPECT_EQ(KapRektText(*extent), QString::fromLatin1(text));
    }
    EXPECT_EQ(parse(QStringLiteral("KapRekt: K 1,5 2 3 4"))->west, 1500);
    for (const char* text : {"KapRekt: X", "KapRekt: I 11 1", "KapRekt: I 1", "KapRekt: K 2 2 1 3",
                             "KapRekt: K 1 2 4 3", "KapRekt: K 1 x 3 4"})
        EXPECT_FALSE(parse(QString::fromLatin1(text))) << text;
}

TEST_F(ExtentTest, EachKindHasItsRectangle) {
    EXPECT_EQ(ComputeKapRect(extentOf('B')).rect, sheet);
    TUtbredning extent = extentOf('K');
    extent.west = 1500100;
    extent.east = 1500300;
    extent.south = 6499500;
    extent.north = 6499900;
    EXPECT_EQ(ComputeKapRect(extent).rect, (MapRect{100, 100, 300, 500})); // y grows southward
    EXPECT_EQ(ComputeKapRect(extentOf('-')).rect, (MapRect{100, 100, 300, 500}));

    RivData::map().sheet(1, 1).corner1 = {1500010, 6499990};
    RivData::map().sheet(1, 1).corner2 = {1500020, 6499970};
    EXPECT_EQ(ComputeKapRect(extentOf('I')).rect, (MapRect{10, 10, 20, 30}));
    RivData::map().clip = {folder, 5, 6, 7, 8};
    EXPECT_EQ(ComputeKapRect(extentOf('A')).rect, (MapRect{5, 6, 7, 8}));
    extent = extentOf('E');
    extent.extract = FrmUtsni::latest;
    EXPECT_EQ(ComputeKapRect(extent).rect, (MapRect{5, 6, 7, 8}));
}

TEST_F(ExtentTest, AnExtentThatIsNotThereGivesTheSheetAndTheReason) {
    RivData::map().clip = {QStringLiteral("annan karta"), 5, 6, 7, 8};
    const struct {
        char kind;
        const char* error;
    } cases[] = {{'K', "Koordinatfel1 vid kapning"},
                 {'I', "Kapningsrektangel är EJ definierad"},
                 {'E', "Kunde ej hämta från extra utsnitten"},
                 {'A', "Angivet utsnitt saknas"}};
    for (const auto& c : cases) {
        const KapRect result = ComputeKapRect(extentOf(c.kind));
        EXPECT_EQ(result.error, QString::fromUtf8(c.error));
        EXPECT_EQ(result.rect, sheet);
    }
}

TEST_F(ExtentTest, ExtractsAreKeptInWorldCoordinates) {
    FrmUtsni::SaveUtsnitt(QStringLiteral("södra"), {10, 20, 30, 50});
    FrmUtsni::SaveUtsnitt(QStringLiteral("Norra; skogen"), {1, 2, 3, 5});
    EXPECT_EQ(Text::readLines(file("UTSNITT.LST")).lines,
              (QStringList{"Norra skogen;1500001.000;6499995.000;1500003.000;6499998.000",
                           "södra;1500010.000;6499950.000;1500030.000;6499980.000"}));
    EXPECT_EQ(FrmUtsni::FindUtsnitt(QStringLiteral("södra")), (Box{10, 20, 30, 50}));
    EXPECT_FALSE(FrmUtsni::FindUtsnitt(QStringLiteral("Södra")));
    FrmUtsni::SaveUtsnitt(QStringLiteral("södra"), {10, 20, 31, 50}); // a later run sees the new one
    EXPECT_EQ(FrmUtsni::FindUtsnitt(QStringLiteral("södra")), (Box{10, 20, 31, 50}));
    EXPECT_EQ(FrmUtsni::LoadList().size(), 2u);
    FrmUtsni::SaveList({});
    EXPECT_FALSE(Paths::fileExists(file("UTSNITT.LST")));
}

TEST_F(ExtentTest, AnUnreadableExtractKeepsItsLine) {
    const QString line = QStringLiteral("trasig ; 15000O1,5;2;3;4");
    Text::writeLines(file("Utsnitt.lst"), {line, "hel ; 1500001,5 ; 6499990 ; 1500009 ; 6499999"});
    EXPECT_FALSE(FrmUtsni::FindUtsnitt(QStringLiteral("trasig")));
    EXPECT_EQ(FrmUtsni::FindUtsnitt(QStringLiteral("hel")), (Box{2, 1, 9, 10}));
    FrmUtsni::SaveUtsnitt(QStringLiteral("ny"), {1, 1, 2, 2});
    EXPECT_TRUE(Text::readLines(file("UTSNITT.LST")).lines.contains(line));
}

TEST_F(ExtentTest, ExtractsOfOlderFilesMoveIntoTheList) {
    ByteWriter records;
    for (const int value : {1, 10, 20, 30, 50, 2, 5, 5, 5, 5})
        records.i16(value);
    records.zeros(310 - records.data().size());
    Files::writeAll(file("SKOG.bla"), records.data());
    Text::writeLines(file("1.uts"), {"1500001", "6499999", "1500004", "6499990"});
    Text::writeLines(file("kort.uts"), {"1500001"});

    EXPECT_EQ(FrmUtsni::FindUtsnitt(QStringLiteral("1")), (Box{10, 20, 30, 50}));
    EXPECT_EQ(FrmUtsni::FindUtsnitt(QStringLiteral("$1")), (Box{1, 1, 4, 10}));
    EXPECT_FALSE(FrmUtsni::FindUtsnitt(QStringLiteral("kort")));
    EXPECT_EQ(Paths::find(folder, QStringLiteral("*")).size(), 1);

    FrmUtsni::SaveList({});
    Files::writeAll(file("SKOG.bla"), records.data().first(308)); // cut: what is whole is read, the file stays
    EXPECT_TRUE(FrmUtsni::LoadList().empty());
    EXPECT_TRUE(Paths::fileExists(file("SKOG.bla")));
}

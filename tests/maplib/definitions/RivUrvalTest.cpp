#include "maplib/definitions/RivUrval.h"
#include "maplib/MapSession.h"
#include "maplib/project/ProjUtil.h"
#include "maplib/state/RivData.h"
#include "maplib/store/KarFile.h"
#include "platform/base/Files.h"
#include "platform/base/Paths.h"
#include "tests/support/Print.h"

#include <QTemporaryDir>
#include <gtest/gtest.h>

namespace {

// Sheets 0101, 0109, 0110, 0201, 0210 and 0303 exist; 0110 and 0303 are marked, 0201 is the current one.
class Sheets : public testing::Test {
protected:
    void SetUp() override {
        ProjUtil::ActiveProject().projectFolder = folder_.path();
        ProjUtil::ActiveProject().mapName = QStringLiteral("KARTA");
        ProjUtil::ProjectLevels() = {folder_.path(), QStringLiteral("/uppe")};
        MapState& map = RivData::map();
        for (const auto& [row, column] : {std::pair{1, 1}, {1, 9}, {1, 10}, {2, 1}, {2, 10}, {3, 3}})
            map.sheet(row, column).exists = true;
        map.sheet(1, 10).layer = map.sheet(3, 3).layer = 1;
        map.sheet(1, 1).layer = -1; // marked once, not now
        map.row = 2;
        map.column = 1;
    }
    static QString walk(const QString& text, bool mustExist = false) {
        const TDelbladUrval selection = RivUrval::ParseSelection(text);
        QStringList sheets;
        TFindDelbladUrval at;
        for (bool found = RivUrval::FirstSheet(selection, mustExist, at); found;
             found = RivUrval::NextSheet(selection, at))
            sheets += ProjUtil::SheetNumberText(at.row, at.column);
        return sheets.join(u' ');
    }

    QTemporaryDir folder_;
    MapSession map_;
    SessionScope scope_{map_};
};

} // namespace

TEST_F(Sheets, SelectionsWalkTheirSheetsInOrder) {
    const QString saved = ProjUtil::SettingsFilePath(QStringLiteral("Dd"), QStringLiteral("P Norra"));
    Files::makeFolder(Paths::folderOf(saved));
    ASSERT_TRUE(Files::writeAll(saved, QByteArray("0303,0110\r\n")));
    const struct {
        const char *text, *sheets, *written;
    } cases[]{
        {"*", "0101 0109 0110 0201 0210 0303", "*"},
        {"*1-2,9-10", "0109 0110 0210", "*1-2,9-10"},
        {"*M", "0110 0303", "*M"},
        {"%ACTFILVAL%", "0201", "%ACTFILVAL%"},
        {"%3%", "", "%3%"},
        {"0101,0103", "0101", "'0101,0103'"},
        {"0303 0101", "0303 0101", "'0303 0101'"},
        {"0101,(1-2,9-10),0303", "0101 0109 0110 0210 0303", "'0101,(1-2,9-10),0303'"},
        {"0101-0201", "0101 0201", "'0101-0201'"},
        {"0101,99,0201", "0101", "'0101,99,0201'"}, // what is no sheet number ends the walk
        {"*E1 Norra", "0303 0110", "'*E1 Norra'"},
        {"*E1 Saknas", "", "'*E1 Saknas'"},
        {"", "", "?"},
    };
    for (const auto& c : cases) {
        const QString text = QString::fromUtf8(c.text);
        EXPECT_EQ(walk(text), QLatin1String(c.sheets)) << c.text;
        EXPECT_EQ(RivUrval::SelectionText(RivUrval::ParseSelection(text)),
                  QStringLiteral("FILVAL: ") + QLatin1String(c.written));
    }
    bool ok = true;
    EXPECT_EQ(RivUrval::ParseSelection(QStringLiteral("*1-2,9"), &ok).toRow, 1);
    EXPECT_FALSE(ok);
    RivUrval::ParseSelection(QStringLiteral("*E1 Saknas"), &ok);
    EXPECT_FALSE(ok);
    EXPECT_EQ(RivUrval::FirstSheetNumber(QStringLiteral("*M")), QStringLiteral("0110"));
}

TEST_F(Sheets, OnlyThoseWithAMapFileWhereItMustExist) {
    Files::makeFolder(ProjUtil::MapFolder());
    ASSERT_TRUE(Files::writeAll(ProjUtil::SheetFileName(1, 9), QByteArray("x")));
    EXPECT_EQ(walk(QStringLiteral("*"), true), QStringLiteral("0109"));
    EXPECT_EQ(walk(QStringLiteral("%ACTFILVAL%"), true), QString());
    TDelbladUrval selection = RivUrval::ParseSelection(QStringLiteral("*"));
    EXPECT_TRUE(RivUrval::LoadSelectedSheets(false, selection));
    EXPECT_EQ(selection.count, 1);
    ASSERT_TRUE(Files::writeAll(ProjUtil::SheetFileName(2, 1), QByteArray("x")));
    EXPECT_EQ(walk(QStringLiteral("(1-1,1-9)-0201"), true), QStringLiteral("0109 0201"));
}

TEST_F(Sheets, ASheetIsTestedAgainstASelection) {
    const std::pair<const char*, bool> cases[]{{"*", true},         {"0110", true},       {"*M", true},
                                               {"*1-1,9-10", true}, {"*2-3,1-10", false}, {"0101,0110", true},
                                               {"0101", false},     {"%1%", false},       {"%ACTFILVAL%", true}};
    for (const auto& [text, selected] : cases)
        EXPECT_EQ(RivUrval::SheetInSelection(QStringLiteral("0110"), QLatin1String(text)), selected) << text;
}

TEST(CodeSelection, TextsNameCodesByTypeAndRange) {
    const auto count = [](const TKodSelektering& selection) {
        QString text;
        for (int type = 0; type < Codes::types; ++type)
            text += QString::number(std::count(selection.codes[type].begin(),
                                               selection.codes[type].begin() + Codes::count[type], true)) +
                    u' ';
        return text + QString::number(std::count(selection.types.begin(), selection.types.end(), true));
    };
    const std::pair<const char*, const char*> cases[]{
        {"L1-5 Y", "0 5 200 0 0 0"},     {"L5-", "0 395 0 0 0 0"},          {"L500", "0 0 0 0 0 0"},
        {"p3-5,9l10y", "4 1 200 0 0 0"}, {"12 S", "0 0 0 0 100 0"},         {"", "200 400 200 200 100 5"},
        {" ,", "200 400 200 200 100 5"}, {"PLYTS", "200 400 200 200 100 0"}};
    for (const auto& [text, codes] : cases)
        EXPECT_EQ(count(RivUrval::ParseCodeSelection(QLatin1String(text))), QLatin1String(codes)) << text;
}

TEST_F(Sheets, CodeSelectionFilesOfBothForms) {
    const QString path = ProjUtil::SettingsFilePath(QStringLiteral("S_"), QStringLiteral("P VAL"));
    Files::makeFolder(path.left(path.lastIndexOf(u'/')));
    ByteWriter file;
    file.i32(2);
    for (const int count : Codes::count) {
        file.i16(count);
        file.zeros(count - 1);
        file.u8(1);
    }
    for (int i = 0; i < 5; ++i)
        file.u8(i == 1);
    ASSERT_EQ(file.data().size(), 1119);
    ASSERT_TRUE(Files::writeAll(path, file.data()));
    TKodSelektering selection;
    selection.setAll(true);
    ASSERT_TRUE(RivUrval::LoadCodeSelection(QStringLiteral("P VAL"), selection));
    EXPECT_TRUE(selection.codes[1][399] && selection.codes[4][99] && !selection.codes[1][398]);
    EXPECT_TRUE(selection.types[1] && !selection.types[0]);

    ByteWriter old;
    old.i32(1);
    old.zeros(100 + 400 + 100 + 200 + 100 + 5);
    ASSERT_TRUE(Files::writeAll(path, old.data()));
    ASSERT_TRUE(RivUrval::LoadCodeSelection(QStringLiteral("P VAL"), selection));
    EXPECT_TRUE(selection.codes[0][199]); // the older form does not reach it
    EXPECT_FALSE(selection.codes[1][399]);

    const TKodSelektering before = selection;
    ASSERT_TRUE(Files::writeAll(path, old.data().first(500)));
    EXPECT_FALSE(RivUrval::LoadCodeSelection(QStringLiteral("P VAL"), selection));
    EXPECT_FALSE(RivUrval::LoadCodeSelection(QStringLiteral("P SAKNAS"), selection));
    EXPECT_EQ(selection, before);
}

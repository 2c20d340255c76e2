#include "maplib/project/ProjUtil.h"
#include "maplib/project/CmdUtils.h"
#include "platform/base/Files.h"
#include "platform/base/Messages.h"
#include "platform/base/Paths.h"
#include "platform/base/Text.h"
#include "tests/support/TestSupport.h"

#include <gtest/gtest.h>

using namespace ProjUtil;

namespace {

// A base folder with a project "Lan" in it, and in that a project "By" with the map FAST12.
class Projects : public testing::Test {
protected:
    Projects() : home_(TestSupport::scratchHome()), base(home_->path()) {
        lan = Paths::join(base, QStringLiteral("server=nas,Lan")); // as shared folders are called
        by = Paths::join(lan, QStringLiteral("By"));
        for (const QString& project : {base, lan, by})
            Files::makeFolder(Paths::join(project, settingsFolder));
        Files::makeFolder(Paths::join(by, QStringLiteral("FAST12")));
        ActiveProject().projectFolder = by;
        ActiveProject().mapName = QStringLiteral("FAST12");
    }
    void start(const QStringList& lines) { Text::writeLines(startFile(), lines); }
    QString startFile() const { return Paths::join(base, QStringLiteral("RIVYSTAR.INI")); }

    std::unique_ptr<QTemporaryDir> home_;
    QString base, lan, by;
    ScriptedMessages said;
    MapSession session_;
    SessionScope scope_{session_};
};

} // namespace

TEST_F(Projects, SpecsNameFilesOfTheirLevelAndBack) {
    ProjectLevels() = {by, lan, base};
    const struct {
        const char* spec;
        QString folder;
    } cases[] = {{"R X", Paths::join(base, settingsFolder)},
                 {"1 X", Paths::join(lan, settingsFolder)},
                 {"P X", Paths::join(by, settingsFolder)},
                 {"K X", Paths::join(by, QStringLiteral("FAST12"))}};
    for (const auto& c : cases) {
        const QString spec = QString::fromLatin1(c.spec), path = SettingsFilePath(QStringLiteral("P_"), spec);
        EXPECT_EQ(path, Paths::join(c.folder, QStringLiteral("P_X.INS")));
        EXPECT_EQ(CmdUtils::SpecOfSettingsFile(QStringLiteral("P_"), path), spec);
    }
    EXPECT_EQ(CmdUtils::LevelOfSpec(QStringLiteral("K X")), 3);
    EXPECT_EQ(CmdUtils::LevelOfSpec(QStringLiteral("12 X")), 12);
    EXPECT_EQ(CmdUtils::SpecOfSettingsFile(QStringLiteral("P_"), QStringLiteral("C:\\Annat\\Ritvy.ube\\P_X.INS")),
              std::nullopt);
    ProjectLevels() = {base};
    EXPECT_EQ(CmdUtils::SpecOfSettingsFile(QStringLiteral("P_"), SettingsFilePath(QStringLiteral("P_"), "P X")),
              QStringLiteral("R X"));
}

TEST_F(Projects, NamesFromFilesCannotLeaveTheSettingsFolder) {
    for (const char* spec : {"R ..\\..\\X", "R a/b", "K C:X", "R ", "", "R", "P a*"})
        EXPECT_EQ(SettingsFilePath(QStringLiteral("K_"), QString::fromLatin1(spec)), QString()) << spec;
    EXPECT_TRUE(IsValidFileName(QStringLiteral("Räkna allt-2")));
}

TEST_F(Projects, SettingsFilesAreListedFromTheMapUp) {
    ProjectLevels() = {by, lan, base};
    for (const char* spec : {"R Ö", "R a", "R B", "1 Lan", "P By", "K Karta"})
        Files::writeAll(SettingsFilePath(QStringLiteral("K_"), QString::fromUtf8(spec)), {});
    Files::writeAll(Paths::join(base, settingsFolder, QStringLiteral("k_liten.ins")), {});
    Files::writeAll(SettingsFilePath(QStringLiteral("E_"), QStringLiteral("R annan")), {});
    const QStringList projects{"P By", "1 Lan", "R a", "R B", "R liten", "R Ö"};
    EXPECT_EQ(ListSettingsFiles(QStringLiteral("K_")), projects);
    EXPECT_EQ(ListSettingsFiles(QStringLiteral("K_"), 1, true), (QStringList{"K Karta", "P By", "1 Lan"}));
}

TEST_F(Projects, SheetFilesAreNamedByRowAndColumn) {
    EXPECT_EQ(SheetFileName(1, 10), Paths::join(by, QStringLiteral("FAST12"), QStringLiteral("FAST0110.KAR")));
    EXPECT_EQ(ParseSheetNumber(u"1002 ; Norra"), (SheetNumber{10, 2}));
    for (const char16_t* text : {u"0001", u"0100", u"1101", u"0119", u"010", u"A101", u""})
        EXPECT_FALSE(ParseSheetNumber(text));
}

TEST_F(Projects, TheStartFileNamesProjectMapAndSheet) {
    start({"ScreenStartPara=-10 4 1920 1128 314 510 1081 F T", base + ';' + by, "5Senaste=", "a", "b", "c", "d", "e",
           by + "=FAST12;0203", lan + "=ANNAN"});
    ASSERT_TRUE(LoadStartSettings(startFile()));
    EXPECT_EQ(ActiveProject().projectFolder, by);
    EXPECT_EQ(ActiveProject().mapName, QStringLiteral("FAST12"));
    EXPECT_EQ(ActiveProject().sheet, QStringLiteral("0203"));
    EXPECT_TRUE(SameFolder(ActiveProject().startFolder, base));
    EXPECT_EQ(LastProjectFolder(), base);
    EXPECT_EQ(state().start.screen, (std::array{-10, 4, 1920, 1128, 314, 510, 1081}));
    EXPECT_EQ(state().start.screenFlags, (std::array{false, true}));

    StoreProjectEntry(QStringLiteral("NY"), {});
    EXPECT_EQ(GetProjectEntry(), QStringLiteral("NY"));
    EXPECT_EQ(state().start.recent.size(), 5);
}

TEST_F(Projects, AFaultyStartFileSaysWhatIsMissing) {
    start({base + "\\Borta ; " + by});
    EXPECT_FALSE(LoadStartSettings(startFile()));
    EXPECT_TRUE(said.last().contains("Mappen \"" + base + "\\Borta\" saknas. Fel i filen "))
        << said.last().toStdString();
    start({Paths::join(by, QStringLiteral("FAST12"))});
    EXPECT_FALSE(LoadStartSettings(startFile()));
    EXPECT_TRUE(said.last().contains(QStringLiteral("RITVY.UBE\" saknas."))) << said.last().toStdString();
    start({"", by + "=FAST12"}); // an empty line: the program's folder
    EXPECT_TRUE(LoadStartSettings(startFile()));
    EXPECT_TRUE(SameFolder(ActiveProject().projectFolder, Paths::programFolder()));
}

TEST_F(Projects, TheTreeGivesTheChainOfProjects) {
    const ProjectNode nodes[] = {{0, base, "Bas"}, {1, base + "\\Annat", ""}, {1, lan, "Län"}, {2, by, ""}};
    ProjectTree tree{{std::begin(nodes), std::end(nodes)}, 0};
    ASSERT_TRUE(SaveProjectTree(base, tree));
    start({base + " ; " + by.toUpper() + " ; Start", by + "=FAST12;0101", base + "\\Borttagen=X"});
    ASSERT_TRUE(LoadStartSettings(startFile(), &tree));
    EXPECT_EQ(tree.selected, 3);
    EXPECT_EQ(tree.nodes[2], nodes[2]);
    ASSERT_EQ(tree.nodes.size(), 6u);
    EXPECT_EQ(tree.nodes[4].text(), QStringLiteral("A: ; Backup"));
    EXPECT_EQ(tree.nodes[5].text(), QStringLiteral("WinCe:\\Rivy ; Mobile Device"));
    EXPECT_TRUE(ActiveProject().startFlag);
    EXPECT_EQ(state().start.entries, QStringList{by + "=FAST12;0101"});
    EXPECT_EQ(ProjectLevels().mid(1), (QStringList{lan, base}));
    BuildProjectChain(tree, 4, QStringLiteral("A:")); // the backup entry is no project
    EXPECT_EQ(ProjectLevels().size(), 3);
}

TEST_F(Projects, AMissingTreeIsMade) {
    ActiveProject().projectFolder = QStringLiteral("D:\\Okänd");
    const ProjectTree tree = LoadProjectTree(base);
    EXPECT_EQ(tree.nodes.size(), 3u);
    EXPECT_EQ(ActiveProject().projectFolder, base);
    EXPECT_EQ(Text::readLines(Paths::join(base, settingsFolder, QStringLiteral("PROJTRAD.INI"))).lines.size(), 3);
}

#include "maplib/dialogs/FrmOppna.h"
#include "maplib/dialogs/MapListViews.h"
#include "maplib/dialogs/UbeUtilsViews.h"
#include "maplib/state/Meny.h"
#include "platform/base/Files.h"
#include "platform/base/Messages.h"
#include "platform/base/Paths.h"
#include "platform/base/Text.h"
#include "tests/support/InWindow.h"
#include "tests/support/TestSupport.h"

#include <QApplication>
#include <QLabel>
#include <QPushButton>
#include <QScreen>
#include <QTreeWidget>
#include <gtest/gtest.h>

namespace {

class MapViews : public testing::Test {
protected:
    MapViews() : home_(TestSupport::scratchHome()), project(home_->path()) {
        ProjUtil::ActiveProject().projectFolder = project;
        for (const char* map : {"SKOG", "AKER"})
            Files::makeFolder(Paths::join(project, QString::fromLatin1(map)));
        Text::writeLines(Paths::join(project, QStringLiteral("KARTOR.LST")), {"AKER ;Åkrarna", "SKOG"});
        Text::writeLines(Paths::join(project, QStringLiteral("SKOG/DELBLAD.LST")), {"0101 ; ", "0203 ; Norr"});
    }
    static QString selected(const QTreeWidget& view) {
        return view.selectedItems().isEmpty() ? QString() : view.selectedItems().first()->text(0);
    }
    std::unique_ptr<QTemporaryDir> home_;
    QString project;
    ScriptedMessages said;
    MapSession session_;
    SessionScope scope_{session_};
    QTreeWidget tree, maps, sheets;
};

} // namespace

TEST_F(MapViews, ListsKeepTheirColumns) {
    const QString path = Paths::join(project, QStringLiteral("lista.lst"));
    UbeUtils::FillListView({"AKER ;Åkrarna", "SKOG", "LANGTNAMN ; a;b ; "}, &maps);
    EXPECT_EQ(selected(maps), QStringLiteral("AKER"));
    UbeUtils::SaveListView(path, 8, &maps);
    EXPECT_EQ(Text::readLines(path).lines, (QStringList{"AKER     ; Åkrarna", "SKOG", "LANGTNAMN ; a ; b"}));
    UbeUtils::LoadListView(path, &sheets);
    EXPECT_EQ(UbeUtils::ListViewToLines(8, &sheets), UbeUtils::ListViewToLines(8, &maps));
    UbeUtils::LoadListView(path + u'x', &sheets);
    EXPECT_EQ(sheets.topLevelItemCount(), 0);
}

TEST_F(MapViews, TheProjectsLastMapAndSheetAreChosen) {
    const ProjectTree projects{{{0, project, QStringLiteral("Bas")},
                                {1, project + QStringLiteral("/Lan"), {}},
                                {0, QStringLiteral("A:"), QStringLiteral("Backup")}},
                               0};
    ProjUtil::ShowProjectTree(projects, &tree);
    EXPECT_EQ(ProjUtil::TreeOf(&tree).nodes, projects.nodes);
    ProjUtil::StoreProjectEntry(QStringLiteral("skog"), QStringLiteral("0203"));
    RivWUtil::FillMapList(&tree, &maps, &sheets);
    EXPECT_EQ(selected(maps), QStringLiteral("SKOG"));
    EXPECT_EQ(selected(sheets), QStringLiteral("0203"));
    EXPECT_EQ(ProjUtil::ActiveProject().mapName, QStringLiteral("SKOG"));
    EXPECT_EQ(ProjUtil::ProjectLevels(), QStringList{project});

    UbeUtils::SelectListItem(&maps, QStringLiteral("aker")); // a map without a sheet list
    RivWUtil::FillSheetList(project, {}, {}, &sheets, &maps);
    EXPECT_EQ(sheets.topLevelItemCount(), 0);
    EXPECT_EQ(ProjUtil::ActiveProject().mapName, QStringLiteral("AKER"));
    RivWUtil::FillSheetList(project, QStringLiteral("BORTA"), {}, &sheets, &maps);
    EXPECT_EQ(ProjUtil::ActiveProject().mapName, QString());
}

TEST_F(MapViews, AMapIsOpenedWhenItsSheetIsChosen) {
    ProjUtil::ProjectLevels() = {project};
    ProjUtil::ActiveProject().mapName = QStringLiteral("AKER");
    ProjUtil::ActiveProject().sheet = QStringLiteral("0305");
    FrmOppna::Choice choice{{}, QStringLiteral("AKER"), QStringLiteral("0305")};
    const auto chooseForest = [](QDialog& window) {
        auto& maps = *window.findChild<QTreeWidget*>(QStringLiteral("ListViewMitt"));
        auto& sheets = *window.findChild<QTreeWidget*>(QStringLiteral("ListViewRight"));
        const auto& ok = *window.findChild<QPushButton*>(QStringLiteral("ButtonOK"));
        EXPECT_TRUE(ok.isEnabled());
        UbeUtils::SelectListItem(&maps, QStringLiteral("SKOG"));
        EXPECT_FALSE(ok.isEnabled());
        EXPECT_EQ(sheets.topLevelItemCount(), 2);
        UbeUtils::SelectListItem(&sheets, QStringLiteral("0203"));
        EXPECT_TRUE(ok.isEnabled());
        EXPECT_EQ(window.findChild<QLabel*>(QStringLiteral("LabelDelblad"))->text(), QStringLiteral("0203 ; Norr"));
    };
    inWindow(chooseForest); // and closed with "Avbryt"
    EXPECT_FALSE(FrmOppna::ChooseMap({}, choice));
    EXPECT_EQ(choice.map, QStringLiteral("AKER"));
    inWindow([&](QDialog& window) {
        chooseForest(window);
        window.accept();
    });
    EXPECT_TRUE(FrmOppna::ChooseMap({}, choice));
    EXPECT_EQ(choice.projectFolder, project);
    EXPECT_EQ(choice.map + choice.sheet, QStringLiteral("SKOG0203"));
    EXPECT_EQ(ProjUtil::ActiveProject().mapName + ProjUtil::ActiveProject().sheet, QStringLiteral("AKER0305"));
    EXPECT_EQ(ProjUtil::ProjectLevels(), QStringList{project});
}

TEST_F(MapViews, AMissingHelpPageIsSaid) {
    UbeUtils::ShowHelp(QStringLiteral("Rivy"), QStringLiteral("Delblad_urval"));
    EXPECT_TRUE(said.last().contains(QStringLiteral("Delblad_urval.html")));
}

#include "plan/data/MainForm.h"
#include "maplib/project/ProjUtil.h"
#include "plan/data/MainCommands.h"
#include "plan/data/StartFile.h"
#include "platform/base/Messages.h"
#include "platform/base/Paths.h"
#include "platform/base/Settings.h"
#include "platform/base/Text.h"
#include "platform/registers/Table.h"
#include "platform/widgets/MdiWindows.h"
#include "platform/widgets/TableNavigator.h"
#include "tests/support/TestSupport.h"

#include <QAction>
#include <QDir>
#include <QMenuBar>
#include <QTest>
#include <QToolButton>
#include <gtest/gtest.h>

void add_data_commands();

namespace {

// A program folder with two properties, and hooks in place of the stand window's room.
struct Main : testing::Test {
    std::unique_ptr<QTemporaryDir> home = TestSupport::scratchHome();
    ScriptedMessages said;
    QStringList done;
    Main() {
        activeProject() = {};
        activeProject().programFolder = Paths::programFolder();
        QDir(home->path()).mkpath(QStringLiteral("RITVY.UBE"));
        QDir(home->path()).mkpath(QStringLiteral("EKBACKEN"));
        QDir(home->path()).mkpath(QStringLiteral("ÅKERN"));
        MainCommands::clear();
        add_data_commands();
        mainHooks() = {};
        mainHooks().chooseProperty = [this] {
            done += QStringLiteral("choose");
            choose(QStringLiteral("EKBACKEN"), QStringLiteral("2024"));
            return confirmed;
        };
        mainHooks().createStandWindow = [this]() -> QWidget* {
            done += QStringLiteral("stands of ") + activeProject().property;
            if (!opens)
                return nullptr;
            auto* window = new QWidget;
            window->setWindowTitle(activeProject().property);
            return window;
        };
    }
    ~Main() override {
        mainHooks() = {};
        MainCommands::clear();
    }
    void choose(const QString& property, const QString& year) {
        activeProject().projectFolder = home->path();
        activeProject().property = property;
        activeProject().year = year;
    }
    bool confirmed = true, opens = true;
};

} // namespace

TEST_F(Main, OpeningClosesTheOldWindowsAndTellsTheOtherPrograms) {
    ASSERT_TRUE(LoadStartFile());
    TMainForm form;
    form.show();
    form.MenuOppnaClick();
    EXPECT_EQ(done.join(u'|'), "choose|stands of EKBACKEN");
    EXPECT_EQ(form.windows().forms().size(), 1);
    const QString key = Settings::root + QStringLiteral("\\Projekt");
    EXPECT_EQ(Settings::text(key, QStringLiteral("Fastighet")), "EKBACKEN");
    EXPECT_EQ(Settings::text(key, QStringLiteral("Year")), "2024");
    EXPECT_TRUE(Paths::samePath(Settings::text(key, QStringLiteral("Projekt")), home->path()));

    done.clear();
    confirmed = false;
    form.MenuOppnaClick();
    EXPECT_EQ(done.join(u'|'), "choose");
    EXPECT_TRUE(form.windows().forms().isEmpty());
}

TEST_F(Main, ThePropertiesOpenedLastComeBackAtTheNextStart) {
    ASSERT_TRUE(LoadStartFile());
    {
        TMainForm form;
        form.show();
        for (const auto& [name, year] :
             {std::pair{"EKBACKEN", "2014"}, {"EKBACKEN", "2024"}, {"ÅKERN", "2019"}, {"EKBACKEN", "2014"}}) {
            choose(QString::fromUtf8(name), QString::fromUtf8(year));
            form.openProperty(activeProject());
        }
        EXPECT_EQ(form.windows().forms().size(), 4); // none is closed for another
        form.close();
    }
    const auto file = Text::readLines(Paths::join(Paths::programFolder(), QStringLiteral("PLANSTAR.INI")));
    ASSERT_TRUE(file.ok);
    EXPECT_EQ(file.lines.value(2), ".=EKBACKEN;2014");
    { // a copy of the installation works in its own folders
        const QTemporaryDir copy;
        ASSERT_TRUE(QDir(copy.path()).mkpath(QStringLiteral("RITVY.UBE")));
        ASSERT_TRUE(
            QFile::copy(home->filePath(QStringLiteral("PLANSTAR.INI")), copy.filePath(QStringLiteral("PLANSTAR.INI"))));
        Paths::setProgramFolder(copy.path());
        ASSERT_TRUE(LoadStartFile());
        EXPECT_EQ(activeProject().projectFolder, copy.path());
        EXPECT_EQ(RecentProperties().value(0).projectFolder, copy.path());
        Paths::setProgramFolder(home->path());
    }

    ProjUtil::state() = {};
    activeProject().projectFolder.clear();
    ASSERT_TRUE(LoadStartFile());
    EXPECT_EQ(activeProject().property, "EKBACKEN");
    EXPECT_EQ(activeProject().year, "2014");
    QStringList names;
    for (const TActProjPara& recent : RecentProperties())
        names += recent.property + recent.year;
    EXPECT_EQ(names, QStringList({QStringLiteral("EKBACKEN2014"), QStringLiteral("ÅKERN2019"),
                                  QStringLiteral("EKBACKEN2024")}));
    const QString elsewhere = home->path() + QStringLiteral("/server=nas/Norra");
    ProjUtil::state().start.recent << elsewhere + QStringLiteral("=Åkern;2024");
    EXPECT_EQ(RecentName(RecentProperties().at(0)), "EKBACKEN 2014");
    EXPECT_EQ(RecentName(RecentProperties().at(3)), QStringLiteral("Åkern 2024 (Norra)"));
    ProjUtil::state().start.recent.removeLast();

    // One whose folder is gone says so and leaves the list.
    QDir(home->path()).rmdir(QStringLiteral("ÅKERN"));
    TMainForm form;
    done.clear();
    form.openProperty(RecentProperties().at(1));
    EXPECT_TRUE(done.isEmpty());
    EXPECT_TRUE(said.last().contains(QStringLiteral("ÅKERN")));
    EXPECT_EQ(RecentProperties().size(), 2);
}

TEST_F(Main, TheFirstStartOffersTheInstallationsOwnProperty) {
    ASSERT_TRUE(Text::writeLines(home->filePath(QStringLiteral("FASTIG.LST")), {QStringLiteral("ÅKERN ; Åkern 2:1")}));
    ASSERT_TRUE(Text::writeLines(home->filePath(QStringLiteral("ÅKERN/AV22019.btr")), {}));
    ASSERT_TRUE(LoadStartFile());
    EXPECT_EQ(activeProject().property, QStringLiteral("ÅKERN"));
    EXPECT_EQ(activeProject().year, "2019");
    EXPECT_EQ(RecentProperties().size(), 1);
}

TEST_F(Main, APropertyThatCannotBeOpenedChangesNothing) {
    ASSERT_TRUE(LoadStartFile());
    TMainForm form;
    opens = false;
    TActProjPara wanted = activeProject();
    wanted.projectFolder = home->path();
    wanted.property = QStringLiteral("ÅKERN");
    form.openProperty(wanted);
    EXPECT_NE(activeProject().property, wanted.property);
    EXPECT_TRUE(RecentProperties().isEmpty());
}

TEST_F(Main, RoomsAddTheirCommandsToTheMenus) {
    bool able = false, ticked = false;
    int runs = 0;
    MainCommands::add({.name = "mnuExportText",
                       .menu = "&Arkiv/E&xportera",
                       .text = "Exportera som te&xt...",
                       .run =
                           [&] {
                               ++runs;
                               throw std::runtime_error("Disken är full");
                           },
                       .enabled = [&] { return able; },
                       .checked = [&] { return ticked; }});
    MainCommands::add({.name = "mnuEgen", .menu = "&Egen meny", .text = "Eget"});
    TMainForm form;
    form.show();
    QStringList menus;
    for (const QAction* action : form.menuBar()->actions())
        menus += action->text();
    EXPECT_EQ(menus.join(u' '), QStringLiteral("Ark&iv &Bestånd Register &Egen meny F&önster H&jälp"));
    auto* action = form.findChild<QAction*>(QStringLiteral("mnuExportText"));
    ASSERT_TRUE(action);
    EXPECT_FALSE(action->isEnabled());
    able = ticked = true;
    form.UppdateraFilterKnapp();
    EXPECT_TRUE(action->isEnabled() && action->isChecked());
    action->trigger();
    EXPECT_EQ(runs, 1);
    EXPECT_EQ(said.last(), QStringLiteral("Error: Disken är full"));
}

TEST_F(Main, SteppingKeepsToTheStandWhileItsNavigatorIsHidden) {
    RecordDefinition definition;
    definition.name = QStringLiteral("STAND");
    definition.fields.push_back({.name = QStringLiteral("NR"),
                                 .type = FieldType::Integer,
                                 .offset = 0,
                                 .size = 4,
                                 .longest = 0,
                                 .rightAdjusted = false,
                                 .decimals = 0,
                                 .width = 4,
                                 .label = {}});
    definition.length = 4;
    definition.keys.push_back({QStringLiteral("NR"), {{0, false}}, false});
    const QString path = home->filePath(QStringLiteral("stand.btr"));
    ASSERT_EQ(Register::create(path, definition), RegisterStatus::Ok);
    Table table(definition);
    table.open(path);
    for (int number = 1; number <= 3; ++number) {
        table.insert();
        table.field(u"NR").setInteger(number);
        table.post();
    }
    table.first();
    TMainForm form;
    form.show();
    form.DBNavigator->setTable(&table);
    int shown = 0;
    QObject::connect(&form, &TMainForm::navigated, [&] { ++shown; });
    form.step(1);
    EXPECT_EQ(table.field(u"NR").asInteger(), 2);
    form.DBNavigator->hide();
    form.step(1);
    EXPECT_EQ(table.field(u"NR").asInteger(), 2);
    form.DBNavigator->show();
    mainHooks().stepByNumber = [&](int direction) { return table.locate(QStringLiteral("NR"), direction > 0 ? 3 : 1); };
    form.step(1);
    EXPECT_EQ(table.field(u"NR").asInteger(), 3);
    EXPECT_EQ(shown, 2);
    form.DBNavigator->setTable(nullptr);
}

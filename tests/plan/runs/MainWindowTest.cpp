#include "platform/registers/RegisterWalk.h"
#include "platform/widgets/MdiWindows.h"
#include "tests/plan/runs/SmallMap.h"
#include "tests/plan/stands/StandFixture.h"
#include "tests/support/InWindow.h"

#include <QAction>
#include <QComboBox>
#include <QPushButton>
#include <QSpinBox>

class PropertyCommandsTest : public StandWindowTest {
protected:
    void command(const char* name) { main->findChild<QAction*>(name)->trigger(); }
    QString year() { return AktuelltAvdFonster()->session().project.year; }
};

TEST_F(PropertyCommandsTest, AProjectedPlanIsOpenedInPlaceOfTheOldOne) {
    inWindow([](QDialog& window) { window.findChild<QPushButton*>()->click(); });
    command("MenuFramskrivning");
    QApplication::processEvents();
    EXPECT_EQ(year(), "2025");
    EXPECT_EQ(main->windows().forms().size(), 1);
    EXPECT_EQ(stand().ALDER, 61);
}

TEST_F(PropertyCommandsTest, RenumberedStandsAreShownAtOnce) {
    const auto renumber = [&] {
        inWindow([](QDialog& window) {
            window.findChild<QComboBox*>("cbOmnr")->setCurrentIndex(2);
            window.findChild<QSpinBox*>("EditTal")->setValue(30);
            window.findChild<QPushButton*>("btnSkapa")->click();
            window.findChild<QPushButton*>("btnVerkstall")->click();
        });
        command("MenuOmnumrering");
    };
    TFormMdiFplAvd* first = window;
    main->openProperty(first->session().project); // a second window on the same stands
    renumber();
    EXPECT_TRUE(says.last().contains("är öppen i ett annat fönster")) << says.last().toStdString();
    AktuelltAvdFonster()->parentWidget()->close();
    QApplication::processEvents();
    window = AktuelltAvdFonster();
    ASSERT_TRUE(window);
    renumber();
    EXPECT_EQ(text("EditAvdNr"), "31");
    main->step(1);
    EXPECT_EQ(text("EditAvdNr"), "32");

    stands().setFilter([](QByteArrayView) { return true; });
    stands().setFiltered(true);
    command("MenuOmnumrering");
    EXPECT_EQ(says.last(), "Error: Omnummrering är inte tillåten så länge urval är aktivt!");
}

TEST_F(PropertyCommandsTest, StandsMadeFromTheMapHaveTheMapsKeys) {
    auto map = std::make_unique<SmallMap>();
    const StandKey missing = StandKey::of(stand()).with(StandKey::AVDNR, u"40").with(StandKey::TRAKT, u"7");
    map->areas = {{missing.text(), 1, 1, 106}};
    installStandMap(std::move(map));
    main->UppdateraFilterKnapp(); // and all other commands
    says.answer(Answer::Yes);
    command("MenuSkapaFranKarta");
    EXPECT_EQ(plan().AvdAntal(), 5);
    command("MenuSkapaFranKarta"); // the area has its stand now
    EXPECT_EQ(says.last(), "Info: Alla bestånd i kartan finns i beståndsregistret.");
    installStandMap(nullptr);
}

TEST_F(PropertyCommandsTest, TheStandThatAPropertyBeganWithGoesWhenTheMapHasAll) {
    for (const bool written : {false, true}) {
        QStringList keys;
        for (RegisterWalk walk(plan().TableAVD); walk.next();)
            keys << StandKey::ofRecord(walk.record()).text();
        ASSERT_TRUE(RaderaBestand(keys, plan()) && InfogaAvd({"0", "1"}, plan())); // as when it is opened first
        if (written) {
            plan().TableAVD.edit();
            plan().TableAVD.editRow<Avd>().ALDER = 40; // not posted yet
        }
        auto map = std::make_unique<SmallMap>();
        map->areas = {{keyOf({"1", "1"}, plan()).text(), 1, 1, 106}};
        installStandMap(std::move(map));
        main->UppdateraFilterKnapp();
        says.answer(Answer::Yes);
        command("MenuSkapaFranKarta");
        EXPECT_EQ(plan().AvdAntal(), written ? 2 : 1) << says.last().toStdString();
        EXPECT_EQ(LocateAvd({"0", "1"}, plan()), written);
    }
    installStandMap(nullptr);
}

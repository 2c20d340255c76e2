#include "common/StandAreas.h"
#include "common/StandNumberText.h"
#include "common/records/Fast.h"
#include "plan/data/property/CodeTexts.h"
#include "plan/data/property/FreeTexts.h"
#include "plan/stands/selection/FormFilter.h"
#include "plan/stands/selection/SelectionFile.h"
#include "plan/stands/settings/StandSettings.h"
#include "plan/stands/standwindow/DgsBox.h"
#include "platform/base/Files.h"
#include "platform/base/Settings.h"
#include "platform/widgets/MdiWindows.h"
#include "platform/widgets/TableGrid.h"
#include "platform/widgets/TableNavigator.h"
#include "tests/plan/stands/StandFixture.h"
#include "tests/support/Hands.h"

#include <QTabWidget>
#include <QTest>
#include <QToolButton>

namespace {

std::map<QString, QByteArray> filesOf(const QString& folder) {
    std::map<QString, QByteArray> files;
    for (const QFileInfo& info : QDir(folder).entryInfoList(QDir::Files)) {
        QFile file(info.filePath());
        EXPECT_TRUE(file.open(QIODevice::ReadOnly));
        files[info.fileName()] = file.readAll();
    }
    return files;
}

} // namespace

TEST_F(StandWindowTest, LookingAroundChangesNoFile) {
    const auto before = filesOf(home->filePath("Lillskog"));
    auto* pages = window->control<QTabWidget>("PageControl1");
    for (int round = 0; round < 5; ++round) {
        for (int page = 0; page < pages->count(); ++page) {
            pages->setCurrentIndex(page);
            for (int field = 0; field < 60; ++field)
                Hands::press(Qt::Key_Tab);
        }
        main->step(1);
    }
    window->MenuListaFormularClick();
    main->step(-1);
    window->MenuListaFormularClick();
    EXPECT_FALSE(stands().isEditing());
    EXPECT_TRUE(main->StangaAlla());
    EXPECT_EQ(says.said(), QStringList());
    for (const auto& [name, bytes] : filesOf(home->filePath("Lillskog")))
        EXPECT_TRUE(before.at(name) == bytes) << name.toStdString();
}

TEST_F(StandWindowTest, AMeanIsStoredForEverySpeciesThatHasAShare) {
    type("DBEditDiam", "23,4");
    enter();
    EXPECT_EQ(stand().DIAM, 234);
    EXPECT_EQ(stand().DIAMTSL[0], 234);
    EXPECT_EQ(stand().DIAMTSL[1], 234);
    EXPECT_EQ(stand().DIAMTSL[2], 0);
    for (const char* typed : {"25 cm", "-3"}) { // no mean: nothing is lost
        type("DBEditDiam", typed);
        enter();
        EXPECT_TRUE(says.last().contains("inget giltigt")) << typed;
        EXPECT_EQ(text("DBEditDiam"), "23,4");
        EXPECT_EQ(stand().DIAMTSL[0], 234);
    }
    type("DBEditStam", "1200");
    enter();
    EXPECT_EQ(stand().STAMTSL[0], 600);
    // And back: the rows make the mean.
    window->control<QTabWidget>("PageControl1")->setCurrentIndex(int(StandPage::Tradslag));
    type("DBEditTsl2Diam", "200");
    enter();
    EXPECT_EQ(stand().DIAM, 217);
    EXPECT_EQ(text("DBEditDiam"), "21,7");
    EXPECT_EQ(stand().HOJD, 150); // no species had a height of its own
    EXPECT_EQ(+stand().GYTA, 22);
}

TEST_F(StandWindowTest, EnterGoesTheWayAPlannerWrites) {
    stands().edit();
    stands().editRow<Avd>().TSL[0] = 40;
    stands().editRow<Avd>().TSL[5] = 10;
    stands().recordTouched();
    control("EditAvdNr")->setFocus();
    QStringList way;
    while (way.size() < 40 && way.value(way.size() - 1) != "cbCut1") {
        way << QApplication::focusWidget()->objectName();
        enter();
    }
    way.removeIf([](const QString& field) { return field.endsWith("Alt"); }); // shown when the user wants them
    EXPECT_EQ(way.join(u' '),
              "EditAvdNr ComboBoxAvdSkikt edAreal EditALDER DBLookupComboBoxH100 DBComboBoxHKL DBEditVOLHA "
              "DBCheckBoxM3SKTYP DBComboBoxAgoslag DBEditTsl1 DBEditTsl2 DBEditTsl3 DBEditTsl4 DBEditTsl5 DBEditTsl6 "
              "DBEditDiam DBEditHojd DBEditGyta DBEditStam cbBKod1 DBComboBoxMalKlass cbCut1");
}

TEST_F(StandWindowTest, WhatIsTypedGoesWithTheStandWhenTheUserMovesOn) {
    type("DBEditDiam", "31");
    main->step(1);
    EXPECT_EQ(place(), "1/2");
    EXPECT_EQ(text("DBEditDiam"), "20,0");
    main->step(-1);
    EXPECT_EQ(stand().DIAM, 310);
    EXPECT_EQ(stand().DIAMTSL[1], 310);
    EXPECT_EQ(text("DBEditDiam"), "31,0");

    // What follows from it is stored too.
    const float growth = stand().TILLV;
    type("DBEditVOLHA", "300");
    main->step(1);
    main->step(-1);
    EXPECT_EQ(+stand().VOLTOT, 1200);
    EXPECT_NE(+stand().TILLV, growth);
}

TEST_F(StandWindowTest, WhatIsTakenBackIsNotStored) {
    const auto before = filesOf(home->filePath("Lillskog"));
    type("DBEditDiam", "31");
    Hands::press(control("DBEditDiam"), Qt::Key_Escape);
    EXPECT_EQ(text("DBEditDiam"), "20,0");
    type("DBEditHojd", "9");
    EXPECT_TRUE(main->SpeedButtonAngra->isEnabled());
    main->SpeedButtonAngra->click();
    EXPECT_EQ(text("DBEditHojd"), "15,0");
    control("edAreal")->setFocus();
    EXPECT_FALSE(stands().isEditing());
    EXPECT_TRUE(filesOf(home->filePath("Lillskog")) == before);
    main->SpeedButtonAngra->click(); // the first was a slip of the hand
    EXPECT_EQ(text("DBEditHojd"), "9,0");
    EXPECT_EQ(stand().HTSL[1], 90);
}

TEST_F(StandWindowTest, SharesMustSumToAHundredBeforeTheStandIsLeft) {
    type("DBEditTsl1", "70");
    enter();
    QCoreApplication::processEvents();
    EXPECT_FALSE(main->DBNavigator->isVisibleTo(main.get()));
    EXPECT_TRUE(control("LabelFelSumma")->isVisible());
    control("EditALDER")->setFocus();
    EXPECT_EQ(QApplication::focusWidget()->objectName(), "DBEditTsl1");
    main->step(1);
    window->beginNewStand();
    window->MenuListaFormularClick();
    EXPECT_TRUE(control("DBGridAvd")->isHidden());
    FormFilter().MenuVerkstallClick();
    EXPECT_FALSE(stands().isFiltered());
    FormFilter().findChild<TableNavigator*>()->press(TableNavigator::Next);
    EXPECT_TRUE(says.last().contains("andelar")) << says.last().toStdString();
    EXPECT_EQ(place() + text("EditAvdNr"), "1/11");
    EXPECT_FALSE(window->close());
    EXPECT_TRUE(says.last().contains("andelar")) << says.last().toStdString();

    type("DBEditTsl2", "30");
    enter();
    EXPECT_EQ(QApplication::focusWidget()->objectName(), "DBEditDiam"); // complete: on to the means
    EXPECT_TRUE(main->DBNavigator->isVisibleTo(main.get()));
    EXPECT_EQ(stand().STAMTSL[0], 700);
    EXPECT_EQ(stand().STAMTSL[1], 300);
}

TEST_F(StandWindowTest, AShareWithoutASpeciesIsOfTheOneAboveIt) {
    main->DBNavigator->press(TableNavigator::Insert);
    control("edAreal")->setFocus();
    EXPECT_EQ(text("LabelTsl1"), "Tall");
    EXPECT_EQ(text("LabelTsl2"), "Gran");
    type("DBEditTsl2", "100");
    enter();
    EXPECT_EQ(stand().TSLKOD[0], 0);
    EXPECT_EQ(stand().TSLKOD[1], 2);
    // A species is offered once: spruce has its row, so the first one stays pine.
    main->step(-1);
    main->step(1);
    EXPECT_EQ(text("LabelTsl1"), "Tall");
    EXPECT_EQ(text("LabelTsl2"), "Gran");
    EXPECT_EQ(text("LabelTsl3"), QStringLiteral("Björk"));
}

TEST_F(StandWindowTest, StemsAreSharedWithHalvesDown) {
    for (const auto& [stems, each] : {std::pair(1001, 500), {1003, 501}}) {
        stands().edit();
        stands().editRow<Avd>().STAM = qint16(stems);
        stands().recordTouched();
        type("DBEditTsl1", "50");
        enter();
        EXPECT_EQ(stand().STAMTSL[0], each);
        EXPECT_EQ(stand().STAMTSL[1], each);
    }
}

TEST_F(StandWindowTest, TheKeyPanelGoesToTheStandThatIsWritten) {
    type("EditAvdNr", "12");
    control("edAreal")->setFocus();
    EXPECT_EQ(place(), "1/12");
    type("EditAvdNr", "2"); // a toolbar takes no focus from it
    main->DBNavigator->press(TableNavigator::Delete);
    EXPECT_TRUE(says.last().contains("Bestånd 2 i skifte 1")) << says.last().toStdString();
    const QStringList asked = says.said();
    type("EditAvdNr", "77"); // is no stand's
    main->DBNavigator->press(TableNavigator::Delete);
    main->DBNavigator->press(TableNavigator::Insert); // the new one is not made
    main->DBNavigator->press(TableNavigator::Delete);
    EXPECT_EQ(says.said(), asked);
    EXPECT_EQ(text("EditAvdNr"), "2");

    type("EditSkifte", "2");
    type("EditAvdNr", "1");
    control("edAreal")->setFocus();
    EXPECT_EQ(place(), "2/1");

    // One that is not there: the old one stays, and the user is back at the number.
    type("EditAvdNr", "77");
    control("edAreal")->setFocus();
    EXPECT_EQ(place(), "2/1");
    EXPECT_EQ(text("EditAvdNr"), "1");
    EXPECT_EQ(QApplication::focusWidget()->objectName(), "EditAvdNr");

    // From a layer to another stand, which has none.
    ASSERT_TRUE(InfogaAvd({"2", "1", "0", "1"}, plan()));
    type("EditAvdNr", "1");
    type("EditSkifte", "1");
    control("edAreal")->setFocus();
    EXPECT_EQ(place(), "1/1");
    EXPECT_EQ(qobject_cast<QComboBox*>(control("ComboBoxAvdSkikt"))->currentIndex(), 0);
    // A layer that the list does not know, from another program.
    ASSERT_TRUE(InfogaAvd({"2", "1", "0", "7"}, plan()));
    window->SetNyAvd();
    control("EditAvdNr")->setFocus();
    control("edAreal")->setFocus();
    EXPECT_EQ(StandKey::of(stand()).layer(), 7);
    ASSERT_TRUE(LocateAvd({"2", "1"}, plan()));

    type("EditSkifte", "x");
    control("edAreal")->setFocus();
    EXPECT_EQ(text("EditSkifte"), "2");
    type("EditSkifte", "9");
    control("EditAvdNr")->setFocus();
    EXPECT_EQ(says.last(), "Info: Nytt Skifte\nCtrl+N gör ett nytt bestånd.");
}

TEST_F(StandWindowTest, WhatIsTypedIsUnderstoodOrRefused) {
    const struct {
        const char *field, *typed, *shown;
        bool refused = false;
    } cases[] = {{"DBLookupComboBoxH100", "g26", "G26"},
                 {"DBLookupComboBoxH100", "122", "T22"}, // the old number of pine
                 {"DBLookupComboBoxH100", "X99", "T22", true},
                 {"DBComboBoxHKL", "31", "G1"},
                 {"DBComboBoxHKL", "Q", "G1", true},
                 {"DBComboBoxHKL", "s9", "G1", true}, // not S1
                 {"EditALDER", "-5", "60", true},
                 {"edAreal", "-4", "4,0", true},
                 {"DBEditTsl1", "150", "50", true},
                 {"DBEditVOLHA", "12O", "150", true}};
    for (const auto& [field, typed, shown, refused] : cases) {
        SCOPED_TRACE(typed);
        says.clear();
        type(field, typed);
        enter();
        EXPECT_EQ(!says.said().isEmpty(), refused) << says.last().toStdString();
        if (refused) {
            EXPECT_EQ(QApplication::focusWidget()->objectName(), field);
            Hands::press(control(field), Qt::Key_Escape);
            enter();
        }
        const auto* combo = qobject_cast<QComboBox*>(control(field));
        EXPECT_EQ(combo ? combo->currentText() : text(field), shown);
    }
}

TEST_F(StandWindowTest, APageChosenWithItsLetterIsWrittenInAtOnce) {
    ASSERT_TRUE(QTest::qWaitForWindowActive(main.get()));
    Hands::press(control("edAreal"), Qt::ALT | Qt::Key_T);
    QCoreApplication::processEvents();
    EXPECT_EQ(QApplication::focusWidget()->objectName(), "DBLookupComboBoxTsl1Namn");
}

TEST_F(StandWindowTest, ANoteKeepsWhatStandsBeforeACapital) {
    type("DBEditNot", "Rot Norr ");
    EXPECT_TRUE(window->MenuSparaClick());
    Hands::type("om");
    enter();
    EXPECT_EQ(stand().NOT.text(), "Rot Norr om");
}

TEST_F(StandWindowTest, TypingInTheNextStandReplacesItsValue) {
    type("EditALDER", "61");
    main->step(1);
    ASSERT_EQ(place(), "1/2");
    Hands::type("75");
    enter();
    EXPECT_EQ(stand().ALDER, 75);
    // Also in the field that a new stand begins with.
    main->DBNavigator->press(TableNavigator::Insert);
    enter();
    enter();
    ASSERT_EQ(QApplication::focusWidget()->objectName(), "edAreal");
    Hands::type("3,5");
    enter();
    EXPECT_FLOAT_EQ(stand().AREAL, 3.5F);
}

TEST_F(StandWindowTest, ANewStandIsOfferedNoNumberOfAnotherPlanYear) {
    ASSERT_TRUE(Files::copy(stands().path(), FastighetsFil(AvdFilnamn("2001"), plan().project())));
    ASSERT_TRUE(RaderaBestand({keyOf({"1", "2"}, plan()).text(), keyOf({"1", "12"}, plan()).text()}, plan()));
    ASSERT_TRUE(LocateAvd({"1", "1"}, plan()));
    main->DBNavigator->press(TableNavigator::Insert);
    EXPECT_EQ(text("EditAvdNr"), "3");
}

TEST_F(StandWindowTest, ANewStandGetsTheNextNumberOrTheOneWritten) {
    main->DBNavigator->press(TableNavigator::Insert);
    EXPECT_EQ(text("EditAvdNr"), "13");
    EXPECT_EQ(plan().AvdAntal(), 4); // not until the panel is left
    control("edAreal")->setFocus();
    EXPECT_EQ(place(), "1/13");
    main->DBNavigator->press(TableNavigator::Insert);
    type("EditAvdNr", "12,34");
    control("edAreal")->setFocus();
    EXPECT_EQ(place(), "1/12");
    EXPECT_EQ(text("EditAvdNr"), "12.3");
    EXPECT_EQ(plan().AvdAntal(), 6);

    // One that exists is not made twice.
    main->DBNavigator->press(TableNavigator::Insert);
    type("EditAvdNr", "2");
    control("edAreal")->setFocus();
    EXPECT_TRUE(says.last().startsWith("Error: Det finns redan"));
    EXPECT_EQ(plan().AvdAntal(), 6);
    type("EditAvdNr", "44"); // the new stand waits for another number
    control("edAreal")->setFocus();
    EXPECT_EQ(place(), "1/44");
    EXPECT_EQ(plan().AvdAntal(), 7);

    type("EditSkifte", "9"); // has none yet
    main->DBNavigator->press(TableNavigator::Insert);
    EXPECT_EQ(text("EditSkifte") + '/' + text("EditAvdNr"), "9/1");
}

TEST_F(StandWindowTest, AnEmptyRegisterBeginsWithTheKeyPanel) {
    while (plan().AvdAntal() > 0)
        ASSERT_TRUE(TaBortAktuelltBestand(true, plan()));
    EXPECT_EQ(text("EditSkifte") + text("LabelAtgAreal1") + text("LabelPrioYear1"), "");
    control("EditAvdNr")->setFocus();
    control("edAreal")->setFocus();
    EXPECT_EQ(says.last(), "Info: Skifte och beståndsnummer måste vara satta.");
    type("EditSkifte", "3");
    type("EditAvdNr", "7");
    control("edAreal")->setFocus();
    EXPECT_EQ(place(), "3/7");

    // What was written before the number belongs to it; without one nothing is stored.
    ASSERT_TRUE(TaBortAktuelltBestand(true, plan()));
    type("edAreal", "7");
    EXPECT_THROW(stands().post(), RegisterError);
    type("EditSkifte", "3");
    type("EditAvdNr", "8");
    control("EditALDER")->setFocus();
    EXPECT_EQ(place(), "3/8");
    EXPECT_EQ(stand().AREAL, 7);
    EXPECT_EQ(plan().AvdAntal(), 1);
}

TEST_F(StandWindowTest, StandsNumberedByTheirPlaceOnTheMapAreFoundByIt) {
    ASSERT_TRUE(BytNycklar(
        {{StandKey(HelaNyckel(plan())), StandKey(HelaNyckel(plan())).with(StandKey::AVDNR, u"00503000070400")}},
        plan()));
    Table& property = plan().TableFAST;
    property.edit();
    property.editRow<Fast>().AVTTYP = 1;
    property.editRow<Fast>().MULTIPLAN = 2;
    property.post();
    stands().first();
    EXPECT_FALSE(control("EditAvdNr")->isVisible());
    EXPECT_TRUE(control("DBTextFastid")->isVisible());
    while (stand().AVDNR.text().trimmed().size() < 14)
        main->step(1);
    EXPECT_EQ(text("edKartaY") + text("edAvdNrY") + u' ' + text("edKartaX") + text("edAvdNrX"), "00503 00704");
    // Passing through changes nothing and goes nowhere.
    const QString key = HelaNyckel(plan());
    control("edAvdNrY")->setFocus();
    control("edAreal")->setFocus();
    EXPECT_EQ(HelaNyckel(plan()), key);
    main->step(-1);
    type("edKartaY", "5");
    type("edAvdNrY", "3");
    type("edKartaX", "7");
    type("edAvdNrX", "4");
    control("edAreal")->setFocus();
    EXPECT_EQ(HelaNyckel(plan()), key);
}

TEST_F(StandWindowTest, TextsGrowWithTheWindowWhenTheUserWantsIt) {
    standSettings().autoresize = true;
    const QSize size(1200, 800);
    main->resize(size);
    QCoreApplication::processEvents();
    const double usual = window->font().pointSizeF();
    const int width = control("edAreal")->width();
    main->resize(size * 2);
    QCoreApplication::processEvents();
    EXPECT_GT(window->font().pointSizeF(), usual * 1.5);
    EXPECT_GT(control("edAreal")->width(), width * 1.4);
    main->resize(size);
    QCoreApplication::processEvents();
    EXPECT_EQ(control("edAreal")->width(), width);
    standSettings().autoresize = false;
}

TEST(StandNumbers, AreShownAndReadInThreeWays) {
    StandKey key;
    key.set(StandKey::AVDNR, u"12").set(StandKey::AVDDEL, u"3");
    EXPECT_EQ(AvdNrText(key, 0), "12.3");
    EXPECT_EQ(AvdNrText(key.with(StandKey::AVDDEL, u"0"), 0), "12");
    for (const auto& [mode, six, coded, text] : {std::tuple(1, "5 7 3 4  ", "00503000070400", "005-007-03-04-00-00"),
                                                 {2, "5 7 3 4 1 x", "00500310070040", "005-007-003-004-1-0"}}) {
        const QString digits = codedNumber(QString::fromLatin1(six).split(u' '), mode);
        EXPECT_EQ(digits, coded);
        EXPECT_EQ(AvdNrText(key.with(StandKey::AVDNR, digits), mode), text);
    }
    EXPECT_EQ(AvdNrText(key, 7), "");
}

TEST_F(StandWindowTest, ABareLandLosesItsTreesOnlyWhenAgeOrSiteIndexIsChanged) {
    stands().edit();
    stands().editRow<Avd>().ALDER = 0;
    stands().recordTouched();
    stands().post();
    control("DBLookupComboBoxH100")->setFocus();
    control("DBComboBoxHKL")->setFocus();
    EXPECT_EQ(stand().TSL[0], 50);
    type("DBLookupComboBoxH100", "T20");
    control("DBComboBoxHKL")->setFocus();
    EXPECT_EQ(stand().TSL[0], 0);
    EXPECT_EQ(stand().VOLHA, 0);
    EXPECT_EQ(stand().H100.text().trimmed(), "T20");
}

TEST_F(StandWindowTest, DeductionsInPercentFollowTheArea) {
    auto* pages = window->control<QTabWidget>("PageControl1");
    pages->setCurrentIndex(int(StandPage::ArealAvdrag));
    control("DBCheckBoxHaProc1")->setFocus();
    Hands::press(control("DBCheckBoxHaProc1"), Qt::Key_Space);
    type("edArealavdrag1haproc", "10");
    enter();
    EXPECT_FLOAT_EQ(stand().PROCD[0], 0.4F);
    EXPECT_EQ(pages->tabText(1), "*Små&avdrag   ");
    type("edAreal", "8");
    enter();
    EXPECT_FLOAT_EQ(stand().PROCD[0], 0.8F);
    EXPECT_EQ(+stand().VOLTOT, std::round(float(StandAreas::productive(stand())) * 150));

    // More than the area: the user stays until it is mended.
    type("edArealavdrag1haproc", "120");
    enter();
    EXPECT_TRUE(control("LabelForStortAvdrag")->isVisible());
    main->step(1);
    EXPECT_EQ(place(), "1/1");
    pages->setCurrentIndex(0);
    EXPECT_EQ(pages->currentIndex(), 1);
    type("edArealavdrag1haproc", "0");
    enter();
    EXPECT_TRUE(main->DBNavigator->isVisibleTo(main.get()));
    EXPECT_EQ(pages->tabText(1), "Små&avdrag   ");
}

TEST_F(StandWindowTest, TheDgsBoxSetsWhatIsGivenAgainstWhatFollows) {
    EXPECT_NEAR(DgsBox::diameter(22, 1000), 16.7, 0.05);
    EXPECT_NEAR(DgsBox::basalArea(1000, 20), 31.4, 0.05);
    EXPECT_NEAR(DgsBox::stems(22, 20), 700.3, 0.05);
    EXPECT_EQ(DgsBox::stems(22, 0), 0);

    control("DBEditDiam")->setFocus();
    EXPECT_FALSE(control("boxDGS")->isVisible());
    control("edAreal")->setFocus();
    standSettings().visaDGS = true;
    control("DBEditStam")->setFocus();
    EXPECT_TRUE(control("boxDGS")->isVisible());
    EXPECT_EQ(text("dgs41"), "700");
    type("DBEditDiam", "10");
    EXPECT_EQ(text("dgs10"), "10");
    EXPECT_EQ(text("dgs11"), "16,7");
    control("edAreal")->setFocus();
    EXPECT_FALSE(control("boxDGS")->isVisible());
    standSettings().visaDGS = false;
}

TEST_F(StandWindowTest, SavingCalculatesAndStores) {
    type("EditALDER", "80");
    window->MenuSparaClick();
    EXPECT_FALSE(stands().isEditing());
    EXPECT_EQ(stand().ALDER, 80);
    EXPECT_GT(+stand().TILLV, 0);
    EXPECT_EQ(stand().SENASTDATUM.date(), QDate::currentDate());

    // Findings are told of; the stand is stored all the same.
    standSettings().rimlighetskontroll = true;
    stands().edit();
    stands().editRow<Avd>().AGOSLAG = 99;
    says.clear();
    EXPECT_TRUE(window->MenuSparaClick());
    standSettings().rimlighetskontroll = false;
    EXPECT_TRUE(says.said().join(u'\n').contains(QStringLiteral("Ägoslag 99 finns inte")));
    EXPECT_FALSE(stands().isEditing());

    type("EditALDER", "gammal");
    window->MenuSparaClick();
    EXPECT_EQ(text("EditALDER"), "gammal"); // refused, and still there to be mended
    EXPECT_TRUE(says.last().startsWith("Error: "));
    Hands::press(control("EditALDER"), Qt::Key_Escape);
    EXPECT_EQ(text("EditALDER"), "80");
}

TEST_F(StandWindowTest, EachWindowKeepsItsOwnProperty) {
    QString error;
    ASSERT_TRUE(PropertyMaker::create(
        {.projectFolder = home->path(), .name = "Storskog", .year = 2020, .title = "Storskog 3:1", .county = 6},
        &error));
    TActProjPara other = activeProject();
    other.property = "Storskog", other.year = "2020";
    main->openProperty(other);
    TFormMdiFplAvd* second = AktuelltAvdFonster();
    ASSERT_NE(second, window);
    EXPECT_EQ(DataModule1().project().property, "Storskog");
    EXPECT_EQ(main->DBNavigator->table(), &second->stands());

    main->windows().activate(window);
    EXPECT_EQ(DataModule1().project().property, "Lillskog");
    EXPECT_EQ(activeProject().year, "2024");
    EXPECT_EQ(main->DBNavigator->table(), &window->stands());
    EXPECT_EQ(main->findChild<QLabel*>("panel4")->text(), "Antal 4");

    // What is being written waits while the user looks at the other property.
    type("DBEditDiam", "33");
    main->windows().activate(second);
    main->windows().activate(window);
    EXPECT_EQ(text("DBEditDiam"), "33,0");
    EXPECT_TRUE(stands().isEditing());

    second->parentWidget()->close();
    QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    EXPECT_TRUE(window->stands().isOpen());
    main->step(1);
    EXPECT_EQ(place(), "1/2");
    main->step(-1);
    EXPECT_EQ(stand().DIAMTSL[0], 330);
}

TEST_F(StandWindowTest, AStandHasTheFiguresOfItsOwnCountyWhateverIsOpenedSince) {
    QString error;
    ASSERT_TRUE(PropertyMaker::create(
        {.projectFolder = home->path(), .name = "Norrskog", .year = 2024, .title = "Norrskog 1:1", .county = 25},
        &error));
    window->MenuSparaClick();
    const float yieldOfCounty = stand().BONITET;
    ASSERT_GT(yieldOfCounty, 0);

    type("EditALDER", "80");
    TActProjPara other = activeProject();
    other.property = "Norrskog";
    main->openProperty(other);
    ASSERT_NE(AktuelltAvdFonster(), window);
    Table& first = window->stands();
    first.refresh(); // stores what is still being written
    EXPECT_EQ(first.row<Avd>().ALDER, 80);
    EXPECT_EQ(first.row<Avd>().BONITET, yieldOfCounty);

    first.edit(); // from behind the other window
    BeraknaAvd(window->plan());
    first.post();
    EXPECT_EQ(first.row<Avd>().BONITET, yieldOfCounty);
}

TEST_F(StandWindowTest, TwoWindowsOnOnePropertyShowEachOthersChanges) {
    TActProjPara same = window->session().project;
    main->openProperty(same);
    TFormMdiFplAvd* second = AktuelltAvdFonster();
    ASSERT_NE(second, window);
    second->stands().edit();
    second->stands().field(u"ALDER").setInteger(77);
    second->stands().post();
    main->windows().activate(window);
    EXPECT_EQ(text("EditALDER"), "77");
    type("EditALDER", "78");
    EXPECT_TRUE(window->MenuSparaClick()) << says.last().toStdString();
    EXPECT_EQ(stand().ALDER, 78);
}

TEST_F(StandWindowTest, AStandThatNoLongerFitsTheSelectionStaysUntilOneGoesOn) {
    stands().setFilter([](QByteArrayView record) { return rowOf<Avd>(record).ALDER > 50; });
    stands().setFiltered(true);
    type("EditALDER", "12");
    enter();
    window->control<QTabWidget>("PageControl1")->setCurrentIndex(int(StandPage::Historik));
    EXPECT_EQ(place(), "1/1");
    TDataModule1 colleague; // stores something, so that the selection is gone through anew
    ASSERT_TRUE(colleague.OppnaAllaReg(home->path(), "Lillskog", plan().project().year));
    colleague.TableAVD.last();
    colleague.TableAVD.edit();
    colleague.TableAVD.field(u"ALDER").setInteger(70);
    colleague.TableAVD.post();
    Q_EMIT qApp->applicationStateChanged(Qt::ApplicationActive);
    EXPECT_EQ(place(), "1/1");
    main->step(1);
    EXPECT_EQ(place(), "1/2");
}

TEST_F(StandWindowTest, AStandThatAnotherProgramRenumbersIsWrittenInUnderItsNewNumber) {
    ASSERT_EQ(place(), "1/1");
    type("EditALDER", ""); // in the field, before anything is changed
    stands().cancel();
    Register other;
    ASSERT_EQ(other.open(stands().path(), Avd::definition()), RegisterStatus::Ok);
    ASSERT_EQ(other.goTo(stands().position()), RegisterStatus::Ok);
    QByteArray record = other.record();
    StandKey::ofRecord(record).with(StandKey::SKIFTE, u"7").store(record.data());
    ASSERT_EQ(other.update(record), RegisterStatus::Ok);

    type("EditALDER", "81");
    enter();
    EXPECT_EQ(text("EditSkifte"), "7");
    main->step(1);
    ASSERT_TRUE(FindHelaNyckel(keyOf({"7", "1"}, plan()).text(), plan()));
    EXPECT_EQ(stand().ALDER, 81);
    EXPECT_EQ(says.said(), QStringList());
}

// Writes into the current stand as another program does.
static void writeBeside(Table& stands, const std::function<void(Avd&)>& change) {
    Register other;
    ASSERT_EQ(other.open(stands.path(), Avd::definition()), RegisterStatus::Ok);
    ASSERT_EQ(other.goTo(stands.position()), RegisterStatus::Ok);
    QByteArray record = other.record();
    change(*reinterpret_cast<Avd*>(record.data()));
    ASSERT_EQ(other.update(record), RegisterStatus::Ok);
}

TEST_F(StandWindowTest, ANumberThatIsBeingTypedStaysWhenAColleagueStores) {
    const auto follow = [&](float area) {
        writeBeside(stands(), [&](Avd& stand) { stand.AREAL = area; });
        main->followOthers();
        EXPECT_EQ(stand().AREAL, area);
        control("edAreal")->setFocus();
    };
    type("EditAvdNr", "1"); // its own: others may give it a new one
    control("edAreal")->setFocus();
    const StandKey one = StandKey::of(stand());
    TDataModule1 colleague;
    ASSERT_TRUE(colleague.OppnaAllaReg(home->path(), "Lillskog", plan().project().year));
    ASSERT_TRUE(BytNycklar({{one, one.with(StandKey::AVDNR, u"7")}}, colleague));
    main->followOthers();
    EXPECT_EQ(text("EditAvdNr"), "7");
    type("EditAvdNr", "12");
    follow(9);
    EXPECT_EQ(place(), "1/12");
    main->DBNavigator->press(TableNavigator::Insert);
    follow(8);
    EXPECT_EQ(place(), "1/13");
}

TEST_F(StandWindowTest, AStandThatCannotBeStoredIsShownUnderItsOwnNumber) {
    type("DBEditNot", "Ring grannen");
    writeBeside(stands(), [](Avd& stand) { stand.NOT.set(QStringLiteral("Grannen har ringt")); });
    type("EditAvdNr", "2");
    says.answer(Answer::No);
    control("edAreal")->setFocus();
    EXPECT_EQ(place(), "1/1");
    EXPECT_EQ(text("EditAvdNr"), "1");
}

TEST_F(StandWindowTest, TheShownStandIsDeletedThoughAColleagueRenumbersWhileItIsAskedAbout) {
    struct Question : UnattendedMessages {
        std::function<void()> meanwhile;
        Answer ask(const QString&, Answer, bool, const QString&) override {
            meanwhile();
            return Answer::Yes;
        }
    };
    const StandKey two = keyOf({"1", "2"}, plan()), twelve = keyOf({"1", "12"}, plan());
    ASSERT_TRUE(LocateAvd({"1", "2"}, plan()));
    TDataModule1 colleague;
    ASSERT_TRUE(colleague.OppnaAllaReg(home->path(), "Lillskog", plan().project().year));
    auto question = std::make_unique<Question>();
    question->meanwhile = [&] { ASSERT_TRUE(BytNycklar({{two, twelve}, {twelve, two}}, colleague)); };
    {
        const ScriptedMessages untilHere;
        installMessages(std::move(question));
        EXPECT_TRUE(TaBortAktuelltBestand(false, plan()));
    }
    EXPECT_TRUE(LocateAvd({"1", "2"}, plan()));
    EXPECT_FALSE(LocateAvd({"1", "12"}, plan()));
}

TEST_F(StandWindowTest, AColleaguesCalculationAndWhatIsTypedMeanwhileAreBothKept) {
    type("EditALDER", "81");
    writeBeside(stands(), [](Avd& stand) {
        stand.AREAL = 9;
        stand.VOLTOT = 1350;
        stand.BONITET = stand.TILLV = 77; // of another age
        stand.VARDENU = 5000;
    });
    enter();
    EXPECT_EQ(says.said(), QStringList());
    EXPECT_EQ(stand().ALDER, 81);
    EXPECT_EQ(+stand().AREAL, 9);
    EXPECT_NE(+stand().TILLV, 77);
    EXPECT_EQ(+stand().VARDENU, 5000);
    EXPECT_EQ(text("edAreal"), "9,0");
    main->SpeedButtonAngra->click(); // one's own
    EXPECT_EQ(stand().ALDER, 60);
    EXPECT_EQ(+stand().AREAL, 9);

    type("DBEditNot", "Ring grannen");
    writeBeside(stands(), [](Avd& stand) { stand.AREAL = 8; });
    for (int times = 0; times < 2; ++times) { // what was typed comes back with nothing old
        main->SpeedButtonAngra->click();
        EXPECT_EQ(+stand().AREAL, 8);
    }
    says.clear();

    type("EditALDER", "82"); // the same field
    writeBeside(stands(), [](Avd& stand) { stand.ALDER = 90; });
    says.answer(Answer::Yes);
    enter();
    EXPECT_TRUE(says.last().contains("ändrat samma uppgifter")) << says.last().toStdString();
    EXPECT_EQ(stand().ALDER, 90);
}

TEST_F(StandWindowTest, WhatTimberBringsIsStoredWithWhatItFollowsFrom) {
    stands().edit();
    stands().editRow<Avd>().CUT[0] = 1, stands().editRow<Avd>().UTGP[0] = 100;
    stands().editRow<Avd>().BUDGETATG[0] = true;
    stands().recordTouched();
    ASSERT_TRUE(window->MenuSparaClick());
    for (const auto& [page, name] :
         {std::pair{StandPage::Tradslag, "DBLookupComboBoxTsl1Namn"}, {StandPage::MarkLage, "DBComboBoxLutning"}}) {
        const int before = stand().CUTNETTO[0];
        window->control<QTabWidget>("PageControl1")->setCurrentIndex(int(page));
        auto* list = static_cast<QComboBox*>(control(name));
        list->setFocus();
        list->setCurrentIndex(4);
        Q_EMIT list->activated(4);
        main->step(1);
        main->step(-1);
        EXPECT_LT(stand().CUTNETTO[0], before) << name;
    }
}

TEST_F(StandWindowTest, AColleaguesNoteIsNotTakenBackWithOnesOwn) {
    TDataModule1 colleague;
    ASSERT_TRUE(colleague.OppnaAllaReg(home->path(), "Lillskog", plan().project().year));
    ASSERT_TRUE(SparaFritext(4, StandKey::of(stand()), "Ekar", colleague));
    ASSERT_TRUE(SparaFritext(0, "Grannens bil", plan()));
    main->SpeedButtonAngra->click();
    EXPECT_EQ(LasFritext(4, plan()), "Ekar");
}

TEST_F(StandWindowTest, WhatFellingsEarnFollowsFromBothTheirChanges) {
    const auto beside = [&](const std::function<void(Avd&)>& change) {
        writeBeside(stands(), [&](Avd& stand) {
            change(stand);
            plan().basis().calculate(stand);
        });
    };
    beside([](Avd& stand) {
        stand.CUT[0] = 2, stand.CUT[1] = 1;
        stand.UTGP[0] = 30, stand.UTGP[1] = 100;
        stand.BUDGETATG[0] = stand.BUDGETATG[1] = true;
    });
    stands().refresh();
    const float before = stand().COSTVARATG[1];
    ASSERT_GT(before, 0);
    type("DBEditAvstbg", "900");
    beside([](Avd& stand) { stand.VOLHA = 320; });
    const float theirs = [&] {
        Register other;
        return other.open(stands().path(), Avd::definition()) == RegisterStatus::Ok &&
                       other.goTo(stands().position()) == RegisterStatus::Ok
                   ? +other.row<Avd>().COSTVARATG[1]
                   : 0;
    }();
    ASSERT_NE(theirs, before);
    EXPECT_TRUE(window->MenuSparaClick());
    EXPECT_EQ(says.said(), QStringList());
    EXPECT_EQ(stand().AVSTBG, 900);
    EXPECT_EQ(stand().VOLHA, 320);
    EXPECT_GT(+stand().COSTVARATG[1], theirs);
    type("DBEditAvstbg", "700");
    beside([](Avd& stand) { stand.BERATG1 = true, stand.COSTVARATG[0] = 99; }); // what the first one costs, by hand
    EXPECT_TRUE(window->MenuSparaClick());
    EXPECT_EQ(says.said(), QStringList());
    EXPECT_EQ(+stand().COSTVARATG[0], 99);
    type("DBEditVOLHA", "250"); // and it goes on following
    enter();
    EXPECT_NE(+stand().COSTVARATG[1], theirs);
}

TEST_F(StandWindowTest, WhoWritesInAStandThatIsGoneIsTold) {
    const auto removeBeside = [&] {
        Register other;
        ASSERT_EQ(other.open(stands().path(), Avd::definition()), RegisterStatus::Ok);
        ASSERT_EQ(other.goTo(stands().position()), RegisterStatus::Ok);
        ASSERT_EQ(other.remove(), RegisterStatus::Ok);
    };
    for (const bool begun : {false, true}) {
        if (begun)
            type("EditALDER", "8");
        removeBeside();
        says.clear();
        if (!begun)
            type("EditALDER", "8");
        enter();
        EXPECT_EQ(says.said().size(), 1);
        EXPECT_TRUE(says.last().contains("tagit bort")) << says.last().toStdString();
        EXPECT_EQ(place(), begun ? "1/12" : "1/2");
        EXPECT_EQ(text("EditALDER"), "60");
    }
    removeBeside(); // and whoever comes back from another program
    says.clear();
    Q_EMIT qApp->applicationStateChanged(Qt::ApplicationActive);
    EXPECT_TRUE(says.last().contains("tagit bort")) << says.last().toStdString();
    EXPECT_EQ(place(), "2/1");
}

TEST_F(StandWindowTest, StoredSelectionsFollowRenumberedStands) {
    const StandKey before = keyOf({"1", "2"}, plan()), after = keyOf({"1", "50"}, plan()),
                   other = keyOf({"2", "1"}, plan());
    const QString path = urvalsSokvag("Gallras", plan());
    ASSERT_TRUE(SparaUrvalsfil(path, {"Gallras", 91, "(MARK)", {before.text(), other.text()}}));
    ASSERT_TRUE(BytNycklar({{before, after}}, plan()));
    EXPECT_EQ(LasUrvalsfil(path)->markerade, (QStringList{after.text(), other.text()}));
}

TEST_F(StandWindowTest, SteppingByNumberVisitsEachNumberOnce) {
    standSettings().stegaViaBestandsnummer = true;
    QStringList way{place()};
    for (int i = 0; i < 4; ++i) {
        main->step(1);
        way << place();
    }
    EXPECT_EQ(way.join(u' '), "1/1 1/2 1/12 1/12 1/12");
    // Past stands that a selection hides.
    ASSERT_TRUE(LocateAvd({"1", "1"}, plan()));
    stands().setFilter([](QByteArrayView record) { return rowOf<Avd>(record).AVDNR.number() != 2; });
    stands().setFiltered(true);
    main->step(1);
    EXPECT_EQ(place(), "1/12");
    standSettings().stegaViaBestandsnummer = false;
    EXPECT_FALSE(ByggAvdNrListaAktivt());
}

TEST_F(StandWindowTest, TheTableShowsTheSameStand) {
    auto* button = main->SpeedButtonFormTabell;
    main->step(1);
    button->click();
    auto* grid = window->control<TableGrid>("DBGridAvd");
    EXPECT_TRUE(grid->isVisible());
    EXPECT_EQ(grid->currentIndex().row(), 1);
    Hands::press(grid, Qt::Key_Down);
    // What is written there is calculated as in the form; keys and shares are the form's.
    const auto cell = [&](const char* field) {
        return grid->currentIndex().siblingAtColumn(grid->columnOf(QString::fromLatin1(field)));
    };
    EXPECT_FALSE(cell("AVDNR").flags() & Qt::ItemIsEditable);
    EXPECT_FALSE(cell("TSL1").flags() & Qt::ItemIsEditable);
    ASSERT_TRUE(grid->model()->setData(cell("VOLHA"), QStringLiteral("200"), Qt::EditRole));
    stands().post();
    EXPECT_EQ(+stand().VOLTOT, 800);
    button->click();
    EXPECT_FALSE(grid->isVisible());
    EXPECT_FALSE(button->isChecked());
    EXPECT_EQ(place(), "1/12");
    EXPECT_EQ(text("EditAvdNr"), "12");
}

TEST(StandSettingsTest, AreKeptUnderTheirNames) {
    const auto home = TestSupport::scratchHome();
    const QString key = Settings::root + QStringLiteral("\\Beståndsformulär");
    Settings::setText(key, QStringLiteral("Typsnitt"), QStringLiteral("   "));
    Settings::setBoolean(key, QStringLiteral("VisaDGS"), true);
    LasInstallningar();
    EXPECT_EQ(standSettings().typsnitt, "Times New Roman");
    EXPECT_TRUE(standSettings().visaDGS);
    standSettings() = {};
    standSettings().atgardsvolymenhet = QStringLiteral("M3fub");
    SparaInstallningar();
    EXPECT_EQ(Settings::text(key, QStringLiteral("Åtgärdsvolymenhet")), "M3fub"); // as the calculation asks
    EXPECT_EQ(Settings::names(key).size(), 12);
    standSettings() = {};

    WriteSetting(QStringLiteral("Urval\\Snabb"), QStringLiteral("1"));
    EXPECT_EQ(Settings::text(Settings::root + QStringLiteral("\\Urval"), QStringLiteral("Snabb")), "1");
    EXPECT_EQ(ReadSetting(QStringLiteral("Urval\\Snabb")), "1");
    EXPECT_EQ(ReadSetting(QStringLiteral("Finns\\Inte"), QStringLiteral("så")), QStringLiteral("så"));
}

TEST_F(StandWindowTest, AStandGoesBackToWhatItWasWhenItWasShown) {
    const auto everything = [&] {
        return std::tuple(stands().record().toByteArray(), LasFritext(0, plan()), plan().TableHIS.recordCount());
    };
    ASSERT_TRUE(SparaFritext(0, "Spara torrakorna", plan()));
    window->SetNyAvd();
    main->step(1);
    main->step(-1);
    const auto before = everything();
    EXPECT_FALSE(main->SpeedButtonAngra->isEnabled());
    type("EditALDER", "0");
    enter();
    enter();
    EXPECT_EQ(stand().TSL[0] + stand().DIAM, 0); // bare land
    ASSERT_TRUE(SparaFritext(0, "Kalt", plan()));
    plan().TableHIS.insert();
    plan().TableHIS.field(u"HISKOD").setInteger(1);
    plan().TableHIS.post();
    EXPECT_EQ(QApplication::focusWidget(), control("cbBKod1"));
    EXPECT_TRUE(main->SpeedButtonAngra->isEnabled());
    Hands::press(Qt::CTRL | Qt::Key_Z);
    EXPECT_TRUE(everything() == before);
    EXPECT_EQ(text("EditALDER"), "60");
    main->SpeedButtonAngra->click(); // the first was a slip of the hand
    EXPECT_EQ(text("EditALDER"), "0");
    EXPECT_EQ(LasFritext(0, plan()), "Kalt");
    main->SpeedButtonAngra->click();
    type("DBEditHojd", "9");
    enter();
    main->SpeedButtonAngra->click();
    EXPECT_TRUE(everything() == before);

    // What another program writes meanwhile stays, and is told, also to who is writing again.
    for (const int area : {9, 8}) {
        type("EditALDER", area == 9 ? "70" : "75");
        enter();
        Register other;
        ASSERT_EQ(other.open(stands().path(), stands().definition()), RegisterStatus::Ok);
        ASSERT_EQ(other.equal(0, StandKey::of(stand()).values()), RegisterStatus::Ok);
        Avd changed = other.row<Avd>();
        changed.AREAL = float(area);
        ASSERT_EQ(other.update(QByteArrayView(reinterpret_cast<const char*>(&changed), sizeof changed)),
                  RegisterStatus::Ok);
        other.close();
        if (area == 8)
            type("DBEditHojd", "9");
        says.clear();
        main->SpeedButtonAngra->click();
        EXPECT_EQ(+stand().AREAL, area);
        EXPECT_EQ(stand().ALDER, area == 9 ? 70 : 75);
        EXPECT_TRUE(says.last().contains("annat program")) << area;
    }
}

TEST_F(StandWindowTest, TheTableOpensBelowTheFormWhereThereIsRoom) {
    for (const bool room : {true, false}) {
        main->resize(1180, room ? 1100 : 600);
        QCoreApplication::processEvents();
        window->MenuListaFormularClick();
        EXPECT_TRUE(control("DBGridAvd")->isVisible());
        EXPECT_EQ(control("ScrollFormular")->isVisible(), room);
        if (room) {
            // A click on a row is a way out of the stand like any other.
            type("DBEditTsl1", "65");
            auto* grid = window->control<TableGrid>("DBGridAvd");
            const QPoint second = grid->visualRect(grid->model()->index(1, 4)).center();
            QTest::mouseClick(grid->viewport(), Qt::LeftButton, {}, second);
            EXPECT_TRUE(says.last().contains("andelar")) << says.last().toStdString();
            EXPECT_EQ(place(), "1/1");
            type("DBEditTsl1", "50");
            enter();
            QTest::mouseClick(grid->viewport(), Qt::LeftButton, {}, second);
            EXPECT_EQ(place(), "1/2");
            EXPECT_EQ(text("EditAvdNr"), "2");
        }
        window->MenuListaFormularClick();
        EXPECT_TRUE(control("DBGridAvd")->isHidden());
        EXPECT_TRUE(control("ScrollFormular")->isVisible());
    }
}

TEST_F(StandWindowTest, ARefusedEntryKeepsItsPage) {
    auto* pages = window->control<QTabWidget>("PageControl1");
    type("DBEditUtg1", "x");
    QTest::mouseClick(pages->tabBar(), Qt::LeftButton, {}, pages->tabBar()->tabRect(2).center());
    EXPECT_EQ(pages->currentIndex(), 0);
    EXPECT_EQ(QApplication::focusWidget(), control("DBEditUtg1"));
    EXPECT_EQ(says.said().size(), 1);
    type("DBEditUtg1", "30");
    QTest::mouseClick(pages->tabBar(), Qt::LeftButton, {}, pages->tabBar()->tabRect(2).center());
    EXPECT_EQ(pages->currentIndex(), 2);
}

TEST_F(StandWindowTest, TheFirstStandOfANewPropertyTakesTheNumberThatIsTyped) {
    for (int i = 0; i < 3; ++i)
        ASSERT_TRUE(TaBortAktuelltBestand(true, plan()));
    ASSERT_TRUE(InfogaAvd({"0", "1"}, plan()));
    ASSERT_TRUE(LocateAvd({"0", "1"}, plan()));
    while (plan().AvdAntal() > 1) {
        main->step(1);
        if (place() != "0/1")
            ASSERT_TRUE(TaBortAktuelltBestand(true, plan()));
        else
            main->step(-1);
    }
    window->SetNyAvd();
    type("EditSkifte", "1");
    type("EditAvdNr", "5");
    control("edAreal")->setFocus();
    EXPECT_EQ(place(), "1/5");
    EXPECT_EQ(plan().AvdAntal(), 1);
    EXPECT_EQ(says.said(), QStringList());
    // It has something written in it now: another number is another stand's.
    type("EditALDER", "40");
    enter();
    type("EditAvdNr", "6");
    control("edAreal")->setFocus();
    EXPECT_EQ(place(), "1/5");
}

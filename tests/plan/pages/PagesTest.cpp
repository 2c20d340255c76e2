#include "common/records/Fast.h"
#include "common/records/PlanRecords.h"
#include "plan/data/property/CodeTexts.h"
#include "plan/data/property/FreeTexts.h"
#include "plan/stands/catalogue/ActiveFields.h"
#include "plan/stands/catalogue/FieldCatalogue.h"
#include "plan/stands/economy/StandEconomy.h"
#include "plan/stands/measures/Measures.h"
#include "plan/stands/notes/ParcelNames.h"
#include "plan/stands/notes/RichEdit.h"
#include "plan/stands/settings/StandSettings.h"
#include "platform/base/Numbers.h"
#include "platform/base/Settings.h"
#include "platform/registers/RegisterWalk.h"
#include "platform/rtf/Rtf.h"
#include "platform/widgets/TableGrid.h"
#include "platform/widgets/TableNavigator.h"
#include "tests/plan/stands/StandFixture.h"
#include "tests/support/Hands.h"

#include <QAction>
#include <QCheckBox>
#include <QDialog>
#include <QHeaderView>
#include <QMenu>
#include <QPushButton>
#include <QRadioButton>
#include <QTabWidget>
#include <QTableWidget>
#include <QTimer>
#include <QToolButton>

namespace {

class PagesTest : public StandWindowTest {
protected:
    void show(StandPage page) { window->control<QTabWidget>("PageControl1")->setCurrentIndex(int(page)); }
    void click(const char* name) {
        control(name)->setFocus();
        window->control<QAbstractButton>(QString::fromLatin1(name))->click();
    }
    QString tab(StandPage page) { return window->control<QTabWidget>("PageControl1")->tabText(int(page)); }

    // Works in the dialog that `open` shows, then closes it with the button of that text.
    void inDialog(const char* name, std::function<void()> open, std::function<void(QWidget&)> work,
                  const char* button = "OK") {
        bool seen = false;
        QTimer soon;
        soon.setSingleShot(true);
        QObject::connect(&soon, &QTimer::timeout, &soon, [&] {
            QWidget* dialog = QApplication::activeModalWidget();
            ASSERT_TRUE(dialog) << name;
            EXPECT_EQ(dialog->objectName(), name);
            seen = true;
            work(*dialog);
            if (!button)
                return static_cast<QDialog*>(dialog)->reject();
            for (QPushButton* each : dialog->findChildren<QPushButton*>())
                if (each->text().remove(u'&').compare(QString::fromUtf8(button), Qt::CaseInsensitive) == 0)
                    return each->click();
            ADD_FAILURE() << "no button " << button;
            static_cast<QDialog*>(dialog)->reject();
        });
        soon.start(0);
        open();
        EXPECT_TRUE(seen) << name;
    }
    // A first measure in the budget, with its outcome calculated.
    void planThinning() {
        type("cbCut1", "Gallring");
        enter();
        type("DBEditPri1", "2");
        type("DBEditUtg1", "30");
        enter();
        click("cbAtgardBudgetAtg1");
        control("cbCut2")->setFocus();
    }
};

Avd stand(int code, int priority, int measureClass = 2) {
    Avd record{};
    record.CUT[0] = qint16(code), record.PRI[0] = qint16(priority), record.TYPAVV[0] = qint16(measureClass);
    return record;
}

} // namespace

TEST(MeasuresTest, SayWhenAndWhere) {
    const struct {
        Avd stand;
        bool years;
        const char* text;
    } cases[] = {{stand(1, 3), true, "2012"},
                 {stand(1, 3), false, "Inom 10 år"},
                 {stand(1, 1), false, "Omg."},
                 {stand(1, 9), false, "Efter 10 år"},
                 {stand(1, -2), false, "Förfallen"},
                 {stand(1, 0, 0), true, ""},
                 {stand(3, 2), false, ""}, // no measure
                 {stand(0, 2), false, ""}};
    for (const auto& [stand, years, text] : cases)
        EXPECT_EQ(Measures::timingText(stand, 0, years, 2010), QString::fromUtf8(text));
    Avd half = stand(2, 1);
    half.AREAL = 3, half.ATGAREAL[0] = 50;
    EXPECT_EQ(Measures::areaText(half, 0), "1,5");
}

TEST(StandEconomyTest, NetsFollowTheMeasuresUnit) {
    const MeasureFigures figures{50, 40, 500, 100, 0};
    EXPECT_EQ(AtgardNetto({1, {}, 0, 1, 0}, figures, 3, 20), 700);
    EXPECT_EQ(AtgardNetto({1, {}, 0, 2, 0}, figures, 3, 20), -410); // 1.5 hectares
    EXPECT_EQ(AtgardNetto({1, {}, 0, 4, 0}, figures, 3, 20), -500);
    EXPECT_EQ(AtgardNetto({}, figures, 3, 20), 0);

    Avd record = stand(2, 1);
    record.CUT[1] = 2;
    record.UTGV[0] = 100, record.INCOMEVARATG[0] = 8;
    const MeasureInfo thinning{2, "Gallring", 2, 1, 0};
    for (const auto& [solidPerStanding, perUnit] : {std::pair(1.0, "8"), {0.8, "10"}}) { // per m3sk, per m3fub
        EXPECT_EQ(economyOf(record, 0, thinning, solidPerStanding).net, 800);
        EXPECT_EQ(economyOf(record, 0, thinning, solidPerStanding).netPerUnit, perUnit);
    }
    EXPECT_EQ(economyOf(record, 0, thinning).text, "Gallring 100 m3sk");
    record.UTGV[0] = 0;
    EXPECT_EQ(economyOf(record, 0, thinning).netPerUnit, "");
}

TEST_F(PagesTest, ACodeIsWrittenAsTextOrNumber) {
    auto* combo = window->control<QComboBox>("cbCut1");
    type("cbCut1", "gal");
    EXPECT_EQ(combo->lineEdit()->text().toLower(), "gallring");
    EXPECT_EQ(combo->lineEdit()->selectedText(), "lring");
    enter();
    EXPECT_EQ(stand().CUT[0], 2);
    EXPECT_EQ(combo->currentText(), "Gallring");
    EXPECT_EQ(stand().ATGAREAL[0], 100); // calculated as soon as there is a measure
    EXPECT_EQ(text("LabelAtgAreal1"), "4,0");
    EXPECT_EQ(tab(StandPage::Atgard), "*&Åtgärder   ");

    type("cbCut1", "1");
    enter();
    EXPECT_EQ(stand().CUT[0], 1);
    // Nothing like it in the list: the measure stays.
    type("cbCut1", "?x");
    enter();
    EXPECT_EQ(stand().CUT[0], 1);
}

TEST_F(PagesTest, ClearingAMeasureClearsTheLaterOnes) {
    stands().edit();
    Avd& record = stands().editRow<Avd>();
    for (int slot = 0; slot < 4; ++slot)
        record.CUT[slot] = 2, record.PRI[slot] = 2, record.UTGP[slot] = 10, record.TYP[slot].set(u"F"),
        record.BKOD[slot + 1] = 5;
    record.BKOD[0] = 5;
    stands().recordTouched();
    stands().post();

    type("cbCut2", "");
    Hands::press(Qt::Key_Tab);
    EXPECT_EQ(stand().CUT[0], 2);
    EXPECT_EQ(stand().PRI[0], 2);
    for (int slot = 1; slot < 4; ++slot) {
        EXPECT_EQ(stand().CUT[slot], 0);
        EXPECT_EQ(stand().PRI[slot], 0);
        EXPECT_EQ(stand().TYP[slot].text().trimmed(), "");
    }
    EXPECT_EQ(QApplication::focusWidget()->objectName(), "DBEditNot"); // no priority without a measure

    show(StandPage::BeskNot);
    type("cbBKod3", "");
    enter();
    EXPECT_EQ(stand().BKOD[1], 5);
    EXPECT_EQ(stand().BKOD[2] + stand().BKOD[3] + stand().BKOD[4], 0);
}

TEST_F(PagesTest, AnotherMeasureHasItsOwnMoney) {
    type("cbCut1", "Gallring");
    enter();
    type("cbCut2", "Markberedning");
    enter();
    click("cbAtgardBudgetAtg2");
    control("DBEditNot")->setFocus();
    EXPECT_GT(+stand().COSTVARATG[1], 1000); // a hectare
    type("cbCut2", "Slutavverkning");
    enter();
    type("DBEditUtg2", "100");
    enter();
    EXPECT_LT(+stand().COSTVARATG[1], 300); // a cubic metre
    EXPECT_GT(+stand().CUTNETTO[1], 200 * stand().UTGV[1]);
}

TEST_F(PagesTest, TheOtherDescriptionsStandBesideTheFirstWhenWanted) {
    control("cbBKod1")->setFocus();
    EXPECT_FALSE(control("cbBkod2Alt")->isVisible());
    control("edAreal")->setFocus();
    standSettings().visaBKoder = true;
    control("cbBKod1")->setFocus();
    EXPECT_TRUE(control("cbBKod5Alt")->isVisible());
    control("cbBkod2Alt")->setFocus();
    EXPECT_TRUE(control("cbBKod5Alt")->isVisible());
    control("edAreal")->setFocus();
    EXPECT_FALSE(control("cbBkod2Alt")->isVisible());
    standSettings().visaBKoder = false;
}

TEST_F(PagesTest, FieldCommandsFollowTheField) {
    const auto run = [this](const char* name) {
        Q_EMIT window->PopupMenuSok->aboutToShow();
        auto* action = window->findChild<QAction*>(QString::fromLatin1(name));
        if (action->isEnabled())
            action->trigger();
        return action->isEnabled();
    };
    control("edAreal")->setFocus();
    EXPECT_FALSE(run("MenuPopValj"));

    // The calculated diameter goes where a typed one would.
    const int calculated = stand().BERDIAM;
    window->MenuSparaClick();
    ASSERT_GT(stand().BERDIAM, 0) << calculated;
    control("DBEditDiam")->setFocus();
    EXPECT_TRUE(run("MenuPopValj"));
    EXPECT_EQ(stand().DIAM, stand().BERDIAM);
    EXPECT_EQ(stand().DIAMTSL[1], stand().BERDIAM);

    show(StandPage::BeskNot);
    control("cbBKod4")->setFocus();
    inDialog(
        "TFormKodregister3Val", [&] { run("MenuPopValj"); },
        [](QWidget& dialog) {
            auto* grid = dialog.findChild<TableGrid*>("Grid");
            grid->setCurrentIndex(grid->model()->index(2, 0));
        });
    EXPECT_EQ(stand().BKOD[3], 3);

    control("cbBKod4")->setFocus();
    run("MenuPopEgenskaper");
    EXPECT_TRUE(says.last().contains("gsydef saknas")) << says.last().toStdString();
}

TEST_F(PagesTest, AnOldPresentValueIsNotShownBesideANewArea) {
    stands().edit();
    stands().field(u"VARDENU").setFloat(5000);
    stands().post();
    show(StandPage::Ekonomi);
    ASSERT_EQ(text("DBTextVardenu").size(), 5);
    type("edAreal", "9");
    enter();
    EXPECT_EQ(text("DBTextVardenu"), "");
}

TEST_F(PagesTest, LookingAtTheEconomyEditsNothingAndAnOwnFigureStays) {
    planThinning();
    show(StandPage::Ekonomi);
    main->step(1);
    main->step(-1);
    EXPECT_FALSE(stands().isEditing());
    const float income = stand().INCOMEVARATG[0];
    EXPECT_GT(income, 0);
    EXPECT_EQ(text("lblNetto").remove(QRegularExpression("\\s|\u00a0")), QString::number(stand().CUTNETTO[0]));
    EXPECT_TRUE(control("btnInKo")->isEnabled());

    type("DBEditIncomeVar1", "500");
    enter();
    EXPECT_EQ(+stand().INCOMEVARATG[0], 500);
    EXPECT_TRUE(stand().BERATG1);
    window->MenuSparaClick();
    EXPECT_EQ(+stand().INCOMEVARATG[0], 500);
    EXPECT_EQ(+stand().CUTNETTO[0], economyOf(stand(), 0, measureOf(2, plan())).net);

    // Another unit changes what is read and typed, and no money.
    const QString unit = Settings::root + QStringLiteral("\\Beståndsformulär"), name = "Åtgärdsvolymenhet";
    const double solid = stand().AVDVOLYMUB / stand().UTGV[0];
    const QString net = text("lblNetto");
    Settings::setText(unit, name, "M3fub");
    main->step(1);
    main->step(-1);
    EXPECT_EQ(text("lblNetto"), net);
    EXPECT_EQ(text("DBEditIncomeVar1"), Numbers::formatFixedSv(500 / solid, 2));
    type("DBEditIncomeVar1", "700");
    enter();
    EXPECT_NEAR(stand().INCOMEVARATG[0], 700 * solid, 0.01);
    Settings::setText(unit, name, "M3sk");

    click("DBCheckBoxBudatg1");
    control("DBEditIncomeVar1")->setFocus();
    EXPECT_EQ(+stand().INCOMEVARATG[0], income);

    const QString whole = text("lblNetto");
    stands().edit(); // half of the trees are gone
    stands().field(u"VOLHA").setFloat(stand().VOLHA / 2);
    stands().field(u"VOLTOT").setFloat(stand().VOLTOT / 2);
    stands().post();
    EXPECT_NE(text("lblNetto"), whole);
}

TEST_F(PagesTest, TheOutcomeCanBeSetByHand) {
    planThinning();
    show(StandPage::Ekonomi);
    int before = 0;
    inDialog(
        "TFormInKo", [&] { click("btnInKo"); },
        [&](QWidget& dialog) {
            auto* incomes = dialog.findChild<QTableWidget*>("Intaktgrid");
            auto* costs = dialog.findChild<QTableWidget*>("Kostnadsgrid");
            ASSERT_GT(incomes->rowCount(), 2);
            ASSERT_GT(costs->rowCount(), 2);
            EXPECT_EQ(incomes->item(incomes->rowCount() - 1, 0)->text(), "Summa");
            EXPECT_FALSE(incomes->item(0, 2)->flags() & Qt::ItemIsEditable);
            auto* byHand = dialog.findChild<QCheckBox*>("Utbflagga");
            byHand->click();
            EXPECT_TRUE(stand().UTBFLAGGA);
            EXPECT_TRUE(incomes->item(0, 2)->flags() & Qt::ItemIsEditable);
            before = incomes->item(0, 2)->text().toInt();
            incomes->item(0, 2)->setText(QString::number(before + 12));
            EXPECT_EQ(dialog.findChild<QLabel*>("lblNuvarande")->text(), "+12");
            const QString assortment = incomes->item(0, 0)->text();
            incomes->item(0, 0)->setText("Tjära");
            EXPECT_EQ(incomes->item(0, 0)->text(), assortment);
            dialog.findChild<QCheckBox*>("Kostflagga")->click();
            costs->item(1, 1)->setText("7,5");
            dialog.findChild<QPushButton*>("btnBerakna")->click();
            EXPECT_EQ(incomes->item(0, 2)->text().toInt(), before + 12);
            incomes->item(0, 2)->setText("12,5");
            EXPECT_TRUE(says.last().contains("inget helt antal")) << says.last().toStdString();
            EXPECT_EQ(incomes->item(0, 2)->text().toInt(), before + 12);
        },
        "Stäng");
    EXPECT_EQ(stand().VOLUTBF[0][0], before + 12);
    EXPECT_FLOAT_EQ(stand().PRESTATION[1], 7.5F);

    // A resource that is no longer known is left out; the others keep their own figures.
    stands().edit();
    stands().editRow<Avd>().RESURS[0] = 999;
    stands().recordTouched();
    stands().post();
    inDialog(
        "TFormInKo", [&] { click("btnInKo"); },
        [&](QWidget& dialog) {
            QTableWidgetItem* performance = dialog.findChild<QTableWidget*>("Kostnadsgrid")->item(0, 1);
            EXPECT_EQ(performance->text(), "7,5");
            performance->setText("8,5"); // closing stores it, too
        },
        "Stäng");
    EXPECT_FLOAT_EQ(stand().PRESTATION[1], 8.5F);
}

TEST_F(PagesTest, AHarvestIsRecordedAndTakenFromTheVolume) {
    auto& history = plan().TableHIS;
    show(StandPage::Historik);
    click("Buttonhislaggtill");
    EXPECT_EQ(QApplication::focusWidget()->objectName(), "cbHiskod");
    EXPECT_EQ(text("DBEditHisAreal"), "4,0");
    type("DBEditHisNotering", "Barkborre");
    click("ButtonHisSave");
    EXPECT_EQ(says.last(), "Error: Du måste ange en åtgärd...");
    show(StandPage::Atgard);
    QCoreApplication::processEvents();
    EXPECT_TRUE(says.last().startsWith("Error: Du har skapat ett historikvärde utan att ange någon kod\r\n"));
    EXPECT_TRUE(window->isInFront(StandPage::Historik));
    const StandKey here = StandKey::of(stand());
    says.clear();
    main->DBNavigator->findChild<QToolButton*>("btnNasta")->click(); // the toolbar takes no focus
    EXPECT_TRUE(says.last().contains("Du har skapat ett historikvärde utan att ange någon kod"));
    EXPECT_EQ(StandKey::of(stand()), here);
    EXPECT_TRUE(history.isEditing());

    type("cbHiskod", "777");
    enter();
    EXPECT_EQ(says.last(), "Info: Felaktig kod");
    EXPECT_EQ(history.row<Historik>().HISKOD, 0);
    type("cbHiskod", "Gallring");
    enter();
    EXPECT_EQ(history.row<Historik>().ENHET, 1);
    type("DBEditHisVolym", "120");
    standSettings().anvH5Slask = true;
    inDialog(
        "frmUppdateraVolym", [&] { click("ButtonHisSave"); },
        [](QWidget& dialog) {
            EXPECT_EQ(dialog.findChild<QLabel*>("lblEfterHa")->text(), "120");
            EXPECT_EQ(dialog.focusWidget()->objectName(), "btnNej"); // which Enter means
        },
        "Ja");
    EXPECT_EQ(+stand().VOLTOT, 480);
    EXPECT_EQ(stand().VOLHA, 120);
    EXPECT_EQ(stand().ADATE.date(), QDate::currentDate());
    EXPECT_EQ(stand().anvh[4], 2);
    EXPECT_EQ(tab(StandPage::Historik), "*&Historik   ");

    // Only a change of the row is stored, and only what is new is asked about.
    type("DBEditHisNotering", "Granbarkborre");
    click("ButtonHisSave");
    EXPECT_EQ(+stand().VOLTOT, 480);
    QApplication::setActiveWindow(main.get()); // no window manager does it after a dialog
    type("DBEditHisVolym", "100");
    click("ButtonHisSave");
    EXPECT_TRUE(says.last().startsWith("Info: Beståndets volym ändras inte."));
    EXPECT_EQ(+stand().VOLTOT, 480);
    says.clear();

    main->step(1);
    EXPECT_TRUE(history.isEmpty());
    EXPECT_EQ(tab(StandPage::Historik), "&Historik   ");
    click("hisVisaFastighet");
    EXPECT_EQ(history.positions().size(), 1U);
    EXPECT_FALSE(control("Buttonhislaggtill")->isEnabled());
    EXPECT_GE(window->control<TableGrid>("DBGridHistorik")->columnOf("AVDNR"), 0);
    click("hisVisaBestand");
    main->step(-1);
    click("ButtonHisTabort");
    EXPECT_TRUE(history.isEmpty());
    EXPECT_TRUE(says.last().startsWith("Info: Beståndets volym ändras inte."));
    EXPECT_EQ(+stand().VOLTOT, 480);
    EXPECT_FALSE(stand().ADATE.date().isValid());
    EXPECT_EQ(stand().anvh[4], 0);
    standSettings().anvH5Slask = false;
}

TEST_F(PagesTest, AHistoryRowThatNothingWasWrittenInIsNotKept) {
    show(StandPage::Historik);
    click("Buttonhislaggtill");
    main->step(1);
    main->step(-1);
    EXPECT_TRUE(plan().TableHIS.isEmpty());
}

TEST_F(PagesTest, AHistoryRowThatWasBeingWrittenComesBackWithTheStand) {
    type("EditALDER", "61");
    enter();
    show(StandPage::Historik);
    click("Buttonhislaggtill");
    type("cbHiskod", "2");
    type("DBEditHisNotering", "Barkborre");
    main->SpeedButtonAngra->click();
    EXPECT_EQ(stand().ALDER, 60);
    EXPECT_TRUE(plan().TableHIS.isEmpty());
    main->SpeedButtonAngra->click();
    EXPECT_EQ(stand().ALDER, 61);
    EXPECT_EQ(plan().TableHIS.row<Historik>().NOTERING.text(), "Barkborre");
}

TEST_F(PagesTest, WhatIsDoneToAStandFindsItWhenAColleagueHasRenumberedIt) {
    TDataModule1 colleague;
    ASSERT_TRUE(colleague.OppnaAllaReg(home->path(), "Lillskog", plan().project().year));
    const StandKey one = keyOf({"1", "1"}, plan()), two = keyOf({"1", "2"}, plan());
    const auto changePlaces = [&] { ASSERT_TRUE(BytNycklar({{one, two}, {two, one}}, colleague)); };
    show(StandPage::Historik);
    ASSERT_EQ(place(), "1/1");
    changePlaces();
    click("Buttonhislaggtill");
    EXPECT_EQ(text("EditAvdNr"), "2");
    type("cbHiskod", "2");
    changePlaces(); // while it is written
    click("ButtonHisSave");
    EXPECT_EQ(StandKey::ofRecord(plan().TableHIS.record()), one);
    EXPECT_EQ(stand().ADATE.date(), QDate::currentDate());
    changePlaces();
    ASSERT_TRUE(SparaFritext(0, "Ekar", plan()));
    changePlaces();
    EXPECT_EQ(LasFritext(0, plan()), "Ekar");

    changePlaces();
    says.answer(Answer::Yes);
    EXPECT_TRUE(main->TaBortAktuelltBestand(false));
    EXPECT_TRUE(says.last().contains("Bestånd 2 i skifte 1")) << says.last().toStdString();
    EXPECT_TRUE(FindHelaNyckel(one.text(), plan()));
    EXPECT_FALSE(FindHelaNyckel(two.text(), plan()));
}

TEST_F(PagesTest, AFellingOfTheWholeVolumeLeavesBareLandAndWhatIsToFollow) {
    constexpr int felling = 1, planting = 17;
    for (const char* measured : {"600", "561"}) { // the plan never has just what the mill measures
        stands().edit();
        Avd& record = stands().editRow<Avd>();
        record.VOLTOT = 600.4F; // shown as 600
        record.CUT[0] = felling, record.CUT[1] = planting, record.PRI[0] = record.PRI[1] = 1;
        record.BUDGETATG[0] = record.BUDGETATG[1] = true, record.COSTVARATG[1] = 4321, record.TIMATG[1] = 8;
        record.UTGP[0] = record.ATGAREAL[0] = 100, record.ATGAREAL[1] = 50;
        stands().recordTouched();
        stands().post();
        show(StandPage::Historik);
        click("Buttonhislaggtill");
        type("cbHiskod", "1");
        type("DBEditHisVolym", measured);
        type("DBEditHisAreal", "0");
        says.answer(Answer::Yes); // to bare land
        inDialog(
            "frmUppdateraVolym", [&] { click("ButtonHisSave"); },
            [](QWidget& dialog) { EXPECT_EQ(dialog.findChild<QLabel*>("lblAvverkadHa")->text(), ""); }, "Ja");
        EXPECT_EQ(+stand().VOLTOT, 0) << says.last().toStdString();
        EXPECT_EQ(stand().VOLHA + stand().ALDER, 0);
        EXPECT_EQ(stand().CUT[0], planting);
        EXPECT_EQ(stand().CUT[1], 0);
        EXPECT_EQ(+stand().COSTVARATG[0], 4321) << "as somebody has entered it";
        EXPECT_EQ(stand().TIMATG[0], 8);
        EXPECT_EQ(stand().UTGP[0], 0);
        EXPECT_EQ(stand().ATGAREAL[0], 50);
    }
}

TEST_F(PagesTest, ANoteIsWrittenInTheEditor) {
    show(StandPage::BeskNot);
    const auto note = [this] { return Rtf::toPlainText(LasFritext(0, plan())).trimmed(); };
    const auto write = [this](const char* text, const char* button) {
        inDialog(
            "TFormRichEdit", [&] { click("Button2"); },
            [text](QWidget& dialog) {
                auto* editor = dialog.findChild<QTextEdit*>("Editor");
                editor->selectAll();
                Hands::press(editor, Qt::Key_Delete);
                dialog.findChild<QAction*>("BoldButton")->trigger();
                Hands::type(editor, QString::fromUtf8(text));
                dialog.findChild<QAction*>("RightAlign")->trigger();
                EXPECT_TRUE(dialog.findChild<QAction*>("RightAlign")->isChecked());
                EXPECT_EQ(dialog.findChild<QLabel*>("PanelModified")->text(), "Modified");
            },
            button);
    };
    write("Grova ekar sparas", "OK");
    EXPECT_EQ(note(), "Grova ekar sparas");
    const RichText stored = Rtf::read(LasFritext(0, plan()));
    EXPECT_EQ(stored[0].align, RichParagraph::Align::Right);
    EXPECT_TRUE(stored[0].runs[0].style.bold);
    EXPECT_EQ(stored[0].runs[0].style.font, standSettings().typsnitt);
    says.answer(Answer::Yes); // half a page is not lost unasked
    write("Alla", nullptr);
    EXPECT_TRUE(says.last().contains("förlora ändringarna")) << says.last().toStdString();
    EXPECT_EQ(note(), "Grova ekar sparas");
    says.clear();
    says.input(home->filePath("ekar.rtf")).answer(Answer::Yes); // nor what is in a file, but not in the plan
    inDialog(
        "TFormRichEdit", [&] { click("Button2"); },
        [](QWidget& dialog) {
            Hands::type(dialog.findChild<QTextEdit*>("Editor"), "Alla");
            dialog.findChild<QAction*>("MenuSpara")->trigger();
        },
        nullptr);
    EXPECT_TRUE(says.last().contains("förlora ändringarna")) << says.last().toStdString();

    main->step(1);
    EXPECT_EQ(window->control<QTextEdit>("RichEditNotering")->toPlainText(), "");
    main->step(-1);
    EXPECT_EQ(window->control<QTextEdit>("RichEditNotering")->toPlainText().trimmed(), "Grova ekar sparas");
    write("", "OK");
    EXPECT_EQ(LasFritext(0, plan()), "");
}

TEST_F(PagesTest, ANoteThatIsTooLongStaysInTheEditor) {
    show(StandPage::BeskNot);
    qsizetype kept = 0;
    QTimer again;
    QObject::connect(&again, &QTimer::timeout, &again, [&] {
        if (auto* dialog = qobject_cast<QDialog*>(QApplication::activeModalWidget())) {
            again.stop();
            kept = dialog->findChild<QTextEdit*>("Editor")->toPlainText().size();
            dialog->reject();
        }
    });
    says.answer(Answer::Yes); // it is not lost unasked
    inDialog(
        "TFormRichEdit", [&] { click("Button2"); },
        [&](QWidget& dialog) {
            dialog.findChild<QTextEdit*>("Editor")->setPlainText(QString(40000, u'x'));
            again.start(0);
        });
    EXPECT_EQ(kept, 40000);
    EXPECT_TRUE(says.said().join(u'|').contains("för lång"));
    EXPECT_TRUE(says.last().contains("förlora ändringarna")) << says.last().toStdString();
    EXPECT_EQ(LasFritext(0, plan()), "");
}

TEST_F(PagesTest, WhatAColleagueWritesMeanwhileStandsBelowOnesOwn) {
    show(StandPage::BeskNot);
    QTimer again;
    QObject::connect(&again, &QTimer::timeout, &again, [&] {
        if (auto* editor = qobject_cast<QDialog*>(QApplication::activeModalWidget())) {
            again.stop();
            editor->accept();
        }
    });
    inDialog(
        "TFormRichEdit", [&] { click("Button2"); },
        [&](QWidget& dialog) {
            Hands::type(dialog.findChild<QTextEdit*>("Editor"), "Mitt");
            EXPECT_TRUE(SparaFritext(0, "Hans", plan()));
            again.start(0);
        });
    EXPECT_EQ(Rtf::toPlainText(LasFritext(0, plan())).simplified(), "Mitt Hans");
}

TEST_F(PagesTest, FilesAreEditedAndSavedFirst) {
    const QString path = home->filePath("brev.rtf"), other = home->filePath("annat.txt");
    ASSERT_TRUE(Files::writeAll(path, "{\\rtf1 Hej {\\pict\\wmetafile8 0102}d\\'e5}"));
    ASSERT_TRUE(Files::writeAll(other, "\xd6rtrik"));
    QTextEdit box;
    inDialog(
        "TFormRichEdit", [&] { EXPECT_TRUE(RedigeraText(path, &box)); },
        [&](QWidget& dialog) {
            auto* editor = dialog.findChild<QTextEdit*>("Editor");
            EXPECT_EQ(editor->toPlainText().trimmed(), QStringLiteral("Hej då"));
            EXPECT_TRUE(dialog.windowTitle().startsWith("brev.rtf - "));
            Hands::type(editor, "Nej ");
            says.answer(Answer::Cancel);
            dialog.findChild<QAction*>("MenuOppna")->trigger();
            EXPECT_EQ(says.last(), "Ask: Spara ändringarna till brev.rtf?");
            EXPECT_TRUE(editor->toPlainText().startsWith("Nej Hej"));
            says.answer(Answer::Yes).input(other);
            dialog.findChild<QAction*>("MenuOppna")->trigger();
            EXPECT_EQ(editor->toPlainText().trimmed(), QStringLiteral("Örtrik"));
        });
    EXPECT_EQ(box.toPlainText().trimmed(), QStringLiteral("Örtrik"));
    EXPECT_TRUE(Rtf::toPlainText(QString::fromLatin1(*Files::readAll(path))).startsWith("Nej Hej"));
}

TEST_F(PagesTest, AParcelHasOneName) {
    ASSERT_TRUE(SparaFritext(1, "Hemskiftet", plan()));
    ASSERT_EQ(parcelNames(plan()).size(), 2U);
    EXPECT_EQ(parcelNames(plan())[0].name, "Hemskiftet");
    QString parcel, name;
    inDialog(
        "TFormSkiftesNamn", [&] { EXPECT_TRUE(VisaSkiftesNamn(false, parcel, name)); },
        [&](QWidget& dialog) {
            auto* grid = dialog.findChild<QTableWidget*>("Grid");
            grid->item(0, 1)->setText("");
            grid->item(1, 1)->setText(" Mossen ");
            EXPECT_TRUE(SparaFritext(1, "Hansskiftet", plan())); // a colleague's
        });
    EXPECT_TRUE(says.last().contains("Hansskiftet")) << says.last().toStdString();
    EXPECT_EQ(LasFritext(1, DataModule1()), "");
    parcel = "2";
    inDialog(
        "TFormSkiftesNamn", [&] { EXPECT_TRUE(VisaSkiftesNamn(true, parcel, name)); }, [](QWidget&) {});
    EXPECT_EQ(name, "Mossen");
    inDialog(
        "TFormSkiftesNamn", [&] { EXPECT_TRUE(VisaSkiftesNamn(false, parcel, name)); },
        [&](QWidget&) { EXPECT_TRUE(SparaFritext(1, "Hansskiftet", plan())); });
    EXPECT_EQ(parcelNames(plan())[0].name, "Hansskiftet") << "a colleague's, while the names were only looked at";
}

TEST_F(PagesTest, TheFieldCatalogueDecidesWhatIsShown) {
    const QString file = AktivaFaltFil(window->session().project);
    const auto shown = [this] {
        QStringList names;
        for (QWidget* each : window->findChildren<QWidget*>())
            if (!each->isHidden() && !each->objectName().isEmpty() && !each->objectName().startsWith("qt_"))
                names << each->objectName();
        for (const auto& field : stands().fields())
            if (field->isVisible())
                names << field->name();
        return names;
    };
    // The first "Ok" changes nothing.
    const QStringList before = shown();
    inDialog(
        "TFormAktivaFalt", [&] { VisaAktivaFalt(*window); }, [](QWidget&) {});
    ASSERT_TRUE(QFile::exists(file));
    QStringList now = shown();
    for (const QString& name : before)
        EXPECT_TRUE(now.removeOne(name)) << name.toStdString();
    EXPECT_EQ(now.join(u' '), "");

    const int area = stands().field(u"AREAL").index();
    inDialog(
        "TFormAktivaFalt", [&] { VisaAktivaFalt(*window); },
        [area](QWidget& dialog) {
            auto* grid = dialog.findChild<QTableWidget*>("Grid");
            EXPECT_EQ(grid->item(area, 0)->text(), "AREAL");
            grid->item(area, 1)->setText("Areal (ha)");
            grid->item(area, 3)->setCheckState(Qt::Unchecked);
            Q_EMIT grid->horizontalHeader()->sectionClicked(6);
            EXPECT_EQ(grid->item(0, 6)->checkState(), Qt::Checked);
        });
    EXPECT_FALSE(control("edAreal")->isVisible());
    EXPECT_FALSE(control("LabelAREAL")->isVisible());
    EXPECT_EQ(stands().field(u"AREAL").displayLabel(), "Areal (ha)");
    EXPECT_EQ((*readFieldCatalogue(file))[size_t(area)].exported, true);
    main->step(1);
    EXPECT_FALSE(control("edAreal")->isVisible());
}

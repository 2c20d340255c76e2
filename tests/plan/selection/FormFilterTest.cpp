#include "plan/stands/selection/FormFilter.h"
#include "common/records/PlanRecords.h"
#include "plan/data/property/PlanSession.h"
#include "plan/stands/adjust/JusteraVarden.h"
#include "plan/stands/selection/SelectionFile.h"
#include "tests/plan/selection/SelectionFixture.h"
#include "tests/support/Hands.h"

#include <QAbstractButton>
#include <QComboBox>
#include <QLabel>
#include <QLineEdit>
#include <QListWidget>
#include <QPlainTextEdit>
#include <QTabWidget>
#include <QTableWidget>
#include <QTest>

// The windows themselves, with controls found by their names as a user finds them by their captions.
class FormFilterTest : public SelectionTest {
protected:
    void SetUp() override {
        SelectionTest::SetUp();
        window = std::make_unique<TFormFilter>();
        window->visa();
    }
    void TearDown() override {
        window.reset();
        SelectionTest::TearDown();
    }
    template <class Control> static Control& in(QWidget& form, const char* name) {
        auto* found = form.findChild<Control*>(QString::fromLatin1(name));
        EXPECT_TRUE(found) << name;
        return *found;
    }
    template <class Control> Control& the(const char* name) { return in<Control>(*window, name); }
    void click(const char* name) {
        EXPECT_TRUE(the<QAbstractButton>(name).isEnabled()) << name;
        the<QAbstractButton>(name).click();
    }
    void click(const char* list, const QString& line) {
        auto& items = the<QListWidget>(list);
        const auto found = items.findItems(line, Qt::MatchExactly);
        ASSERT_FALSE(found.isEmpty()) << line.toStdString();
        QTest::mouseClick(items.viewport(), Qt::LeftButton, {},
                          (items.scrollToItem(found[0]), items.visualItemRect(found[0]).center()));
    }
    QString condition() { return the<QPlainTextEdit>("EditVillkor").toPlainText(); }
    void write(const QString& text) { the<QPlainTextEdit>("EditVillkor").setPlainText(text); }
    QString status() { return the<QLabel>("LabelKompOk").text(); }
    qint64 printed() {
        RegisterWalk walk(FastighetsFil("PRFILTER.BTR", plan().project()), Omnumrering::definition());
        qint64 count = 0;
        while (walk.next())
            ++count;
        return count;
    }
    std::unique_ptr<TFormFilter> window;
};

TEST_F(FormFilterTest, WritesAConditionByClicksAndAppliesIt) {
    click("lbDisplayName", "Huvudträdslag");
    click("ButtonLika");
    click("lbValues", "Gran");
    EXPECT_EQ(condition(), "(Huvudträdslag=\"Gran\") ");
    click("lbDisplayName", "Ålder");
    click("ButtonStorre");
    Hands::type(&the<QAbstractButton>("ButtonStorre"), "60");
    EXPECT_EQ(condition(), "(Huvudträdslag=\"Gran\") OCH (Ålder>60) ");
    EXPECT_EQ(status(), "OK");
    click("ButtonVerkstall");
    EXPECT_EQ(shown(), "3");
    EXPECT_EQ(status(), "Antal bestånd: 1  Areal: 7,00 ha");
    EXPECT_EQ(printed(), 1);

    // What is written meanwhile selects nothing.
    write("(Ålder > 0) OCH");
    write("(Bredd > 0)");
    EXPECT_EQ(status(), "Fel: Odeklarerad variabel\nOrdet Bredd finns inte bland fälten.");
    write("(H100 = G28) OCH (Ålder > 60)");
    EXPECT_TRUE(status().endsWith("\nText skrivs med citattecken: \"G28\"")) << status().toStdString();
    write("Ålder > 60 OCH Volym > 3");
    EXPECT_TRUE(status().endsWith("(Ålder > 60) OCH (Volym > 3)")) << status().toStdString();
    EXPECT_FALSE(the<QAbstractButton>("ButtonVerkstall").isEnabled());
    EXPECT_EQ(shown(), "3");
    click("ButtonFilterAv");
    EXPECT_EQ(shown(), "1 2 3 12");
    click("ButtonFilterAv");
    EXPECT_EQ(shown(), "3");

    // A stored selection that is gone: one message, and all stays.
    write("(URVAL=\"Borta\")");
    says.clear();
    click("ButtonVerkstall");
    EXPECT_EQ(says.said().size(), 1);
    EXPECT_EQ(shown(), "3");

    // Text without quotes chooses those without a code, and the window says so.
    const QString hint = "\nUtan citattecken räknas det som koden 0. Skriv \"Gran\"";
    write("(Huvudträdslag = 'Gran')"); // as in formulas
    EXPECT_EQ(status(), "OK" + hint);
    write("(Huvudträdslag = Gran)");
    EXPECT_EQ(status(), "OK" + hint);
    click("ButtonVerkstall");
    EXPECT_EQ(shown(), "12");
    EXPECT_TRUE(status().startsWith("Antal bestånd: 1 ") && status().endsWith(hint)) << status().toStdString();

    write("(Ålder > 400)");
    click("ButtonVerkstall");
    EXPECT_EQ(shown(), "1 2 3 12");
    EXPECT_EQ(printed(), 0);
}

TEST_F(FormFilterTest, KeepsAListOfMarkedStandsInAFile) {
    ASSERT_TRUE(LocateAvd({"1", "2"}, plan()));
    window->ButtonMarkLaggTillClick();
    window->ButtonMarkLaggTillClick();
    ASSERT_TRUE(LocateAvd({"1", "12"}, plan()));
    click("ButtonMarkLaggTill");
    EXPECT_EQ(condition(), "(MARK)");
    EXPECT_EQ(the<QLabel>("lblAreal").text(), "14,50 ha");
    says.input(FastighetsFil("Två", plan().project()));
    click("ButtonSparaSom");
    EXPECT_EQ(the<QLineEdit>("EditTitel").text(), "Två");
    EXPECT_FALSE(the<QAbstractButton>("ButtonSparaSom").isEnabled());

    ASSERT_TRUE(RaderaBestand({keyOf({"1", "2"}, plan()).text()}, plan()));
    window->oppna(urvalsSokvag("Två", plan()));
    auto& grid = the<QTableWidget>("StringGridMark");
    ASSERT_EQ(grid.rowCount(), 2);
    EXPECT_EQ(grid.item(0, 3)->text(), "Saknas");
    EXPECT_EQ(the<QLabel>("lblAreal").text(), "9,00 ha");
    click("ButtonVerkstall");
    EXPECT_EQ(shown(), "12");

    write("(Areal > 0)");
    click("ButtonVerkstall");
    click("ButtonSkapaLista");
    EXPECT_EQ(condition(), "(MARK)");
    EXPECT_EQ(grid.rowCount(), 3);
    says.answer(Answer::Yes).input(""); // to save, but then no name
    window->oppna(urvalsSokvag("Två", plan()));
    EXPECT_EQ(grid.rowCount(), 3) << "nothing was given up";
}

TEST_F(FormFilterTest, DeletesTheChosenStandsOnlyWhenAsked) {
    const auto deleteThose = [&](const char* text) {
        window->visaTaBort();
        write(text);
        click("ButtonVerkstall");
        EXPECT_FALSE(window->isVisible());
        stands().setFiltered(false);
    };
    deleteThose("(Ålder > 400)"); // nobody
    EXPECT_EQ(shown(), "1 2 3 12");
    deleteThose("(Ålder > 40)"); // the question is not answered with yes
    EXPECT_EQ(shown(), "1 2 3 12");
    says.answer(Answer::Yes);
    deleteThose("(Ålder > 40)");
    EXPECT_EQ(shown(), "1 12");
    EXPECT_EQ(says.last(), "Info: 2 bestånd har nu tagits bort.");
    says.answer(Answer::Yes).cancelAfter(1);
    deleteThose("(Ålder > 0)");
    EXPECT_EQ(shown(), "1 12") << "a search that was stopped deletes nothing";
    window->visa();
    EXPECT_EQ(window->windowTitle(), "Filter (urval)");
}

TEST_F(FormFilterTest, DeletesTheMarkedStandsAlsoAfterAColleagueHasRenumberedThem) {
    window->visaTaBort();
    ASSERT_TRUE(LocateAvd({"1", "2"}, plan()));
    click("ButtonMarkLaggTill");
    ASSERT_TRUE(LocateAvd({"1", "12"}, plan()));
    click("ButtonMarkLaggTill");
    const StandKey one = keyOf({"1", "1"}, plan()), two = keyOf({"1", "2"}, plan()), three = keyOf({"1", "3"}, plan()),
                   twelve = keyOf({"1", "12"}, plan());
    TDataModule1 colleague;
    ASSERT_TRUE(colleague.OppnaAllaReg(home->path(), plan().project().property, plan().project().year));
    ASSERT_TRUE(BytNycklar({{two, three}, {three, two}}, colleague));
    ASSERT_TRUE(RaderaBestand({twelve.text()}, colleague)); // nobody has marked the one that gets its number
    ASSERT_TRUE(BytNycklar({{one, twelve}}, colleague));
    says.answer(Answer::Yes);
    click("ButtonVerkstall");
    stands().setFiltered(false);
    EXPECT_EQ(shown(), "2 12");
}

TEST_F(FormFilterTest, MarkedStandsFollowOnceWhenTheyAreRenumberedInAnotherWindow) {
    ASSERT_TRUE(LocateAvd({"1", "2"}, plan()));
    click("ButtonMarkLaggTill");
    const StandKey two = keyOf({"1", "2"}, plan()), three = keyOf({"1", "3"}, plan());
    PlanSession &first = PlanApp::current(), &second = PlanApp::take();
    ASSERT_TRUE(second.data.OppnaAllaReg(home->path(), first.data.project().property, first.data.project().year));
    PlanApp::activate(first);
    ASSERT_TRUE(BytNycklar({{two, three}, {three, two}}, first.data));
    PlanApp::activate(second);
    window->visaTaBort();
    says.answer(Answer::Yes);
    click("ButtonVerkstall");
    PlanApp::activate(first);
    PlanApp::giveBack(second);
    EXPECT_FALSE(LocateAvd({"1", "3"}, plan()));
    EXPECT_TRUE(LocateAvd({"1", "2"}, plan()));
}

TEST_F(FormFilterTest, WritesTheBudgetOfTheChosenStands) {
    write("(Bestånd = \"2\") ELLER (MARK)");
    ASSERT_TRUE(LocateAvd({"1", "3"}, plan()));
    window->ButtonMarkLaggTillClick();
    auto& pages = the<QTabWidget>("PageControl1");
    pages.setCurrentIndex(2);
    the<QAbstractButton>("CheckBoxBudget").setChecked(true);
    the<QAbstractButton>("CheckBoxTrakt").setChecked(true);
    the<QLineEdit>("EditTrakt").setText("7");
    EXPECT_TRUE(the<QLabel>("LabelNyTrakt").isVisible());
    auto& measure = the<QComboBox>("ComboBoxAtgard");
    while (!the<QLineEdit>("EditUttag").isEnabled() && measure.currentIndex() + 1 < measure.count())
        measure.setCurrentIndex(measure.currentIndex() + 1); // to the first felling

    says.clear();
    click("ButtonVerkstall");
    EXPECT_EQ(says.last(), "Error: Du måste ange en uttagsprocent!");
    the<QLineEdit>("EditUttag").setText("30");
    pages.setCurrentIndex(0);
    EXPECT_TRUE(the<QLabel>("LabelBudgetAktiv").isVisible());
    click("ButtonVerkstall"); // asks, and is not answered with yes
    EXPECT_FALSE(stand().BUDGETATG[0]);
    pages.setCurrentIndex(2);
    Table& stands = plan().TableAVD;
    stands.edit();
    stands.editRow<Avd>().CUT[0] = 2;
    stands.editRow<Avd>().PRI[0] = 3;
    stands.post();
    click("ButtonVerkstall");
    EXPECT_TRUE(says.last().contains("I 1 bestånd ersätter de")) << says.last().toStdString();
    EXPECT_EQ(stand().PRI[0], 3);
    says.answer(Answer::Yes);
    click("ButtonVerkstall");
    EXPECT_EQ(shown(), "3") << "marked and selected under its new key";
    EXPECT_TRUE(stand().BUDGETATG[0]);
    EXPECT_EQ(stand().UTGP[0], 30);
    EXPECT_EQ(stand().TRAKT.text(), "   7");
    EXPECT_EQ(printed(), 1);
}

TEST_F(FormFilterTest, AdjustsAFieldByAFormula) {
    TfrmJusteraVarden form;
    form.show();
    auto& formula = in<QLineEdit>(form, "edValue");
    auto& run = in<QAbstractButton>(form, "ButtonVerkstall");
    in<QComboBox>(form, "cbSetTarget").setCurrentText("Ålder");
    formula.setText("ÅLDER * 1,1");
    in<QAbstractButton>(form, "ButtonKontrollera").click();
    EXPECT_TRUE(says.last().startsWith("Info: Uttryck: \"ÅLDER * 1,1\"")) << says.last().toStdString();
    EXPECT_EQ(formula.text(), "HELTAL(ÅLDER * 1,1)");
    run.click();
    ASSERT_TRUE(LocateAvd({"1", "3"}, plan()));
    EXPECT_EQ(stand().ALDER, 110);
    run.click(); // once more? is not answered with yes
    EXPECT_TRUE(says.last().contains("Vill du göra om det hela en gång till?"));
    EXPECT_EQ(stand().ALDER, 110);

    formula.setText("ÅLDER + BREDD");
    in<QAbstractButton>(form, "ButtonKontrollera").click();
    EXPECT_EQ(says.last(), "Error: Unknown Identifier BREDD\nOrdet BREDD finns inte bland fälten.\n"
                           "Text skrivs mellan apostrofer: 'Gallring'");
    EXPECT_EQ(formula.selectionStart(), 8);
    formula.setText("ÅLDER * 1.1");
    in<QAbstractButton>(form, "ButtonKontrollera").click();
    EXPECT_TRUE(says.last().endsWith("\nDecimaler skrivs med komma.")) << says.last().toStdString();
    TfrmJusteraVarden fresh;
    in<QComboBox>(fresh, "cbSetTarget").setCurrentText("Ålder");
    in<QLineEdit>(fresh, "edValue").setText("ÅLDER * 1,5");
    in<QAbstractButton>(fresh, "ButtonVerkstall").click();
    EXPECT_TRUE(says.last().endsWith("HELTAL(ÅLDER * 1,5)")) << says.last().toStdString();
    formula.clear();
    in<QAbstractButton>(form, "ButtonOm").click();
    in<QAbstractButton>(form, "Button1").click();
    EXPECT_EQ(formula.text(), "OM(1;;)");
    form.activateWindow();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&form));
    for (const auto& [start, key, after] : {std::tuple(3, "Button2", "OM(2;;)"), {0, "ButtonRensa", "M(2;;)"}}) {
        formula.setFocus();
        formula.setSelection(start, 1);
        QTest::mouseClick(&in<QAbstractButton>(form, key), Qt::LeftButton);
        EXPECT_EQ(formula.text(), after);
    }
    formula.setFocus();
    formula.selectAll(); // as Tab does
    QTest::mouseClick(&in<QAbstractButton>(form, "Button2"), Qt::LeftButton);
    EXPECT_EQ(formula.text(), "M(2;;)2");
}

#include "common/records/PlanRecords.h"
#include "plan/data/property/FreeTexts.h"
#include "plan/stands/adjust/Budget.h"
#include "plan/stands/adjust/ChangeStands.h"
#include "plan/stands/adjust/StandFormula.h"
#include "platform/registers/RegisterWalk.h"
#include "tests/plan/selection/SelectionFixture.h"
#include "tests/support/FullDisk.h"

class AdjustTest : public SelectionTest {
protected:
    // Sets a field of all shown stands by a formula.
    bool set(const QString& target, const QString& formula) {
        const StandFormula formulas(plan());
        return changeStands(
            "Justerar",
            [&](QByteArray& record) {
                formulas.SkrivVarde(*formulas.parse(formula, record), *formulas.field(target), record);
            },
            plan());
    }
    QString values(const QString& field) { // of all stands, by number
        QStringList texts;
        RegisterWalk walk(stands());
        while (walk.next())
            texts << stands().field(field).definition().text(walk.record()).trimmed();
        return texts.join(' ');
    }
    QByteArray file() { return *Files::readAll(stands().path()); }
};

TEST_F(AdjustTest, SetsAFieldByAFormulaOverTheStandsOwnFields) {
    const std::tuple<const char*, const char*, const char*, const char*> cases[] = {
        {"HUVUDTRÄDSLAG", "OM(Huvudträdslag = 'Gran'; 'Tall'; 'Gran')", "MAINTREE", "2 1 1 2"},
        {"AREAL", "AREAL * 2", "AREAL", "6.4 11 14 18"},
        {"ÅLDER", "OM(Huggningsklass = 'S1'; ÅLDER; ÅLDER + 1)", "ALDER", "21 51 100 31"},
        {"HUVUDTRÄDSLAG", "3", "MAINTREE", "3 3 3 3"},
        {"Diameter", "HELTAL(AREAL / 3)", "DIAM", "2 4 5 6"},
        {"Natura2000", "BESTÅND = AVDNR('3')", "Natura2000", "0 0 1 0"},
        {"Notering", "'Skifte' + SKIFTE", "NOT", "Skifte     1 Skifte     1 Skifte     1 Skifte     1"},
        {"Ursprungsdatum", "'2020-02-03'", "UPPDATUM", "2020-02-03 2020-02-03 2020-02-03 2020-02-03"},
    };
    for (const auto& [target, formula, field, expected] : cases) {
        EXPECT_TRUE(set(QString::fromUtf8(target), QString::fromUtf8(formula))) << formula;
        EXPECT_EQ(values(field), QString(expected)) << formula;
    }
    applySelection(Selection::TolkaUrval("(ÅLDER > 50)", {}, plan()), false, plan());
    EXPECT_TRUE(set("ÅLDER", "ÅLDER - 50"))
        << "what leaves the selection meanwhile is changed once, nothing is passed by";
    EXPECT_EQ(values("ALDER"), "21 1 50 31");
}

TEST_F(AdjustTest, AnAreaIsWhatThePlannerTyped) {
    EXPECT_TRUE(set("ÅLDER", "OM(AREAL = 3,2; 7; ÅLDER)"));
    EXPECT_EQ(values("ALDER"), "7 50 100 30");
    EXPECT_TRUE(set("ÅLDER", "HELTAL(Produktivareal * 10)")); // without deductions the whole of it
    EXPECT_EQ(values("ALDER"), "32 55 70 90");
}

TEST_F(AdjustTest, OtherFiguresFollowWhatWasSet) {
    const auto change = [&](const std::function<void(Avd&)>& work) {
        return changeStands(
            "Justerar", [&](QByteArray& record) { work(*reinterpret_cast<Avd*>(record.data())); }, plan());
    };
    EXPECT_TRUE(change([](Avd& stand) { stand.VOLHA = 100; }));
    EXPECT_EQ(values("VOLHA"), "100 100 100 100");
    EXPECT_EQ(values("VOLTOT"), "320 550 700 900");

    const auto economy = [&] { return values("TIMATG2") + '|' + values("COSTVARATG2"); };
    EXPECT_TRUE(change([](Avd& stand) { stand.CUT[1] = 5, stand.TIMATG[1] = 8, stand.COSTVARATG[1] = 300; }));
    EXPECT_EQ(economy(), "8 8 8 8|300 300 300 300");
    EXPECT_TRUE(change([](Avd& stand) { stand.CUT[1] = 6; }));
    EXPECT_EQ(economy(), "0 0 0 0|0 0 0 0") << "they were the old measure's";
}

TEST_F(AdjustTest, ASelectionThatAllStandsHaveLeftIsNotChanged) {
    applySelection(Selection::TolkaUrval("(ÅLDER < 30)", {}, plan()), false, plan());
    EXPECT_EQ(AntalBestand(plan()), 1);
    EXPECT_TRUE(set("ÅLDER", "40"));
    EXPECT_EQ(AntalBestand(plan()), 0);
    EXPECT_FALSE(set("ÅLDER", "60"));
    EXPECT_TRUE(says.last().contains("Inget bestånd uppfyller längre urvalet")) << says.last().toStdString();
    EXPECT_EQ(values("ALDER"), "40 50 100 30");
}

TEST_F(AdjustTest, ChangesNothingWhenOneStandCannotBeChangedOrTheUserStops) {
    const std::pair<const char*, const char*> faults[] = {
        {"ÅLDER", "OM(BESTÅND = AVDNR('3'); 1/0; 5)"},
        {"ÅLDER", "ÅLDER * 1000"},
        {"HUVUDTRÄDSLAG", "'Grna'"},
        {"HUGGNINGSKLASS", "'Slutavverkning'"},
        {"HUGGNINGSKLASS", "'Z9'"}, // what forms and tables refuse
        {"HUVUDTRÄDSLAG", "99"},
        {"H100", "'hej'"},
        {"BESTÅND", "'7'"}, // all the same number
        {"AREAL", "0 - 7"},
        {"ÅLDER", "0 - 5"},
    };
    const QString before = values("ALDER") + values("AVDNR") + values("MAINTREE") + values("HKL");
    for (const auto& [target, formula] : faults) {
        says.clear();
        EXPECT_FALSE(set(QString::fromUtf8(target), QString::fromUtf8(formula))) << formula;
        EXPECT_EQ(says.said().size(), 1) << formula;
        EXPECT_EQ(values("ALDER") + values("AVDNR") + values("MAINTREE") + values("HKL"), before) << formula;
    }
    says.clear();
    EXPECT_FALSE(set("ÅLDER", "OM(BESTÅND = AVDNR('3'); 1/0; 5)"));
    EXPECT_TRUE(says.last().contains("Vid bestånd 3 i skifte 1")) << says.last().toStdString();

    EXPECT_FALSE(changeStands(
        "Justerar",
        [](QByteArray& record) {
            Avd& stand = *reinterpret_cast<Avd*>(record.data());
            stand.ALDER = 1;
            stand.AVDNR.set(u"7");
        },
        plan()));
    EXPECT_EQ(values("ALDER") + values("AVDNR") + values("MAINTREE") + values("HKL"), before)
        << "key and fields are one";

    const QByteArray bytes = file();
    says.cancelAfter(3);
    EXPECT_FALSE(set("ÅLDER", "1"));
    EXPECT_EQ(file(), bytes);
    says.cancelAfter(-1);
    says.clear();
    {
        const FullDisk full;
        EXPECT_FALSE(set("ÅLDER", "1"));
    }
    EXPECT_EQ(says.said().size(), 1);
    EXPECT_EQ(values("ALDER") + values("AVDNR") + values("MAINTREE") + values("HKL"), before);
}

TEST_F(AdjustTest, KeysTakeHistoryTextsAndLayersAlong) {
    ASSERT_TRUE(InfogaAvd({"1", "2", "0", "1"}, plan())); // a layer of stand 2
    ASSERT_TRUE(LocateAvd({"1", "2"}, plan()));
    ASSERT_TRUE(SparaFritext(0, "Vindfällen", plan()));
    plan().TableHIS.insert();
    StandKey::of(stand()).store(plan().TableHIS.editRecord().data());
    plan().TableHIS.editRow<Historik>().ANTAL = 7;
    plan().TableHIS.post();

    applySelection(Selection::TolkaUrval("(AREAL > 5) OCH (SKIKT = 0)", {}, plan()), false, plan());
    EXPECT_TRUE(set("BESTÅND", "STRING(HELTAL(AREAL) + 20)"));
    EXPECT_TRUE(set("SKIFTE", "'9'"));
    stands().setFiltered(false);
    EXPECT_EQ(values("SKIFTE"), "1 9 9 9 9");
    ASSERT_TRUE(stands().locate("AREAL", 5.5));
    EXPECT_EQ(LasFritext(0, plan()), "Vindfällen");
    RegisterWalk history(plan().TableHIS);
    ASSERT_TRUE(history.find(StandKey(HelaNyckel(plan())).values()));
    EXPECT_EQ(history.row<Historik>().ANTAL, 7);
}

TEST_F(AdjustTest, AStandAndItsLayersAreOfOneTrakt) {
    ASSERT_TRUE(InfogaAvd({"1", "2", "0", "1"}, plan()));
    const auto give = [&](const char* trakt) {
        EXPECT_TRUE(changeStands(
            "Trakt", [&](QByteArray& record) { reinterpret_cast<Avd*>(record.data())->TRAKT.set(TraktText(trakt)); },
            plan()));
    };
    for (const auto& [selection, trakt] : {std::pair("(SKIKT = 1)", "7"), {"(AREAL = 5,5) OCH (SKIKT = 0)", "8"}}) {
        applySelection(Selection::TolkaUrval(QString::fromUtf8(selection), {}, plan()), false, plan());
        EXPECT_EQ(AntalBestand(plan()), 1) << selection;
        give(trakt);
        stands().setFiltered(false);
        EXPECT_EQ(values("TRAKT"), QStringLiteral("0 %1 %1 0 0").arg(trakt));
    }
}

TEST_F(AdjustTest, BudgetsThePlansOrAnOwnMeasure) {
    Budget budget(plan());
    const auto firstOf = [&](bool felling) {
        for (const MeasureInfo& measure : measures(plan()))
            if (measure.measureClass && measure.isFelling() == felling)
                return measure;
        return MeasureInfo();
    };
    const MeasureInfo felling = firstOf(true), other = firstOf(false);
    const auto plan = [&](std::array<int, 4> measures, std::array<int, 4> periods) {
        Avd stand = rowOf<Avd>(Avd::definition().emptyRecord());
        for (size_t i = 0; i < 4; ++i)
            stand.CUT[i] = qint16(measures[i]), stand.PRI[i] = qint16(periods[i]);
        return stand;
    };
    const auto budgeted = [&](Avd stand) {
        QString text = budget.SattBudgetAtgard(stand), slots;
        for (int i = 0; i < 4; ++i)
            if (stand.BUDGETATG[i])
                slots +=
                    QString(" %1:%2/%3").arg(i + 1).arg(stand.CUT[i] == felling.code ? "f" : "o").arg(stand.PRI[i]);
        return text + slots;
    };
    const int f = felling.code, o = other.code;
    budget.enligtPlan = true;
    EXPECT_EQ(budgeted(plan({f, o, o, 0}, {1, 1, 1, 0})), " 1:f/1");
    EXPECT_EQ(budgeted(plan({f, o, o, 0}, {2, 1, 1, 0})), "");
    budget.oavsettTid = true;
    EXPECT_EQ(budgeted(plan({f, o, o, 0}, {2, 1, 1, 0})), " 1:f/1");
    budget.alla = true, budget.oavsettTid = false;
    EXPECT_EQ(budgeted(plan({o, o, f, o}, {1, 1, 1, 1})), "Avverkning får endast ske som första åtgärd 1:o/1 2:o/1");

    budget.enligtPlan = false;
    EXPECT_EQ(budgeted(plan({f, 0, 0, 0}, {3, 0, 0, 0})), "") << "no measure chosen";
    budget.egen = felling, budget.uttag = 30;
    EXPECT_EQ(budgeted(plan({o, o, 0, 0}, {1, 1, 0, 0})), " 1:f/1");
    budget.komplettera = true;
    Avd taken = plan({o, o, o, 0}, {1, 1, 1, 0});
    taken.BUDGETATG[0] = taken.BUDGETATG[2] = true;
    EXPECT_EQ(budgeted(taken), "Avverkning får endast ske som första åtgärd 1:o/1 3:o/1");
    budget.egen = other;
    EXPECT_EQ(budgeted(taken), " 1:o/1 3:o/1 4:o/1");
    taken.BUDGETATG[3] = true;
    EXPECT_TRUE(budgeted(taken).startsWith("Alla fyra åtgärderna är redan tagna"));

    EXPECT_EQ(TraktText(" 7 "), "   7");
    EXPECT_EQ(TraktText("12345"), "2345");
}

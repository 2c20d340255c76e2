#include "common/records/PlanRecords.h"
#include "plan/data/property/Stands.h"
#include "plan/stands/selection/ApplySelection.h"
#include "plan/stands/selection/SelectionFile.h"
#include "plan/stands/settings/StandSettings.h"
#include "tests/plan/selection/SelectionFixture.h"

// "((V)A(V))O(M)", or "! message @place".
static QString compiled(const QString& text) {
    try {
        QStringList stored;
        return QString::fromLatin1(KompileraUrval(text, selectionFields(DataModule1()), &stored, DataModule1()).tokens);
    } catch (const SelectionFault& fault) {
        return QString("! %1 @%2").arg(fault.text).arg(fault.place);
    }
}

TEST_F(SelectionTest, CompilesConditionsOrSaysWhatIsWrongAndWhere) {
    const std::pair<QString, const char*> cases[] = {
        {"((Areal > 5) och (ålder < 40)) ELLER (MARK)", "((V)A(V))O(M)"},
        {"INTE (MARK)", "N(M)"},
        {"(URVAL=\"Gallring\") OR NOT MARK", "(U)ONM"},
        {"(SENASTEÄNDRING>=2020-01-31)", "(V)"},
        {"(Uttag1_UTGV1 > 500)", "(V)"}, // its name in older selections
        {"(AREAL > 5) OCH (ÅLDER < 40) ELLER (MARK)", "! Paranteser saknas @29"},
        {"(MARK) INTE (MARK)", "! OCH/ELLER saknas @7"},
        {"(MARK) (MARK)", "! OCH/ELLER saknas @7"},
        {"(MARK) AREAL > 5", "! OCH/ELLER saknas @7"},
        {"(URVAL=\"\")", "! Lagrad urval saknas @1"},
        {"(AREAL >", "! Villkorsfel 0 @8"},
        {"(AREAL > )", "! Villkorsfel (värde saknas) @9"},
        {"(AREAL > \"5\")", "! Villkorsfel (fältet är inte ett tal utan ett flyttal) @9"},
        {"(AREAL)", "! Villkorsfel (fältet är inte logiskt utan ett flyttal) @1"},
        {"(NATURA2000 = 1)", "! Villkorsfel (fältet är logiskt) @1"},
        {"(SKIFTE = 1)", "! Villkorsfel (är inte text utan ett textfält) @10"},
        {"HUVUDTRÄDSLAG = Gran OCH ÅLDER > 50", // all of it would be a code, and none: bare land
         "! Villkorsfel (fältet är inte ett tal utan ett textfält) @16"},
        {"(SENASTEÄNDRING > igår)", "! Datumfel @18"},
        {"(BREDD > 1)", "! Odeklarerad variabel @1"},
        {"((MARK)", "! \")\" saknas @0"},
        {"(MARK))", "! För många \")\" @6"},
        {QString(10, '('), "! För många \"(\" @9"},
        {" ", "!  @-1"},
        {QString("(URVAL=\"a\")OCH").repeated(10) + "(MARK)", "! För många lagrade urval @127"},
        {QString("(ÅLDER>1)OCH").repeated(100) + "(MARK)", "! Max 99 villkor @1189"},
    };
    for (const auto& [text, expected] : cases)
        EXPECT_EQ(compiled(text), QString::fromUtf8(expected)) << text.left(60).toStdString();
}

TEST_F(SelectionTest, ChoosesStandsByTheirFieldsAndHistory) {
    Table& history = plan().TableHIS;
    ASSERT_TRUE(LocateAvd({"1", "2"}, plan()));
    for (const int measure : {1, 1, 40}) {
        history.insert();
        StandKey::of(stand()).store(history.editRecord().data());
        history.editRow<Historik>().HISKOD = qint16(measure);
        history.post();
    }
    const std::pair<const char*, const char*> cases[] = {
        {"(AREAL > 5)", "2 3 12"},
        {"(AREAL = 3,2)", "1"}, // as exact as the field
        {"(BESTÅND = \"2\")", "2"},
        {"(BESTÅND > \"2\")", "3 12"}, // right-adjusted
        {"(TRAKT = \"0\")", "1 2 3 12"},
        {"(HUVUDTRÄDSLAG = \"Gran\")", "2 3"},
        {"(HUVUDTRÄDSLAG = 1)", "1"},
        {"(HUVUDTRÄDSLAG = Gran)", "12"}, // no number: the code 0
        {"(HUGGNINGSKLASS = \"S1\")", "3"},
        {"(SKIKT = \"0\") OCH (SKIKT = 0)", "1 2 3 12"},
        {"(NATURA2000)", "12"},
        {"INTE (NATURA2000)", "1 2 3"},
        {"INTE NATURA2000", "1 2 3"},
        {"(SENASTEÄNDRING > 2000-01-01)", "1 2 3 12"},
        {"(ÅLDER > 40) OCH ÅLDER < 90", "2"}, // the same with and without parentheses
        {"(ÅLDER > 40) OCH (ÅLDER < 90)", "2"},
        {"((ÅLDER > 40) OCH (AREAL < 6)) ELLER (MARK)", "1 2"},
        {"(MARK) OCH ()", "1"},
        {"()", ""},
        {"(historik_Åtgärd = 40)", "2"},
    };
    for (const auto& [text, expected] : cases)
        EXPECT_EQ(chosen(QString::fromUtf8(text), {keyOf({"1", "1"}, plan()).text()}), QString(expected)) << text;

    // Also of a stand that nobody has marked as one with a history.
    standSettings().anvH5Slask = true;
    EXPECT_EQ(chosen("(historik_Åtgärd = 40)"), "2");
    standSettings().anvH5Slask = false;
}

TEST_F(SelectionTest, NamesStoredSelectionsOfThePropertyOnly) {
    const QString marked = keyOf({"1", "3"}, plan()).text();
    ASSERT_TRUE(SparaUrvalsfil(urvalsSokvag("Gammal skog", plan()),
                               {"Gammal", 91, "(ÅLDER > 60)\n OCH (AREAL > 6)", {marked}}));
    ASSERT_TRUE(SparaUrvalsfil(urvalsSokvag("Markerad", plan()), {"M", 0, "(MARK)", {marked}}));
    ASSERT_TRUE(SparaUrvalsfil(urvalsSokvag("Kedja", plan()), {"K", 0, "(URVAL=\"Markerad\")", {}}));
    EXPECT_EQ(lagradeUrval(plan()), (QStringList{"Gammal skog", "Kedja", "Markerad"}));
    EXPECT_TRUE(Files::readAll(urvalsSokvag("Markerad", plan()))
                    ->endsWith("Villkor=(MARK)\r\nStartMarkerade=\r\n" + marked.toLatin1() + "\r\nSlutMarkerade=\r\n"));

    EXPECT_EQ(chosen("(URVAL=\"Gammal skog\")"), "3");
    EXPECT_EQ(chosen("(AREAL > 5) OCH INTE (URVAL=\"Markerad\")"), "2 12") << "its own marked stands count";
    EXPECT_EQ(chosen("(URVAL=\"Kedja\")"), "! Lagrade urval i flera steg (urvalet \"Kedja\")");
    EXPECT_TRUE(chosen("(URVAL=\"Finns ej\")").endsWith("Finns ej.URV saknas. (urvalet \"Finns ej\")"));
    ASSERT_TRUE(Files::writeAll(home->filePath("Utanför.URV"), "Villkor=(AREAL > 0)\r\n"));
    EXPECT_TRUE(chosen("(URVAL=\"../Utanför\")").startsWith("! \"../Utanför\" är inget namn på ett urval"));

    SelectionFault fault;
    EXPECT_TRUE(Selection::fromFile("Markerad", plan()));
    EXPECT_FALSE(Selection::fromFile("Finns ej", plan(), &fault));
    EXPECT_TRUE(fault.text.endsWith("saknas."));
}

TEST_F(SelectionTest, FiltersTheRegisterAndFollowsChangesUnlessFixed) {
    const auto selection = Selection::TolkaUrval("(ÅLDER > 40)", {}, plan());
    SelectedStands found = applySelection(selection, false, plan());
    EXPECT_EQ(found.keys.size(), 2u);
    EXPECT_FLOAT_EQ(found.area, 12.5);
    EXPECT_EQ(shown(), "2 3");
    EXPECT_EQ(AntalBestand(plan()), 2);
    setAge("2", 10);
    EXPECT_EQ(shown(), "3");
    ASSERT_TRUE(switchSelection(false, plan()));
    EXPECT_EQ(shown(), "1 2 3 12");
    setAge("2", 50);
    ASSERT_TRUE(switchSelection(true, plan()));
    EXPECT_EQ(AntalBestand(plan()), 2);

    applySelection(selection, true, plan());
    setAge("2", 10);
    EXPECT_EQ(shown(), "2 3") << "fixed";

    found = applySelection(Selection::TolkaUrval("(ÅLDER > 400)", {}, plan()), false, plan());
    EXPECT_TRUE(found.keys.empty() && !found.stopped);
    EXPECT_FALSE(hasSelection(plan()));
    EXPECT_EQ(shown(), "1 2 3 12");

    applySelection(selection, false, plan());
    says.cancelAfter(2);
    EXPECT_TRUE(applySelection(selection, false, plan()).stopped);
    EXPECT_FALSE(stands().isFiltered());
    EXPECT_EQ(AntalBestand(plan()), 4);
}

TEST_F(SelectionTest, StandsStaySelectedWhenTheyGetOtherKeys) {
    const StandKey third = keyOf({"1", "3"}, plan()), moved = keyOf({"5", "30"}, plan()),
                   last = keyOf({"5", "31"}, plan());
    applySelection(Selection::TolkaUrval("(MARK)", {third.text()}, plan()), false, plan());
    ASSERT_TRUE(BytNycklar({{third, moved}}, plan()));
    EXPECT_EQ(shown(), "30");
    applySelection(Selection::TolkaUrval("(MARK)", {moved.text()}, plan()), true, plan());
    ASSERT_TRUE(BytNycklar({{moved, last}}, plan()));
    EXPECT_EQ(shown(), "31");
}

TEST_F(SelectionTest, WritesThePrintFilter) {
    applySelection(Selection::TolkaUrval("(ÅLDER > 40)", {}, plan()), false, plan());
    EXPECT_EQ(ByggPrFilter(shownStands(plan()), plan()), 2);
    const auto printed = [this] {
        RegisterWalk walk(FastighetsFil("PRFILTER.BTR", plan().project()), Omnumrering::definition());
        EXPECT_TRUE(walk.isOpen());
        QStringList numbers;
        while (walk.next())
            numbers << walk.row<Omnumrering>().SKIFTE1.text().trimmed() + "/" +
                           walk.row<Omnumrering>().AVDNR1.text().trimmed();
        return numbers.join(' ');
    };
    EXPECT_EQ(printed(), "1/2 1/3");
    EXPECT_EQ(ByggPrFilter({}, plan()), 0);
    EXPECT_EQ(printed(), "");
}

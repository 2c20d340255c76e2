// Figures say what they are made of, from the run that makes them to paper and to the viewer.
#include "common/Dictionary.h"
#include "davazazu/Analys.h"
#include "plan/data/property/Calculation.h"
#include "plan/stands/runs/Projection.h"
#include "plan/stands/selection/ApplySelection.h"
#include "rapskriv/run/PrintRun.h"
#include "tests/plan/valuation/Valued.h"

namespace {

struct Everything : ReportQuestions {
    bool valuation(ValuationParts&) override { return true; }
    bool history(HistoryChoice&) override { return true; }
    bool sorting(const QStringList&, int&, Qt::SortOrder&) override { return true; }
};

class FiguresOfAPlan : public Valued {
protected:
    void select(int parcel) {
        stands().setFilter([parcel](QByteArrayView stand) { return rowOf<Avd>(stand).SKIFTE.number() == parcel; });
        stands().setFiltered(true);
    }
    void calculate(bool selection) {
        LongRun run("Beräkning");
        BeraknaFastighet(plan(), selection, run);
    }
    QString print(const char* report, const QString& year, bool currentSelection = false) {
        TActProjPara project = activeProject();
        project.year = year;
        QString error;
        PlanWords words;
        EXPECT_TRUE(words.open(project, &error)) << error.toStdString();
        Everything questions;
        PrintChoices choices;
        choices.report = report;
        choices.summaries = {2};
        choices.currentSelection = currentSelection;
        PrintRun run(words, TestSupport::sourceFolder() + "/rapskriv/reports", choices, questions);
        const std::unique_ptr<PrintJob> job = run.prepare([](const QString&) {});
        LongRun progress("");
        job->layOut(progress);
        QString text;
        for (int page = 0; page < job->pages(); ++page)
            text += job->text(page);
        return text;
    }
};

} // namespace

TEST_F(FiguresOfAPlan, SayTheirYearTheirStandsAndWhetherTheseHaveChanged) {
    const QString today = QDate::currentDate().toString(Qt::ISODate);
    const struct {
        const char* name;
        std::function<void()> done; // to the sample, which is calculated and valued
        const char* year;           // of the plan that is printed
        QString valued, calculated; // what the pages say; empty: nothing
    } cases[] = {
        {"as it was made", [] {}, "2024", {}, {}},
        {"valued again", [this] { value(); }, "2024", {}, {}},
        {"a selection is valued", [this] { select(2), value(); }, "2024", "Planåret 2024, 7 av 40 bestånd.", {}},
        {"a valuation is stopped",
         [this] { says.cancelAfter(5), value(); },
         "2024",
         "Planåret 2024, 5 av 40 bestånd.",
         {}},
        {"a species has no price",
         [this] {
             for (ExchangeAssortment& assortment : exchange.species[1].assortments)
                 assortment.shares = {};
             settings.income = ValuationSettings::Income::Exchange, value();
         },
         "2024",
         "Planåret 2024. Avverkas utan pris: Gran.",
         {}},
        {"a selection is calculated",
         [this] { select(2), calculate(true); },
         "2024",
         {},
         "Siffrorna är från beräkningen av planen 2024, 7 av 40 bestånd."},
        {"a plan that was projected for a selection",
         [this] {
             plan().TableFAST.edit();
             plan().TableFAST.editRow<Fast>().EJFRAMSKRIVNA = 10;
             plan().TableFAST.post();
             value(), calculate(false);
         },
         "2024", "Planåret 2024, 40 av 50 bestånd.", "Siffrorna är från beräkningen av planen 2024, 40 av 50 bestånd."},
        {"a stand has changed",
         [this] {
             value(), calculate(false);
             change("1", "1", [](Avd& stand) { stand.VOLHA = 100; });
         },
         "2024", "Planåret 2024. Bestånd har ändrats sedan värderingen " + today + '.',
         "Siffrorna är från beräkningen av planen 2024. Bestånd har ändrats sedan beräkningen " + today + '.'},
        {"the property lies in another county",
         [this] {
             value(), calculate(false);
             plan().TableFAST.edit();
             plan().TableFAST.field(u"LANKOD").setInteger(25);
             plan().TableFAST.post();
         },
         "2024", "Planåret 2024. Fastighetens inställningar har ändrats sedan värderingen " + today + '.',
         "Siffrorna är från beräkningen av planen 2024. Fastighetens inställningar har ändrats sedan beräkningen " +
             today + '.'},
        {"another plan year",
         [this] {
             LongRun run("Framskrivning");
             SkrivFramFastighet(plan(), 5, false, run);
         },
         "2029", "Planåret 2024.", "Siffrorna är från beräkningen av planen 2024."},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        TearDown();
        SetUp();
        c.done();
        says.cancelAfter(-1);
        const TActProjPara project = plan().project();
        plan().StangAllaReg();

        const QString value = print("KVValue.rpt", c.year), development = print("MV Beståndsutveckling.rpt", c.year);
        EXPECT_EQ(value.contains("Planåret"), !c.valued.isEmpty());
        EXPECT_TRUE(value.contains(c.valued) && development.contains(c.valued)) << value.left(500).toStdString();
        EXPECT_EQ(value.contains("Fastighetens värde"), c.valued.isEmpty()) << "else it is a sum";
        EXPECT_TRUE(development.contains("2024") && !development.contains("2059")) << "its years are the valuation's";
        for (const char* report : {"", "KVBudget.rpt"}) {
            const QString page = print(report, c.year);
            EXPECT_EQ(page.contains("Siffrorna"), !c.calculated.isEmpty()) << report;
            EXPECT_TRUE(page.contains(c.calculated)) << report << page.left(500).toStdString();
        }

        UppdateDDF(PlanDir(), "RESULTAT", FastighetsFil("RESULTAT.btr", project));
        TForm1 viewer;
        const QString shown = viewer.findChild<Chart*>("DBChart1")->data().bottomTitle;
        EXPECT_TRUE(shown.startsWith("Siffrorna är från beräkningen av planen 2024"));
        EXPECT_TRUE(shown.contains(c.calculated)) << shown.toStdString();
    }
}

// Their sums are those of the stands that are on them.
TEST_F(FiguresOfAPlan, ListsOfASelectionSayHowManyStandsTheyHave) {
    ByggPrFilter(shownStands(plan()), plan());
    EXPECT_FALSE(print("Budget lista (LA4).rpt", "2024", true).contains("Urval"));
    select(2);
    ByggPrFilter(shownStands(plan()), plan());
    for (const char* report : {"Budget lista (LA4).rpt", "Beståndslista (LA4).rpt", "Enkel lista (LA4).rpt",
                               "Enkel lista (SA4).rpt", "Planerade åtgärder (LA4).rpt"}) {
        EXPECT_TRUE(print(report, "2024", true).contains("Urval: 7 av 40 bestånd")) << report;
        EXPECT_FALSE(print(report, "2024").contains("Urval")) << report;
    }
}

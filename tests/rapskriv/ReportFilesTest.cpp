// Every report file with the sample property and with an empty one, as a program prints them. To look at the pages, name
// a folder: GRANSYN_PAGES=/tmp/pages build/tests/test_rapskriv --gtest_filter='ReportFiles*'
#include "common/records/Avd.h"
#include "common/records/PlanRecords.h"
#include "platform/base/LongRun.h"
#include "platform/base/Messages.h"
#include "platform/base/Paths.h"
#include "platform/registers/RegisterWalk.h"
#include "platform/report/ReportOutput.h"
#include "plan/data/property/NewProperty.h"
#include "rapskriv/run/Locations.h"
#include "rapskriv/run/PrintRun.h"
#include "tests/support/TestSupport.h"

#include <QDir>
#include <gtest/gtest.h>

namespace {

struct Agreeing : ReportQuestions {
    bool valuation(ValuationParts& parts) override {
        parts.stands = true;
        return true;
    }
    bool history(HistoryChoice& choice) override {
        choice = {QDate(1990, 1, 1), QDate(2090, 1, 1), ~0u};
        return true;
    }
    bool sorting(const QStringList&, int&, Qt::SortOrder&) override { return true; }
};

class ReportFiles : public testing::Test {
protected:
    QString folder() const { return TestSupport::sourceFolder() + "/rapskriv/reports"; }
    QStringList files() const { return QDir(folder()).entryList({"*.rpt"}); }
    PrintChoices everything(const QString& report = {}) const {
        PrintChoices choices;
        choices.report = report;
        choices.summaries = {1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12};
        choices.pageNumbers = choices.date = choices.logo = choices.history = choices.bySpecies = true;
        choices.species = choices.stand;
        return choices;
    }
    void open(const QString& property, const QString& year) {
        TActProjPara project;
        project.programFolder = project.projectFolder = home->path();
        project.property = property, project.year = year;
        QString error;
        ASSERT_TRUE(words.open(project, &error)) << qUtf8Printable(error);
        words.logos.load(home->filePath("helpreg"), &error);
    }
    QStringList print(const PrintChoices& choices) {
        PrintRun run(words, folder(), choices, questions);
        const std::unique_ptr<PrintJob> job = run.prepare([](const QString&) {});
        QStringList pages;
        if (!job)
            return pages;
        LongRun progress("");
        job->layOut(progress);
        for (int page = 0; page < job->pages(); ++page)
            pages << job->text(page);
        if (const QString pictures = qEnvironmentVariable("GRANSYN_PAGES"); !pictures.isEmpty()) {
            QString error;
            const QString name = words.project().property + " " + (choices.report.isEmpty() ? "Mainp" : choices.report);
            EXPECT_TRUE(ReportOutput::savePdf(*job, pictures + "/" + name + ".pdf", &error)) << qUtf8Printable(error);
        }
        return pages;
    }

    std::unique_ptr<QTemporaryDir> home = TestSupport::copyOfInstallation();
    ScriptedMessages says;
    PlanWords words;
    Agreeing questions;
};

} // namespace

TEST_F(ReportFiles, allPrintWithAWholePropertyAndWithAnEmptyOne) {
    EXPECT_EQ(files().size(), 23);
    QString error;
    ASSERT_TRUE(PropertyMaker::create({.projectFolder = home->path(), .name = "Nygård", .year = 2025}, &error));
    for (const auto& [property, year] : {std::pair("Ekbacken", "2024"), std::pair("Nygård", "2025")}) {
        open(property, year);
        for (const QString& file : files()) {
            const QStringList pages = print(everything(file == "Mainp.rpt" ? QString() : file));
            EXPECT_GE(pages.size(), 1) << property << " " << qUtf8Printable(file);
            EXPECT_EQ(says.said(), QStringList()) << property << " " << qUtf8Printable(file);
            says.clear();
        }
    }
}

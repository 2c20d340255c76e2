// Every report file with the sample property and with an empty one, as a program prints them. To look at the pages,
// name a folder: GRANSYN_PAGES=/tmp/pages build/tests/test_rapskriv --gtest_filter='ReportFiles*'
#include "common/records/Avd.h"
#include "common/records/PlanRecords.h"
#include "common/records/ValuationRecords.h"
#include "maplib/store/KarFile.h"
#include "plan/data/property/MapKeys.h"
#include "plan/data/property/NewProperty.h"
#include "platform/base/Files.h"
#include "platform/base/Log.h"
#include "platform/base/LongRun.h"
#include "platform/base/Messages.h"
#include "platform/base/Paths.h"
#include "platform/registers/RegisterWalk.h"
#include "platform/report/Formulas.h"
#include "platform/report/ReportOutput.h"
#include "rapskriv/run/Locations.h"
#include "rapskriv/run/PrintRun.h"
#include "tests/support/TestSupport.h"

#include <QDir>
#include <QRegularExpression>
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
    QString folder() const { return folder_.isEmpty() ? TestSupport::sourceFolder() + "/rapskriv/reports" : folder_; }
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
            QDir().mkpath(pictures);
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
    QString folder_, error;
};

double sumOf(const QString& path, const RecordDefinition& definition,
             const std::function<double(QByteArrayView)>& value) {
    double sum = 0;
    for (RegisterWalk walk(path, definition); walk.next();)
        sum += value(walk.record());
    return sum;
}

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
            // Every table, formula and subreport that the program sets is there.
            for (const QString& line : traceLog().takeLines())
                EXPECT_FALSE(line.endsWith("--> 0") || line.endsWith("result: 0"))
                    << qUtf8Printable(file + ": " + line);
        }
    }
}

TEST_F(ReportFiles, sumsOnPaperAreThoseOfTheRegisters) {
    open("Ekbacken", "2024");
    const QString stands = home->filePath("Ekbacken/AV22024.btr"), results = home->filePath("Ekbacken/RESULTAT.btr");
    {
        Register reg;
        ASSERT_EQ(reg.open(stands, Avd::definition()), RegisterStatus::Ok);
        ASSERT_EQ(reg.first(), RegisterStatus::Ok);
        QByteArray twice = reg.record(); // thinned first, then felled
        reinterpret_cast<Avd*>(twice.data())->CUT[1] = 1, reinterpret_cast<Avd*>(twice.data())->UTGV[1] = 5000;
        ASSERT_EQ(reg.update(twice), RegisterStatus::Ok);
    }
    const double area = sumOf(stands, Avd::definition(), [](QByteArrayView record) {
        return rowOf<Avd>(record).AVDSKIKT.number() == 0 ? double(rowOf<Avd>(record).AREAL) : 0;
    });
    const double volume =
        sumOf(stands, Avd::definition(), [](QByteArrayView record) { return double(rowOf<Avd>(record).VOLTOT); });
    const QString list = print(everything("Beståndslista (LA4).rpt")).join("").replace(QChar(QChar::Nbsp), QChar(' '));
    EXPECT_TRUE(list.contains(printedNumber(area, 1))) << area;
    EXPECT_TRUE(list.contains(printedNumber(volume, 0).replace(QChar(QChar::Nbsp), QChar(' ')))) << volume;
    const double felled = sumOf(stands, Avd::definition(), [](QByteArrayView record) {
        const auto& planned = rowOf<Avd>(record).UTGV;
        return planned[0] + planned[1] + planned[2] + planned[3];
    });
    EXPECT_TRUE(list.contains(printedNumber(felled, 0).replace(QChar(QChar::Nbsp), QChar(' ')))) << felled;
    PrintChoices nature = everything("Beståndslista (LA4).rpt");
    nature.natureOnly = true;
    const double kept = sumOf(stands, Avd::definition(), [](QByteArrayView record) {
        const Avd& stand = rowOf<Avd>(record);
        return stand.MALKLASS >= 3 && stand.MALKLASS <= 4 && stand.AVDSKIKT.number() == 0 ? double(stand.AREAL) : 0;
    });
    EXPECT_TRUE(print(nature).join("").simplified().contains("Summa " + printedNumber(kept, 1))) << kept;
    nature.currentSelection = true; // which has no stands
    EXPECT_FALSE(print(nature).join("").simplified().contains("Summa " + printedNumber(kept, 1)));
    for (RegisterWalk walk(stands, Avd::definition()); walk.next();) {
        const QString number = walk.row<Avd>().AVDNR.text().trimmed();
        EXPECT_TRUE(list.contains(QRegularExpression("(?m)^ *" + number + "( |$)"))) << qUtf8Printable(number);
    }

    const double cut = sumOf(results, Resultat::definition(), [](QByteArrayView record) {
        return rowOf<Resultat>(record).TYPE == 30 ? double(rowOf<Resultat>(record).MEASUREM3) : 0;
    });
    const QString plan = print(everything()).join("").replace(QChar(QChar::Nbsp), QChar(' '));
    EXPECT_TRUE(plan.contains(printedNumber(cut, 0).replace(QChar(QChar::Nbsp), QChar(' ')))) << cut;
}

TEST_F(ReportFiles, holdTheMeasuresThatAreToBeDone) {
    open("Ekbacken", "2024");
    Register reg;
    ASSERT_EQ(reg.open(home->filePath("Ekbacken/AV22024.btr"), Avd::definition()), RegisterStatus::Ok);
    ASSERT_EQ(reg.first(), RegisterStatus::Ok);
    QByteArray record = reg.record();
    Avd& stand = *reinterpret_cast<Avd*>(record.data());
    const struct {
        char kind; // what TYP says
        short code, priority;
        float volume;
    } measures[] = {{'U', 5, 1, 1111}, {'G', 2, 0, 2222}, {'L', 1, 2, 3333}, {' ', 1, 3, 4444}};
    for (int slot = 0; slot < 4; ++slot) {
        const auto& [kind, code, priority, volume] = measures[slot];
        stand.TYP[slot].set(QString(QLatin1Char(kind)));
        stand.CUT[slot] = code, stand.PRI[slot] = priority, stand.UTGV[slot] = volume, stand.BUDGETATG[slot] = true;
    }
    ASSERT_EQ(reg.update(record), RegisterStatus::Ok);
    for (const char* report : {"Beståndslista (LA4).rpt", "Planerade åtgärder (LA4).rpt", "Budget lista (LA4).rpt"}) {
        const QString text = print(everything(report)).join("").replace(QChar(QChar::Nbsp), QChar(' '));
        EXPECT_TRUE(text.contains(QRegularExpression("2 ?222")) && text.contains(QRegularExpression("4 ?444")))
            << report;
        EXPECT_FALSE(text.contains(QRegularExpression("1 ?111|3 ?333"))) << report << ": done, and an alternative";
        EXPECT_TRUE(text.contains("Förfallen")) << report << ": without a priority";
    }
}

TEST_F(ReportFiles, metresOfDitchAreNoTimber) {
    open("Ekbacken", "2024");
    const QString history = home->filePath("Ekbacken/HISTORIK.btr");
    const double felled =
        sumOf(history, Historik::definition(), [](QByteArrayView record) { return rowOf<Historik>(record).VOLYM; });
    Register reg;
    ASSERT_EQ(reg.open(history, Historik::definition()), RegisterStatus::Ok);
    ASSERT_EQ(reg.first(), RegisterStatus::Ok);
    QByteArray ditch = reg.record();
    reinterpret_cast<Historik*>(ditch.data())->HISKOD = 30, reinterpret_cast<Historik*>(ditch.data())->ENHET = 3;
    reinterpret_cast<Historik*>(ditch.data())->VOLYM = 777;
    ASSERT_EQ(reg.insert(ditch), RegisterStatus::Ok);
    QString text;
    for (const char* report : {"Beståndslista (LA4).rpt", "Historik.rpt"}) {
        text = print(everything(report)).join("").replace(QChar(QChar::Nbsp), QChar(' '));
        EXPECT_TRUE(text.contains(QRegularExpression("777 m(?!³)"))) << report;
    }
    EXPECT_TRUE(text.contains(printedNumber(felled, 0).replace(QChar(QChar::Nbsp), QChar(' ')))) << felled;
}

TEST_F(ReportFiles, sayWhatPeopleLookForAndNothingInternal) {
    open("Ekbacken", "2024");
    Register values;
    ASSERT_EQ(values.open(home->filePath("Ekbacken/resvarde.btr"), Resvarde::definition()), RegisterStatus::Ok);
    QByteArray finding = Resvarde::definition().emptyRecord();
    reinterpret_cast<Resvarde*>(finding.data())->TYP = 2;
    reinterpret_cast<Resvarde*>(finding.data())->LABEL1.set(u"     2            17 0 0");
    reinterpret_cast<Resvarde*>(finding.data())->RESESERV.set(u"Har inget värde");
    ASSERT_EQ(values.insert(finding), RegisterStatus::Ok);
    const struct {
        const char *report, *there, *notThere;
    } cases[] = {{"Beståndslista (LA4).rpt", "Åkermark", ""},  // where no forest grows
                 {"KVValue.rpt", "2024–25", "Inget att visa"}, // growth is the sum of a period
                 {"KVValue.rpt", "2:17 Har inget värde", ""},  // why a stand is missing
                 {"MV Beståndsutveckling.rpt", "2034–38", "Diameter"},
                 {"Skötselmall.rpt", "Slutavverkning", " 501 "}}; // an age that no stand has
    for (const auto& [report, there, notThere] : cases) {
        const QString text = print(everything(report)).join("").simplified();
        EXPECT_TRUE(text.contains(there)) << report;
        EXPECT_TRUE(!*notThere || !text.contains(notThere)) << report;
    }
}

TEST_F(ReportFiles, theCoversMapFollowsTheSheets) {
    CoverMap map;
    const TActProjPara project{
        .programFolder = home->path(), .projectFolder = home->path(), .property = "Ekbacken", .year = "2024"};
    const QSizeF paper(40, 30);
    const QImage first = map.draw(project, paper);
    ASSERT_FALSE(first.isNull());
    EXPECT_EQ(map.draw(project, paper).cacheKey(), first.cacheKey());

    // All stands but one lose their areas: the picture shows that one, larger.
    const QString sheet = home->filePath("Ekbacken/Ekba0101.KAR");
    MapContents contents;
    const QByteArray before = *Files::readAll(sheet);
    ByteReader old(before);
    ASSERT_TRUE(KarFile::read(old, contents, error));
    bool kept = false;
    for (auto& areas : contents.areas)
        std::erase_if(areas, [&](const Area& area) {
            return !area.attributes.empty() && MapKeys::isStand(area.attributes.front()) && std::exchange(kept, true);
        });
    ByteWriter changed;
    KarFile::write(changed, contents);
    ASSERT_TRUE(Files::writeAll(sheet, changed.data()));
    const QImage second = map.draw(project, paper);
    const auto colours = [](const QImage& picture) { // of the ground that stands cover
        int count = 0;
        for (int y = 0; y < picture.height(); ++y)
            for (int x = 0; x < picture.width(); ++x)
                count += qGray(picture.pixel(x, y)) < 220;
        return count / double(picture.width() * picture.height());
    };
    EXPECT_GT(colours(second), 0.3);

    // A legend beside it is there as a whole.
    const auto isStand = [](const Area& area) {
        return !area.attributes.empty() && MapKeys::isStand(area.attributes.front());
    };
    for (const auto& areas : contents.areas)
        if (const auto stand = std::ranges::find_if(areas, isStand); stand != areas.end()) {
            const Box box = stand->box();
            contents.lines[2] = {Line({{box.x1 + 1, box.y0}, {box.x1 + 5 * (box.x1 - box.x0), box.y0}})};
        }
    KarFile::write(changed = {}, contents);
    ASSERT_TRUE(Files::writeAll(sheet, changed.data()));
    const QImage third = map.draw(project, paper);
    EXPECT_GT(third.width() * second.height(), 2 * second.width() * third.height());
}

TEST_F(ReportFiles, aColumnAddedWithATextEditorIsPrinted) {
    open("Ekbacken", "2024");
    folder_ = home->filePath("reports");
    const QString file = folder_ + "/Ägoslagslista.rpt";
    QByteArray text = *Files::readAll(file);
    const QByteArray last = "LANDUSE.VARDEHA</cell>";
    ASSERT_TRUE(text.contains(last));
    Files::writeAll(file, text.replace(last, last + "<cell w=\"20\" head=\"Dubbelt\">LANDUSE.VARDEHA * 2</cell>"));
    const QString page = print(everything("Ägoslagslista.rpt")).join("").replace(QChar(QChar::Nbsp), QChar(' '));
    EXPECT_TRUE(page.contains("Dubbelt"));
    EXPECT_TRUE(page.contains("240 000")); // farmland
}

TEST_F(ReportFiles, aRowHasItsFiguresUnderTheirHeads) {
    open("Ekbacken", "2024");
    const std::pair<const char*, const char*> rows[] = {
        {"Enkel lista (LA4).rpt", "1 7,3 92 S2 G26 PG 375 2 738 Gran 65, Tall 25, Björk 10 28 23 34 570"},
        {"Beståndslista (LA4).rpt", "1 7,3 92 S2 G26 PG 375 2 738 Gran 65, Tall 25, Björk 10 28 23 34 570"},
        {"Planerade åtgärder (LA4).rpt", "1:3 9,2 Gran 75, Björk 15, Tall 10 1 794 Gallring 28 502"},
        {"Budget lista (LA4).rpt", "1:7 5,0 Röjning Omg. 22 050 -22 050"},
        {"KVBudget.rpt", "Plantering 1 4,9 -44 100"},
        {"Historik.rpt", "2011-08-26 1:17 Gallring 7,8 560"},
        {"", "Produktiv skogsmark 29 141,5 79 24 338 172 982"}}; // the plan itself
    for (const auto& [report, row] : rows) {
        const QString text = print(everything(report)).join("").replace(QChar(QChar::Nbsp), QChar(' ')).simplified();
        EXPECT_TRUE(text.contains(row)) << report;
    }
}

// Small registers, report files as people write them, and what then stands on the pages.
#include "common/records/Avd.h"
#include "common/records/PlanRecords.h"
#include "common/records/Records.h"
#include "platform/base/Files.h"
#include "platform/base/LongRun.h"
#include "platform/base/Messages.h"
#include "platform/registers/RecordManager.h"
#include "platform/report/PrintJob.h"
#include "platform/report/ReportOutput.h"
#include "tests/support/FullDisk.h"
#include "tests/support/TestSupport.h"

#include <QFile>
#include <QProcess>
#include <gtest/gtest.h>

namespace {

struct Host : ReportHost {
    const RecordDefinition* definition(const QString& table) const override { return Records::find(table); }
    void prepare(Table&) override {}
    Expression word(const QString&, TParameterList*, const RecordOf&) override { return nullptr; }
    QImage picture(const QString&, const QSizeF&) override { return {}; }
    QString registerFile(const QString&) const override { return {}; }
    std::optional<std::vector<QByteArray>> records(const QString&) const override { return {}; }
};

testing::AssertionResult holds(const QString& text, const QString& part) {
    return text.contains(part)
               ? testing::AssertionSuccess()
               : testing::AssertionFailure() << qUtf8Printable(part) << " is not in " << qUtf8Printable(text);
}

class ReportTest : public testing::Test {
protected:
    QString file(const QString& name) const { return home->filePath(name); }

    // Stands 1 to `count` in parcels of forty, each of 7.3 hectares.
    QString stands(int count) {
        const QString path = file("avd.btr");
        EXPECT_EQ(Register::create(path, Avd::definition(), true), RegisterStatus::Ok);
        Register reg;
        EXPECT_EQ(reg.open(path, Avd::definition()), RegisterStatus::Ok);
        RegisterTransaction all(reg);
        for (int i = 1; i <= count; ++i) {
            QByteArray record = Avd::definition().emptyRecord();
            Avd& stand = *reinterpret_cast<Avd*>(record.data());
            stand.SKIFTE.set(QString::number(1 + (i - 1) / 40)), stand.AVDNR.set(QString::number(i));
            stand.AREAL = 7.3f, stand.ALDER = qint16(count - i);
            EXPECT_EQ(reg.insert(record), RegisterStatus::Ok);
        }
        EXPECT_EQ(all.commit(), RegisterStatus::Ok);
        return path;
    }
    std::unique_ptr<PrintJob> open(const QString& text) {
        EXPECT_TRUE(Files::writeAll(file("lista.rpt"), text.toUtf8()));
        return PrintJob::open(file("lista.rpt"), host, &error);
    }
    QStringList pages(PrintJob& job) {
        LongRun run("");
        QStringList texts;
        for (int page = 0, count = job.layOut(run); page < count; ++page)
            texts << job.text(page);
        return texts;
    }

    std::unique_ptr<QTemporaryDir> home = TestSupport::scratchHome();
    Host host;
    QString error;
};

const QString list = R"(<report title="Bestånd">
  <table n="0" name="AVD"/>
  <sort by="AVD.SKIFTE"/> <sort by="AVD.AVDNR"/> <sort by="AVD.ALDER"/>
  <section kind="group" by="AVD.SKIFTE"><cell w="40">'Skifte ' + AVD.SKIFTE</cell></section>
  <section n="9" kind="detail">
    <cell w="20" head="Bestånd">'b' + AVD.AVDNR</cell>
    <cell w="20" head="Areal" unit="ha" align="right" sum="yes">AVD.AREAL</cell>
  </section>
  <section><cell w="40">'x' + AVD.AVDNR</cell></section>
  <section kind="groupfoot" by="AVD.SKIFTE" sums="Summa"/>
  <section n="3" kind="foot" sums="Hela"/>
  <section kind="empty"><text w="50">Inga bestånd</text></section>
  <section kind="pagefoot"><cell w="40">'Sida ' + STRING(SIDA) + ' av ' + STRING(SIDOR)</cell></section>
</report>)";

} // namespace

TEST_F(ReportTest, aListGoesOnUnderItsHeadsAndAddsUp) {
    const auto job = open(list);
    ASSERT_TRUE(job) << qUtf8Printable(error);
    EXPECT_TRUE(job->locate(0, stands(120)));
    const QStringList texts = pages(*job);
    ASSERT_EQ(texts.size(), 5);
    QStringList printed;
    for (int page = 0; page < 5; ++page) {
        EXPECT_EQ(texts[page].count("Bestånd"), 1);
        EXPECT_TRUE(holds(texts[page], "Skifte")) << "a parcel that goes on is named again";
        EXPECT_TRUE(holds(texts[page], QStringLiteral("Sida %1 av 5").arg(page + 1)));
        for (const QString& word : texts[page].simplified().split(' '))
            if (word.startsWith('b')) {
                printed << word;
                EXPECT_TRUE(holds(texts[page], 'x' + word.mid(1))); // a row is never torn
            }
    }
    ASSERT_EQ(printed.size(), 120);
    EXPECT_EQ(printed.last(), "b120");
    EXPECT_EQ(texts.join("").count("292,0"), 3); // forty stands
    EXPECT_TRUE(holds(texts[4].simplified(), "Hela 876,0"));
}

TEST_F(ReportTest, whatIsNotPrintedCountsInNoSum) {
    const auto job = open(R"(<report><table n="0" name="AVD"/>
        <section if="AVD.ALDER &gt; 1"><cell w="30" head="Areal" sum="yes">AVD.AREAL</cell></section>
        <section if="AVD.ALDER = 3"><cell w="30" sum="yes">AVD.ALDER * 100</cell></section>
        <section kind="foot" sums="Summa"/>
        <section kind="foot"><cell w="30">'rader ' + STRING(ANTAL) + ', år ' + FORMAT(SUMMA(AVD.ALDER); 0)</cell></section>
        </report>)");
    ASSERT_TRUE(job) << qUtf8Printable(error);
    job->locate(0, stands(4)); // 3, 2, 1 and 0 years old
    const QString text = pages(*job).join("").simplified();
    EXPECT_TRUE(holds(text, "314,6")) << "2 times 7,3 and 300, which stands in the same column";
    EXPECT_TRUE(holds(text, "rader 2, år 5"));
}

TEST_F(ReportTest, sumsInPlaceOfRowsHaveTheirHeadsOnEachPage) {
    const auto job = open(R"(<report><table n="0" name="AVD"/><sort by="AVD.ALDER"/>
        <section kind="groupfoot" by="AVD.ALDER"><cell w="30" head="Summan">SUMMA(AVD.AREAL)</cell></section>
        </report>)");
    ASSERT_TRUE(job) << qUtf8Printable(error);
    job->locate(0, stands(100));
    const QStringList texts = pages(*job);
    EXPECT_GT(texts.size(), 1);
    EXPECT_EQ(texts.join("").count("Summan"), texts.size());
    EXPECT_EQ(texts.join("").count("7,3"), 100);
}

TEST_F(ReportTest, aTextLongerThanAPageGoesOnOnTheNext) {
    const auto job = open(R"(<report><formula name="Words">''</formula>
        <section><richtext x="0" w="180">WORDS</richtext></section></report>)");
    ASSERT_TRUE(job) << qUtf8Printable(error);
    QString words;
    for (int i = 1; i <= 200; ++i)
        words += QStringLiteral("rad %1\\par ").arg(i);
    EXPECT_TRUE(job->setFormula("Words", "{\\rtf1\\ansi " + words + "}"));
    const QStringList texts = pages(*job);
    EXPECT_EQ(texts.size(), 3);
    const QStringList all = texts.join(" ").simplified().split(" rad ");
    EXPECT_EQ(all.size(), 200);
    EXPECT_EQ(all.last(), "200");
}

TEST_F(ReportTest, wordsStayWholeAndTextsInTheirColumns) {
    const auto job = open(R"(<report><table n="0" name="AVD"/>
        <section>
          <cell w="12" head="Grundyta">AVD.ALDER</cell>
          <cell w="20" align="right">'Lång text som inte får plats'</cell>
          <cell w="5" align="right">'123 456 789'</cell>
        </section></report>)");
    ASSERT_TRUE(job) << qUtf8Printable(error);
    job->locate(0, stands(2));
    const QString text = pages(*job).join("");
    EXPECT_TRUE(holds(text, "Grundyta"));
    EXPECT_TRUE(holds(text, "Lång"));
    EXPECT_TRUE(holds(text, "…"));
    EXPECT_TRUE(holds(text, "123 456 789"));
}

TEST_F(ReportTest, groupsHoldOnlyWhileTheRowsAreSortedByThem) {
    const auto job = open(list);
    ASSERT_TRUE(job) << qUtf8Printable(error);
    job->locate(0, stands(60));
    EXPECT_EQ(job->sortFields(), QStringList({"Skifte", "Bestånd", "Ålder"}));
    job->sortBy(2, Qt::AscendingOrder);
    const QString text = pages(*job).join("");
    EXPECT_LT(text.indexOf("b60"), text.indexOf("b59"));
    EXPECT_FALSE(text.contains("Skifte"));
}

TEST_F(ReportTest, aRowWithoutPartnerStaysUntilItIsSelectedAway) {
    const auto job = open(QString(list).replace("<sort by=\"AVD.SKIFTE\"/>",
                                                "<table n=\"1\" name=\"OMNUMRERING\" join=\"AVD\" fields=\"10\"/>"));
    ASSERT_TRUE(job) << qUtf8Printable(error);
    job->locate(0, stands(3));
    ASSERT_EQ(Register::create(file("filter.btr"), Omnumrering::definition()), RegisterStatus::Ok);
    Register filter;
    ASSERT_EQ(filter.open(file("filter.btr"), Omnumrering::definition()), RegisterStatus::Ok);
    QByteArray record = Omnumrering::definition().emptyRecord();
    reinterpret_cast<Omnumrering*>(record.data())->SKIFTE1.set(u"1");
    reinterpret_cast<Omnumrering*>(record.data())->AVDNR1.set(u"2");
    ASSERT_EQ(filter.insert(record), RegisterStatus::Ok);
    job->locate(1, file("filter.btr"));
    EXPECT_TRUE(holds(pages(*job).join(""), "b3"));

    EXPECT_TRUE(job->select("{OMNUMRERING.AVDNR1} > \"             0\" and {AVD.ALDER} in 1 to 4"));
    const QString text = pages(*job).join("");
    EXPECT_TRUE(holds(text, "b2"));
    EXPECT_FALSE(text.contains("b1") || text.contains("b3"));
    for (const char* wrong : {"{AVD.NAMN} = 1", "AVD.ALDER = 1", "{AVD.ALDER} = 1 and", "{AVD.ALDER} = 1 or 1"})
        EXPECT_FALSE(job->select(wrong)) << wrong;
    EXPECT_TRUE(job->select("{AVD.ALDER} > 500"));
    EXPECT_TRUE(holds(pages(*job).join(""), "Inga bestånd"));
}

TEST_F(ReportTest, faultsAreToldWithFileAndLine) {
    const struct {
        QString from, to, expected;
    } cases[] = {{"AVD.AREAL", "AVD.AREA", "lista.rpt, rad 7: fältet AVD.AREA finns inte"},
                 {"'b' +", "'b +", "lista.rpt, rad 6: formeln"},
                 {"kind=\"detail\"", "kin=\"detail\"", "lista.rpt, rad 5: <section> har inget \"kin\""},
                 {"name=\"AVD\"", "name=\"ABC\"", "lista.rpt, rad 2: registret ABC finns inte"},
                 {"SIDOR", "SUMMA(AVD.ALDER)", "lista.rpt, rad 13: formeln"},
                 {"</report>", "", "lista.rpt, rad 13: filen är skadad eller avklippt"}};
    for (const auto& [from, to, expected] : cases) {
        QString text = list;
        EXPECT_FALSE(open(text.replace(from, to)));
        EXPECT_TRUE(holds(error, expected));
    }
    EXPECT_FALSE(PrintJob::open(file("finns inte.rpt"), host, &error));
    EXPECT_TRUE(holds(error, "finns inte.rpt"));
}

TEST_F(ReportTest, aPdfHoldsThePagesOrDoesNotExist) {
    const auto job = open(list);
    ASSERT_TRUE(job) << qUtf8Printable(error);
    job->locate(0, stands(120));
    pages(*job);
    ASSERT_TRUE(ReportOutput::savePdf(*job, file("lista.pdf"), &error)) << qUtf8Printable(error);
    QProcess reader;
    reader.start("pdftotext", {"-layout", file("lista.pdf"), "-"});
    ASSERT_TRUE(reader.waitForFinished());
    const QString text = QString::fromUtf8(reader.readAllStandardOutput());
    EXPECT_EQ(text.count('\f'), 5);
    EXPECT_TRUE(holds(text, "b120"));
    EXPECT_TRUE(holds(text, "Bestånd"));

    ASSERT_TRUE(ReportOutput::savePdf(*job, file("delar.pdf"), &error, {2, 3}));
    reader.start("pdftotext", {"-layout", file("delar.pdf"), "-"});
    ASSERT_TRUE(reader.waitForFinished());
    const QString part = QString::fromUtf8(reader.readAllStandardOutput());
    EXPECT_EQ(part.count('\f'), 2);
    EXPECT_TRUE(part.contains("Sida 2 av 5") && part.contains("Sida 3 av 5"));

    const FullDisk full(2000);
    EXPECT_FALSE(ReportOutput::savePdf(*job, file("full.pdf"), &error));
    EXPECT_FALSE(QFile::exists(file("full.pdf")));
}

#include "plan/stands/runs/Projection.h"
#include "plan/stands/runs/PriorityChange.h"

#include "common/Provenance.h"
#include "plan/data/property/Calculation.h"
#include "plan/data/property/Stands.h"
#include "platform/base/Files.h"
#include "platform/base/LongRun.h"
#include "platform/base/Settings.h"
#include "tests/plan/runs/Ekbacken.h"

#include <QCheckBox>
#include <QLabel>
#include <QPushButton>
#include <QSpinBox>

class ProjectionTest : public Ekbacken {
protected:
    bool project(int years) {
        LongRun run("Framskrivning");
        return SkrivFramFastighet(plan(), years, false, run);
    }
    // YEAR and FRAMSKRIVDATE of all plan years.
    QString years() {
        QStringList rows;
        for (RegisterWalk walk(plan().TableFAST); walk.next();)
            rows << QStringLiteral("%1 %2")
                        .arg(walk.row<Fast>().YEAR)
                        .arg(walk.row<Fast>().FRAMSKRIVDATE.date().toString(Qt::ISODate));
        return rows.join(", ");
    }
    void setDate(const QDate& date) {
        plan().TableFAST.edit();
        plan().TableFAST.field(u"FRAMSKRIVDATE").setDate(date);
        plan().TableFAST.post();
    }
};

TEST_F(ProjectionTest, TheNewYearHasItsOwnStandsAndPropertyRow) {
    setDate({2024, 2, 29});
    const auto before = Files::readAll(file("AV22024.btr"));
    const int age = stands().field(u"ALDER").asInteger();
    EXPECT_TRUE(project(5));
    EXPECT_TRUE(Files::readAll(file("AV22024.btr")) == before);
    EXPECT_EQ(years(), "2024 2024-02-29, 2029 2029-02-28");
    EXPECT_EQ(+property().ANTALAVD, 0);
    {
        RegisterWalk projected(file("AV22029.btr"), Avd::definition());
        ASSERT_TRUE(projected.next());
        EXPECT_EQ(projected.row<Avd>().ALDER, age + 5);
        int count = 1;
        while (projected.next())
            ++count;
        EXPECT_EQ(count, plan().AvdAntal());
    }
    {
        Register sold;
        ASSERT_EQ(sold.open(plan().TableFAST.path(), Fast::definition()), RegisterStatus::Ok);
        ASSERT_EQ(sold.equal(0, {2029}), RegisterStatus::Ok);
        QByteArray row = sold.record();
        reinterpret_cast<Fast*>(row.data())->AGARE.set(u"Köparen");
        ASSERT_EQ(sold.update(row), RegisterStatus::Ok);
    }
    EXPECT_TRUE(project(5)); // once more: the year is replaced, not doubled
    EXPECT_EQ(years(), "2024 2024-02-29, 2029 2029-02-28");
    RegisterWalk owners(plan().TableFAST);
    ASSERT_TRUE(owners.find({2029}));
    EXPECT_EQ(owners.row<Fast>().AGARE.text(), "Köparen");
}

TEST_F(ProjectionTest, APlanIsNotOfALaterYearThanItsOwn) {
    setDate({});
    for (const auto& [surveyed, from] :
         {std::pair{QDate(2023, 9, 3), QDate(2023, 9, 3)}, {QDate(2026, 12, 26), QDate(2024, 1, 1)}}) {
        plan().TableFAST.edit();
        plan().TableFAST.field(u"INDELDATE").setDate(surveyed);
        plan().TableFAST.post();
        EXPECT_EQ(FramskrivenTill(plan(), 0), from);
    }
}

TEST_F(ProjectionTest, AProjectedSelectionIsNotTheWholeForest) {
    stands().setFilter([](QByteArrayView record) { return rowOf<Avd>(record).SKIFTE.number() == 2; });
    stands().setFiltered(true);
    const QString part = QStringLiteral("%1 av %2 bestånd").arg(AntalBestand(plan())).arg(plan().AvdAntal());
    ASSERT_TRUE(project(5));
    ASSERT_TRUE(plan().OppnaAllaReg(home->path(), "Ekbacken", "2029"));
    LongRun run("Beräkning");
    EXPECT_TRUE(BeraknaFastighet(plan(), false, run).complete);
    EXPECT_EQ(Provenance::ofCalculation(file("")).coverage(), part);
}

TEST_F(ProjectionTest, TheNewYearHasWhatAnotherProgramHasJustStored) {
    Register other;
    ASSERT_EQ(other.open(plan().TableFAST.path(), Fast::definition()), RegisterStatus::Ok);
    ASSERT_EQ(other.first(), RegisterStatus::Ok);
    QByteArray row = other.record();
    reinterpret_cast<Fast*>(row.data())->AGARE.set(u"Ny ägare");
    ASSERT_EQ(other.update(row), RegisterStatus::Ok);
    EXPECT_TRUE(project(5));
    for (RegisterWalk walk(plan().TableFAST); walk.next();)
        EXPECT_EQ(walk.row<Fast>().AGARE.text(), "Ny ägare") << +walk.row<Fast>().YEAR;
}

TEST_F(ProjectionTest, AStoppedProjectionLeavesNothing) {
    const QString before = years();
    says.cancelAfter(3);
    EXPECT_FALSE(project(5));
    EXPECT_EQ(years(), before);
    EXPECT_EQ(QDir(home->filePath("Ekbacken")).entryList({"AV2*"}), QStringList{"AV22024.btr"});
    ASSERT_TRUE(Files::makeFolder(file("AV22029.btr/in the way")));
    says.cancelAfter(1000);
    EXPECT_THROW(project(5), RegisterError);
    EXPECT_EQ(years(), before);
    EXPECT_FALSE(QFile::exists(file("AV22029.TMP")));
}

TEST_F(ProjectionTest, TheWindowSaysHowFarAndAsksBeforeAYearIsReplaced) {
    setDate({2024, 5, 17});
    Files::writeAll(file("AV22026.btr"), "old");
    says.answer(Answer::No);
    inWindow([&](QDialog& window) {
        window.findChild<QSpinBox*>("EditAntyear")->setValue(2);
        EXPECT_EQ(window.findChild<QLabel*>("EditTodate")->text(), "2026-05-17");
        window.findChild<QPushButton*>()->click(); // OK
    });
    EXPECT_EQ(VisaFramskrivning(), 0);
    EXPECT_EQ(says.last(), "Ask: 2026 finns redan. Vill du skriva över?");
    EXPECT_TRUE(Files::readAll(file("AV22026.btr")) == QByteArray("old"));

    stands().setFilter([](QByteArrayView record) { return rowOf<Avd>(record).SKIFTE.number() == 2; });
    stands().setFiltered(true);
    inWindow([&](QDialog& window) {
        EXPECT_TRUE(window.findChild<QLabel*>("LabelUrval")->text().contains("bara 7 av 40"));
        window.findChild<QPushButton*>()->click();
    });
    EXPECT_EQ(VisaFramskrivning(), 2025);
}

// ---- priorities ----------------------------------------------------------------------------------------------------

TEST(PriorityTableTest, OldPrioritiesGetTheirPlaceInTheNewScale) {
    const auto home = TestSupport::scratchHome();
    const struct {
        bool fromYears;
        std::vector<int> from, to;
    } cases[] = {{false, {-2, 0, 1, 2, 3, 5}, {-2, 0, 1, 4, 8, 11}}, {true, {0, 1, 3, 7, 10, 12}, {0, 1, 1, 2, 3, 4}}};
    for (const auto& [fromYears, from, to] : cases) {
        const PriorityTable table(fromYears);
        for (size_t i = 0; i < from.size(); ++i)
            EXPECT_EQ(table.translate(from[i]), to[i]) << fromYears << " " << from[i];
    }
}

TEST_F(ProjectionTest, AllStandsChangeScaleAlsoThoseThatASelectionHides) {
    const QString before = column("PRI1");
    stands().setFilter([](QByteArrayView record) { return rowOf<Avd>(record).SKIFTE.number() == 2; });
    stands().setFiltered(true);
    says.cancelAfter(2);
    inWindow([&](QDialog& window) { window.findChild<QPushButton*>("btnGo")->click(); });
    EXPECT_FALSE(VisaBytePrioritet(false));
    EXPECT_EQ(column("PRI1"), before);
    says.cancelAfter(1000);
    inWindow([&](QDialog& window) {
        window.findChild<QSpinBox*>("ed32")->setValue(5);
        window.findChild<QPushButton*>("btnGo")->click();
    });
    EXPECT_TRUE(VisaBytePrioritet(false));
    QString wanted = before;
    EXPECT_EQ(column("PRI1"), wanted.replace("2", "5").replace("3", "8"));
    EXPECT_EQ(PriorityTable(false).values, (std::vector<int>{1, 5, 8})); // offered again next time
}

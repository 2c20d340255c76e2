#include "plan/data/property/Calculation.h"

#include "common/records/PlanRecords.h"
#include "plan/data/property/Stands.h"
#include "plan/stands/runs/Berek.h"
#include "platform/base/Files.h"
#include "platform/base/LongRun.h"
#include "platform/widgets/TableGrid.h"

#include "tests/plan/runs/Ekbacken.h"

#include <QCheckBox>
#include <QComboBox>
#include <QLabel>
#include <QPushButton>
#include <QTabWidget>

class CalculationTest : public Ekbacken {
protected:
    CalculationOutcome calculate(bool selection = false) {
        LongRun run("Beräkning");
        return BeraknaFastighet(plan(), selection, run);
    }
    QByteArray bytes(const QString& name) { return Files::readAll(file(name)).value_or("none"); }
    int resultStands() { // on forest land
        RegisterWalk walk(file("RESULTAT.btr"), Resultat::definition());
        return walk.next() ? int(walk.row<Resultat>().NUMBEROFSTAND) : -1;
    }
};

TEST_F(CalculationTest, AWholeRunStoresTotalsAndThePropertysKeys) {
    const QString changed = column("SENASTDATUM");
    const qint64 before = stands().position();
    EXPECT_TRUE(calculate().complete);
    EXPECT_TRUE(property().CALCOK);
    EXPECT_EQ(property().BEREKDATE.date(), QDate::currentDate());
    EXPECT_EQ(+property().MULTIPLAN, 1);
    EXPECT_EQ(bytes("FASTID.LST"), "\"0\",\"1\",\"0\"\r\n");
    EXPECT_EQ(bytes("fastig.inf"), "Ekbacken ; Ekbacken 1:4\r\n");
    EXPECT_EQ(column("SENASTDATUM"), changed); // nobody has changed a stand
    EXPECT_EQ(stands().position(), before);
    EXPECT_FALSE(QFile::exists(file("RESULTAT.btr~OLD")));
}

// Deviating parts and small deductions come off the stand, and off layers that cover it.
TEST_F(CalculationTest, AreasOfAStandItsLayersAndItsPartsFollowEachOther) {
    const auto add = [&](const char* number, const char* layer, float area) {
        ASSERT_TRUE(InfogaAvd({"9", number, "0", layer}, plan()));
        stands().edit();
        stands().editRow<Avd>().AREAL = area;
        if (QString(layer) == "1")
            stands().editRow<Avd>().SAMAREALHUVUDAVD = true;
        if (QString(layer) == "0") {
            stands().editRow<Avd>().HAPROC[0] = true; // 5 % of 10 ha
            stands().editRow<Avd>().AREALAVDRAGHAPROC[0] = 5;
        }
        stands().post();
    };
    add("1", "0", 10);
    add("1", "1", 3);
    add("1", "3", 1.2F);
    add("1", "4", 0.8F);
    add("2", "3", 4); // a part whose stand is missing
    add("3", "0", 5);
    const auto area = [&](const char* number, const char* layer, const char* field) {
        EXPECT_TRUE(LocateAvd({"9", number, "0", layer}, plan()));
        return stands().field(QString(field)).asFloat();
    };
    calculate();
    EXPECT_FLOAT_EQ(area("1", "0", "AREALAVDRAG"), 2);
    EXPECT_FLOAT_EQ(area("1", "1", "AREAL"), 7.5);
    EXPECT_FLOAT_EQ(area("1", "0", "AREAL"), 10);
    EXPECT_FLOAT_EQ(area("3", "0", "AREALAVDRAG"), 0);
}

TEST_F(CalculationTest, AStoppedRunLeavesTheStandsAndSaysThatThePropertyIsNotCalculated) {
    calculate();
    QFile::remove(file("FASTID.LST"));
    ASSERT_TRUE(LocateAvd({"2", "7"}, plan()));
    stands().edit();
    stands().editRow<Avd>().BEREKVOLHA = 1; // a new calculation would change it
    stands().post();
    const QString volumes = column("BEREKVOLHA");
    says.cancelAfter(1);
    EXPECT_FALSE(calculate().complete);
    EXPECT_EQ(column("BEREKVOLHA"), volumes);
    EXPECT_FALSE(property().CALCOK);
    EXPECT_EQ(+property().MULTIPLAN, 1);
    EXPECT_FALSE(QFile::exists(file("FASTID.LST")));
    EXPECT_LE(resultStands(), 1);
}

TEST_F(CalculationTest, AFailureLeavesEverythingAsItWas) {
    calculate();
    const QByteArray results = bytes("RESULTAT.btr");
    const QString volumes = column("BEREKVOLHA");
    stands().first();
    stands().edit();
    stands().field(u"AVDSKIKT").setText(u"A");
    stands().post();
    EXPECT_THROW(calculate(), RegisterError);
    EXPECT_TRUE(bytes("RESULTAT.btr") == results);
    EXPECT_EQ(column("BEREKVOLHA"), volumes);
    EXPECT_TRUE(property().CALCOK);
}

TEST_F(CalculationTest, WhatAnotherProgramStoresInThePropertyMeanwhileStays) {
    Register other;
    ASSERT_EQ(other.open(plan().TableFAST.path(), Fast::definition()), RegisterStatus::Ok);
    ASSERT_EQ(other.first(), RegisterStatus::Ok);
    QByteArray row = other.record();
    reinterpret_cast<Fast*>(row.data())->AGARE.set(u"Ny ägare");
    ASSERT_EQ(other.update(row), RegisterStatus::Ok); // after the table has read it
    EXPECT_TRUE(calculate().complete);
    EXPECT_EQ(property().AGARE.text(), "Ny ägare");
    EXPECT_TRUE(property().CALCOK);
}

TEST_F(CalculationTest, ASelectionIsCalculatedWithoutTouchingAreasOrKeys) {
    stands().setFilter([](QByteArrayView record) { return rowOf<Avd>(record).SKIFTE.number() == 2; });
    stands().setFiltered(true);
    const QString areas = column("AREALAVDRAG");
    QFile::remove(file("FASTID.LST"));
    EXPECT_TRUE(calculate(true).complete);
    EXPECT_TRUE(property().FILTERON);
    EXPECT_LT(+property().ANTALAVD, 20);
    EXPECT_EQ(column("AREALAVDRAG"), areas);
    EXPECT_FALSE(QFile::exists(file("FASTID.LST")));
}

TEST_F(CalculationTest, TheWindowCalculatesAndShowsWhatCameOfIt) {
    inWindow([&](QDialog& window) {
        auto* ok = window.findChild<QPushButton*>("ButtonOk");
        EXPECT_FALSE(ok->isEnabled());
        window.findChild<QCheckBox*>("DBCheckBoxFellog")->click();
        window.findChild<QPushButton*>("ButtonBerakna")->click();
        EXPECT_TRUE(ok->isEnabled());
        EXPECT_EQ(window.findChild<QLabel*>("LabelVattenareal")->text(), "12,2");
        window.findChild<QTabWidget*>("PageControl1")->setCurrentIndex(1);
        auto* choice = window.findChild<QComboBox*>("ComboBox2");
        EXPECT_TRUE(choice->isVisible());
        const QAbstractItemModel& rows = *window.findChild<TableGrid*>("DBGridResultat")->model();
        choice->setCurrentIndex(choice->findText("Målklasser"));
        EXPECT_EQ(rows.rowCount(), 4);
        EXPECT_EQ(rows.index(0, 0).data().toString(), "PG");
        choice->setCurrentIndex(choice->findText("Avverkning"));
        EXPECT_EQ(rows.index(0, 0).data().toString(), "Första gallring, Omg.");
        ok->click();
    });
    VisaBerakning();
    EXPECT_TRUE(property().CALCOK);
    EXPECT_TRUE(property().FELLOG);
    EXPECT_EQ(says.said(), QStringList());
}

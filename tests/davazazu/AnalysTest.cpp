// What the viewer makes of the results, and that table and bars agree for every analysis.
#include "davazazu/Analys.h"
#include "common/Dictionary.h"
#include "common/Project.h"
#include "platform/base/Messages.h"
#include "platform/registers/RegisterWalk.h"
#include "tests/support/TestSupport.h"

#include <gtest/gtest.h>

#include <QTest>

TEST(AnalysisTypes, FiltersFollowTheChosenGroup) {
    const Rotations rotations{{"Alla", "Tall", "Gran", "Skikt/Fröträd"}, {90, 100, 70, 110}, {0, 1, 2, 50}};
    const auto& types = analysisTypes();
    const auto groupsOf = [&](size_t type, int chosen) { // among 0 to 3, and layers
        QString shown;
        for (const int group : {-1, 0, 1, 2, 3, 50})
            for (const int other : {0, 1}) {
                Resultat row{};
                row.TYPE = qint16(types[type].type + other), row.GROUP = qint16(group);
                if (belongsTo(types[type], chosen, rotations, row))
                    shown += QString::number(group) + u' ';
            }
        return shown;
    };
    EXPECT_EQ(groupsOf(1, 0), "0 ");
    EXPECT_EQ(groupsOf(1, 3), "50 ");
    EXPECT_EQ(groupsOf(7, 2), "2 ");
    EXPECT_EQ(groupsOf(0, 0), "0 1 2 3 50 ");
    EXPECT_EQ(groupsOf(0, 2), "1 ");
    EXPECT_EQ(groupsOf(2, 0), "-1 0 1 2 3 50 ");
}

TEST(AnalysisTypes, AnEvenForestHasAsMuchOfEveryAgeUpToTheRotation) {
    EXPECT_EQ(evenDistribution({"0", "10", "20", "30", "40"}, 30), (std::vector<double>{4, 24, 24, 24, 0}));
    EXPECT_EQ(evenDistribution({"10", "20"}, 5), std::vector<double>());
    EXPECT_EQ(evenDistribution({}, 60), std::vector<double>());
    EXPECT_EQ(evenDistribution({"5", "7"}, 1).size(), 3u); // a single digit never ends it
}

TEST(AnalysisTypes, LabelsThatSeveralBarsShareSayMore) {
    const QStringList times{"Omg.", "Inom 5 år", "Omg."};
    EXPECT_EQ(distinctLabels(times, {"Gallring", "Gallring", "Föryngring"}, times),
              QStringList({"Gallring, Omg.", "Inom 5 år", "Föryngring, Omg."}));
    const QStringList measures{"Röjning", "Röjning", "Plantering"};
    EXPECT_EQ(distinctLabels(measures, measures, times),
              QStringList({"Röjning, Omg.", "Röjning, Inom 5 år", "Plantering"}));
    EXPECT_EQ(pictureName(" Skikt/Fröträd "), "Skikt-Fröträd.BMP");
}

TEST(AnalysisTypes, AnEmptyPropertyHasRotationsAllTheSame) {
    const auto home = TestSupport::scratchHome();
    const Rotations none = Rotations::read(home->filePath("RESULTAT.btr"));
    EXPECT_EQ(none.species, QStringList({"Alla", "Skikt/Fröträd"}));
    EXPECT_EQ(none.years, std::vector<int>({100, 10}));
}

class AnalysisViewer : public testing::Test {
protected:
    std::unique_ptr<QTemporaryDir> home = TestSupport::copyOfInstallation();
    ScriptedMessages says;
    void openProperty() { UppdateDDF(PlanDir(), "RESULTAT", home->filePath("Ekbacken/RESULTAT.btr")); }
};

TEST_F(AnalysisViewer, TableAndBarsAgreeForEveryAnalysis) {
    openProperty();
    TForm1 viewer;
    auto* types = viewer.findChild<QComboBox*>("ComboBoxType");
    auto* chart = viewer.findChild<Chart*>("DBChart1");
    auto* table = viewer.findChild<TableGrid*>("tsDBGrid1");
    ASSERT_EQ(types->count(), 16);
    for (int type = 0; type < types->count(); ++type) {
        types->setCurrentIndex(type);
        viewer.ComboBoxTypeChange();
        std::vector<double> areas;
        if (table->table()->isOpen())
            for (RegisterWalk walk(*table->table(), RegisterWalk::Shown); walk.next();)
                areas.push_back(type == 1 ? walk.row<Resultat>().AREALPROC : walk.row<Resultat>().AREALHA);
        EXPECT_EQ(chart->data().series.front().values, areas) << type;
        EXPECT_EQ(areas.empty(), type == 15) << type;
    }
    EXPECT_EQ(says.said(), QStringList());
}

TEST_F(AnalysisViewer, ATypedRotationHoldsUntilAnotherSpeciesIsChosen) {
    openProperty();
    TForm1 viewer;
    auto* rotation = viewer.findChild<QSpinBox*>("EditOmlopp");
    const auto lastClass = [&] { return viewer.findChild<Chart*>("DBChart1")->data().series.back().values.size(); };
    rotation->setValue(40);
    viewer.ButtonVisaClick();
    EXPECT_EQ(rotation->value(), 40);
    EXPECT_EQ(lastClass(), 6u); // bare land, four classes, and none after them
    viewer.findChild<QComboBox*>("ComboBoxGroup")->setCurrentText("Gran");
    viewer.ButtonVisaClick();
    EXPECT_NE(rotation->value(), 40);
}

TEST_F(AnalysisViewer, AMissingRegisterGivesAnEmptyChart) {
    UppdateDDF(PlanDir(), "RESULTAT", home->filePath("Ingen/RESULTAT.btr"));
    TForm1 viewer;
    EXPECT_TRUE(viewer.findChild<Chart*>("DBChart1")->data().categories.isEmpty());
    EXPECT_EQ(says.said(), QStringList());
}

TEST_F(AnalysisViewer, FollowsThePropertyThatIsOpenedAndClosesWithEscape) {
    openProperty();
    TForm1 viewer;
    viewer.show();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&viewer));
    UppdateDDF(PlanDir(), "RESULTAT", home->filePath("Ingen/RESULTAT.btr"));
    Q_EMIT qApp->applicationStateChanged(Qt::ApplicationActive);
    EXPECT_TRUE(viewer.findChild<Chart*>("DBChart1")->data().categories.isEmpty());
    QTest::keyClick(&viewer, Qt::Key_Escape);
    EXPECT_FALSE(viewer.isVisible());
}

TEST_F(AnalysisViewer, TheChartIsSavedAsAPicture) {
    openProperty();
    TForm1 viewer;
    says.input(home->filePath("bild.bmp"));
    viewer.Button1Click();
    EXPECT_FALSE(QImage(home->filePath("bild.bmp")).isNull());
}

// What a planner has stored survives every way of ending the program.
#include "plan/data/property/Calculation.h"
#include "plan/stands/runs/Renumbering.h"

#include "common/records/PlanRecords.h"
#include "plan/data/property/FreeTexts.h"
#include "plan/data/property/MapKeys.h"
#include "platform/base/Files.h"
#include "platform/base/LongRun.h"
#include "tests/plan/runs/Ekbacken.h"

#include <QThreadPool>

#ifdef Q_OS_UNIX
#include <csignal>
#include <sys/wait.h>
#include <unistd.h>

class KilledRunTest : public Ekbacken {
protected:
    void SetUp() override { home = TestSupport::copyOfInstallation(); }
    void TearDown() override {}
    // Runs `work` over and over in a program of its own and kills that `microseconds` after it was done so many times.
    template <class Work> void killed(int times, useconds_t microseconds, Work work) {
        int done[2];
        ASSERT_EQ(pipe(done), 0);
        // The look at the registers after opening holds a lock of SQLite's that the child would wait for without end.
        QThreadPool::globalInstance()->waitForDone();
        const pid_t child = fork();
        if (child == 0) {
            Ekbacken::open();
            do
                (void)!write(done[1], "x", 1);
            while (work());
            _exit(1);
        }
        close(done[1]);
        char byte = 0;
        for (int i = 0; i <= times; ++i)
            ASSERT_EQ(read(done[0], &byte, 1), 1);
        close(done[0]);
        usleep(microseconds);
        kill(child, SIGKILL);
        int result = 0;
        waitpid(child, &result, 0);
        ASSERT_TRUE(WIFSIGNALED(result));
    }
};

TEST_F(KilledRunTest, StandsKeepTheirHistoryTextsAndMapWheneverARenumberingIsKilled) {
    int parcel = 1;
    const QStringList older{"AV22001.btr", "AV22012.btr"}; // with the same stands
    for (const QString& name : older)
        ASSERT_TRUE(Files::copy(home->filePath("Ekbacken/AV22024.btr"), home->filePath("Ekbacken/" + name)));
    for (int round = 0; round < 6; ++round) {
        killed(1, useconds_t(17 * 7919 * round % 100000), [&] {
            SkapaNummer(plan(), {.method = Numbering::ParcelPlus, .plus = 1}, false);
            return Omnumrera(plan(), 0, true);
        });
        open();
        QSet<StandKey> keys;
        for (RegisterWalk walk(plan().TableAVD); walk.next();)
            keys.insert(StandKey::ofRecord(walk.record()));
        EXPECT_EQ(keys.size(), 40);
        for (const QString& name : older)
            for (RegisterWalk walk(file(name), Avd::definition()); walk.next();)
                EXPECT_TRUE(keys.contains(StandKey::ofRecord(walk.record()))) << "round " << round;
        for (RegisterWalk walk(plan().TableHIS); walk.next();)
            EXPECT_TRUE(keys.contains(StandKey::ofRecord(walk.record()))) << "round " << round;
        for (RegisterWalk walk(plan().TableTLG); walk.next();)
            EXPECT_TRUE(IsFastFritextTyp(walk.row<Tillreg>().TYP) || keys.contains(StandKey::ofRecord(walk.record())))
                << "round " << round;
        for (const MapKeys::Area& area : MapKeys::areas(plan().project()))
            EXPECT_TRUE(keys.contains(area.key)) << "round " << round << " " << area.key.text().toStdString();
        stands().first();
        EXPECT_GT(stands().row<Avd>().SKIFTE.number(), parcel); // what was said to be stored is there
        parcel = stands().row<Avd>().SKIFTE.number();
        PlanApp::giveBack(PlanApp::current());
    }
}

// Results, stands and the property's row say the same, or that the property is not calculated.
TEST_F(KilledRunTest, APropertyIsNeverCalculatedWithResultsOfOtherStands) {
    const auto calculate = [&] {
        LongRun run("Beräkning");
        return BeraknaFastighet(plan(), false, run).complete;
    };
    const auto resultArea = [&] {
        double area = 0;
        for (RegisterWalk walk(file("RESULTAT.btr"), Resultat::definition()); walk.next();)
            area = std::max<double>(area, walk.row<Resultat>().AREALHA);
        return area;
    };
    for (int round = 0; round < 5; ++round) {
        open();
        ASSERT_TRUE(calculate());
        const double before = resultArea();
        stands().first();
        stands().edit();
        stands().editRow<Avd>().AREAL += 1000;
        stands().editRow<Avd>().BEREKVOLHA = 1; // until it is calculated anew
        stands().post();
        PlanApp::giveBack(PlanApp::current());
        killed(0, useconds_t(1000 + 7919 * round % 60000), calculate);
        open();
        stands().first();
        if (property().CALCOK) {
            EXPECT_EQ(resultArea() > before + 500, stands().row<Avd>().BEREKVOLHA != 1) << "round " << round;
        }
        PlanApp::giveBack(PlanApp::current());
    }
}
#endif

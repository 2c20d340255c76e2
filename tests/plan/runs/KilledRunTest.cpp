// What a planner has stored survives every way of ending the program.
#include "plan/data/property/Calculation.h"
#include "plan/stands/runs/Renumbering.h"

#include "common/records/PlanRecords.h"
#include "plan/data/property/FreeTexts.h"
#include "plan/data/property/MapKeys.h"
#include "platform/base/LongRun.h"
#include "tests/plan/runs/Ekbacken.h"

#ifdef Q_OS_UNIX
#include <csignal>
#include <sys/wait.h>
#include <unistd.h>

class KilledRunTest : public Ekbacken {
protected:
    void SetUp() override { home = TestSupport::copyOfInstallation(); }
    void TearDown() override {}
    // Runs `work` over and over in a program of its own and kills that after `microseconds`.
    template <class Work> void killed(useconds_t microseconds, Work work) {
        int begun[2];
        ASSERT_EQ(pipe(begun), 0);
        const pid_t child = fork();
        if (child == 0) {
            Ekbacken::open();
            (void)!write(begun[1], "x", 1);
            while (work())
                ;
            _exit(1);
        }
        close(begun[1]);
        char byte = 0;
        ASSERT_EQ(read(begun[0], &byte, 1), 1);
        close(begun[0]);
        usleep(microseconds);
        kill(child, SIGKILL);
        int result = 0;
        waitpid(child, &result, 0);
        ASSERT_TRUE(WIFSIGNALED(result));
    }
};

TEST_F(KilledRunTest, StandsKeepTheirHistoryTextsAndMapWheneverARenumberingIsKilled) {
    int change = 1;
    QSet<QString> seen;
    for (int round = 0; round < 12; ++round) {
        killed(useconds_t(1000 + 17 * 7919 * round % 150000), [&] {
            SkapaNummer(plan(), {.method = Numbering::ParcelPlus, .plus = std::exchange(change, -change)}, false);
            return Omnumrera(plan(), 0, true);
        });
        open();
        QSet<StandKey> stands;
        for (RegisterWalk walk(plan().TableAVD); walk.next();)
            stands.insert(StandKey::ofRecord(walk.record()));
        EXPECT_EQ(stands.size(), 40);
        for (RegisterWalk walk(plan().TableHIS); walk.next();)
            EXPECT_TRUE(stands.contains(StandKey::ofRecord(walk.record()))) << "round " << round;
        for (RegisterWalk walk(plan().TableTLG); walk.next();)
            EXPECT_TRUE(IsFastFritextTyp(walk.row<Tillreg>().TYP) || stands.contains(StandKey::ofRecord(walk.record())))
                << "round " << round;
        for (const MapKeys::Area& area : MapKeys::areas(plan().project()))
            EXPECT_TRUE(stands.contains(area.key)) << "round " << round << " " << area.key.text().toStdString();
        seen.insert(column("SKIFTE"));
        PlanApp::giveBack(PlanApp::current());
    }
    EXPECT_GT(seen.size(), 1); // it was killed on both sides of the change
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
    for (int round = 0; round < 8; ++round) {
        open();
        ASSERT_TRUE(calculate());
        const double before = resultArea();
        stands().first();
        stands().edit();
        stands().editRow<Avd>().AREAL += 1000;
        stands().editRow<Avd>().BEREKVOLHA = 1; // until it is calculated anew
        stands().post();
        PlanApp::giveBack(PlanApp::current());
        killed(useconds_t(1000 + 7919 * round % 60000), calculate);
        open();
        stands().first();
        if (property().CALCOK) {
            EXPECT_EQ(resultArea() > before + 500, stands().row<Avd>().BEREKVOLHA != 1) << "round " << round;
        }
        PlanApp::giveBack(PlanApp::current());
    }
}
#endif

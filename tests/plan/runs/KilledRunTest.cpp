// What a planner has stored survives every way of ending the program.
#include "plan/stands/runs/Renumbering.h"

#include "common/records/PlanRecords.h"
#include "plan/data/property/FreeTexts.h"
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

TEST_F(KilledRunTest, StandsKeepTheirHistoryAndTextsWheneverARenumberingIsKilled) {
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
        seen.insert(column("SKIFTE"));
        PlanApp::giveBack(PlanApp::current());
    }
    EXPECT_GT(seen.size(), 1); // it was killed on both sides of the change
}
#endif

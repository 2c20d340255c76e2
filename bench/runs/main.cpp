// The runs over a whole property of 10,000 stands, beside a bare walk through its register. A planner waits less than
// five seconds for the calculation.
#include "bench/LargeProperty.h"
#include "plan/data/property/Calculation.h"
#include "plan/stands/runs/PriorityChange.h"
#include "plan/stands/runs/Projection.h"
#include "plan/stands/runs/Renumbering.h"
#include "platform/base/LongRun.h"
#include "platform/base/Messages.h"
#include "platform/registers/RegisterWalk.h"

#include <QApplication>

int main(int argc, char** argv) {
    qputenv("QT_QPA_PLATFORM", "offscreen");
    const QApplication app(argc, argv);
    const ScriptedMessages quiet; // about code registers that are not needed here
    const QTemporaryDir home;
    if (!openLargeProperty(home, 10000))
        return 1;
    TDataModule1& plan = DataModule1();
    const double walked = processorSeconds([&] {
        for (RegisterWalk walk(plan.TableAVD); walk.next();) {
        }
    });
    bool good = true;
    const auto report = [&](const char* what, const auto& work) {
        LongRun run(QString::fromUtf8(what));
        const double took = processorSeconds([&] { good &= work(run); });
        std::printf("%-14s %5.2f s, %5.1f times a bare walk\n", what, took, took / walked);
    };
    report("calculation", [&](LongRun& run) { return BeraknaFastighet(plan, false, run).complete; });
    report("projection", [&](LongRun& run) { return SkrivFramFastighet(plan, 10, true, run); });
    report("priorities", [&](LongRun& run) { return BytPrioriteter(plan, PriorityTable(false), run); });
    report("renumbering", [&](LongRun&) {
        SkapaNummer(plan, {.method = Numbering::FromNorthWest}, false);
        return Omnumrera(plan, 0, false);
    });
    PlanApp::giveBack(PlanApp::current());
    return good ? 0 : 1;
}

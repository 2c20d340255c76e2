// Choosing among 10,000 stands and changing them all, beside a bare walk through the register. A planner waits less
// than a second for the one and less than three for the other. An argument is another number of stands: of 100,000
// each takes a fifth longer to change, since all that has changed waits in memory, so that others can read until then.
#include "bench/LargeProperty.h"
#include "plan/stands/adjust/ChangeStands.h"
#include "plan/stands/adjust/StandFormula.h"
#include "plan/stands/selection/ApplySelection.h"
#include "platform/base/Messages.h"

#include <QApplication>

int main(int argc, char** argv) {
    qputenv("QT_QPA_PLATFORM", "offscreen");
    const QApplication app(argc, argv);
    const ScriptedMessages quiet; // about code registers that are not needed here
    const QTemporaryDir home;
    const int count = argc > 1 ? atoi(argv[1]) : 10000;
    if (!openLargeProperty(home, count))
        return 1;
    const Table& stands = DataModule1().TableAVD;

    const double walked = processorSeconds([&] {
        RegisterWalk walk(stands);
        double area = 0;
        while (walk.next())
            area += walk.row<Avd>().AREAL;
        if (area < 1)
            std::abort();
    });
    const auto apply = [&](const char* condition) {
        size_t chosen = 0;
        const double time = processorSeconds([&] {
            const auto selection = Selection::TolkaUrval(QString::fromUtf8(condition), {}, DataModule1());
            chosen = applySelection(selection, false, DataModule1()).keys.size();
            ByggPrFilter(shownStands(DataModule1()), DataModule1());
        });
        std::printf("%-55s %5zu stands in %4.0f ms, %4.1f times a bare walk\n", condition, chosen, time * 1000,
                    time / walked);
    };
    apply("(Areal > 5) OCH ((Ålder < 40) ELLER (Bestånd = \"17\"))");
    apply("(Areal >= 0) OCH INTE (historik_Åtgärd = 1)");

    const StandFormula formulas(DataModule1());
    const double changed = processorSeconds([&] {
        if (!changeStands(
                QStringLiteral("bench"),
                [&](QByteArray& stand) {
                    formulas.SkrivVarde(*formulas.parse(QStringLiteral("OM(Ålder > 60; Ålder + 1; Ålder + 2)"), stand),
                                        *formulas.field(QStringLiteral("Ålder")), stand);
                },
                DataModule1()))
            std::abort();
    });
    std::printf("a formula for all %d stands: %.0f ms, %.1f times a bare walk (%.0f ms)\n", count, changed * 1000,
                changed / walked, walked * 1000);
    const double moved = processorSeconds([&] {
        if (!changeStands(
                QStringLiteral("bench"),
                [&](QByteArray& stand) { reinterpret_cast<Avd*>(stand.data())->TRAKT.set(u"7"); }, DataModule1()))
            std::abort();
    });
    std::printf("a new key for all %d stands: %.0f ms, %.1f times a bare walk\n", count, moved * 1000, moved / walked);
}

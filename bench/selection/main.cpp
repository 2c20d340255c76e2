// Choosing among 10,000 stands and changing them all, beside a bare walk through the register. A planner waits less
// than a second for the one and less than three for the other.
#include "common/records/Avd.h"
#include "plan/data/property/NewProperty.h"
#include "plan/stands/adjust/ChangeStands.h"
#include "plan/stands/adjust/StandFormula.h"
#include "plan/stands/selection/ApplySelection.h"
#include "platform/base/Messages.h"
#include "platform/base/Paths.h"

#include <QApplication>
#include <QTemporaryDir>
#include <chrono>
#include <cstdio>

int main(int argc, char** argv) {
    qputenv("QT_QPA_PLATFORM", "offscreen");
    const QApplication app(argc, argv);
    const ScriptedMessages quiet; // about code registers that are not needed here
    const QTemporaryDir home;
    Paths::setProgramFolder(home.path());
    activeProject().programFolder = home.path();
    QString error;
    if (!PropertyMaker::create({.projectFolder = home.path(), .name = "Storskog", .year = 2024}, &error) ||
        !DataModule1().OppnaAllaReg(home.path(), "Storskog", "2024")) {
        std::fprintf(stderr, "%s\n", qPrintable(error));
        return 1;
    }
    Table& stands = DataModule1().TableAVD;
    constexpr int count = 10000;
    {
        RegisterTransaction all(stands.cursor());
        QByteArray record = stands.record().toByteArray();
        for (int i = 2; i <= count; ++i) {
            Avd& stand = *reinterpret_cast<Avd*>(record.data());
            stand.AVDNR.set(QString::number(i));
            stand.ALDER = qint16(i % 120);
            stand.AREAL = float(i % 90) / 10;
            if (stands.cursor().insert(record) != RegisterStatus::Ok)
                return 1;
        }
        if (all.commit() != RegisterStatus::Ok)
            return 1;
    }
    stands.refresh();

    const auto seconds = [](auto work) {
        const auto from = std::chrono::steady_clock::now();
        work();
        return std::chrono::duration<double>(std::chrono::steady_clock::now() - from).count();
    };
    const double walked = seconds([&] {
        RegisterWalk walk(stands);
        double area = 0;
        while (walk.next())
            area += walk.row<Avd>().AREAL;
        if (area < 1)
            std::abort();
    });
    const auto apply = [&](const char* condition) {
        size_t chosen = 0;
        const double time = seconds([&] {
            const auto selection = Selection::TolkaUrval(QString::fromUtf8(condition), {});
            chosen = applySelection(selection, false).keys.size();
            ByggPrFilter(shownStands());
        });
        std::printf("%-55s %5zu stands in %4.0f ms, %4.1f times a bare walk\n", condition, chosen, time * 1000,
                    time / walked);
    };
    apply("(Areal > 5) OCH ((Ålder < 40) ELLER (Bestånd = \"17\"))");
    apply("(Areal >= 0) OCH INTE (historik_Åtgärd = 1)");

    const StandFormula formulas;
    const double changed = seconds([&] {
        if (!changeStands(QStringLiteral("bench"), [&](QByteArray& stand) {
                formulas.SkrivVarde(*formulas.parse(QStringLiteral("OM(Ålder > 60; Ålder + 1; Ålder + 2)"), stand),
                                    *formulas.field(QStringLiteral("Ålder")), stand);
            }))
            std::abort();
    });
    std::printf("a formula for all %d stands: %.0f ms, %.1f times a bare walk (%.0f ms)\n", count, changed * 1000,
                changed / walked, walked * 1000);
    const double moved = seconds([&] {
        if (!changeStands(QStringLiteral("bench"),
                          [&](QByteArray& stand) { reinterpret_cast<Avd*>(stand.data())->TRAKT.set(u"7"); }))
            std::abort();
    });
    std::printf("a new key for all %d stands: %.0f ms, %.1f times a bare walk\n", count, moved * 1000, moved / walked);
}

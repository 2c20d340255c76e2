// Valuing 10,000 stands beside 300 million logarithms, and what they add to the memory that 100 take, beside the bytes
// of their records. A planner waits some seconds; the house promises 1.5 times at most for both.
#include "bench/LargeProperty.h"
#include "common/CodeRegisters.h"
#include "plan/data/property/Stands.h"
#include "plan/valuation/engine/MVCalc.h"
#include "platform/base/LongRun.h"
#include "platform/base/Messages.h"

#include <QCoreApplication>
#include <cmath>
#include <sys/resource.h>

namespace {

// A programme like the starter template's, for one site index.
ManagementTemplate spruceProgramme() {
    ManagementTemplate measures;
    measures.add("G28", {.age = 1, .code = 15, .measureClass = 6, .cost = -3500});
    measures.add("G28", {.age = 2, .code = 17, .measureClass = 7, .stems = 2400, .cost = -9400});
    measures.add("G28", {.age = 11, .code = 23, .measureClass = 12, .stems = 2200, .cost = -4500});
    measures.add("G28", {.age = 33, .code = 4, .measureClass = 1, .withdrawal = 0.32, .revenue = 420, .cost = -330});
    measures.add("G28", {.age = 44, .code = 2, .measureClass = 2, .withdrawal = 0.28, .revenue = 420, .cost = -215});
    measures.add("G28", {.age = 75, .code = 1, .measureClass = 3, .withdrawal = 1, .revenue = 535, .cost = -95});
    return measures;
}

// What a growth model is made of.
double logarithms(qint64 count) {
    double sum = 0;
    const double took = processorSeconds(3, [&] {
        for (qint64 i = 1; i <= count; ++i)
            sum += std::log(double(i));
    });
    return sum > 0 ? took : 0;
}

long peakMemory() { // kB
    rusage usage;
    getrusage(RUSAGE_SELF, &usage);
    return usage.ru_maxrss;
}

} // namespace

int main(int argc, char** argv) {
    const QCoreApplication app(argc, argv);
    const ScriptedMessages quiet;
    const QTemporaryDir home;
    QString error;
    if (!CodeRegisters::build(QStringLiteral(GRANSYN_SOURCE_DIR "/install/registers"), home.filePath("helpreg"),
                              &error) ||
        !openLargeProperty(home, 10000)) {
        std::fprintf(stderr, "%s\n", qPrintable(error));
        return 1;
    }
    TDataModule1& plan = DataModule1();
    {
        Register& stands = plan.TableAVD.cursor();
        RegisterTransaction all(stands);
        for (const qint64 position : stands.positions()) {
            if (stands.goTo(position) != RegisterStatus::Ok)
                return 1;
            QByteArray record = stands.record();
            Avd& stand = *reinterpret_cast<Avd*>(record.data());
            stand.H100.set(u"G28");
            stand.BREDDGRAD = 572, stand.HOJDOHAVET = 200;
            stand.TSLKOD[0] = 2, stand.TSL[0] = 80, stand.TSLKOD[1] = 3, stand.TSL[1] = 20;
            stand.VOLHA = qint16(stand.ALDER * 4);
            RecalculateAvd(stand);
            if (stands.update(record) != RegisterStatus::Ok)
                return 1;
        }
        if (all.commit() != RegisterStatus::Ok)
            return 1;
        plan.TableAVD.refresh();
    }
    const ManagementTemplate measures = spruceProgramme();
    const ExchangeTemplate exchange;
    ValuationSettings settings;
    ValuationRun run(plan, settings, measures, exchange);
    const auto value = [&](int most) {
        plan.TableAVD.setFilter([most](QByteArrayView record) { return rowOf<Avd>(record).AVDNR.number() <= most; });
        plan.TableAVD.setFiltered(true);
        LongRun progress(QStringLiteral("Värdering"));
        return processorSeconds(1, [&] { run.run(progress); });
    };
    value(100);
    const long small = peakMemory();
    const double took = value(10000);
    const double added = double(peakMemory() - small) * 1024 / (9900.0 * sizeof(Avd));
    std::printf(
        "10,000 stands: %.2f s, %.2f times 300 million logarithms; %.2f times their records' bytes of memory; %lld "
        "errors\n",
        took, took / logarithms(300000000), added, (long long)run.errors().size());
    PlanApp::giveBack(PlanApp::current());
    return 0;
}

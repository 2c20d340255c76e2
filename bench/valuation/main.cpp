// Valuing 10,000 stands, beside the same number of bare calls of the growth model, and its peak memory beside that of
// 100 stands. A planner waits some seconds; the house promises 1.5 times at most for both.
#include "bench/LargeProperty.h"
#include "common/CodeRegisters.h"
#include "plan/data/property/Stands.h"
#include "plan/valuation/engine/MVCalc.h"
#include "platform/base/LongRun.h"
#include "platform/base/Messages.h"
#include "vaxtmod/vaxtmod.h"

#include <QCoreApplication>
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

// Stands of all ages, as the valuation meets them: each without and with growth, from thicket to final felling.
double bareCalls(qint64 count, bool onlyVolume) {
    TPmmTradslag start[VAXTMOD_SPECIES] = {};
    TPmmYta site = {};
    NOLLAVAR(start, &site);
    site.latitud = 57.2, site.altitud = 200, site.ogr = site.blaling = 1;
    for (auto& si : site.si)
        si.tal = 280;
    start[1].grundyta = 8, start[1].stamantal = 1800, start[1].abrh = 12;
    start[2].grundyta = 2, start[2].stamantal = 440, start[2].abrh = 12;
    double sum = 0;
    const double took = seconds([&] {
        TPmmTradslag species[VAXTMOD_SPECIES];
        for (qint64 i = 0; i < count; ++i) {
            if (i % 24 == 0)
                std::copy(std::begin(start), std::end(start), species);
            UPPDATEVAR(species, &site, i % 2, onlyVolume);
            sum += species[1].volym;
        }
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
        return seconds([&] { run.run(progress); });
    };
    value(100);
    const long small = peakMemory();
    const double took = value(10000);
    const ValuationRun::Calls calls = run.growthModelCalls();
    const double bare = bareCalls(calls.whole, false) + bareCalls(calls.volumes, true);
    std::printf(
        "10,000 stands: %.2f s, %.2f times %lld bare calls of the growth model; peak memory %.2f times that of 100 "
        "stands; %lld errors\n",
        took, took / bare, calls.whole + calls.volumes, double(peakMemory()) / double(small),
        (long long)run.errors().size());
    PlanApp::giveBack(PlanApp::current());
    return 0;
}

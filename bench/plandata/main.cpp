// What a planner waits for with a property of ten thousand stands: opening it, finding a stand, a selection, new keys
// for all stands. Each beside one pass over the bare register, which is the least that any of them could take.
#include "bench/Seconds.h"
#include "common/CodeRegisters.h"
#include "plan/data/property/NewProperty.h"
#include "plan/data/property/Stands.h"
#include "platform/base/Files.h"
#include "platform/base/Paths.h"
#include "platform/registers/RegisterWalk.h"

#include <QCoreApplication>
#include <QTemporaryDir>
#include <cstdio>

int main(int argc, char** argv) {
    const QCoreApplication app(argc, argv);
    constexpr int count = 10000;
    const QTemporaryDir home;
    Paths::setProgramFolder(home.path());
    activeProject().programFolder = home.path();
    QString error;
    Files::makeFolder(home.filePath(QStringLiteral("helpreg")));
    if (!CodeRegisters::build(QStringLiteral(GRANSYN_SOURCE_DIR "/install/registers"),
                              home.filePath(QStringLiteral("helpreg")), &error) ||
        !PropertyMaker::create({.projectFolder = home.path(), .name = QStringLiteral("Stor"), .year = 2024}, &error)) {
        fprintf(stderr, "%s\n", error.toUtf8().constData());
        return 1;
    }
    const QString path = home.filePath(QStringLiteral("Stor/AV22024.btr"));
    {
        Register reg;
        if (reg.open(path, Avd::definition()) != RegisterStatus::Ok)
            return 1;
        RegisterTransaction all(reg);
        QByteArray record = Avd::definition().emptyRecord();
        for (int i = 0; i < count; ++i) {
            StandKey key;
            key.set(StandKey::IDTYP, u"1").set(StandKey::REGION, u"0").set(StandKey::FASTID, u"1");
            key.set(StandKey::UPPDRAG, u"0").set(StandKey::TRAKT, u"0").set(StandKey::KOD, u"0");
            key.set(StandKey::SKIFTE, QString::number(1 + i / 500)).set(StandKey::AVDNR, QString::number(1 + i % 500));
            key.set(StandKey::AVDDEL, u"0").set(StandKey::AVDSKIKT, u"0").store(record.data());
            reinterpret_cast<Avd*>(record.data())->ALDER = qint16(i % 130);
            if (reg.insert(record) != RegisterStatus::Ok)
                return 1;
        }
        if (all.commit() != RegisterStatus::Ok)
            return 1;
    }
    const double pass = seconds([&] {
        for (RegisterWalk walk(path, Avd::definition()); walk.next();) {
        }
    });
    printf("%-34s %8.4f s\n", "one pass over 10000 stands", pass);
    const auto report = [&](const char* what, double took) {
        printf("%-34s %8.4f s  %7.2f passes\n", what, took, took / pass);
    };

    TDataModule1& plan = DataModule1();
    bool good = true;
    report("opening the property", seconds([&] { good = plan.OppnaAllaReg(home.path(), "Stor", "2024"); }));
    report("again", seconds([&] { good &= plan.OppnaAllaReg(home.path(), "Stor", "2024"); }));
    report("finding 1000 stands", seconds([&] {
               for (int i = 0; i < 1000; ++i)
                   good &= LocateAvd({QString::number(1 + i % 20), QString::number(1 + i * 7 % 500)}, DataModule1());
           }));
    report("a selection of half of them", seconds([&] {
               plan.TableAVD.setFilter([](QByteArrayView stand) { return rowOf<Avd>(stand).ALDER < 65; });
               plan.TableAVD.setFiltered(true);
               good &= plan.TableAVD.positions().size() > 4000;
               plan.TableAVD.setFiltered(false);
           }));
    report("new keys for all stands", seconds([&] {
               std::vector<KeyChange> changes;
               for (RegisterWalk walk(plan.TableAVD); walk.next();) {
                   const StandKey key = StandKey::of(walk.row<Avd>());
                   changes.push_back({key, key.with(StandKey::TRAKT, u"9")});
               }
               good &= BytNycklar(changes, DataModule1());
           }));
    PlanApp::giveBack(PlanApp::current());
    return good ? 0 : 1;
}

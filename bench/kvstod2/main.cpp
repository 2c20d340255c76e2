// How long a whole property takes, from stand register to results and back into the register, and whether the time
// grows in step with the stands.
#include "common/CodeRegisters.h"
#include "common/records/Avd.h"
#include "common/records/Fast.h"
#include "kvstod2/kvstod2.h"
#include "platform/registers/RecordManager.h"

#include <QTemporaryDir>
#include <chrono>
#include <cstdio>
#include <cstring>

namespace {

constexpr const char* sites[] = {"T20", "T24", "G24", "G28", "G32", "B22", "E24"};

double secondsFor(int stands, const QTemporaryDir& home) {
    const QString path = home.filePath(QStringLiteral("AV22024.btr"));
    Register reg;
    if (Register::create(path, Avd::definition(), true) != RegisterStatus::Ok ||
        reg.open(path, Avd::definition()) != RegisterStatus::Ok)
        return -1;
    {
        RegisterTransaction transaction(reg);
        for (int i = 0; i < stands; ++i) {
            QByteArray record = Avd::definition().emptyRecord();
            Avd& stand = *reinterpret_cast<Avd*>(record.data());
            stand.AVDNR.set(QString::number(i + 1));
            stand.AVDSKIKT.set(u"0");
            stand.AREAL = float(1 + i % 9);
            stand.ALDER = qint16(i * 7 % 130);
            stand.H100.set(QString::fromLatin1(sites[i % 7]));
            stand.VOLHA = qint16(stand.ALDER * 3);
            for (int k = 0; k < 3; ++k)
                stand.TSL[k] = qint16(k == 0 ? 60 : 20), stand.TSLKOD[k] = qint16(1 + (i + k) % 8);
            stand.CUT[0] = qint16(1 + i % 40), stand.PRI[0] = 1, stand.UTGP[0] = 30, stand.BUDGETATG[0] = i % 3 == 0;
            if (reg.insert(record) != RegisterStatus::Ok)
                return -1;
        }
        if (transaction.commit() != RegisterStatus::Ok)
            return -1;
    }

    Fast property;
    memset(static_cast<void*>(&property), 0, sizeof property);
    property.YEAR = 2024, property.LANKOD = 6, property.FELLOG = true, property.TSLVIS = true;
    const auto from = std::chrono::steady_clock::now();
    CalculateStart(nullptr, &property, 0);
    RegisterTransaction transaction(reg);
    for (RegisterStatus status = reg.last(); status == RegisterStatus::Ok; status = reg.previous()) {
        QByteArray record = reg.record();
        CalculateAvd(nullptr, record.data(), KvPrepareAndCheck | KvNewStand);
        if (reg.update(record) != RegisterStatus::Ok)
            return -1;
    }
    if (transaction.commit() != RegisterStatus::Ok || CalculateStop(nullptr, &property, 0) != 0 || !property.CALCOK)
        return -1;
    return std::chrono::duration<double>(std::chrono::steady_clock::now() - from).count();
}

} // namespace

int main() {
    QTemporaryDir home;
    QString error;
    if (!CodeRegisters::build(QStringLiteral(GRANSYN_SOURCE_DIR "/install/registers"),
                              home.filePath(QStringLiteral("helpreg")), &error)) {
        std::fprintf(stderr, "%s\n", qPrintable(error));
        return 1;
    }
    const QByteArray folder = home.path().toUtf8();
    SetPaths(folder.data(), folder.data(), "", "AV22024.btr");
    secondsFor(100, home); // what is only done once
    const double small = secondsFor(2000, home), large = secondsFor(10000, home);
    if (small <= 0 || large <= 0)
        return 1;
    std::printf("A property of 10 000 stands calculates in %.2f s; five times the stands take %.1f times the time\n",
                large, large / small);
}

// A new property with many stands, opened in the current session, for programs that measure what a planner waits for.
#pragma once

#include "bench/Seconds.h"
#include "common/records/Avd.h"
#include "plan/data/property/NewProperty.h"
#include "plan/data/property/PlanSession.h"
#include "platform/base/Paths.h"

#include <QTemporaryDir>
#include <chrono>
#include <cstdio>

inline bool openLargeProperty(const QTemporaryDir& home, int count) {
    Paths::setProgramFolder(home.path());
    activeProject().programFolder = home.path();
    QString error;
    if (!PropertyMaker::create({.projectFolder = home.path(), .name = "Storskog", .year = 2024}, &error) ||
        !DataModule1().OppnaAllaReg(home.path(), "Storskog", "2024")) {
        std::fprintf(stderr, "%s\n", qPrintable(error));
        return false;
    }
    Table& stands = DataModule1().TableAVD;
    RegisterTransaction all(stands.cursor());
    QByteArray record = stands.record().toByteArray();
    for (int i = 2; i <= count; ++i) {
        Avd& stand = *reinterpret_cast<Avd*>(record.data());
        stand.AVDNR.set(QString::number(i));
        stand.ALDER = qint16(i % 120);
        stand.AREAL = float(i % 90) / 10;
        if (stands.cursor().insert(record) != RegisterStatus::Ok)
            return false;
    }
    const bool stored = all.commit() == RegisterStatus::Ok;
    stands.refresh();
    return stored;
}

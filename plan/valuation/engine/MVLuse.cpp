#include "plan/valuation/engine/MVLuse.h"

#include "common/Dictionary.h"
#include "common/StandAreas.h"
#include "common/records/Avd.h"
#include "common/records/PlanRecords.h"
#include "platform/base/Paths.h"
#include "platform/registers/RegisterWalk.h"

#include <algorithm>
#include <cmath>
#include <map>

void MVLuse::ReportLanduse(TDataModule1& plan, ResultRows& rows) {
    const QString path = FastighetsFil(QStringLiteral("RESULTAT.btr"), plan.project());
    if (!Paths::fileExists(path))
        return;
    UppdateDDF(PlanDir(), QStringLiteral("RESULTAT"), path);
    for (RegisterWalk walk(path, Resultat::definition()); walk.isOpen() && walk.next();) {
        const Resultat& row = walk.row<Resultat>();
        if (row.TYPE != 0 || row.GROUP <= 0)
            continue;
        rows.push_back(resultRow(0, 1, row.NR, row.OPTION, row.LABEL1.text()));
        rows.back().AREAL = row.AREALHA;
        rows.back().INKOMST = row.DIAMETER; // where land uses have their value
    }
}

bool MVLuse::landIsAsCalculated(TDataModule1& plan) {
    std::map<int, double> left; // hectares by land use
    double total = 0;
    for (RegisterWalk walk(FastighetsFil(QStringLiteral("RESULTAT.btr"), plan.project()), Resultat::definition());
         walk.isOpen() && walk.next();)
        if (const Resultat& row = walk.row<Resultat>(); row.TYPE == 0)
            left[row.NR] += row.AREALHA, total += row.AREALHA;
    for (RegisterWalk walk(plan.TableAVD); walk.next();) {
        const Avd& stand = walk.row<Avd>();
        if (stand.AVDSKIKT.number() != 0)
            continue;
        left[stand.AGOSLAG] -= stand.LANDUSEGRUPP == 0 ? StandAreas::productive(stand) : double(stand.AREAL);
        total -= double(stand.AREAL);
    }
    constexpr double least = 0.05; // what is left are the stands' deductions
    return std::abs(total) < least && std::ranges::all_of(left, [](const auto& one) { return one.second > -least; });
}

void MVLuse::ReportAsset(TDataModule1& plan, ResultRows& rows) {
    constexpr int afterLandUses = 100;
    if (!plan.TableASSETS.isOpen())
        return;
    for (RegisterWalk walk(plan.TableASSETS); walk.next();) {
        const Assets& row = walk.row<Assets>();
        if (row.AREAL == 0 && row.NETTOFAST == 0)
            continue;
        rows.push_back(resultRow(0, 1, row.ID + afterLandUses, 0, row.TEXT.text()));
        rows.back().AREAL = row.AREAL;
        rows.back().INKOMST = float(row.AREAL * row.NETTOHA + row.NETTOFAST);
    }
}

#include "plan/valuation/engine/MVLuse.h"

#include "common/Dictionary.h"
#include "common/records/PlanRecords.h"
#include "platform/base/Paths.h"
#include "platform/registers/RegisterWalk.h"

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

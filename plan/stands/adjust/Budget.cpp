#include "plan/stands/adjust/Budget.h"
#include "common/records/Avd.h"
#include "platform/base/Text.h"
#include "platform/registers/RegisterWalk.h"

static QString fellingComesFirst() {
    return QStringLiteral("Avverkning får endast ske som första åtgärd");
}

Budget::Budget(TDataModule1& plan) {
    for (const MeasureInfo& measure : measures(plan))
        measures_.emplace(measure.code, measure);
}

QString Budget::SattBudgetAtgard(Avd& stand) const {
    const auto clear = [&stand] {
        for (Logical& budgeted : stand.BUDGETATG)
            budgeted = false;
    };
    if (enligtPlan) {
        clear();
        for (int slot = 0; slot < (alla ? 4 : 1); ++slot) {
            const auto measure = measures_.find(stand.CUT[slot]);
            if (stand.CUT[slot] <= 0 || measure == measures_.end() || measure->second.measureClass == 0)
                break;
            if (slot > 0 && measure->second.isFelling())
                return fellingComesFirst();
            if (!oavsettTid && stand.PRI[slot] != 1)
                break;
            stand.BUDGETATG[slot] = true;
            stand.PRI[slot] = 1;
        }
        return {};
    }
    if (egen.code == 0)
        return {};
    int slot = 0;
    if (komplettera) {
        for (int i = 0; i < 4; ++i)
            if (stand.BUDGETATG[i])
                slot = i + 1;
        if (slot == 4)
            return QStringLiteral("Alla fyra åtgärderna är redan tagna");
        if (slot > 0 && egen.isFelling())
            return fellingComesFirst();
    } else {
        clear();
    }
    stand.CUT[slot] = qint16(egen.code);
    stand.PRI[slot] = 1;
    stand.UTGP[slot] = qint16(uttag);
    stand.ATGAREAL[slot] = 100;
    stand.BUDGETATG[slot] = true;
    return {};
}

QString TraktText(const QString& typed) {
    return Text::rightAdjust(4, typed.trimmed()).right(4);
}

QStringList LasBefintligaTrakter(TDataModule1& plan) {
    QStringList found;
    RegisterWalk walk(plan.TableAVD);
    while (walk.next())
        if (const QString trakt = walk.row<Avd>().TRAKT.text().trimmed(); !found.contains(trakt))
            found << trakt;
    return found;
}

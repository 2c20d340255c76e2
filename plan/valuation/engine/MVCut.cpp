#include "plan/valuation/engine/MVCut.h"

#include "common/CodeLists.h"

namespace MVCut {

Entry& Entry::operator+=(const Entry& other) {
    used |= other.used;
    withdrawal += other.withdrawal, income += other.income, area += other.area;
    general += other.general, silviculture += other.silviculture, felling += other.felling;
    return *this;
}

void Store::ReportCutting(const ValuationSettings& settings, const QStringList& classes, int planYear,
                          ResultRows& rows) const {
    const std::vector<int> used = years_.usedCodes(settings.span);
    for (const Interval& interval : intervalsOf(settings)) {
        if (interval.start >= settings.span)
            break;
        for (const int measureClass : used) {
            const Entry sum = years_.sum(interval.start, interval.years, measureClass);
            if (sum.withdrawal <= 0 && sum.income <= 0 && sum.general >= 0 && sum.silviculture >= 0 && sum.felling >= 0)
                continue;
            Resvarde row = resultRow(1, 3, interval.start, measureClass, CodeLists::KodText(measureClass, classes),
                                     QString::number(planYear + interval.start));
            row.AREAL = float(sum.area);
            row.UTTAG = float(sum.withdrawal);
            row.INKOMST = toKronor(sum.income);
            row.KOSTALLM = toKronor(sum.general), row.KOSTSKOG = toKronor(sum.silviculture);
            row.KOSTAVV = toKronor(sum.felling);
            rows.push_back(row);
        }
    }
}

} // namespace MVCut

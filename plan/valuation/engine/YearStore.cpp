#include "plan/valuation/engine/YearStore.h"

#include <cstring>

std::vector<Interval> intervalsOf(const ValuationSettings& settings) {
    constexpr int young = 10;
    std::vector<Interval> all;
    for (int start = 0; start <= settings.span + settings.laterStep;) {
        const int years = start < young ? settings.youngStep : settings.laterStep;
        all.push_back({start, years});
        start += years;
    }
    return all;
}

Resvarde resultRow(int type, int group, int number, int option, const QString& label1, const QString& label2) {
    Resvarde row;
    memset(static_cast<void*>(&row), 0, sizeof row);
    row.TYP = qint16(type), row.GROUP = qint16(group), row.NR = qint16(number), row.OPTION = qint16(option);
    row.LABEL1.set(label1), row.LABEL2.set(label2);
    return row;
}

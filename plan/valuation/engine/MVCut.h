// What measures take, earn and cost, by class.
#pragma once

#include "plan/valuation/engine/YearStore.h"

#include <QStringList>

namespace MVCut {

struct Entry {
    bool used = false;
    qint64 withdrawal = 0, income = 0, general = 0, silviculture = 0, felling = 0;
    double area = 0;
    Entry& operator+=(const Entry& other);
};

class Store {
public:
    Store() : years_(51) {}
    void LaggTill(int year, int measureClass, const Entry& entry) { years_.add(year, measureClass, entry); }
    void keep() { years_.keep(); }
    void forget() { years_.forget(); }
    // `planYear`: what an interval begins with is told as a year.
    void ReportCutting(const ValuationSettings& settings, const QStringList& classes, int planYear,
                       ResultRows& rows) const;

private:
    YearStore<Entry> years_;
};

} // namespace MVCut

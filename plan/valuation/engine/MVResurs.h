// Machines and people that the measures take, by resource.
#pragma once

#include "plan/data/property/PlanSession.h"
#include "plan/valuation/engine/YearStore.h"

namespace MVResurs {

struct Entry {
    bool used = false;
    double volume = 0; // what it is measured in
    double days = 0;
    qint64 cost = 0;
    Entry& operator+=(const Entry& other);
};

class Store {
public:
    Store() : years_(101) {}
    void LaggTill(int year, int resource, qint64 unitCost, double days, double volume);
    void keep() { years_.keep(); }
    void forget() { years_.forget(); }
    // Says so and writes nothing when the resource register is not open.
    void Rapport(const ValuationSettings& settings, TDataModule1& plan, ResultRows& rows) const;

private:
    YearStore<Entry> years_;
};

} // namespace MVResurs

// Timber by assortment, and what an exchange template makes of a felling.
#pragma once

#include "common/records/Avd.h"
#include "plan/data/property/PlanSession.h"
#include "plan/valuation/data/ExchangeTemplate.h"
#include "plan/valuation/engine/YearStore.h"

#include <map>

namespace MVSort {

struct Entry {
    bool used = false;
    qint64 volume = 0; // in the assortment's unit
    qint64 income = 0, cost = 0;
    Entry& operator+=(const Entry& other);
};

class Store {
public:
    Store() : years_(301) {}
    void LaggTill(int year, int assortment, qint64 volume, qint64 income, qint64 cost);
    // Timber of a species that no assortment takes, or none at a price.
    void withoutPrice(int species, double m3sk) { unpriced_[species] += m3sk; }
    const std::map<int, double>& unpriced() const { return unpriced_; }
    void keep() { years_.keep(); }
    void forget() { years_.forget(); }
    // Says so and writes nothing when the assortment register is not open.
    void Rapport(const ValuationSettings& settings, TDataModule1& plan, ResultRows& rows) const;

private:
    YearStore<Entry> years_;
    std::map<int, double> unpriced_; // m3sk by species
};

// The income of a withdrawal in m3sk of trees with this diameter in cm; `parts` as MVTType::Store::LaggTill has them,
// `cost` per m3sk.
qint64 CreateAndUpdateSortiment(Store& store, const ExchangeTemplate& exchange, int year, const Avd& stand,
                                const std::array<double, 6>& parts, int diameter, qint64 cost, qint64 withdrawal);

} // namespace MVSort

// What the stand's first measure gives and takes, as the stand calculation has left it in the record: assortments by
// species and the resources that do the work.
#pragma once

#include "common/records/Avd.h"
#include "plan/data/property/PlanSession.h"

struct AssortmentRow {
    int species = 0, place = 0; // SORTIMENT[species][place]
    QString name, code, unit;
    int solid = 0; // m3fub
    int trade = 0; // in `unit`
    int price = 0; // kronor per unit
    qint64 sum() const { return qint64(trade) * price; }
};
std::vector<AssortmentRow> assortmentsOf(const Avd& stand, const TDataModule1& plan);

struct ResourceRow {
    int place = 0;            // of all its figures in the record
    QString name, unit, pace; // "m3fub", "m3fub/Timme"
    double performance = 0, days = 0, quantity = 0, price = 0;
    double sum() const { return price * quantity; }
};
std::vector<ResourceRow> resourcesOf(const Avd& stand, const TDataModule1& plan);

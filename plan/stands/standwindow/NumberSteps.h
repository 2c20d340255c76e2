// PgUp and PgDn by stand number: each number once, whatever parcel it lies in.
#pragma once

#include "common/StandKey.h"
#include "plan/data/property/PlanSession.h"

#include <QStringList>

class NumberSteps {
public:
    // Reads the register when that has not been done. False while "Stega via beståndsnummer" is off, or without stands.
    bool build(TDataModule1& plan);
    void forget(); // the register has other stands now
    // The 64-character key of the first stand with the next number; empty at the end.
    QString next(const StandKey& from, int direction, TDataModule1& plan) const;

private:
    QStringList numbers_, keys_; // the first stand of each number, in the order of the numbers
};

// Puts measures of a stand into the budget: those of its plan that are due, or one that the user has chosen.
#pragma once

#include "plan/data/property/CodeTexts.h"

#include <map>

struct Avd;

class Budget {
public:
    explicit Budget(TDataModule1& plan);

    bool enligtPlan = false; // the plan's own measures, and of those:
    bool alla = false;       // all four, not the first only
    bool oavsettTid = false; // also those of another period than 1

    MeasureInfo egen;         // else this one; a code of 0: none
    int uttag = 0;            // its removal, percent
    bool komplettera = false; // after the measures that are in the budget already, not in their place

    // What hindered a measure, for people; empty when all went well.
    QString SattBudgetAtgard(Avd& stand) const;

private:
    std::map<int, MeasureInfo> measures_; // by code
};

// Felling-area number as keys have it: right-adjusted, the last four characters.
QString TraktText(const QString& typed);
QStringList LasBefintligaTrakter(TDataModule1& plan); // of all stands, in the register's order

// What the valuation window holds: read once when a run starts, kept in a protocol (Protocol.h).
#pragma once

#include <QString>

struct ValuationSettings {
    enum class Cost { Template, Calculation, FixedPrice } cost = Cost::Template;
    enum class Income { Template, Calculation, Exchange, FixedPrice } income = Income::Template;
    double interest = 5;                         // percent a year
    int youngStep = 2, laterStep = 5, span = 30; // years: intervals of the first ten years and after, and of all
    int costPerHectare = 0, costPerM3sk = 0;     // general costs in kronor, never above 0
    bool planProposal = false;                   // the stands' own measures come first, for ten years
    bool overdueMeasures = false;                // those that are overdue, too
    QString priceList;                           // a key of section SORTIM in helpreg.ini; empty: the property's own
    // Ground and place, as the growth model wants them.
    bool dry = false, wet = false, grass = true, cowberry = true;
    int region = 2, climateZone = 3;
    // Kept with the others; nothing is calculated by them.
    bool thinningTemplate = false, finalFellingComputed = false;
};

// What a stand's planned measures earn and cost, in kronor, for display. What reports read (CUTNETTO) is stored by the
// stand calculation in the same way.
#pragma once

#include "common/records/Avd.h"
#include "plan/data/property/CodeTexts.h"

// Fixed parts, and as much per unit of the measure: of the given quantity for a volume measure, of the hectares that
// `areaShare` percent of the productive area make for an area measure. Other kinds have fixed parts only.
struct MeasureFigures {
    double areaShare = 0; // percent
    double costPerUnit = 0, fixedCost = 0, incomePerUnit = 0, fixedIncome = 0;
};
double measureQuantity(const MeasureInfo& measure, double areaShare, double productiveArea, double quantity);
int AtgardNetto(const MeasureInfo& measure, const MeasureFigures& figures, double productiveArea, double quantity);

// One line of the page "Ekonomi"; slots from 0.
struct MeasureEconomy {
    QString text; // "Gallring 85 m3sk"; nothing without a measure
    int net = 0;
    QString netPerUnit; // nothing without a quantity
};
// `solidPerStanding`: what priceUnit() says.
MeasureEconomy economyOf(const Avd& stand, int slot, const MeasureInfo& measure, double solidPerStanding = 1);

// Registers hold kronor per m3sk. Whoever has chosen so sees and types them per m3fub, and this is how much of that a
// m3sk of the measure is; 1 for all others, and for measures that are not priced by volume.
double priceUnit(const Avd& stand, int slot, const MeasureInfo& measure);
bool pricesUnderBark(); // the user's choice for all properties

// "da", "dg" or "dgv": how the property states diameters.
QString diameterKind(int diamTyp);

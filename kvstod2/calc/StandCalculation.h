// Everything that follows from a stand's entered figures, written into the stand's own record. Needs nothing but that
// record, the property's and the code registers, so it also answers as a yield table and as a price list: the valuation
// and the management templates call it with nearly empty records.
#pragma once

#include "common/records/Avd.h"
#include "common/records/Fast.h"
#include "kvstod2/calc/Yield.h"
#include "kvstod2/registers/HelpRegisters.h"
#include <array>

namespace StandCalculation {

struct Settings {
    bool volumeUnderBark = false; // a measure's income and cost are per m3fub, not m3sk
};

struct Context {
    const Fast& property;
    const HelpRegisters::Tables& registers;
    Settings settings;
};

// A stand of the area 0 or less is left as it is; numbers that no stand can have are first brought within bounds.
//
// Volumes: VOLHA is given per productive hectare and VOLTOT follows, or the reverse with M3SKTYP; VOLTSL shares VOLTOT.
// Yield (BERDIAM, BEREKHOJD, BEREKGYTA, BEREKSTAM, BEREKVOLHA): from H100, age and species alone; see Yield.h.
// Growth: TILLV is the next year's, TILLVPER that of the plan's ten years, both m3sk per hectare.
// Measures: UTGV is what slot k takes from what the slots before it leave. Slots of the kinds "högre" and "lägre"
// alternative take the place of the ordinary ones in high_utgv and low_utgv, and add nothing to UTGV. With the
// property's BUDGET set, a UTGV1 that is given stays.
// Outcome: of the first measure when it is in the budget, see below.
void calculate(Avd& stand, const Context& context);

// Brings a stand forward: age, volume, diameters, heights, basal area, stems, cutting class and the timing of measures,
// then calculates it. Measures by year always come nearer; by period only when `shiftPeriods`. Those whose time has
// passed get the priority `overdue`. A present value is not carried forward.
inline constexpr int overdue = -1;
void project(Avd& stand, int years, bool shiftPeriods, const Context& context);

// What others need to know of a stand.
struct Species {
    int row = 0, code = 0;
    Yield::Group group = Yield::Pine;
    double share = 0; // of the volume, the shares sum to 1
};
struct Facts {
    Yield::Site site;
    double idealYield = 0; // m3sk per hectare and year
    bool north = false;
    double area = 0; // productive, hectares
    int landUseGroup = 0;
    std::array<Species, 6> species{};
    int speciesCount = 0;
    std::array<double, Yield::groupCount> groups{}; // the species groups' shares
    double nobleShare = 0, broadleafShare = 0;
    const Species* main() const; // the largest; null on bare land
};
Facts facts(const Avd& stand, const Context& context);

// The kind of a measure slot, from its TYP: blank or G ordinary, H higher, L lower alternative, U done, A another
// choice.
enum class SlotKind { Ordinary, Higher, Lower, Outside };
SlotKind slotKind(const Avd& stand, int slot);

// The resource that a felling pays once, whatever its volume.
inline constexpr int movingMachines = 14;

// Whether somebody has entered what a slot earns or costs; otherwise it follows the trees and the price lists.
bool isPriceEntered(const Avd& stand, int slot);
void clearCalculatedPrices(Avd& stand); // those that nobody has entered: calculate() gives them anew

// Kronor that a slot leaves: income less cost, by the measure's own unit.
double netIncome(const Avd& stand, int slot, const Context& context);

} // namespace StandCalculation

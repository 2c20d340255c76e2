// What a felling gives: timber by assortment, its price, and what the machines cost. Pure functions on the code
// registers' rows.
#pragma once

#include "kvstod2/registers/HelpRegisters.h"
#include <array>
#include <span>

namespace Assortments {

// The parts (summing to 1) of a species' felled volume that become each of its assortments, at a mean diameter in mm
// at breast height. Timber is cut down to each assortment's least top diameter, the coarsest first; what is not
// straight or sound enough falls to the next, and the last takes the rest.
std::array<double, 5> shares(std::span<const HelpRegisters::Assortment* const, 5> assortments, int speciesGroup,
                             double diameter);

// Kronor per trade unit. Where the price goes by quality (1 to 5; 0 counts as 3) and top diameter, the log's top is
// taken as 73 percent of the diameter at breast height (mm) and the assortment's least diameter in decimetres more.
double price(const HelpRegisters::Assortment& assortment, double diameter, int quality);

// A volume under bark in the unit that the assortment is traded in. SORTENHET: 0 tonnes raw, 1 m3fub, 2 m3fpb, 3 m3sk,
// 4 loose m3, 5 pieces, 6 kg.
double tradeVolume(const HelpRegisters::Assortment& assortment, double solid);

// What slows a machine down.
struct Ground {
    int surface = 0, slope = 0; // 1 to 5
    double hauling = 0;         // metres to the road
    double stripRoads = 0;      // metres between strip roads; 0: the usual 20
};
enum class Machine { Harvester, Forwarder, Other };
// Quantity per time unit: the register's figure suits a mean stem of `usualStem` m3sk, even ground and 300 m of
// hauling.
double performance(const HelpRegisters::Resource& resource, Machine machine, double meanStem, double usualStem,
                   const Ground& ground);
// Working days of eight hours that a quantity takes.
double days(const HelpRegisters::Resource& resource, double quantity, double performance);

} // namespace Assortments

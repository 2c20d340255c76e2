#include "kvstod2/calc/Assortments.h"

#include "kvstod2/calc/Yield.h"

#include <algorithm>
#include <cmath>

namespace Assortments {

using HelpRegisters::Assortment;
using HelpRegisters::Resource;

namespace {

// The part of a stem's volume below the point where its diameter has fallen to `top`.
double partAbove(double diameter, double top) {
    const double part = top / std::max(0.9 * diameter, 1.0);
    return part >= 1 ? 0 : 1 - part * part;
}

// How much of the timber that is coarse enough also is good enough.
double goodPart(const Assortment& assortment, int group) {
    if (!assortment.fixedPrice)
        return group == Yield::Pine || group == Yield::Spruce || group == Yield::Lodgepole ? 0.95 : 0.55;
    return assortment.leastDiameter >= 100 ? 0.6 : 1;
}

} // namespace

std::array<double, 5> shares(std::span<const Assortment* const, 5> assortments, int speciesGroup, double diameter) {
    std::array<double, 5> result{};
    std::array<int, 5> order{0, 1, 2, 3, 4};
    std::stable_sort(order.begin(), order.end(), [&](int a, int b) {
        return (assortments[a] ? assortments[a]->leastDiameter : -1) >
               (assortments[b] ? assortments[b]->leastDiameter : -1);
    });
    double taken = 0;
    int last = -1;
    for (int i : order) {
        const Assortment* assortment = assortments[i];
        // The second of two that ask for the same diameter is made to order only.
        if (!assortment || (last >= 0 && assortment->leastDiameter == assortments[last]->leastDiameter))
            continue;
        const double coarse = std::max(partAbove(diameter, assortment->leastDiameter) - taken, 0.0);
        result[i] = coarse * goodPart(*assortment, speciesGroup);
        taken += result[i];
        last = i;
    }
    if (last >= 0)
        result[last] += 1 - taken;
    return result;
}

double price(const Assortment& assortment, double diameter, int quality) {
    if (assortment.fixedPrice)
        return assortment.price;
    const int row = quality <= 0 ? 2 : std::min(quality, 5) - 1;
    const int top = int(diameter / 10) * 73 / 100 + assortment.leastDiameter / 100;
    const int column = top < 12 ? 0 : top > 48 ? 20 : (top - 10) / 2;
    return assortment.prices[row][column];
}

namespace {
// Trade units in one m3fub.
double unitsPerSolid(const Assortment& assortment) {
    switch (assortment.unit) {
    case 0:
        return 0.88;
    case 2:
        return 1.12;
    case 3:
        return assortment.solidPerStanding > 0 ? 1 / assortment.solidPerStanding : 1.2;
    case 4:
        return 2.4;
    case 5:
        return 8; // logs
    case 6:
        return 880;
    default:
        return 1;
    }
}
} // namespace

double tradeVolume(const Assortment& assortment, double solid) {
    return solid * unitsPerSolid(assortment);
}

double performance(const Resource& resource, Machine machine, double meanStem, double usualStem, const Ground& ground) {
    double factor = 1 - 0.05 * std::max(ground.surface - 2, 0) - 0.07 * std::max(ground.slope - 2, 0);
    if (machine == Machine::Harvester && meanStem > 0 && usualStem > 0)
        factor *= std::clamp(std::sqrt(meanStem / usualStem), 0.4, 1.8);
    if (machine == Machine::Forwarder && ground.hauling > 0)
        factor *= 1000 / (700 + std::min(ground.hauling, 3000.0));
    if (machine != Machine::Other && ground.stripRoads > 20)
        factor *= std::max(20 / ground.stripRoads, 0.6);
    return resource.performance * factor;
}

double days(const Resource& resource, double quantity, double performance) {
    if (performance <= 0)
        return 0;
    const double units = quantity / performance;
    switch (resource.timeUnit) {
    case 0:
        return units * 220; // year
    case 1:
        return units * 20; // month
    case 2:
        return units;
    case 4:
        return units / 480; // minutes
    case 7:
        return 0;
    default:
        return units / 8; // hours
    }
}

} // namespace Assortments

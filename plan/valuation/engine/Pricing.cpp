#include "plan/valuation/engine/Pricing.h"

#include "plan/data/property/CodeTexts.h"
#include "plan/data/property/Stands.h"
#include "platform/base/Numbers.h"

#include <algorithm>
#include <cmath>
#include <stdexcept>

namespace Pricing {

PriceList::PriceList(const ValuationSettings& settings, const ExchangeTemplate& exchange, const CalculationBasis& basis,
                     std::map<int, int> costPerHectare, MVSort::Store& assortments, MVResurs::Store& resources)
    : settings_(settings), exchange_(exchange), basis_(basis), costPerHectare_(std::move(costPerHectare)),
      assortments_(assortments), resources_(resources) {
    basis_.property.BUDGET = true;
}

qint64 PriceList::AtgardKostnadHa(int code) const {
    const auto found = costPerHectare_.find(code);
    return found == costPerHectare_.end() ? 0 : -std::abs(toAmount(found->second));
}

Outcome PriceList::price(const PlannedMeasure& measure, const Felled& felled, const MVSupp::Trees& trees) const {
    using Cost = ValuationSettings::Cost;
    using Income = ValuationSettings::Income;
    const bool felling = isFellingClass(measure.measureClass);
    const bool byExchange = settings_.income == Income::Exchange;
    const bool calculateIncome =
        settings_.income == Income::Calculation || (settings_.income == Income::Template && measure.calculateRevenue);
    const bool calculateCost =
        settings_.cost == Cost::Calculation || (settings_.cost == Cost::Template && measure.calculateCost);
    const double area = trees.areas[size_t(felled.species)];

    Outcome outcome;
    if (felling && (calculateIncome || calculateCost)) {
        const Outcome calculated =
            CalculateRevenue(measure, felled, trees, calculateIncome, calculateCost, !byExchange);
        outcome.income = calculateIncome ? calculated.income : 0;
        outcome.cost = calculateCost ? calculated.cost : 0;
    } else if (calculateCost) {
        outcome.cost = std::llrint(double(AtgardKostnadHa(measure.code)) * area);
    }
    if (felling && byExchange) {
        const double diameter = KonverteraDiameter(felled.species == PMMDef::Tall, 1, basis_.property.DIAMTYP,
                                                   trees.records[size_t(felled.species)].dg * 1000);
        outcome.income = MVSort::CreateAndUpdateSortiment(
            assortments_, exchange_, felled.year, trees.stand, trees.parts(felled.species),
            int(std::lrint(diameter / 10)),
            calculateCost ? outcome.cost / std::max<qint64>(felled.withdrawal, 1) : toAmount(measure.cost),
            felled.withdrawal);
    } else if (!calculateIncome) {
        outcome.income = toAmount(double(measure.revenue) * double(felled.withdrawal));
    }
    if (!calculateCost)
        outcome.cost = toAmount(measure.cost * (felling ? double(felled.withdrawal) : area));
    if (log)
        log(QStringLiteral("Trädslag %1, åtgärd %2[%3], ålder: %4, uttag: %5 m3sk, diam: %6 mm, hdom: %7 dm, beräkna "
                           "intäkt/kostnad: %8/%9")
                .arg(felled.species)
                .arg(measure.code)
                .arg(measure.measureClass)
                .arg(felled.age)
                .arg(felled.withdrawal)
                .arg(trees.records[size_t(felled.species)].dg * 1000, 0, 'f', 0)
                .arg(trees.records[size_t(felled.species)].HDom, 0, 'f', 0)
                .arg(calculateIncome)
                .arg(calculateCost) +
            QStringLiteral(": intäkt %1, kostnad %2")
                .arg(Numbers::formatMask(QStringLiteral(",0"), toKronor(outcome.income)),
                     Numbers::formatMask(QStringLiteral(",0"), toKronor(outcome.cost))));
    return outcome;
}

Outcome PriceList::CalculateRevenue(const PlannedMeasure& measure, const Felled& felled, const MVSupp::Trees& trees,
                                    bool withIncome, bool withCost, bool withTimber) const {
    const TPmmTradslag& record = trees.records[size_t(felled.species)];
    const auto toShort = [](double value) { return qint16(std::clamp(std::nearbyint(value), 0.0, 32767.0)); };
    const qint16 diameter =
        toShort(KonverteraDiameter(felled.species == PMMDef::Tall, 1, basis_.property.DIAMTYP, record.dg * 1000));
    // Some broadleaves have no height curve; they stand among the others.
    double dominant = record.HDom;
    for (const TPmmTradslag& other : trees.records)
        if (record.HDom <= 0)
            dominant = std::max(dominant, other.HDom);

    const std::array<double, 6> parts = trees.parts(felled.species);
    Outcome outcome;
    bool first = felled.firstOfMeasure;
    for (int row = 0; row < 6; ++row) {
        if (parts[size_t(row)] <= 0 || felled.withdrawal <= 0)
            continue;
        Avd stand = trees.stand;
        for (int i = 0; i < 6; ++i) {
            stand.TSL[i] = i == row ? 100 : 0;
            stand.DIAMTSL[i] = diameter;
            stand.HTSL[i] = toShort(dominant * 0.85);
        }
        stand.ALDER = toShort(felled.age);
        for (int slot = 0; slot < 4; ++slot) {
            stand.BUDGETATG[slot] = false;
            stand.CUT[slot] = stand.PRI[slot] = stand.TYPAVV[slot] = stand.ATGAREAL[slot] = stand.UTGP[slot] = 0;
            stand.UTGV[slot] = 0;
            stand.TYP[slot].set({});
        }
        stand.BUDGETATG[0] = true;
        stand.CUT[0] = qint16(measure.code);
        stand.TYPAVV[0] = qint16(measure.measureClass);
        stand.PRI[0] = 1, stand.ATGAREAL[0] = 100;
        stand.UTGV[0] = float(double(felled.withdrawal) * parts[size_t(row)]);
        // What somebody has entered by hand holds for today's trees.
        stand.BERATG1 = false;
        stand.UTBFLAGGA = stand.KOSTFLAGGA = 0;
        basis_.calculate(stand);

        const double volume = stand.UTGV[0];
        const double cost = stand.COSTVARATG[0] * volume;
        const double income = stand.INCOMEVARATG[0] * volume + stand.INCOMEFIXATG[0];
        outcome.income += toAmount(income);
        if (withIncome && income <= 0)
            assortments_.withoutPrice(trees.stand.TSLKOD[row], volume);
        outcome.cost -= toAmount(cost + (first ? double(stand.COSTFIXATG[0]) : 0.0));

        const double timberCost = withCost ? cost : -measure.cost * double(stand.UTGV[0]);
        double timber = 0;
        for (const auto& species : stand.VOLUTBF)
            for (const qint32 part : species)
                timber += part;
        for (int i = 0; i < 15 && withTimber; ++i)
            if (const qint32 traded = stand.VOLUTB[i / 5][i % 5]; traded > 0)
                assortments_.LaggTill(felled.year, stand.SORTIMENT[i / 5][i % 5], traded,
                                      toAmount(double(stand.PRIS[i]) * traded),
                                      -toAmount(timber > 0 ? timberCost * stand.VOLUTBF[i / 5][i % 5] / timber : 0));
        for (int i = 0; i < 5; ++i) {
            if (stand.RESURS[i] > 0 && (first || stand.RESURS[i] != StandCalculation::movingMachines))
                resources_.LaggTill(felled.year, stand.RESURS[i], -toAmount(stand.KOST[i]), stand.DAGAR[i],
                                    stand.RESURS_VOLYM[i]);
        }
        first = false;
    }
    return outcome;
}

} // namespace Pricing

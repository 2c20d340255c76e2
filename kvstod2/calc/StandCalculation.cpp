#include "kvstod2/calc/StandCalculation.h"

#include "common/MapAreaCodes.h"
#include "common/StandAreas.h"
#include "kvstod2/calc/Assortments.h"
#include "kvstod2/calc/MapColours.h"

#include <cstring>
#include <limits>

namespace StandCalculation {

using HelpRegisters::Measure;

namespace {

template <class Whole> Whole whole(double value) {
    if (!(value > std::numeric_limits<Whole>::min()))
        return std::isnan(value) ? 0 : std::numeric_limits<Whole>::min();
    return value < std::numeric_limits<Whole>::max() ? Whole(std::floor(value + 0.5))
                                                     : std::numeric_limits<Whole>::max();
}
qint16 toShort(double value) {
    return whole<qint16>(value);
}

double percent(int value) {
    return std::clamp(value, 0, 100) / 100.0;
}

// No calculation may carry a damaged number further.
void removeNonNumbers(Avd& stand) {
    char* bytes = reinterpret_cast<char*>(&stand);
    for (const FieldDefinition& field : Avd::definition().fields) {
        if (field.type != FieldType::Float)
            continue;
        double value = 0;
        if (field.size == 4) {
            float narrow;
            memcpy(&narrow, bytes + field.offset, 4);
            value = narrow;
        } else {
            memcpy(&value, bytes + field.offset, 8);
        }
        if (!std::isfinite(value))
            memset(bytes + field.offset, 0, field.size);
    }
}

std::string_view textOf(const FixedText<4>& text) {
    return {text.bytes, strnlen(text.bytes, 4)};
}

// The register's codes for what works in the forest.
enum ResourceCode {
    FinalHarvester = 1,
    FinalForwarder = 2,
    ThinningHarvester = 3,
    ThinningForwarder = 4,
    SoilPreparation = 7,
    Planter = 8,
    Cleaner = 10,
    UndergrowthCleaner = 11,
    Fertilizing = 12,
    Excavator = 13,
    MovingMachines = movingMachines
};

int resourceOfClass(int measureClass) {
    switch (measureClass) {
    case 6:
        return SoilPreparation;
    case 7:
    case 9:
        return Planter;
    case 12:
    case 13:
        return Cleaner;
    case 5:
    case 14:
        return UndergrowthCleaner;
    case 15:
        return Fertilizing;
    case 17:
        return Excavator;
    default:
        return 0;
    }
}

// What a planter's performance counts.
int plantsPerHectare(int measureClass) {
    return measureClass == 7 ? 2300 : measureClass == 9 ? 600 : 0;
}

bool isThinning(const Measure& measure) {
    return measure.isFelling() && measure.measureClass != 3 && measure.measureClass != 4;
}

const Measure* measureOf(const Avd& stand, int slot, const Context& context) {
    return context.registers.measure(stand.CUT[slot], context.property.KODSYSTEM);
}

void setVolumes(Avd& stand, const Facts& facts) {
    stand.VOLHA = qint16(std::max<int>(stand.VOLHA, 0));
    stand.VOLTOT = float(std::max<double>(stand.VOLTOT, 0));
    if (stand.M3SKTYP)
        stand.VOLHA = toShort(facts.area > 0 ? stand.VOLTOT / facts.area : 0);
    else
        stand.VOLTOT = float(stand.VOLHA * facts.area);

    // Whole cubic metres that sum to the stand's: each row takes what is due up to and with it.
    double share = 0;
    qint32 given = 0;
    for (int row = 0; row < 6; ++row)
        stand.VOLTSL[row] = 0;
    for (int i = 0; i < facts.speciesCount; ++i) {
        share += facts.species[i].share;
        const qint32 due = whole<qint32>(stand.VOLTOT * share);
        stand.VOLTSL[facts.species[i].row] = due - given;
        given = due;
    }
}

// m3sk/ha of a stand now, with the decimals that a projection has left, and when somebody last gave them.
struct Volume {
    double now = 0, measured = 0;
    int measuredAge = 0;
};
Volume volumeOf(const Avd& stand) {
    const Calculated& last = stand.BERAKNAT;
    const int age = std::clamp<int>(stand.ALDER, 0, 500);
    if (last.measuredAge > 0 && last.measuredAge < age && std::abs(last.volume - float(stand.VOLHA)) <= 0.5F)
        return {last.volume, last.measuredVolume, last.measuredAge};
    const double given = std::max<double>(stand.VOLHA, 0);
    return {given, given, age};
}

// How much of its site's growth a stand makes. It goes on as it was measured: beside the normal stand of a later age,
// which is thinned meanwhile, it would seem denser and grow more each time that it is projected.
double growthPart(const Volume& volume, const Facts& facts, const Context& context) {
    const double rotation = facts.site ? Yield::rotation(facts.site) : 0;
    return Yield::growthPart(volume.measured, Yield::standing(volume.measuredAge, rotation, facts.idealYield),
                             context.property.TILLVAXTTYP);
}

void setYield(Avd& stand, const Facts& facts, const Context& context) {
    const double age = std::clamp<int>(stand.ALDER, 0, 500);
    const Yield::Stand normal = Yield::stand(facts.site, age, facts.idealYield, facts.groups, facts.north);
    const bool pine = facts.main() && facts.main()->group == Yield::Pine;
    stand.BERDIAM = toShort(Yield::toDiameterKind(pine, context.property.DIAMTYP, normal.diameter));
    stand.BEREKHOJD = toShort(Yield::toHeightKind(context.property.HOJDTYP, normal.height));
    stand.BEREKGYTA = float(normal.basalArea);
    stand.BEREKSTAM = toShort(normal.stems);
    stand.BEREKVOLHA = float(normal.volume);

    const double rotation = facts.site ? Yield::rotation(facts.site) : 0;
    stand.SLUTAVVALDER = toShort(rotation);
    const Yield::Group group = facts.main() ? facts.main()->group : Yield::groupOfSite(facts.site);
    stand.ls_age = qint16(Yield::lowestFellingAge(facts.site, group, facts.north));

    const double part = growthPart(volumeOf(stand), facts, context);
    const auto growth = [&](double years) {
        return age > 0 ? part * (Yield::production(age + years, rotation, facts.idealYield) -
                                 Yield::production(age, rotation, facts.idealYield))
                       : 0;
    };
    stand.TILLV = float(growth(1));
    stand.TILLVPER = float(growth(10));

    const double volume = stand.VOLHA > 0 ? double(stand.VOLHA) : normal.volume;
    const double stems = stand.STAM > 0 ? double(stand.STAM) : normal.stems;
    const double basalArea = stand.GYTA > 0 ? double(stand.GYTA) : normal.basalArea;
    const double height = stand.HOJD > 0 ? double(stand.HOJD) : normal.height;
    stand.MEDELSTAM = float(stems > 0 ? volume / stems : 0);
    stand.FORMTAL = float(basalArea > 0 ? volume / basalArea : 0);
    stand.FORMTALber = float(basalArea > 0 && height > 0 ? volume / basalArea / (height / 10) : 0);
    stand.GALLRINGSMALL = qint16(Yield::thinningNeed(basalArea, height, age, rotation));
}

void setRemovals(Avd& stand, const Facts& facts, const Context& context) {
    bool higher = false, lower = false;
    for (int slot = 0; slot < 4; ++slot) {
        higher = higher || slotKind(stand, slot) == SlotKind::Higher;
        lower = lower || slotKind(stand, slot) == SlotKind::Lower;
    }
    const bool keepFirst = context.property.BUDGET && stand.BUDGETATG[0] && stand.UTGV[0] > 0;
    double left = std::max<double>(stand.VOLTOT, 0);
    for (int slot = 0; slot < 4; ++slot) {
        const Measure* measure = measureOf(stand, slot, context);
        // Without the register a measure still is one; only its class is unknown.
        if (measure || stand.CUT[slot] <= 0 || !context.registers.measures().empty())
            stand.TYPAVV[slot] = measure ? qint16(measure->measureClass) : 0;
        if (measure && measure->measureClass > 0 && stand.ATGAREAL[slot] <= 0)
            stand.ATGAREAL[slot] = 100;

        double volume = 0;
        if (measure && measure->isFelling())
            volume = left * percent(stand.UTGP[slot]) * percent(stand.ATGAREAL[slot]);
        if (slot == 0 && keepFirst)
            volume = stand.UTGV[0];
        const SlotKind kind = slotKind(stand, slot);
        const bool ordinary = kind == SlotKind::Ordinary;
        stand.UTGV[slot] = float(ordinary || (slot == 0 && keepFirst) ? volume : 0);
        stand.low_utgv[slot] = float(kind == SlotKind::Lower || (ordinary && !lower) ? volume : 0);
        stand.high_utgv[slot] = float(kind == SlotKind::Higher || (ordinary && !higher) ? volume : 0);
        if (ordinary)
            left = std::max(left - volume, 0.0);
    }
    for (int row = 0; row < 6; ++row)
        stand.UTTAGTSL[row] = 0;
    for (int i = 0; i < facts.speciesCount; ++i)
        stand.UTTAGTSL[facts.species[i].row] = float(stand.UTGV[0] * facts.species[i].share);
}

// How thick the trees are that a measure takes, beside the stand's mean: thinnings take the smaller ones.
double felledPart(const Avd& stand, const Measure& measure) {
    if (!isThinning(measure))
        return 1;
    return stand.GALLRINGSKVOT > 0 ? std::clamp<double>(stand.GALLRINGSKVOT, 0.5, 1.5) : 0.9;
}

// Mean diameter of a species' trees that the first measure takes, in mm.
double felledDiameter(const Avd& stand, const Facts& facts, const Species& species, const Measure& measure) {
    const double mean = stand.DIAMTSL[species.row] > 0 ? stand.DIAMTSL[species.row]
                        : stand.DIAM > 0               ? stand.DIAM
                                         : Yield::diameter(facts.site, species.group, stand.ALDER, facts.north);
    return mean * felledPart(stand, measure);
}

// Mean stem of the trees that the first measure takes, in m3sk: from their diameter and height, or from the whole
// stand's figures where a species has none of its own.
double felledStem(const Avd& stand, const Facts& facts, const Measure& measure) {
    double stemsPerVolume = 0;
    for (int i = 0; i < facts.speciesCount; ++i) {
        const Species& species = facts.species[i];
        const double height = stand.HTSL[species.row] > 0 ? stand.HTSL[species.row] : stand.HOJD;
        if (height <= 0 || (stand.DIAMTSL[species.row] <= 0 && stand.DIAM <= 0))
            return stand.MEDELSTAM * std::pow(felledPart(stand, measure), 2);
        const double diameter = std::max(felledDiameter(stand, facts, species, measure), 1.0) / 1000;
        stemsPerVolume +=
            species.share / (std::numbers::pi / 4 * diameter * diameter * std::max(Yield::formHeight(height), 1.0));
    }
    return stemsPerVolume > 0 ? 1 / stemsPerVolume : 0;
}

void clearOutcome(Avd& stand, bool keepAssortments, bool keepPerformance) {
    stand.ANTSORT = 0;
    for (int i = 0; i < 3; ++i)
        for (int k = 0; k < 5; ++k) {
            stand.VOLUTB[i][k] = 0;
            stand.PRIS[5 * i + k] = 0;
            if (!keepAssortments)
                stand.SORTIMENT[i][k] = 0, stand.VOLUTBF[i][k] = 0;
        }
    for (int i = 0; i < 5; ++i) {
        stand.RESURS[i] = 0;
        stand.DAGAR[i] = stand.KOST[i] = stand.RESURS_VOLYM[i] = stand.RESURS_KOSTNAD[i] = 0;
        if (!keepPerformance)
            stand.PRESTATION[i] = 0;
    }
}

// Timber of the first measure. The three largest species stand for all. Returns the income in kronor.
double setAssortments(Avd& stand, const Facts& facts, const Measure& measure, const Context& context) {
    std::array<Species, 6> species = facts.species;
    std::stable_sort(species.begin(), species.begin() + facts.speciesCount,
                     [](const Species& a, const Species& b) { return a.share > b.share; });
    const int rows = std::min(facts.speciesCount, 3);
    double shares = 0, standingToSolid = 0;
    for (int i = 0; i < rows; ++i)
        shares += species[i].share;

    double income = 0, solidVolume = 0;
    for (int i = 0; i < 3; ++i) {
        std::array<const HelpRegisters::Assortment*, 5> assortments{};
        const double volume = i < rows ? stand.UTGV[0] * species[i].share / shares : 0;
        const double diameter = i < rows ? felledDiameter(stand, facts, species[i], measure) : 0;
        if (!stand.UTBFLAGGA && i < rows) {
            const HelpRegisters::Species* row = context.registers.speciesOf(species[i].code);
            for (int k = 0; row && k < 5; ++k)
                assortments[k] = context.registers.assortment(row->assortments[k]);
            const auto parts = Assortments::shares(assortments, species[i].group, diameter);
            for (int k = 0; k < 5; ++k) {
                if (!assortments[k] || parts[k] <= 0)
                    continue;
                stand.VOLUTBF[i][k] = whole<qint32>(volume * parts[k] * assortments[k]->solidPerStanding);
                stand.SORTIMENT[i][k] = stand.VOLUTBF[i][k] > 0 ? qint16(assortments[k]->id) : 0;
            }
        }
        for (int k = 0; k < 5; ++k) {
            const HelpRegisters::Assortment* assortment = context.registers.assortment(stand.SORTIMENT[i][k]);
            const double solid = std::max<double>(stand.VOLUTBF[i][k], 0);
            if (!assortment || stand.SORTIMENT[i][k] <= 0)
                continue;
            const int quality = i < rows ? stand.KVALITET[species[i].row] : 0;
            stand.VOLUTB[i][k] = whole<qint32>(Assortments::tradeVolume(*assortment, solid));
            stand.PRIS[5 * i + k] = whole<qint32>(Assortments::price(*assortment, diameter, quality));
            stand.ANTSORT = qint16(stand.ANTSORT + (solid > 0));
            income += double(stand.VOLUTB[i][k]) * stand.PRIS[5 * i + k];
            solidVolume += solid;
            standingToSolid += solid / (assortment->solidPerStanding > 0 ? assortment->solidPerStanding : 0.82);
        }
    }
    // Whole cubic metres in the rows, but the volume under bark is that of the whole removal.
    if (!stand.UTBFLAGGA && standingToSolid > 0)
        solidVolume *= stand.UTGV[0] / standingToSolid;
    stand.AVDVOLYMUB = float(solidVolume > 0 ? solidVolume : stand.UTGV[0] * 0.82);
    return income;
}

struct Cost {
    double variable = 0, fixed = 0; // kronor in all
};

// What the first measure costs, with the machines and people it takes.
Cost setResources(Avd& stand, const Facts& facts, const Measure& measure, const Context& context) {
    Cost cost;
    int row = 0;
    const double meanStem = measure.isFelling() ? felledStem(stand, facts, measure) : 0;
    const auto enter = [&](int code, double quantity, Assortments::Machine machine, double usualStem,
                           double givenUnitCost) {
        const HelpRegisters::Resource* resource = context.registers.resource(code);
        if (!resource || row >= 5 || quantity <= 0)
            return 0.0;
        const Assortments::Ground ground{stand.YTF, stand.LUTN, double(stand.AVSTBG), double(stand.STICKAVST)};
        const bool timed = resource->timeUnit != 7; // "Ingen": so much a piece
        double performance =
            timed ? Assortments::performance(*resource, machine, meanStem, usualStem, ground) : resource->performance;
        const bool byHand = stand.KOSTFLAGGA && stand.PRESTATION[row] > 0;
        if (byHand)
            performance = stand.PRESTATION[row];
        const double unitCost = givenUnitCost > 0 && !byHand ? givenUnitCost
                                : timed && performance > 0   ? resource->cost / performance
                                                             : resource->cost;
        stand.RESURS[row] = qint16(code);
        stand.PRESTATION[row] = float(performance);
        stand.DAGAR[row] = float(Assortments::days(*resource, quantity, performance));
        stand.RESURS_VOLYM[row] = float(quantity);
        stand.RESURS_KOSTNAD[row] = stand.KOST[row] = float(unitCost);
        ++row;
        return quantity * unitCost;
    };

    if (measure.isFelling()) {
        const double volume = stand.AVDVOLYMUB;
        const bool thinning = isThinning(measure);
        const double usualStem = thinning ? 0.12 : 0.45;
        cost.variable +=
            enter(thinning ? ThinningHarvester : FinalHarvester, volume, Assortments::Machine::Harvester, usualStem, 0);
        cost.variable +=
            enter(thinning ? ThinningForwarder : FinalForwarder, volume, Assortments::Machine::Forwarder, usualStem, 0);
        if (volume > 0)
            cost.fixed = enter(MovingMachines, 1, Assortments::Machine::Other, 0, 0);
        return cost;
    }
    const double area = facts.area * percent(stand.ATGAREAL[0]);
    // A combined measure shows what its parts take; its own cost is divided between them.
    std::vector<const Measure*> parts;
    double partsCost = 0;
    for (int code : measure.parts)
        if (const Measure* part = code > 0 ? context.registers.measure(code) : nullptr)
            parts.push_back(part), partsCost += part->costPerHectare;
    if (partsCost <= 0)
        parts = {&measure}, partsCost = measure.costPerHectare;
    double sum = 0;
    for (const Measure* part : parts) {
        const double perHectare = partsCost > 0 ? measure.costPerHectare * part->costPerHectare / partsCost : 0;
        const int rows = row;
        const int plants = plantsPerHectare(part->measureClass), units = plants > 0 ? plants : 1;
        const double cost = enter(resourceOfClass(part->measureClass), units * area, Assortments::Machine::Other, 0,
                                  perHectare / units);
        sum += row > rows ? cost : perHectare * area;
    }
    // Metres and pieces are not known here, so what they cost is one sum.
    (measure.unit == 2 ? cost.variable : cost.fixed) = sum;
    return cost;
}

// What the first measure earns and costs; its timber and resources go into the record.
Calculated::Price price(Avd& stand, const Facts& facts, const Measure& measure, const Context& context,
                        bool underBark) {
    const double income = measure.isFelling() && stand.UTGV[0] > 0 ? setAssortments(stand, facts, measure, context) : 0;
    const Cost cost = setResources(stand, facts, measure, context);
    const double quantity = measure.unit == 2 ? facts.area * percent(stand.ATGAREAL[0])
                            : underBark       ? double(stand.AVDVOLYMUB)
                                              : double(stand.UTGV[0]);
    const auto perUnit = [&](double kronor) { return float(quantity > 0 ? kronor / quantity : 0); };
    return {perUnit(income), perUnit(cost.variable), float(cost.fixed)};
}

bool isEntered(float value, float calculated) {
    return value != 0 && value != calculated;
}
bool isIncomeEntered(const Avd& stand, int slot) {
    return stand.INCOMEFIXATG[slot] != 0 || isEntered(stand.INCOMEVARATG[slot], stand.BERAKNAT.prices[slot - 1].income);
}
bool isCostEntered(const Avd& stand, int slot) {
    const Calculated::Price calculated = stand.BERAKNAT.prices[slot - 1];
    return isEntered(stand.COSTVARATG[slot], calculated.cost) ||
           isEntered(stand.COSTFIXATG[slot], calculated.fixedCost);
}

// A later measure of a budget earns and costs what it would as the first, until somebody enters another figure.
void setLaterPrice(Avd& stand, int slot, const Facts& facts, const Context& context) {
    const Measure* measure = measureOf(stand, slot, context);
    Calculated::Price now{};
    if (stand.BUDGETATG[slot] && measure) {
        Avd alone = stand;
        alone.UTGV[0] = stand.UTGV[slot], alone.ATGAREAL[0] = stand.ATGAREAL[slot];
        alone.AVDVOLYMUB = stand.UTGV[slot] * 0.82f;
        alone.UTBFLAGGA = alone.KOSTFLAGGA = 0;
        clearOutcome(alone, false, false);
        now = price(alone, facts, *measure, context, false);
    }
    if (!isIncomeEntered(stand, slot))
        stand.INCOMEVARATG[slot] = now.income;
    if (!isCostEntered(stand, slot))
        stand.COSTVARATG[slot] = now.cost, stand.COSTFIXATG[slot] = now.fixedCost;
    // What stands beside an entered figure is still the calculation's, and goes on when that one is taken away.
    Calculated::Price& written = stand.BERAKNAT.prices[slot - 1];
    if (stand.INCOMEVARATG[slot] == now.income)
        written.income = now.income;
    if (stand.COSTVARATG[slot] == now.cost)
        written.cost = now.cost;
    if (stand.COSTFIXATG[slot] == now.fixedCost)
        written.fixedCost = now.fixedCost;
}

void setOutcome(Avd& stand, const Facts& facts, const Context& context) {
    const Measure* first = measureOf(stand, 0, context);
    const bool inBudget = stand.BUDGETATG[0] && first && first->measureClass > 0;
    // What an outcome earned and cost goes with it when the measure leaves the budget.
    if (!inBudget && !stand.BERATG1 && (stand.ANTSORT > 0 || stand.RESURS[0] > 0))
        stand.INCOMEVARATG[0] = stand.INCOMEFIXATG[0] = stand.COSTVARATG[0] = stand.COSTFIXATG[0] = 0;
    clearOutcome(stand, inBudget && stand.UTBFLAGGA, inBudget && stand.KOSTFLAGGA);
    stand.AVDVOLYMUB = stand.UTGV[0] * 0.82f;
    if (inBudget) {
        const Calculated::Price now = price(stand, facts, *first, context, context.settings.volumeUnderBark);
        if (!stand.BERATG1) {
            stand.INCOMEVARATG[0] = now.income, stand.INCOMEFIXATG[0] = 0;
            stand.COSTVARATG[0] = now.cost, stand.COSTFIXATG[0] = now.fixedCost;
        }
    }
    for (int slot = 1; slot < 4; ++slot)
        setLaterPrice(stand, slot, facts, context);
    for (int slot = 0; slot < 4; ++slot)
        stand.CUTNETTO[slot] = whole<qint32>(netIncome(stand, slot, context));
}

} // namespace

const Species* Facts::main() const {
    const Species* result = nullptr;
    for (int i = 0; i < speciesCount; ++i)
        if (!result || species[i].share > result->share)
            result = &species[i];
    return result;
}

Facts facts(const Avd& stand, const Context& context) {
    Facts facts;
    facts.area = std::min(StandAreas::productive(stand), 1e5);
    const HelpRegisters::LandUseRow* landUse = context.registers.landUse(stand.AGOSLAG);
    facts.landUseGroup = landUse ? landUse->group : stand.AGOSLAG == 0 ? 0 : std::max<int>(stand.LANDUSEGRUPP, 1);

    facts.site = Yield::parseSite(textOf(stand.H100));
    const HelpRegisters::CountyRow* county = context.registers.county(context.property.LANKOD);
    const int yieldGroup = county ? std::clamp(county->yieldGroup, 1, 3) : 1;
    facts.north = county && yieldGroup == 1;
    if (facts.site) {
        const char name[4] = {facts.site.letter, char('0' + facts.site.metres / 10),
                              char('0' + facts.site.metres % 10)};
        if (const HelpRegisters::SiteRow* row = context.registers.site(name))
            facts.idealYield = row->idealYield[yieldGroup - 1];
        else if (stand.BONITET > 0)
            facts.idealYield = std::min<double>(stand.BONITET, 30);
        else
            facts.idealYield = 0.0115 * facts.site.metres * facts.site.metres; // near the register's for all species
    }

    double sum = 0;
    for (int row = 0; row < 6; ++row) {
        const int share = std::clamp<int>(stand.TSL[row], 0, 100);
        if (share == 0)
            continue;
        Species& species = facts.species[facts.speciesCount++];
        species.row = row;
        species.code = stand.TSLKOD[row];
        species.share = share;
        const HelpRegisters::Species* known = context.registers.speciesOf(species.code);
        species.group = known && known->group >= 0 && known->group < Yield::groupCount ? Yield::Group(known->group)
                                                                                       : Yield::groupOfSite(facts.site);
        sum += share;
    }
    for (int i = 0; i < facts.speciesCount; ++i) {
        Species& species = facts.species[i];
        species.share /= sum;
        facts.groups[species.group] += species.share;
        const bool broadleaf = species.group == Yield::Broadleaf || species.group == Yield::Birch ||
                               species.group == Yield::Oak || species.group == Yield::Beech;
        // Oak, beech, ash, elm, maple, lime, hornbeam and wild cherry: the register's codes 7 to 14.
        const bool noble = species.group == Yield::Oak || species.group == Yield::Beech ||
                           (broadleaf && species.code >= 7 && species.code <= 14);
        facts.broadleafShare += broadleaf ? species.share : 0;
        facts.nobleShare += noble ? species.share : 0;
    }
    return facts;
}

SlotKind slotKind(const Avd& stand, int slot) {
    switch (stand.TYP[slot].bytes[0]) {
    case 'H':
        return SlotKind::Higher;
    case 'L':
        return SlotKind::Lower;
    case 'U':
    case 'A':
        return SlotKind::Outside;
    default:
        return SlotKind::Ordinary;
    }
}

bool isPriceEntered(const Avd& stand, int slot) {
    return slot == 0 ? bool(stand.BERATG1) : isIncomeEntered(stand, slot) || isCostEntered(stand, slot);
}

void clearCalculatedPrices(Avd& stand) {
    if (stand.BUDGETATG[0] && !stand.BERATG1)
        stand.INCOMEVARATG[0] = stand.INCOMEFIXATG[0] = stand.COSTVARATG[0] = stand.COSTFIXATG[0] = 0;
    for (int slot = 1; slot < 4; ++slot) {
        if (!isIncomeEntered(stand, slot))
            stand.INCOMEVARATG[slot] = 0;
        if (!isCostEntered(stand, slot))
            stand.COSTVARATG[slot] = stand.COSTFIXATG[slot] = 0;
    }
}

double netIncome(const Avd& stand, int slot, const Context& context) {
    const Measure* measure = measureOf(stand, slot, context);
    if (!measure)
        return 0;
    double quantity = 0;
    if (measure->unit == 1)
        quantity = slot == 0 && context.settings.volumeUnderBark ? stand.AVDVOLYMUB : stand.UTGV[slot];
    else if (measure->unit == 2)
        quantity = StandAreas::productive(stand) * stand.ATGAREAL[slot] / 100.0;
    return stand.INCOMEVARATG[slot] * quantity + stand.INCOMEFIXATG[slot] -
           (stand.COSTVARATG[slot] * quantity + stand.COSTFIXATG[slot]);
}

void calculate(Avd& stand, const Context& context) {
    removeNonNumbers(stand);
    if (stand.AREAL <= 0)
        return;
    const Facts facts = StandCalculation::facts(stand, context);
    stand.LANDUSEGRUPP = qint16(facts.landUseGroup);
    stand.BONITET = float(facts.idealYield);
    const Species* main = facts.main();
    stand.MAINTREE = main ? qint16(main->code) : 0;
    stand.MAINTREETYP = main ? qint16(main->group) : facts.site ? qint16(Yield::groupOfSite(facts.site)) : 0;
    // What the law calls noble broadleaved forest: 70 percent broadleaves, half of all noble.
    stand.ArAdellov = facts.broadleafShare >= 0.695 && facts.nobleShare >= 0.495;
    if (const auto* landUse = context.registers.landUse(stand.AGOSLAG); landUse && !stand.ManuelltMarkvarde)
        stand.VARDEMARK = landUse->valuePerHectare;

    setVolumes(stand, facts);
    setYield(stand, facts, context);
    setRemovals(stand, facts, context);
    setOutcome(stand, facts, context);
    MapColours::set(stand, facts, context);
    removeNonNumbers(stand); // a quotient of absurd figures
}

namespace {

// Cutting classes that a growing stand passes through; the planner's other choices are left alone.
void advanceCuttingClass(Avd& stand, double height, double diameter, double rotation) {
    const QString before = stand.HKL.text().trimmed();
    QString now = before;
    if (now == "R1" && height >= 13)
        now = "R2";
    if (now == "R2" && diameter >= 80)
        now = "G1";
    if (now == "G1" && diameter >= 150)
        now = "G2";
    if (now == "G2" && stand.ALDER >= 0.85 * rotation)
        now = "S1";
    if (now == "S1" && stand.ALDER >= rotation)
        now = "S2";
    if (now != before)
        stand.HKL.set(now);
}

int yearsFrom(const RecordDate& date, const Fast& property, int least = 0) { // to the plan's
    return date.date().isValid() ? std::clamp(property.YEAR - date.date().year(), least, 100) : 0;
}

// The plan's periods end 3, 7 and 10 years after the inventory, and then the next one is the first. So it is the same
// whether a plan is projected every year or at once.
int periodsEnded(int years, const Fast& property) {
    int ended = 0;
    for (int year = yearsFrom(property.INDELDATE, property); years > 0; --years)
        if (++year % 10 == 3 || year % 10 == 7 || year % 10 == 0)
            ++ended;
    return ended;
}

// The property says how long its land lies bare, and how old the plants are that end it. They are of the species that
// the site index names.
void plant(Avd& stand, const Facts& facts, const Context& context) {
    stand.ALDER = qint16(std::max<int>(context.property.PLANTID, 1));
    stand.HKL.set(u"R1");
    if (facts.speciesCount > 0)
        return;
    for (const HelpRegisters::Species& species : context.registers.species())
        if (species.group == Yield::groupOfSite(facts.site)) {
            stand.TSL[0] = 100, stand.TSLKOD[0] = qint16(species.code);
            return;
        }
}

// A year at a time, so that a plan has the same forest in however many steps it is projected: what is true of young
// trees ends in the year in which they are no longer young.
void growOneYear(Avd& stand, const Facts& facts, bool planted, const Context& context) {
    const int age = std::min<int>(stand.ALDER, 500), later = std::min(age + 1, 500);
    const double rotation = Yield::rotation(facts.site);
    const auto normal = [&](double at) {
        return Yield::stand(facts.site, at, facts.idealYield, facts.groups, facts.north);
    };
    const Yield::Stand before = normal(age), after = normal(later);
    // By the normal stand's whole millimetres and decimetres: they add up to the same in however many steps.
    const auto grown = [](double value, double from, double to) {
        return value > 0 ? value + std::max(toShort(to) - toShort(from), 0) : 0;
    };

    const Volume old = volumeOf(stand);
    const double given = old.now, part = growthPart(old, facts, context);
    double volume = given + part * (Yield::production(later, rotation, facts.idealYield) -
                                    Yield::production(age, rotation, facts.idealYield));
    constexpr double worthMeasuring = 20; // m3sk/ha: from there on a volume of 0 is one that nobody has entered
    if (given <= 0 && before.volume >= worthMeasuring)
        volume = 0;
    const double oldHeight = stand.HOJD > 0 ? double(stand.HOJD) : before.height;
    const double height = stand.HOJD > 0 ? grown(stand.HOJD, before.height, after.height) : after.height;
    const double diameter = stand.DIAM > 0 ? grown(stand.DIAM, before.diameter, after.diameter) : after.diameter;

    // Basal area follows the volume, at the form height that the stand had beside the normal one. Of young trees a
    // few whole cubic metres do not tell it.
    const double oldForm =
        stand.GYTA > 0 && given >= worthMeasuring ? given / stand.GYTA : Yield::formHeight(oldHeight);
    const double form = oldForm * Yield::formHeight(height) / std::max(Yield::formHeight(oldHeight), 0.1);
    double basalArea = form > 0 ? volume / form : 0;
    double stems = stand.STAM > 0 ? double(stand.STAM) : std::max(before.stems, after.stems);
    const double tree = std::numbers::pi / 4 * diameter * diameter / 1e6;
    if (volume <= 0) {
        basalArea = stand.GYTA > 0 ? stand.GYTA + std::max(after.basalArea - before.basalArea, 0.0) : 0;
    } else if (diameter < 80 && basalArea > stems * tree) {
        // Few young trees have no more volume than they hold.
        basalArea = stems * tree;
        volume = std::max(given, basalArea * form);
    } else if (volume >= worthMeasuring) {
        stems = std::min(stems, basalArea / tree);
    }

    const bool measured = planted || stand.DIAM > 0 || stand.HOJD > 0 || stand.GYTA > 0 || stand.STAM > 0;
    const double basalFactor = stand.GYTA > 0 ? basalArea / stand.GYTA : 1;
    const double stemFactor = stand.STAM > 0 ? stems / stand.STAM : 1;
    stand.VOLHA = toShort(volume);
    stand.VOLTOT = float(volume * facts.area);
    stand.BERAKNAT.volume = float(volume);
    stand.BERAKNAT.measuredVolume = float(old.measured), stand.BERAKNAT.measuredAge = qint16(old.measuredAge);
    if (measured) {
        for (int i = 0; i < facts.speciesCount; ++i) {
            const int row = facts.species[i].row;
            stand.DIAMTSL[row] = toShort(grown(stand.DIAMTSL[row], before.diameter, after.diameter));
            stand.HTSL[row] = toShort(grown(stand.HTSL[row], before.height, after.height));
            stand.GYTSL[row] =
                float(stand.GYTSL[row] > 0 ? stand.GYTSL[row] * basalFactor : basalArea * facts.species[i].share);
            stand.STAMTSL[row] = toShort(stand.STAMTSL[row] * stemFactor);
        }
        stand.DIAM = toShort(diameter);
        stand.HOJD = toShort(height);
        stand.GYTA = float(basalArea);
        if (diameter > 0) // plants are counted when they are trees
            stand.STAM = toShort(stems);
    }
    stand.ALDER = qint16(later);
    advanceCuttingClass(stand, height, diameter, rotation);
}

} // namespace

void project(Avd& stand, int years, bool shiftPeriods, const Context& context) {
    removeNonNumbers(stand);
    stand.VARDENU = 0;
    years = std::clamp(years, 0, 100);
    for (int slot = 0; slot < 4; ++slot) {
        if (stand.CUT[slot] <= 0 || stand.PRI[slot] <= 0)
            continue;
        constexpr int afterThem = 4; // later than in the plan's periods
        const int before = stand.PRI[slot];
        const int now = context.property.PRIORITET ? before - years
                        : shiftPeriods             ? std::min(before, afterThem) - periodsEnded(years, context.property)
                                                   : before;
        stand.PRI[slot] = qint16(now > 0 ? now : overdue);
    }

    Facts facts = StandCalculation::facts(stand, context);
    // Bare since the last measure, which an older plan may have got years after its own, or since the inventory.
    const int bare = stand.ADATE.date().isValid() ? yearsFrom(stand.ADATE, context.property, -100)
                                                  : yearsFrom(context.property.INDELDATE, context.property);
    const int tooLong = bare + years - context.property.KALMARKSTID;
    const bool planted =
        facts.site && facts.landUseGroup == 0 && stand.ALDER <= 0 && context.property.KALMARKSTID > 0 && tooLong > 0;
    if (planted) {
        plant(stand, facts, context);
        years = std::min(years, tooLong);
        facts = StandCalculation::facts(stand, context);
    }
    if (facts.site && stand.ALDER > 0 && stand.AREAL > 0)
        for (; years > 0; --years)
            growOneYear(stand, facts, planted, context);
    calculate(stand, context);
}

} // namespace StandCalculation

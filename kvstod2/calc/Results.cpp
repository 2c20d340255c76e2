#include "kvstod2/calc/Results.h"

#include "common/Analyses.h"
#include "common/CodeLists.h"
#include "common/MapAreaCodes.h"
#include "common/StandAreas.h"
#include "kvstod2/calc/PropertySettings.h"

#include <cstring>

using HelpRegisters::Measure;
using StandCalculation::Facts;

namespace {

constexpr int layerGroup = 50;
// A species' GROUP number is its code. Above 50, which is taken, it is two more: 51 is for trees of no known species.
constexpr int unknownSpecies = 51;
int speciesNumber(int code) {
    return code <= 0 ? unknownSpecies : code < layerGroup ? code : code + 2;
}
int speciesCode(int number) {
    return number < layerGroup ? number : number - 2;
}

enum Type {
    LandUse = 0,
    Age = 1,
    CuttingClass = 2,
    TargetClass = 3,
    Species = 4,
    Nature = 5,
    Felling = 6,
    Silviculture = 7,
    Cleaning = 8,
    Stage = 15,
    BroadleafDominated = 16,
    SpruceDominated = 17,
    Budget = 20,
    Measures = 30,
    SiteIndex = 40
};

// The viewer's four kinds of felling; continuous-cover and conservation fellings count as thinnings.
int fellingGroup(int measureClass) {
    return measureClass >= 1 && measureClass <= 4 ? measureClass - 1 : 1;
}

constexpr char stages[] = "KRGSE";
const char* const stageNames[] = {"Ej klassat",          "Kalmark", "Röjningsskog", "Gallringsskog",
                                  "Slutavverkningsskog", "Restskog"};
constexpr char siteLetters[] = "TGBFECS";

// What the cutting classes mean, by the list's usual codes.
QString cuttingClassName(const QString& code) {
    static const std::map<QString, QString> names{{"K1", "Kalmark"},
                                                  {"K2", "Behandlad kalmark"},
                                                  {"R1", "Plantskog"},
                                                  {"R2", "Ungskog"},
                                                  {"G1", "Yngre gallringsskog"},
                                                  {"G2", "Äldre gallringsskog"},
                                                  {"S1", "Mogen skog"},
                                                  {"S2", "Avverkningsmogen"},
                                                  {"S3", "Sparad äldre skog"},
                                                  {"E1", "Gles restskog"},
                                                  {"E2", "Restskog"},
                                                  {"E3", "Restskog"}};
    const auto found = names.find(code);
    return found == names.end() ? code : code + " " + found->second;
}

float shown(double value) {
    return std::isfinite(value) ? float(value) : 0;
}
float ratio(double sum, double by, double factor = 1) {
    return by > 0 ? shown(factor * sum / by) : 0;
}

} // namespace

void Results::Cut::add(const Cut& other, double part) {
    volume += part * other.volume, area += part * other.area;
    lower += part * other.lower, lowerArea += part * other.lowerArea;
    higher += part * other.higher, higherArea += part * other.higherArea;
}

void Results::Sum::add(const Sum& other, double part) {
    stands += other.stands; // a stand with two species is a whole one to both
    area += other.area * part, volume += other.volume * part, growth += other.growth * part;
    growthPeriod += other.growthPeriod * part, yield += other.yield * part;
    layerArea += other.layerArea * part, layerVolume += other.layerVolume * part,
        layerGrowth += other.layerGrowth * part;
    treeVolume += other.treeVolume * part, diameter += other.diameter * part, height += other.height * part,
        basalArea += other.basalArea * part;
    stems += other.stems * part, age += other.age * part, rotation += other.rotation * part;
    careArea += other.careArea * part, careVolume += other.careVolume * part;
    measureArea += other.measureArea * part, measureVolume += other.measureVolume * part;
    income += other.income * part, value += other.value * part;
    thinning.add(other.thinning, part), regeneration.add(other.regeneration, part);
    clearFelling.add(other.clearFelling, part), layers.add(other.layers, part);
    if (other.colour)
        colour = other.colour;
}

Results::Results(const StandCalculation::Context& context) : context_(context) {}

Results::Sum Results::sumOf(const Avd& stand, const Facts& facts, bool layer) const {
    Sum sum;
    const double area = facts.area, volume = std::max<double>(stand.VOLTOT, 0);
    sum.volume = sum.treeVolume = volume;
    sum.growth = stand.TILLV * area;
    sum.growthPeriod = stand.TILLVPER * area;
    const auto known = [](double measured, double usual) { return measured > 0 ? measured : usual; };
    // The calculated trees are a normal stand's; a thin one has fewer.
    const double stocking = Yield::growthPart(stand.VOLHA, stand.BEREKVOLHA, 0);
    sum.basalArea = known(stand.GYTA, stand.BEREKGYTA * stocking) * area;
    sum.stems = known(stand.STAM, stand.BEREKSTAM * stocking) * area;
    sum.diameter = known(stand.DIAM, stand.BERDIAM) * volume;
    sum.height = known(stand.HOJD, stand.BEREKHOJD) * volume;
    sum.rotation = stand.SLUTAVVALDER * volume;
    sum.colour = stand.MAPAGOKOD;
    if (layer) {
        sum.layerArea = area, sum.layerVolume = volume, sum.layerGrowth = sum.growth;
    } else {
        sum.stands = 1;
        sum.area = area;
        sum.yield = stand.BONITET * area;
        sum.age = std::max<int>(stand.ALDER, 0) * area;
    }
    if (stand.MALKLASS >= 2) { // PF by its share, NS and NO wholly
        const double part = stand.MALKLASS == 2 ? std::clamp<int>(stand.PROCKOMB, 0, 100) / 100.0 : 1;
        sum.careArea = sum.area * part, sum.careVolume = volume * part;
    }
    for (int slot = 0; slot < 4; ++slot) {
        const Measure* measure = context_.registers.measure(stand.CUT[slot], context_.property.KODSYSTEM);
        if (!measure || measure->measureClass <= 0)
            continue;
        const double cutArea = layer ? 0 : area * std::clamp<int>(stand.ATGAREAL[slot], 0, 100) / 100.0;
        if (StandCalculation::slotKind(stand, slot) == StandCalculation::SlotKind::Ordinary)
            sum.measureArea += cutArea, sum.measureVolume += stand.UTGV[slot], sum.income += stand.CUTNETTO[slot];
        if (!measure->isFelling())
            continue;
        Cut& cut = layer || measure->measureClass == 4 ? sum.layers
                   : measure->measureClass != 3        ? sum.thinning
                   : stand.UTGP[slot] < 100            ? sum.regeneration
                                                       : sum.clearFelling;
        const auto take = [cutArea](double volume, double& total, double& totalArea) {
            if (volume > 0)
                total += volume, totalArea += cutArea;
        };
        take(stand.UTGV[slot], cut.volume, cut.area);
        take(stand.low_utgv[slot], cut.lower, cut.lowerArea);
        take(stand.high_utgv[slot], cut.higher, cut.higherArea);
    }
    return sum;
}

Results::Classes Results::classesOf(const Avd& stand, const Facts& facts) const {
    Classes classes;
    classes.age = PropertySettings::ageClasses(context_.property).of(stand.ALDER);
    const QString cuttingClass = stand.HKL.text().trimmed();
    classes.cuttingClass =
        cuttingClass.isEmpty() ? 0 : std::max<int>(0, CodeLists::list("CSV_HUGGNINGSKLASSER").indexOf(cuttingClass));
    const char* stage = cuttingClass.isEmpty() ? nullptr : strchr(stages, cuttingClass[0].toLatin1());
    classes.stage = stage && *stage ? int(stage - stages) + 1 : 0;
    classes.targetClass = std::clamp<int>(stand.MALKLASS, 0, 4);
    // A class that the planner has set, else what is to be kept or created.
    classes.nature = stand.NATURKLASS >= 1 && stand.NATURKLASS <= 4     ? stand.NATURKLASS
                     : stand.Naturvarden >= 1 && stand.Naturvarden <= 2 ? 4 + stand.Naturvarden
                                                                        : 0;
    classes.broadleaves = facts.broadleafShare >= 0.495;
    classes.spruce = facts.groups[Yield::Spruce] >= 0.495;
    return classes;
}

void Results::addLand(const Avd& stand, const Facts& facts, Sum own) {
    own.value = stand.VARDEMARK * own.area;
    sums_[{LandUse, facts.landUseGroup, stand.AGOSLAG}].add(own);

    // Deductions larger than the stand cannot take more than there is.
    const double entered = StandAreas::smallDeductions(stand);
    const double room = std::max<double>(stand.AREAL - std::max<double>(stand.AREALAVDRAG, 0), 0);
    const double part = entered > room ? room / entered : 1;
    for (int i = 0; i < 3; ++i) {
        if (!(stand.PROCD[i] > 0))
            continue;
        const auto* description = context_.registers.description(stand.AVDRKOD[i], context_.property.KODSYSTEM);
        constexpr int otherUnproductive = 3; // rocks and wet hollows that nobody has named
        const int landUse = description && description->category == 5 ? description->landUse : otherUnproductive;
        const HelpRegisters::LandUseRow* row = context_.registers.landUse(landUse);
        Sum deduction;
        deduction.area = stand.PROCD[i] * part;
        deduction.value = row ? row->valuePerHectare * deduction.area : 0;
        sums_[{LandUse, row ? row->group : 1, landUse}].add(deduction);
    }
}

template <class Take> void Results::eachSpecies(const Facts& facts, Take take) const {
    const StandCalculation::Species* main = facts.main();
    if (!main || !context_.property.TSLVIS)
        take(speciesNumber(main ? main->code : 0), 1.0);
    else
        for (int i = 0; i < facts.speciesCount; ++i)
            take(speciesNumber(facts.species[i].code), facts.species[i].share);
}

void Results::addForest(const Sum& sum, const Classes& classes, const Facts& facts, bool ownLayer) {
    sums_[{Age, 0, classes.age}].add(sum);
    if (ownLayer)
        sums_[{Age, layerGroup, classes.age}].add(sum);
    else if (facts.speciesCount > 0 || sum.volume > 0)
        eachSpecies(facts, [&](int number, double part) { sums_[{Age, number, classes.age}].add(sum, part); });
    sums_[{CuttingClass, 0, classes.cuttingClass}].add(sum);
    sums_[{TargetClass, 0, classes.targetClass}].add(sum);
    sums_[{Nature, 0, classes.nature}].add(sum);
    sums_[{Stage, 0, classes.stage}].add(sum);
    if (classes.broadleaves)
        sums_[{BroadleafDominated, 0, classes.age}].add(sum);
    if (classes.spruce)
        sums_[{SpruceDominated, 0, classes.age}].add(sum);
    if (facts.site) {
        const int letter = int(strchr(siteLetters, facts.site.letter) - siteLetters);
        sums_[{SiteIndex, letter, facts.site.metres}].add(sum);
    }
}

void Results::addMeasures(const Avd& stand, const Facts& facts, bool layer) {
    if (stand.MAPATGKOD > 0)
        measureColours_.insert(stand.MAPATGKOD);
    if (stand.MAPATGKOD > 0 && stand.BUDGETATG[0])
        budgetColours_.insert(stand.MAPATGKOD);
    for (int slot = 0; slot < 4; ++slot) {
        const Measure* measure = context_.registers.measure(stand.CUT[slot], context_.property.KODSYSTEM);
        if (!measure || measure->measureClass <= 0 ||
            StandCalculation::slotKind(stand, slot) != StandCalculation::SlotKind::Ordinary)
            continue;
        const int time = std::clamp<int>(stand.PRI[slot], 0, 99), code = stand.CUT[slot];
        Sum sum;
        sum.stands = 1;
        sum.area = sum.measureArea = facts.area * std::clamp<int>(stand.ATGAREAL[slot], 0, 100) / 100.0;
        sum.volume = sum.measureVolume = stand.UTGV[slot];
        sum.income = stand.CUTNETTO[slot];
        sum.colour = MapAreaCodes::measureKind(measure->measureClass) >= 0
                         ? MapAreaCodes::measure(MapAreaCodes::measureKind(measure->measureClass))
                         : 0;
        const int group = measure->isFelling() ? fellingGroup(measure->measureClass) : 4;
        sums_[{Measures, 0, code}].add(sum);
        if (stand.BUDGETATG[slot])
            sums_[{Budget, group, code}].add(sum);
        if (measure->isFelling()) {
            sums_[{Felling, group, time}].add(sum);
            continue;
        }
        const int measureAndTime = code * 100 + time;
        sums_[{Silviculture, 0, measureAndTime}].add(sum);
        if (layer)
            sums_[{Silviculture, layerGroup, measureAndTime}].add(sum);
        else if (facts.speciesCount > 0)
            eachSpecies(facts, [&](int number, double part) {
                sums_[{Silviculture, number, measureAndTime}].add(sum, part);
            });
        if (measure->measureClass >= 12 && measure->measureClass <= 14)
            sums_[{Cleaning, 0, time}].add(sum);
    }
}

void Results::addPatterns(const Avd& stand) {
    const int layer = stand.AVDSKIKT.number();
    if (layer > 2 || layer < 0) // a deviating part has no area of its own
        return;
    if (stand.MAPRASTERKOD > 1)
        patterns_[layer == 1   ? MapAreaCodes::layerOver
                  : layer == 2 ? MapAreaCodes::layerUnder
                               : int(stand.MAPRASTERKOD)] = stand.MAPRASTERKOD;
    if (layer == 0 && stand.Adellovskogsraster > 1 && stand.Adellovskogsraster != MapAreaCodes::noPattern)
        patterns_[MapAreaCodes::nobleBroadleaves] = stand.Adellovskogsraster;
}

void Results::flushLayers() {
    for (const Layer& layer : waiting_)
        addForest(layer.sum, layer.classes, layer.facts, true);
    waiting_.clear();
}

void Results::add(const Avd& stand, bool newStand) {
    if (newStand)
        flushLayers();
    if (!(stand.AREAL > 0))
        return;
    const Facts facts = StandCalculation::facts(stand, context_);
    const int layerNumber = stand.AVDSKIKT.number();
    const bool layer = layerNumber == 1 || layerNumber == 2;
    ++stands_;
    const Sum sum = sumOf(stand, facts, layer);
    if (layer)
        sums_[{LandUse, facts.landUseGroup, stand.AGOSLAG}].add(sum);
    else
        addLand(stand, facts, sum);
    if (!layer && stand.MAPAGOKOD > 0)
        landUseColours_.insert(stand.MAPAGOKOD);
    addPatterns(stand);
    for (int i = 0; i < facts.speciesCount; ++i)
        sums_[{Species, 0, speciesNumber(facts.species[i].code)}].add(sum, facts.species[i].share);
    if (facts.speciesCount == 0 && sum.volume > 0)
        sums_[{Species, 0, unknownSpecies}].add(sum);
    addMeasures(stand, facts, layer);
    if (facts.landUseGroup != 0)
        return;

    const Classes classes = classesOf(stand, facts);
    if (layer && !context_.property.SKIKT) {
        waiting_.push_back({sum, classes, facts});
        return;
    }
    addForest(sum, classes, facts, layer);
    if (layerNumber == 0) {
        for (Layer& above : waiting_) {
            // Its trees say nothing of the stand's mean diameter and height.
            above.sum.treeVolume = above.sum.diameter = above.sum.height = above.sum.rotation = 0;
            addForest(above.sum, classes, facts.speciesCount > 0 ? facts : above.facts, false);
        }
        waiting_.clear();
    }
}

double Results::landArea() const {
    double area = 0;
    for (auto it = sums_.lower_bound({LandUse, 0, 0}); it != sums_.end() && std::get<0>(it->first) == LandUse; ++it)
        area += std::get<1>(it->first) != 4 ? it->second.area : 0;
    return area;
}

namespace {
template <class Sums, class Value> double sumOfType(const Sums& sums, int type, int group, Value value) {
    double total = 0;
    for (auto it = sums.lower_bound({type, group, 0});
         it != sums.end() && std::get<0>(it->first) == type && std::get<1>(it->first) == group; ++it)
        total += value(it->second);
    return total;
}
} // namespace

double Results::productiveArea() const {
    return sumOfType(sums_, LandUse, 0, [](const Sum& sum) { return sum.area; });
}

double Results::growthPerHectare() const {
    const double area = productiveArea();
    return area > 0 ? sumOfType(sums_, Age, 0, [](const Sum& sum) { return sum.growth; }) / area : 0;
}

double Results::meanYield() const {
    const double area = productiveArea();
    return area > 0 ? sumOfType(sums_, Age, 0, [](const Sum& sum) { return sum.yield; }) / area : 0;
}

void Results::label(const Key& key, Resultat& row) const {
    const auto [type, group, number] = key;
    QString first, second;
    const auto& registers = context_.registers;
    const auto measureName = [&](int code) {
        const Measure* measure = registers.measure(code, context_.property.KODSYSTEM);
        return measure ? measure->name : QString::number(code);
    };
    const PropertySettings::AgeClasses ages = PropertySettings::ageClasses(context_.property);
    switch (type) {
    case LandUse: {
        const auto* landUse = registers.landUse(number);
        first = landUse ? landUse->name : QString::number(number);
        break;
    }
    case Age:
    case BroadleafDominated:
    case SpruceDominated:
        first = QString::number(ages.upperAge(number));
        second = number == 0 ? QStringLiteral("Kalmark")
                 : number == ages.count() - 1
                     ? QStringLiteral("%1- år").arg(ages.lowerAge(number))
                     : QStringLiteral("%1-%2 år").arg(ages.lowerAge(number)).arg(ages.upperAge(number));
        break;
    case CuttingClass:
        first = number > 0 ? CodeLists::KodText(number, CodeLists::list("CSV_HUGGNINGSKLASSER")) : QString();
        second = number > 0 ? cuttingClassName(first) : QStringLiteral("Ej klassat");
        break;
    case TargetClass:
        first =
            number > 0 ? CodeLists::KodText(number, CodeLists::list("CSV_MALKLASSER")) : QStringLiteral("Ej klassat");
        break;
    case Species: {
        const auto* species = registers.speciesOf(speciesCode(number));
        first = species                    ? species->name
                : number == unknownSpecies ? QStringLiteral("Okänt trädslag")
                                           : QString::number(speciesCode(number));
        break;
    }
    case Nature:
        first = number == 0   ? QStringLiteral("Inga naturvärden")
                : number <= 4 ? QStringLiteral("Klass %1").arg(number)
                : number == 5 ? QStringLiteral("Bevarande")
                              : QStringLiteral("Nyskapande");
        break;
    case Felling: {
        static const char* const groups[] = {"Första gallring", "Gallring", "Föryngringsavverkning",
                                             "Avverkning överståndare"};
        first = QString::fromUtf8(groups[std::clamp(group, 0, 3)]);
        second = measureTiming(number, context_.property);
        break;
    }
    case Silviculture:
        first = measureName(number / 100);
        second = measureTiming(number % 100, context_.property);
        break;
    case Cleaning:
        first = measureTiming(number, context_.property);
        break;
    case Stage:
        first = second = QString::fromUtf8(stageNames[std::clamp(number, 0, 5)]);
        break;
    case Budget:
    case Measures:
        first = second = measureName(number);
        break;
    case SiteIndex:
        first = QStringLiteral("%1%2").arg(QLatin1Char(siteLetters[group])).arg(number, 2, 10, QLatin1Char('0'));
        break;
    }
    row.LABEL1.set(first);
    row.LABEL2.set(second);
}

std::vector<Resultat> Results::rows() {
    flushLayers();
    // An age distribution is read row by row, so each species has a row for every class, also for those without a
    // stand.
    std::set<int> ageGroups{0};
    for (const auto& [key, sum] : sums_) {
        if (std::get<0>(key) == Age)
            ageGroups.insert(std::get<1>(key));
        if (std::get<0>(key) == Species)
            ageGroups.insert(std::get<2>(key));
    }
    const int ageClasses = PropertySettings::ageClasses(context_.property).count();
    if (stands_ > 0)
        for (int group : ageGroups)
            for (int number = 0; number < ageClasses; ++number)
                sums_.try_emplace({Age, group, number});

    std::map<std::pair<int, int>, double> areas;
    for (const auto& [key, sum] : sums_)
        areas[{std::get<0>(key), std::get<0>(key) == LandUse ? 0 : std::get<1>(key)}] += sum.area;

    std::vector<Resultat> rows;
    rows.reserve(sums_.size());
    Key before{-1, 0, 0};
    int sequence = 0;
    for (const auto& [key, sum] : sums_) {
        const auto [type, group, number] = key;
        sequence = std::get<0>(before) == type && std::get<1>(before) == group ? sequence + 1 : 1;
        before = key;
        Resultat row;
        memset(static_cast<void*>(&row), 0, sizeof row);
        row.ID = qint16(rows.size() + 1);
        row.YEAR = context_.property.YEAR;
        row.TYPE = qint16(type), row.GROUP = qint16(group);
        row.NR = qint16(type == Silviculture ? sequence : number);
        label(key, row);

        const double area = sum.area;
        row.AREALHA = shown(area);
        row.AREALPROC = ratio(area, areas[{type, type == LandUse ? 0 : group}], 100);
        row.BONITET = shown(sum.yield);
        row.INCREMENTM3 = shown(sum.growth);
        row.INCREMENTM3HA = ratio(sum.growth, area);
        row.INCREMENTPROC = ratio(sum.growth, sum.volume, 100);
        row.GROWTHM3 = shown(sum.growthPeriod);
        row.GROWTHM3HA = ratio(sum.growthPeriod, area);
        row.GROWTHPROC = ratio(sum.growthPeriod, sum.volume, 100);
        row.VOLUMEM3 = shown(sum.volume);
        row.VOLUMEHA = ratio(sum.volume, area);
        row.DIAMETER = type == LandUse ? shown(sum.value) : ratio(sum.diameter, sum.treeVolume);
        row.DIAMHA = ratio(sum.diameter, sum.treeVolume);
        row.HIGHT = row.HIGHTHA = ratio(sum.height, sum.treeVolume);
        row.BASALAREA = row.BASALHA = ratio(sum.basalArea, area);
        row.STEM = shown(sum.stems);
        row.STEMHA = ratio(sum.stems, area);
        row.MEDELAGE = ratio(sum.age, area);
        row.OMLOPPSTID = ratio(sum.rotation, sum.treeVolume);
        row.NUMBEROFSTAND = shown(sum.stands);
        row.COLOR = float(sum.colour);
        row.SKIKT_HA = row.LAYER_HA = shown(sum.layerArea);
        row.SKIKT_M3 = shown(sum.layerVolume);
        row.SKIKT_GROWTH = shown(sum.layerGrowth);
        row.HANSYNHA = shown(sum.careArea), row.HANSYNM3 = shown(sum.careVolume);
        row.MEASUREHA = shown(sum.measureArea), row.MEASUREM3 = shown(sum.measureVolume);
        row.TOTALT = shown(sum.income);

        row.THINM3 = shown(sum.thinning.volume), row.THINHA = shown(sum.thinning.area);
        row.REGENM3 = shown(sum.regeneration.volume), row.REGENHA = shown(sum.regeneration.area);
        row.CLEARCUTM3 = shown(sum.clearFelling.volume), row.CLEARCUTHA = shown(sum.clearFelling.area);
        row.LAYERM3 = shown(sum.layers.volume);
        const bool isMeasure = type == Felling || type == Budget || type == Measures;
        const double cut =
            isMeasure ? sum.measureVolume
                      : sum.thinning.volume + sum.regeneration.volume + sum.clearFelling.volume + sum.layers.volume;
        row.CUTM3 = shown(cut), row.CUTTINGM3HA = ratio(cut, area);
        row.NETTOT = shown(std::max(sum.volume - cut, 0.0));
        row.NETM3HA = ratio(std::max(sum.volume - cut, 0.0), area);

        row.T_LOWER_CUTM3 = shown(sum.thinning.lower), row.T_LOWER_CUTHA = shown(sum.thinning.lowerArea);
        row.T_HIGHER_CUTM3 = shown(sum.thinning.higher), row.T_HIGHER_CUTHA = shown(sum.thinning.higherArea);
        row.R_LOWER_CUTM3 = shown(sum.regeneration.lower), row.R_LOWER_CUTHA = shown(sum.regeneration.lowerArea);
        row.R_HIGHER_CUTM3 = shown(sum.regeneration.higher), row.R_HIGHER_CUTHA = shown(sum.regeneration.higherArea);
        row.C_LOWER_CUTM3 = shown(sum.clearFelling.lower), row.C_LOWER_CUTHA = shown(sum.clearFelling.lowerArea);
        row.C_HIGHER_CUTM3 = shown(sum.clearFelling.higher), row.C_HIGHER_CUTHA = shown(sum.clearFelling.higherArea);
        row.S_LOWER_CUTM3 = shown(sum.layers.lower), row.S_LOWER_CUTHA = shown(sum.layers.lowerArea);
        row.S_HIGHER_CUTM3 = shown(sum.layers.higher), row.S_HIGHER_CUTHA = shown(sum.layers.higherArea);
        rows.push_back(row);
    }
    return rows;
}

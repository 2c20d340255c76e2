#include "plan/valuation/engine/MVSupp.h"

#include "common/CodeLists.h"
#include "common/StandAreas.h"
#include "plan/data/property/CodeTexts.h"
#include "plan/data/property/Stands.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <numbers>
#include <span>

namespace MVSupp {

namespace {

constexpr auto& groups = PMMDef::speciesGroups;

int metresOf(const QString& h100) {
    return h100.mid(1, 2).toInt();
}

// Spruce on pine ground and pine on spruce ground, in dm; published regressions.
double spruceOfPine(double x, const TPmmYta& site) {
    if (!(site.latitud > 0))
        return x;
    const int zone = site.klimatzon != 3;
    const double index = std::exp(-1.5904 * std::log(site.latitud) + 0.005099 * x - 0.01122 * site.altitud / 100 -
                                  0.08112 * zone - 0.08125 * site.torr + 0.01447 * site.ogr + 10.837);
    return std::isfinite(index) ? index : x;
}
double pineOfSpruce(double x, const TPmmYta& site) {
    const int zone = site.klimatzon != 3;
    const double north = std::max(site.latitud - 60, 0.0), high = std::max(site.altitud - 200, 0.0) / 100;
    const double index =
        std::exp(1.0612 * std::log(x) - 0.002846 * x - 0.002673 * north * north - 0.00999 * high * high +
                 0.04383 * zone + 0.03433 * site.torr + 0.05197 * site.ogr + 0.3637);
    return std::isfinite(index) ? index : x;
}
double spruceOfBeech(double x) {
    return 0.4303 * x + 210.1;
}

// The regressions end where no forest was measured.
double decimetres(const QString& h100) {
    const QChar letter = h100.at(0);
    const int least = letter == u'T' ? 12 : letter == u'G' ? 11 : 0;
    return std::max(metresOf(h100), least) * 10.0;
}

// Young birch by age and region, where nobody has measured it.
double birchStems(double age, int region) {
    const double north = 227.618 * age + 3180.251 - 3.243221 * age * age;
    const double south = 117.1899 * age + 3971.139 - 2.34824 * age * age;
    return std::max(region == 0 ? north : region == 2 ? south : (north + south) / 2, 0.0);
}
double birchDiameter(double age, int region) { // mm
    const double north = 2.932795 * age - 0.012727 * age * age, south = 4.366912 * age - 0.018296 * age * age;
    return std::max(region == 0 ? north : region == 2 ? south : (north + south) / 2, 0.0);
}

double basalAreaOf(const Trees& trees, int species) {
    const Avd& stand = trees.stand;
    const int n = trees.positions[size_t(species)];
    const double share = trees.shares[size_t(species)], area = trees.productiveArea;
    const double formHeight = stand.FORMTAL;
    if (formHeight > 0 && area > 0 && GetVolTsl(n, stand) > 0)
        return GetVolTsl(n, stand) / area / formHeight;
    if (formHeight > 0 && stand.VOLHA > 0)
        return stand.VOLHA * share / formHeight;
    if (GetGyTsl(n, stand) > 0)
        return GetGyTsl(n, stand);
    if (stand.GYTA > 0)
        return stand.GYTA * share;
    if (species == PMMDef::Bjork) {
        const double radius = birchDiameter(stand.ALDER, trees.ground.site.omr) / 2000;
        return birchStems(stand.ALDER, trees.ground.site.omr) * std::numbers::pi * radius * radius;
    }
    return stand.BEREKGYTA * share;
}

double stemsOf(const Trees& trees, int species, double basalArea, int diameterType) {
    const Avd& stand = trees.stand;
    const int n = trees.positions[size_t(species)];
    const double share = trees.shares[size_t(species)];
    for (const double given : {double(GetDiamTsl(n, stand)), double(stand.DIAM), double(stand.BERDIAM)})
        if (const double diameter = KonverteraDiameter(species == PMMDef::Tall, diameterType, 1, given);
            given > 0 && diameter > 0 && basalArea > 0)
            return std::nearbyint(basalArea / (3.14 * diameter / 2000 * diameter / 2000));
    if (GetStamTsl(n, stand) > 0)
        return GetStamTsl(n, stand);
    if (stand.STAM > 0)
        return std::nearbyint(share * stand.STAM);
    return species == PMMDef::Bjork ? std::nearbyint(birchStems(stand.ALDER, trees.ground.site.omr))
                                    : stand.BEREKSTAM * share;
}

} // namespace

// ---- site index ----------------------------------------------------------------------------------------------------

bool isSiteIndex(const QString& h100) {
    return h100.size() == 3 && h100[1].isDigit() && h100[2].isDigit();
}

int TabellBrosthojd(const QString& h100) {
    struct Pair {
        int metres, years;
    };
    static constexpr Pair spruce[] = {{12, 16}, {16, 12}, {20, 10}, {24, 8}, {28, 8}, {32, 7}, {36, 7}};
    static constexpr Pair pine[] = {{14, 14}, {16, 12}, {20, 10}, {24, 8}, {28, 8}, {32, 7}};
    const QChar letter = h100.isEmpty() ? QChar() : h100[0];
    if (!QStringView(u"TGBFE").contains(letter))
        return 0;
    const std::span<const Pair> table = letter == u'T' ? std::span<const Pair>(pine) : std::span<const Pair>(spruce);
    const int metres = metresOf(h100);
    const auto above = std::ranges::find_if(table, [metres](const Pair& pair) { return pair.metres >= metres; });
    if (above == table.end())
        return table.back().years;
    if (above == table.begin() || above->metres == metres)
        return above->years;
    const Pair& below = *(above - 1);
    return int(std::lrint(below.years + double(above->years - below.years) * (metres - below.metres) /
                                            (above->metres - below.metres)));
}

double pineIndex(const QString& h100, const TPmmYta& site) {
    const double x = decimetres(h100);
    switch (h100[0].unicode()) {
    case u'G':
        return pineOfSpruce(x, site);
    case u'F':
        return pineOfSpruce(spruceOfBeech(x), site);
    case u'B':
        return (x + 21.1) / 0.736;
    default:
        return x;
    }
}

double spruceIndex(const QString& h100, const TPmmYta& site) {
    const double x = decimetres(h100);
    switch (h100[0].unicode()) {
    case u'T':
        return spruceOfPine(x, site);
    case u'F':
        return spruceOfBeech(x);
    case u'B':
        return (x - 75.8) / 0.382;
    default:
        return x;
    }
}

int groupOfLetter(QChar letter) {
    const QStringList& names = CodeLists::speciesGroups();
    if (letter == u'F' || letter == u'S')
        return int(names.indexOf(letter == u'F' ? QStringLiteral("Bok") : QStringLiteral("Gran")));
    for (qsizetype group = names.size() - 1; group >= 0; --group)
        if (names[group].startsWith(letter))
            return int(group);
    return -1;
}

// ---- a stand's trees -----------------------------------------------------------------------------------------------

int Trees::firstSpecies() const {
    const auto first = std::ranges::find_if(shares, [](double share) { return share > 0; });
    return first == shares.end() ? -1 : int(first - shares.begin());
}

std::array<double, 6> Trees::parts(int species) const {
    std::array<double, 6> result{};
    const int n = positions[size_t(species)], whole = GetTsl(n, stand);
    const int rows = n >= 1 && n <= 6 ? 1 << (n - 1) : n >> 8;
    for (int row = 0; row < 6 && whole > 0; ++row)
        if (rows >> row & 1)
            result[size_t(row)] = double(stand.TSL[row]) / whole;
    return result;
}

void Trees::bareLand() {
    for (TPmmTradslag& species : records) {
        species.abrh = -ground.yearsToBreastHeight;
        species.volym = species.grundyta = species.stamantal = species.dg = species.HDom = 0;
        species.nygallrad = species.ghist = species.gallradnagongang = 0;
    }
}

void findSpecies(Trees& trees, const Lists& lists) {
    for (size_t species = 0; species < groups.size(); ++species) {
        unsigned rows = 0;
        for (int row = 0; row < 6; ++row)
            if (lists.groupOf(trees.stand.TSLKOD[row]) == groups[species])
                rows |= 1u << row;
        const int n = std::has_single_bit(rows) ? std::countr_zero(rows) + 1 : int(rows << 8);
        trees.positions[species] = n;
        trees.shares[species] = std::max(GetTsl(n, trees.stand), 0) / 100.0;
        trees.areas[species] = trees.productiveArea * trees.shares[species];
    }
}

QStringList notSimulated(const Trees& trees, const Lists& lists) {
    QStringList names;
    for (int row = 0; row < 6; ++row) {
        const int code = trees.stand.TSLKOD[row];
        if (trees.stand.TSL[row] <= 0 || std::ranges::find(groups, lists.groupOf(code)) != groups.end())
            continue;
        names << (code > 0 && size_t(code) < lists.speciesNames.size() ? lists.speciesNames[size_t(code)]
                                                                       : QStringLiteral("trädslag %1").arg(code));
    }
    return names;
}

int PositionForKod(const Avd& stand, int species, const Lists& lists) {
    for (int row = 0; row < 6; ++row)
        if (stand.TSLKOD[row] == species)
            return row + 1;
    for (int row = 0; row < 6; ++row)
        if (stand.TSLKOD[row] > 0 && lists.groupOf(stand.TSLKOD[row]) == lists.groupOf(species))
            return row + 1;
    return 0;
}

int PositionForBokstav(const Avd& stand, QChar letter, const Lists& lists) {
    const int group = groupOfLetter(letter);
    for (int row = 0; row < 6 && group >= 0; ++row)
        if (lists.groupOf(stand.TSLKOD[row]) == group)
            return row + 1;
    return 1;
}

void FyllYta(Trees& trees, const Fast& property, const ValuationSettings& settings) {
    TPmmYta& site = trees.ground.site;
    site.altitud = trees.stand.HOJDOHAVET > 0 ? trees.stand.HOJDOHAVET : property.HOJDHAV;
    site.latitud = trees.stand.BREDDGRAD > 0 ? trees.stand.BREDDGRAD : property.BREDDGRAD;
    if (site.latitud >= 100)
        site.latitud *= 0.1;
    site.torr = settings.dry, site.vat = settings.wet;
    site.ogr = settings.grass, site.blaling = settings.cowberry;
    site.omr = quint8(settings.region), site.klimatzon = quint8(settings.climateZone);
    const QString& h100 = trees.ground.h100;
    site.si[PMMDef::Tall].tal = pineIndex(h100, site);
    for (int species = PMMDef::Gran; species < VAXTMOD_SPECIES; ++species)
        site.si[species].tal = spruceIndex(h100, site);
}

void FyllTradslagen(Trees& trees, const Fast& property, const Lists& lists) {
    findSpecies(trees, lists);
    for (int species = 0; species < VAXTMOD_SPECIES; ++species) {
        TPmmTradslag& record = trees.records[size_t(species)];
        if (trees.shares[size_t(species)] <= 0)
            continue;
        record.exist = 1;
        record.grundyta = basalAreaOf(trees, species);
        record.stamantal = stemsOf(trees, species, record.grundyta, property.DIAMTYP);
        record.abrh = trees.breastHeightAge(trees.stand.ALDER);
    }
}

void JusteraGrundyta(Trees& trees, double factor, const std::function<bool()>& stopped) {
    constexpr double step = 0.1; // m2 per hectare
    constexpr int mostSteps = 250;
    const bool logs = PMMDef::isLogging();
    if (logs)
        PMMDef::Logga(QStringLiteral("Justera grundyta."));
    for (size_t i = 0; i < trees.records.size() && trees.productiveArea > 0 && !stopped(); ++i) {
        TPmmTradslag& species = trees.records[i];
        if (trees.shares[i] <= 0 || species.abrh < PMMDef::youngestAge || species.stamantal <= 0)
            continue;
        const int measured = GetVolTsl(trees.positions[i], trees.stand);
        const double target = (measured >= 1 ? measured : trees.shares[i] * trees.stand.VOLTOT) / trees.productiveArea;
        if (!(target > 0))
            continue;
        PMMDef::BeraknaVolym(trees.records, trees.ground);
        const double start = species.grundyta, direction = species.volym < target ? step : -step;
        double before = std::abs(species.volym - target);
        for (int steps = 1; before > 0; ++steps) {
            if (species.grundyta + direction <= 0)
                break;
            species.grundyta += direction;
            PMMDef::BeraknaVolym(trees.records, trees.ground);
            const double now = std::abs(species.volym - target);
            if (!(now < before)) { // one step past the best; it stays there, unless the very first led away
                if (steps == 1 && now > before)
                    species.grundyta -= direction;
                break;
            }
            before = now;
            if (steps > mostSteps) {
                species.grundyta = start;
                break;
            }
        }
    }
    for (TPmmTradslag& species : trees.records)
        species.grundyta *= factor;
    if (logs)
        PMMDef::Logga(QStringLiteral("Grundytemanipulering klar"));
}

} // namespace MVSupp

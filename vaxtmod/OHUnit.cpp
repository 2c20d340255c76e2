#include "vaxtmod/OHUnit.h"

#include "vaxtmod/Coefficients.h"
#include "vaxtmod/PMMDef.h"

#include <algorithm>
#include <cmath>

using namespace PMMDef;

namespace OHUnit {

namespace {

constexpr double fourByPi = 1.2732395447351627;
constexpr double noLimit = 1e9;

// Upper ends of groups 1 to 3 by species and region; a group that does not exist ends where the one before it does.
constexpr double groupEnds[6][3][3] = {
    {{160, 200, noLimit}, {180, 220, noLimit}, {160, 200, 240}},
    {{160, 200, noLimit}, {180, 220, 260}, {220, 260, 300}},
    {{140, 180, 220}, {140, 180, 220}, {220, 260, 300}},
    {{310, noLimit, noLimit}, {310, noLimit, noLimit}, {310, noLimit, noLimit}},
    {{280, 320, noLimit}, {280, 320, noLimit}, {280, 320, noLimit}},
    {{160, 200, 240}, {160, 200, 240}, {240, 280, 320}},
};

// Broadleaves are modelled with the spruce's site index.
double siteIndexOf(int species, const TPmmYta& yta) {
    return yta.si[species == Tall ? Tall : Gran].tal;
}

// The other species' weight: their mean diameter beside this one's, times their basal area.
double othersWeight(const TPmmTradslag& s, const TPmmTradslag& stand) {
    if (s.grundyta + 0.0001 >= stand.totgrundyta)
        return 0;
    const double area = stand.totgrundyta - s.grundyta;
    return std::sqrt(area / (stand.totstamantal - s.stamantal) * fourByPi) / s.dg * area;
}

} // namespace

int SelectSiGrupp(int species, double siteIndex, int region) {
    const bool anyRegion = species == Bok || species == Ek;
    if (species < 0 || species >= VAXTMOD_SPECIES || (!anyRegion && (region < Nord || region > Syd)))
        return -1;
    const double* ends = groupEnds[species][anyRegion ? 0 : region];
    int group = 0;
    while (group < 3 && siteIndex > ends[group])
        ++group;
    return group;
}

void CalcDod(SpeciesRecords species, const TPmmYta& yta) {
    const TPmmTradslag& stand = species[0];
    const bool north = yta.omr == Nord;
    double oldest = 0;
    for (const TPmmTradslag& s : species)
        if (s.exist)
            oldest = std::max(oldest, s.abrh);
    const int ageClass = int(std::min(oldest / 10 + 1, 17.0));

    for (int i = 0; i < VAXTMOD_SPECIES; ++i) {
        TPmmTradslag& s = species[i];
        if (!s.exist)
            continue;
        const double g = stand.totgrundyta;
        double n = stand.totstamantal;
        if (i == Tall)
            n = std::min(n, north ? 2700.0 : 4000.0);
        else if (i == Gran)
            n = std::min(n, 2800.0);
        const double* d = slowDeath[i][north ? 0 : 1];
        s.dodlangsamt = 0.05 * std::max(d[0] + d[1] * g + d[2] * g * g + d[3] * n + d[4] * n * n, 0.0);
        const double* f = fastDeath[i][north ? 0 : 1];
        s.dodsnabbt = 0.05 * std::max(f[0] + f[1] * ageClass, 0.0);
    }
}

VaxtmodStatus CalcGrundytetillv(SpeciesRecords species, const TPmmYta& yta) {
    const TPmmTradslag& stand = species[0];
    for (int i = 0; i < VAXTMOD_SPECIES; ++i) {
        TPmmTradslag& s = species[i];
        if (!s.exist)
            continue;
        const double siteIndex = siteIndexOf(i, yta);
        const int group = SelectSiGrupp(i, siteIndex, yta.omr);
        if (group < 0 || yta.omr > Syd)
            return VAXTMOD_SITE_GROUP;
        if (stand.ghist > 1)
            return VAXTMOD_HISTORY;

        const Limits& limit = limits[i][yta.omr][stand.ghist][group];
        const double area = std::min(s.grundyta, limit.basalArea);
        const double stems = std::min(s.stamantal, limit.stems);
        const double age = std::min(s.abrh, limit.age);
        double others = stand.totgrundyta - s.grundyta;
        if (others < 0.0625)
            others = 0.0635; // as the functions were fitted
        const double altitude = std::max(yta.altitud, 25.0);
        const double own[9] = {area,   std::log(area),   stems, std::log(stems), age, std::log(age),
                               others, std::log(others), 1};
        const double common[17] = {double(yta.torr != 0),
                                   0,
                                   double(yta.ogr != 0),
                                   0,
                                   othersWeight(s, stand),
                                   s.dodlangsamt,
                                   s.dodsnabbt,
                                   siteIndex,
                                   yta.latitud,
                                   altitude,
                                   std::log(altitude),
                                   double(stand.nygallrad != 0),
                                   std::sqrt(s.grundyta / s.stamantal * fourByPi),
                                   double(yta.vat != 0),
                                   double(yta.blaling != 0),
                                   1,
                                   1};
        double sum = 0;
        for (int k = 0; k < 9; ++k)
            sum += speciesGrowth[i][yta.omr][stand.ghist][group][k] * own[k];
        for (int k = 0; k < 17; ++k)
            sum += commonGrowth[i][yta.omr][k] * common[k];
        const double growth = std::exp(sum);
        if (!std::isfinite(growth))
            return VAXTMOD_ARITHMETIC;
        s.grundytetillv = growth;
    }
    return VAXTMOD_OK;
}

VaxtmodStatus CalcVolym(SpeciesRecords species, const TPmmYta& yta) {
    const TPmmTradslag& stand = species[0];
    for (int i = 0; i < VAXTMOD_SPECIES; ++i) {
        TPmmTradslag& s = species[i];
        if (!s.exist)
            continue;
        if (yta.omr > Syd)
            return VAXTMOD_SITE_GROUP;
        const double siteIndex = siteIndexOf(i, yta);
        const double latitude = i == Bjork && yta.omr == Syd ? 57 : yta.latitud;
        if (!(siteIndex > 0 && latitude > 0))
            return VAXTMOD_ARITHMETIC;

        const auto c = [row = volume[i][yta.omr]](int n) { return row[n - 1]; }; // c1 to c19, as published
        const bool thinned = stand.gallradnagongang, recently = stand.nygallrad;
        double sum = c(1) * s.grundyta + c(2) * std::log(s.grundyta) + c(3) * stand.totgrundyta + c(4) * s.dg;
        if (c(18) * s.grundyta > -87)
            sum += c(5) * std::log(1 - std::exp(c(18) * s.grundyta));
        sum += c(6) * std::log(1 - std::exp(c(17) * s.abrh));
        sum += c(7) * std::log(s.stamantal) + c(8) * std::log(siteIndex) + c(9) * std::log(latitude) +
               c(10) * std::log(std::max(yta.altitud, 25.0));
        sum += c(11) * (yta.ogr != 0) + c(12) * thinned + c(13) * (thinned && !recently) + c(14) * recently;
        sum += c(15) * othersWeight(s, stand) + c(16) + c(19);
        const double now = std::exp(sum);
        if (!std::isfinite(now))
            return VAXTMOD_ARITHMETIC;
        s.volymtillv = s.volym > 0 ? now - s.volym : 0;
        s.volym = now;
    }
    return VAXTMOD_OK;
}

} // namespace OHUnit

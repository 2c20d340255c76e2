// The yield of a normally managed stand by site and age: what the figures of a stand are compared with, and what fills
// them where nobody has measured. Pure functions. Heights in dm, diameters in mm, ages in years, per hectare
// volumes in m3sk and basal areas in m2.
#pragma once

#include <array>
#include <string_view>

namespace Yield {

// Species groups as the species register's SUMMA names them.
enum Group { Pine, Spruce, Broadleaf, Lodgepole, Oak, Beech, Birch, groupCount };

// A site index text: a species letter (T, G, B, E, F, C, S) and the height in metres at the reference age, "T24".
struct Site {
    char letter = 0; // 0: no site index ("IMP", a letter alone, nonsense)
    int metres = 0;
    explicit operator bool() const { return letter != 0; }
};
Site parseSite(std::string_view text);
Group groupOfSite(Site site);

// The age at which the mean increment peaks, when a normal stand is felled.
double rotation(Site site);
// The same for another species on the same ground.
double rotation(Site site, Group group);
// The least age at which the law lets a stand be felled, rounded levels; 0 where there is none (noble broadleaves need
// a permit, birch has no limit).
int lowestFellingAge(Site site, Group group, bool north);

// All that has grown on a hectare by an age, thinnings included: V(t) = B T ((1 - e^(-2t/T)) / (1 - e^(-2)))^3.19 with
// T the rotation and B the ideal yield (m3sk per hectare and year). The mean increment V/t peaks at T with exactly B.
double production(double age, double rotation, double idealYield);
// The part of it that stands: 80 percent stocking, from which thinnings take away between a third and four fifths of
// the rotation; less on poor ground, where there are fewer of them.
double standing(double age, double rotation, double idealYield);

// Basal-area weighted mean height: 92 percent of the dominant height, a straight line up to breast height.
double meanHeight(Site site, double age, bool north = false);
// Volume by basal area in metres: about half the height, more in young forest.
double formHeight(double meanHeight);
// Quadratic mean diameter of a species on this site; 0 for trees below breast height.
double diameter(Site site, Group group, double age, bool north = false);

// In mm, of a species group on ground with this site index text; 0 for the age 0 or a text that begins with a blank.
double meanDiameter(double age, std::string_view h100, int speciesGroup);

struct Stand {
    double height = 0, diameter = 0, basalArea = 0, stems = 0, volume = 0;
};
// The whole stand. `shares` are the species groups' parts of the volume and need not sum to 1; without any the site
// index names the species.
Stand stand(Site site, double age, double idealYield, const std::array<double, groupCount>& shares, bool north = false);

// Percent of the basal area that a thinning should take to bring a stand back to the middle of the thinning template; 0
// below its upper limit, and in stands too low (under 10 m) or too old to thin.
int thinningNeed(double basalArea, double meanHeight, double age, double rotation);

// How much of the site's growth a stand makes, from its given and its normal volume; 1 where no volume is given. In
// young forest a few cubic metres say little about the stocking, so both weigh 15 m3sk more. `kind` is the property's
// TILLVAXTTYP: by percent (0) growth follows the volume; by functions (the others) the trees of a thin stand make up
// for a part of those that are missing.
double growthPart(double givenVolume, double normalVolume, int kind);

// Means are of different kinds, as the property's DIAMTYP (0 arithmetic, 1 quadratic, 2 weighted by basal area) and
// HOJDTYP (0 arithmetic, 1 weighted by basal area, 2 dominant) say. All figures above are of kind 1.
double toDiameterKind(bool pine, int kind, double quadratic);
double convertDiameter(bool pine, int from, int to, double diameter);
double toHeightKind(int kind, double weighted);

} // namespace Yield

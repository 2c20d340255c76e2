#include "kvstod2/calc/Yield.h"

#include "vaxtmod/HeightCurves.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace Yield {

namespace {

struct Point {
    double x, y;
};

// Straight lines between the points; the outermost lines go on.
template <size_t n> double interpolate(const Point (&points)[n], double x) {
    size_t i = 1;
    while (i + 1 < n && x > points[i].x)
        ++i;
    const Point &a = points[i - 1], &b = points[i];
    return a.y + (b.y - a.y) * (x - a.x) / (b.x - a.x);
}

// What one and the same ground is called in spruce metres: G28 is about T26, B24, E24, F28 and C24.
double spruceMetres(char letter) {
    switch (letter) {
    case 'T':
        return 2;
    case 'B':
    case 'E':
    case 'C':
        return 4;
    default:
        return 0;
    }
}

constexpr char letterOfGroup[groupCount] = {'T', 'G', 'B', 'C', 'E', 'F', 'B'};

// Diameter at the rotation age T on ground of G26, how much coarser trees become on better ground, and how the diameter
// is reached: d = full (1 + better (m - 26) / 26) (t/T)^shape, less near breast height. Fitted to thinning programmes
// and measured stands.
struct DiameterCurve {
    double full, better, shape;
};
constexpr DiameterCurve diameterCurve[groupCount] = {{274, 0.30, 0.68}, {276, 0.14, 0.91}, {225, 0.60, 0.81},
                                                     {268, 0.47, 0.76}, {550, 0.60, 1.67}, {375, 0.60, 1.39},
                                                     {225, 0.60, 0.81}};

double rotationByLetter(char letter, double metres) {
    static constexpr Point pine[] = {{10, 150}, {16, 120}, {20, 105}, {24, 95}, {28, 85}, {32, 75}};
    static constexpr Point spruce[] = {{12, 140}, {16, 120}, {20, 105}, {24, 90}, {28, 75}, {32, 65}, {36, 55}};
    static constexpr Point birch[] = {{12, 80}, {16, 70}, {20, 60}, {24, 50}, {28, 45}};
    static constexpr Point oak[] = {{20, 145}, {24, 135}, {28, 120}};
    static constexpr Point beech[] = {{24, 125}, {28, 115}, {32, 105}};
    static constexpr Point lodgepole[] = {{12, 95}, {16, 80}, {20, 65}, {24, 55}};
    const auto years = [&] {
        switch (letter) {
        case 'T':
            return interpolate(pine, metres);
        case 'B':
            return interpolate(birch, metres);
        case 'E':
            return interpolate(oak, metres);
        case 'F':
            return interpolate(beech, metres);
        case 'C':
            return interpolate(lodgepole, metres);
        default:
            return interpolate(spruce, metres);
        }
    }();
    return std::clamp(years, 35.0, 180.0);
}

HeightCurves::Height dominantHeight(Site site, double age, bool north) {
    const double index = site.metres * 10;
    switch (site.letter) {
    case 'T':
    case 'C':
        return HeightCurves::pine(index, age);
    case 'B':
        return HeightCurves::birch(index, std::min(age, 100.0));
    case 'E':
        return HeightCurves::oak(index, age);
    case 'F': {
        const double t13 = HeightCurves::beech(index, 50).t13;
        return HeightCurves::beech(index, std::min(age, 134.0 - t13));
    }
    default:
        return HeightCurves::spruce(north, index, age);
    }
}

double diameterAt(Site site, Group group, double age, double height) {
    if (height <= 13)
        return 0;
    const DiameterCurve& curve = diameterCurve[group];
    const double better = curve.better * (site.metres + spruceMetres(site.letter) - 26) / 26;
    const double part = std::min(age / rotation(site, group), 1.6);
    return curve.full * (1 + better) * std::pow(part, curve.shape) * (1 - 13 / height);
}

} // namespace

Site parseSite(std::string_view text) {
    while (!text.empty() && text.front() == ' ')
        text.remove_prefix(1);
    while (!text.empty() && (text.back() == ' ' || text.back() == '\0'))
        text.remove_suffix(1);
    if (text.size() < 2 || text.size() > 3)
        return {};
    const char letter = text[0] >= 'a' && text[0] <= 'z' ? char(text[0] - 'a' + 'A') : text[0];
    int metres = 0;
    for (char c : text.substr(1)) {
        if (c < '0' || c > '9')
            return {};
        metres = metres * 10 + (c - '0');
    }
    if (std::string_view("TGBEFCS").find(letter) == std::string_view::npos || metres < 6 || metres > 45)
        return {};
    return {letter, metres};
}

Group groupOfSite(Site site) {
    switch (site.letter) {
    case 'T':
        return Pine;
    case 'B':
        return Birch;
    case 'E':
        return Oak;
    case 'F':
        return Beech;
    case 'C':
        return Lodgepole;
    default:
        return Spruce;
    }
}

double rotation(Site site) {
    return rotationByLetter(site.letter, site.metres);
}

double rotation(Site site, Group group) {
    if (groupOfSite(site) == group)
        return rotation(site);
    const char letter = letterOfGroup[group];
    return rotationByLetter(letter, site.metres + spruceMetres(site.letter) - spruceMetres(letter));
}

int lowestFellingAge(Site site, Group group, bool north) {
    static constexpr Point pine[] = {{12, 100}, {16, 90}, {20, 80}, {24, 70}, {28, 60}};
    static constexpr Point spruce[] = {{12, 90}, {16, 80}, {20, 70}, {24, 60}, {28, 50}, {32, 45}};
    if (!site)
        return 0;
    const double metres = site.metres + spruceMetres(site.letter);
    double years = 0;
    if (group == Pine || group == Lodgepole)
        years = std::clamp(interpolate(pine, metres - spruceMetres('T')), 60.0, 100.0);
    else if (group == Spruce)
        years = std::clamp(interpolate(spruce, metres), 45.0, 90.0);
    else
        return 0;
    return int(std::lround(years / 5) * 5) + (north ? 10 : 0);
}

double production(double age, double rotation, double idealYield) {
    if (age <= 0 || rotation <= 0 || idealYield <= 0)
        return 0;
    const double part = (1 - std::exp(-2 * age / rotation)) / (1 - std::exp(-2.0));
    return idealYield * rotation * std::pow(part, 3.19);
}

double standing(double age, double rotation, double idealYield) {
    if (rotation <= 0)
        return 0;
    const double thinned = std::clamp((age / rotation - 0.35) / 0.45, 0.0, 1.0);
    const double thinnings = std::clamp(idealYield / 5, 0.4, 1.0); // one on the poorest ground, three on good ground
    return production(age, rotation, idealYield) * (0.80 - 0.27 * thinned * thinnings);
}

double meanHeight(Site site, double age, bool north) {
    if (!site || age <= 0)
        return 0;
    const double t13 = std::max(dominantHeight(site, 50, north).t13, 1.0);
    if (age <= t13)
        return 13 * age / t13;
    // The curves start at breast height; the mean follows them from there.
    const double dominant = std::max(dominantHeight(site, age - t13, north).hdom, 13.0);
    return 13 + (dominant - 13) * 0.92 * dominant / (dominant + 1);
}

double formHeight(double meanHeight) {
    return meanHeight > 0 ? 0.475 * meanHeight / 10 + 0.37 : 0;
}

double diameter(Site site, Group group, double age, bool north) {
    return site && age > 0 ? diameterAt(site, group, age, meanHeight(site, age, north)) : 0;
}

double meanDiameter(double age, std::string_view h100, int speciesGroup) {
    if (h100.starts_with(' ') || !(age > 0))
        return 0;
    const Site site = parseSite(h100);
    const bool known = speciesGroup >= 0 && speciesGroup < groupCount;
    return diameter(site, known ? Group(speciesGroup) : groupOfSite(site), std::min(age, 500.0));
}

Stand stand(Site site, double age, double idealYield, const std::array<double, groupCount>& shares, bool north) {
    Stand result;
    if (!site || age <= 0)
        return result;
    result.height = meanHeight(site, age, north);
    double sum = 0;
    for (int group = 0; group < groupCount; ++group) {
        if (shares[group] <= 0)
            continue;
        sum += shares[group];
        result.diameter += shares[group] * diameterAt(site, Group(group), age, result.height);
    }
    result.diameter = sum > 0 ? result.diameter / sum : diameterAt(site, groupOfSite(site), age, result.height);
    result.volume = standing(age, rotation(site), idealYield);

    // A young stand holds what was planted or sown itself, not the thousands of trees that its volume would ask for.
    constexpr double mostStems = 4000, planted = 2300;
    const double tree = std::numbers::pi / 4 * result.diameter * result.diameter / 1e6;
    if (tree <= 0) {
        result.stems = planted;
        return result;
    }
    result.basalArea = result.volume / formHeight(result.height);
    result.stems = result.basalArea / tree;
    if (result.stems > mostStems) {
        result.stems = mostStems;
        result.basalArea = mostStems * tree;
    }
    return result;
}

int thinningNeed(double basalArea, double meanHeight, double age, double rotation) {
    if (meanHeight < 100 || rotation <= 0 || age > 0.85 * rotation)
        return 0;
    const double metres = std::min(meanHeight / 10, 24.0);
    const double upper = 12 + metres * 0.85, after = upper * 0.75; // 20.5 m2 at 10 m, 29 at 20 m
    return basalArea > upper ? int(std::lround(100 * (1 - after / basalArea))) : 0;
}

double growthPart(double givenVolume, double normalVolume, int kind) {
    if (givenVolume <= 0)
        return 1;
    constexpr double unsure = 15;
    const double stocking = std::clamp((givenVolume + unsure) / (std::max(normalVolume, 0.0) + unsure), 0.0, 1.5);
    return kind == 0 ? stocking : std::pow(stocking, 0.6);
}

namespace {
// Part of the quadratic mean; pine stands are the more even ones.
double diameterFactor(bool pine, int kind) {
    return kind == 0 ? (pine ? 0.96 : 0.94) : kind == 2 ? (pine ? 1.08 : 1.12) : 1;
}
} // namespace

double toDiameterKind(bool pine, int kind, double quadratic) {
    return quadratic * diameterFactor(pine, kind);
}

double convertDiameter(bool pine, int from, int to, double diameter) {
    return diameter * diameterFactor(pine, to) / diameterFactor(pine, from);
}

double toHeightKind(int kind, double weighted) {
    return kind == 0 ? weighted * 0.95 : kind == 2 ? weighted / 0.92 : weighted;
}

} // namespace Yield

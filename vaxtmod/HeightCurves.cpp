#include "vaxtmod/HeightCurves.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstddef>

namespace HeightCurves {

namespace {

constexpr double breastHeight = 13; // dm

// The curve's shape follows from one site parameter.
Chapman shape(Curve curve, double s) {
    Chapman p;
    switch (curve) {
    case Curve::Pine: {
        const double b = std::min(441890 / std::pow(s, 2.9134) + 0.066074, 0.95);
        p.a = 1.0075 * s;
        p.c = 1 / (1 - b);
        p.k = std::max(9.5953 * std::pow(s, 1.3755) / 1000000 + 0.00010002, 0.0001);
        break;
    }
    case Curve::SpruceNorth:
        p.a = 3.4501 * std::pow(s, 0.77518);
        p.c = 1.33935 / (8e-06 * std::pow(s, 1.8008) + 0.56721) - 0.42579;
        p.k = 4.1e-05 * std::pow(s, 1.0105) + 0.001936;
        break;
    case Curve::SpruceSouth: {
        const double b = std::min(3700000 / std::pow(s, 3.156) + 0.15933, 0.95);
        p.a = 1.0017 * std::pow(s, 0.99808);
        p.c = 0.98822 / (1 - b);
        p.k = std::max(0.042624 - 7.1145 / std::pow(s, 1.0068), 0.0001);
        break;
    }
    case Curve::Oak:
        p.a = 1.00046 * s;
        p.c = 1.008 / (2.3283 * s / 1e10 + 0.78222);
        p.k = 3.4923 * s / 100000 + 0.013552;
        break;
    }
    return p;
}

// The site parameter is found by halving the interval from 10 to 600 until it is narrower than 1: eleven steps, always
// over the same 2047 values. Their curves are constants, laid out as a binary tree (children of n at 2n and 2n + 1).
struct Step {
    Chapman curve;
    double logA = 0;
};
using Halvings = std::array<Step, 2048>;

Halvings makeHalvings(Curve curve) {
    Halvings steps;
    const auto fill = [&](const auto& self, std::size_t at, double low, double high) -> void {
        if (at >= steps.size())
            return;
        const double middle = (low + high) / 2;
        steps[at].curve = shape(curve, middle);
        steps[at].logA = std::log(steps[at].curve.a);
        self(self, 2 * at, low, middle);
        self(self, 2 * at + 1, middle, high);
    };
    fill(fill, 1, 10, 600);
    return steps;
}

const Halvings& halvings(Curve curve) {
    static const std::array<Halvings, 4> all{makeHalvings(Curve::Pine), makeHalvings(Curve::SpruceNorth),
                                             makeHalvings(Curve::SpruceSouth), makeHalvings(Curve::Oak)};
    return all[std::size_t(curve)];
}

double yearsToBreastHeight(Curve curve, double t) {
    switch (curve) {
    case Curve::Pine:
        return std::min(0.12405 * t * t + 6.8889, 50.0);
    case Curve::SpruceNorth:
        return std::min(0.66118 * t + 7.0287, 50.0);
    default:
        return 0.031992 * t * t + 0.63934 * t + 4.9546;
    }
}

// Height above breast height against age above breast height, on one site.
struct SiteCurve {
    double siteIndex = std::nan(""), referenceAge = 0; // of no site
    Chapman curve;
    double t13 = 9;
};

// Curve and years to breast height depend on each other; for many small site indexes they never settle, so the rounds
// are counted and the last value is kept.
SiteCurve siteCurve(Curve curve, double siteIndex, double referenceAge) {
    SiteCurve site{siteIndex, referenceAge, {}, 9};
    for (int round = 0; round < 50; ++round) {
        site.curve = fit(curve, std::max(referenceAge - site.t13, 1.0), siteIndex - breastHeight);
        const double t = site.curve.years(breastHeight);
        if (std::isnan(t))
            break;
        const double before = site.t13;
        site.t13 = yearsToBreastHeight(curve, t);
        if (std::abs(before - site.t13) < 0.25)
            break;
    }
    return site;
}

// A stand that grows asks for its site's curve at one age after the other.
Height aboveBreastHeight(Curve curve, double siteIndex, double age, double referenceAge) {
    thread_local std::array<SiteCurve, 4> last;
    SiteCurve& site = last[std::size_t(curve)];
    if (site.siteIndex != siteIndex || site.referenceAge != referenceAge)
        site = siteCurve(curve, siteIndex, referenceAge);
    return {site.curve.height(age) + breastHeight, site.t13};
}

// Guide curve of beech: heights in metres and their spread at total ages 10, 15, ... 135.
constexpr double beechHeight[26] = {1.4027,  3.6122,  5.7323,  7.763,   9.7043,  11.5562, 13.3187, 14.9918, 16.5755,
                                    18.0698, 19.4747, 20.7902, 22.0163, 23.153,  24.2003, 25.1582, 26.0267, 26.8058,
                                    27.4955, 28.0958, 28.6067, 29.0282, 29.3603, 29.603,  29.7563, 29.8202};
constexpr double beechSpread[26] = {0.0115, 0.0263, 0.0405, 0.0541, 0.0671, 0.0795, 0.0913, 0.1025, 0.1131,
                                    0.1231, 0.1325, 0.1413, 0.1495, 0.1571, 0.1641, 0.1705, 0.1763, 0.1815,
                                    0.1861, 0.1901, 0.1963, 0.1935, 0.1985, 0.2001, 0.2011, 0.2015};

} // namespace

double Chapman::height(double t) const {
    return t > 0 ? a * std::pow(1 - std::exp(-k * t), c) : 0;
}

double Chapman::years(double height) const {
    return -std::log(1 - std::pow(height / a, 1 / c)) / k;
}

Chapman fit(Curve curve, double t, double height) {
    // Which side of the curve the height lies on, told by logarithms: they cost a third of the curve's own powers.
    const auto& steps = halvings(curve);
    const double logHeight = std::log(height); // NaN for a height below 0, which lies under every curve
    std::size_t at = 1;
    for (;;) {
        const Step& s = steps[at];
        const bool above = logHeight - s.logA > s.curve.c * std::log(1 - std::exp(-s.curve.k * t));
        const std::size_t next = 2 * at + above;
        if (next >= steps.size())
            return s.curve;
        at = next;
    }
}

Height pine(double siteIndex, double age, double referenceAge) {
    return aboveBreastHeight(Curve::Pine, siteIndex, age, referenceAge);
}

Height spruce(bool north, double siteIndex, double age, double referenceAge) {
    return aboveBreastHeight(north ? Curve::SpruceNorth : Curve::SpruceSouth, siteIndex, age, referenceAge);
}

Height birch(double siteIndex, double age, double referenceAge) {
    const auto p = [](double a) { return 23 + 2.393 * a - 0.28 * a * a + 0.029 * a * a * a; };
    const auto q = [](double a) { return 1 - 0.01 * a + 0.201 * a / (a + 5.5); };
    const double a = (referenceAge - 50) / 10;
    const double h50 = ((siteIndex / 10 - p(a)) / q(a) + 23) * 10;
    Height result;
    result.t13 = 1482 / h50 - 0.51;
    if (age <= 100) {
        const double b = (age - 50) / 10;
        result.hdom = ((h50 / 10 - 23) * q(b) + p(b)) * 10;
    }
    return result;
}

Height beech(double siteIndex, double age, double referenceAge) {
    const double p = referenceAge / 5 - 1;
    const int j = std::clamp(int(p), 1, 25);
    const double part = p - j;
    const double g = beechHeight[j - 1] + (beechHeight[j] - beechHeight[j - 1]) * part;
    const double s = beechSpread[j - 1] + (beechSpread[j] - beechSpread[j - 1]) * part;
    const double position = (siteIndex / 10 - g) / s;
    const double h100 = (position * beechSpread[18] + beechHeight[18]) * 10;
    Height result;
    result.t13 = 1482 / h100 + 4.732;
    const double q = (age + result.t13) / 5 - 1;
    if (!(q >= 1 && q < 26)) // outside the guide curve
        return result;
    const int high = int(q) + 1;
    const double w = high - q;
    const double gAge = beechHeight[high - 1] - (beechHeight[high - 1] - beechHeight[high - 2]) * w;
    const double sAge = beechSpread[high - 1] - (beechSpread[high - 1] - beechSpread[high - 2]) * w;
    result.hdom = (position * sAge + gAge) * 10;
    return result;
}

double oakYearsToBreastHeight(double siteIndex) {
    return siteIndex >= 280 ? 6 : siteIndex >= 240 ? 7 : siteIndex >= 200 ? 10 : 12;
}

Height oak(double siteIndex, double age) {
    Height result;
    result.t13 = oakYearsToBreastHeight(siteIndex);
    result.hdom = fit(Curve::Oak, 100, siteIndex).height(age + result.t13);
    return result;
}

} // namespace HeightCurves

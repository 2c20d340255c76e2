#include "maplib/geom/Projection.h"

#include <numbers>

namespace RivMath {

namespace {

constexpr double radian = std::numbers::pi / 180;

struct Ellipsoid {
    double axis, inverseFlattening;
};

// Powers of the third flattening n and of the eccentricity e, which both directions' series are in.
struct Figure {
    double n, n2, n3, n4, e2, e4, e6, e8;
    double radius; // of the sphere that the meridian is rolled out on
};

Figure figureOf(Ellipsoid ellipsoid) {
    const double f = 1 / ellipsoid.inverseFlattening, n = f / (2 - f), n2 = n * n;
    const double e2 = f * (2 - f), e4 = e2 * e2;
    return {n, n2, n2 * n, n2 * n2, e2, e4, e4 * e2, e4 * e4, ellipsoid.axis / (1 + n) * (1 + n2 / 4 + n2 * n2 / 64)};
}

// Krüger's series to the fourth order, as the Swedish mapping authority publishes them.
TProjektionPara gridToGeodetic(Ellipsoid ellipsoid) {
    const auto [n, n2, n3, n4, e2, e4, e6, e8, radius] = figureOf(ellipsoid);
    TProjektionPara para;
    para.radius = radius;
    para.series = {n / 2 - 2 * n2 / 3 + 37 * n3 / 96 - n4 / 360, n2 / 48 + n3 / 15 - 437 * n4 / 1440,
                   17 * n3 / 480 - 37 * n4 / 840, 4397 * n4 / 161280};
    para.conformal = {e2 + e4 + e6 + e8, -(7 * e4 + 17 * e6 + 30 * e8) / 6, (224 * e6 + 889 * e8) / 120,
                      -4279 * e8 / 1260};
    return para;
}

TProjektionPara geodeticToGrid(Ellipsoid ellipsoid) {
    const auto [n, n2, n3, n4, e2, e4, e6, e8, radius] = figureOf(ellipsoid);
    TProjektionPara para;
    para.radius = radius;
    para.series = {n / 2 - 2 * n2 / 3 + 5 * n3 / 16 + 41 * n4 / 180, 13 * n2 / 48 - 3 * n3 / 5 + 557 * n4 / 1440,
                   61 * n3 / 240 - 103 * n4 / 140, 49561 * n4 / 161280};
    para.conformal = {e2, (5 * e4 - e6) / 6, (104 * e6 - 45 * e8) / 120, 1237 * e8 / 1260};
    return para;
}

using Coefficients = TProjektionPara (*)(Ellipsoid);

TProjektionPara paraOf(Coefficients coefficients, const TProjektion& p) {
    TProjektionPara para = coefficients({p.axis, p.inverseFlattening});
    para.scale = p.scale;
    para.falseNorthing = p.falseNorthing;
    para.falseEasting = p.falseEasting;
    para.meridian = ParseDms(p.meridian).value_or(0);
    return para;
}

// RT 90 2.5 gon V straight from a modern ellipsoid: the published parameters take the datum shift into the projection.
TProjektionPara directRt90(Coefficients coefficients, Ellipsoid ellipsoid) {
    TProjektionPara para = coefficients(ellipsoid);
    para.scale = 1.00000561024;
    para.falseNorthing = -667.711;
    para.falseEasting = 1500064.274;
    para.meridian = (15 + 48 / 60.0 + 22.624306 / 3600) * radian;
    return para;
}

bool isModern(quint8 ellipsoid) {
    return ellipsoid == TProjektion::Grs80 || ellipsoid == TProjektion::Wgs84;
}

// `bessel` is the side that lies on Bessel's ellipsoid, `modern` the other's number.
ProjectionSide besselSide(Coefficients coefficients, const TProjektion& bessel, quint8 modern) {
    const Ellipsoid ellipsoid{6378137, modern == TProjektion::Grs80 ? 298.257222101 : 298.257223563};
    if (bessel.meridian == QLatin1String("154829.8"))
        return {directRt90(coefficients, ellipsoid), {}};
    ProjectionSide side{paraOf(coefficients, bessel), ProjectionSide::Detour{}};
    const bool fromBessel = coefficients == gridToGeodetic;
    side.overRt90->toGrid = fromBessel ? paraOf(geodeticToGrid, TProjektion{}) : directRt90(geodeticToGrid, ellipsoid);
    side.overRt90->toGeodetic =
        fromBessel ? directRt90(gridToGeodetic, ellipsoid) : paraOf(gridToGeodetic, TProjektion{});
    return side;
}

Geodetic overRt90(const ProjectionSide& side, Geodetic place) {
    return side.overRt90 ? GridToGeodetic(side.overRt90->toGeodetic, GeodeticToGrid(side.overRt90->toGrid, place))
                         : place;
}

} // namespace

TProjektionPara GridToGeodeticPara(const TProjektion& projection) {
    return paraOf(gridToGeodetic, projection);
}

TProjektionPara GeodeticToGridPara(const TProjektion& projection) {
    return paraOf(geodeticToGrid, projection);
}

Geodetic GridToGeodetic(const TProjektionPara& para, PointD grid) {
    const double size = para.scale * para.radius;
    const double xi = (grid.y - para.falseNorthing) / size, eta = (grid.x - para.falseEasting) / size;
    double sphereXi = xi, sphereEta = eta;
    for (int j = 0; j < 4; ++j) {
        const double k = 2 * (j + 1);
        sphereXi -= para.series[j] * std::sin(k * xi) * std::cosh(k * eta);
        sphereEta -= para.series[j] * std::cos(k * xi) * std::sinh(k * eta);
    }
    const double latitude = std::asin(std::sin(sphereXi) / std::cosh(sphereEta));
    const double s = std::sin(latitude), s2 = s * s;
    const auto& c = para.conformal;
    return {latitude + s * std::cos(latitude) * (c[0] + s2 * (c[1] + s2 * (c[2] + s2 * c[3]))),
            para.meridian + std::atan(std::sinh(sphereEta) / std::cos(sphereXi))};
}

PointD GeodeticToGrid(const TProjektionPara& para, Geodetic place) {
    const double s = std::sin(place.latitude), s2 = s * s;
    const auto& c = para.conformal;
    const double latitude =
        place.latitude - s * std::cos(place.latitude) * (c[0] + s2 * (c[1] + s2 * (c[2] + s2 * c[3])));
    const double east = place.longitude - para.meridian;
    const double sphereXi = std::atan(std::tan(latitude) / std::cos(east));
    const double sphereEta = ArcTanh(std::cos(latitude) * std::sin(east));
    double xi = sphereXi, eta = sphereEta;
    for (int j = 0; j < 4; ++j) {
        const double k = 2 * (j + 1);
        xi += para.series[j] * std::sin(k * sphereXi) * std::cosh(k * sphereEta);
        eta += para.series[j] * std::cos(k * sphereXi) * std::sinh(k * sphereEta);
    }
    const double size = para.scale * para.radius;
    return {size * eta + para.falseEasting, size * xi + para.falseNorthing};
}

ProjectionSide SetupSourceProjection(const TProjektion& source, const TProjektion& target) {
    if (source.ellipsoid == TProjektion::Bessel && isModern(target.ellipsoid))
        return besselSide(gridToGeodetic, source, target.ellipsoid);
    return {GridToGeodeticPara(source), {}};
}

ProjectionSide SetupTargetProjection(const TProjektion& source, const TProjektion& target) {
    if (target.ellipsoid == TProjektion::Bessel && isModern(source.ellipsoid))
        return besselSide(geodeticToGrid, target, source.ellipsoid);
    return {GeodeticToGridPara(target), {}};
}

ProjectionPair SetupProjectionPair(const TProjektion& source, const TProjektion& target) {
    return {SetupSourceProjection(source, target), SetupTargetProjection(source, target)};
}

Geodetic SourceToGeodetic(const ProjectionSide& source, PointD grid) {
    return overRt90(source, GridToGeodetic(source.para, grid));
}

PointD GeodeticToTarget(const ProjectionSide& target, Geodetic place) {
    return GeodeticToGrid(target.para, overRt90(target, place));
}

std::optional<PointD> TransformBetweenSystems(const ProjectionPair& pair, PointD grid) {
    const PointD p = GeodeticToTarget(pair.target, SourceToGeodetic(pair.source, grid));
    constexpr double earth = 1e8; // metres; no grid reaches farther, and what is no number fails here too
    if (!(std::abs(p.x) < earth && std::abs(p.y) < earth))
        return {};
    return p;
}

std::optional<LatLon> GridToLatLon(const TProjektion& projection, PointD grid) {
    TProjektion target = projection;
    if (target.ellipsoid == TProjektion::Bessel)
        target.ellipsoid = TProjektion::Grs80;
    const Geodetic place = SourceToGeodetic(SetupSourceProjection(projection, target), grid);
    if (!std::isfinite(place.latitude) || !std::isfinite(place.longitude))
        return {};
    return LatLon{place.latitude / radian, place.longitude / radian};
}

bool SameProjection(const TProjektion& a, const TProjektion& b) {
    return a.formula == b.formula && a.ellipsoid == b.ellipsoid && a.axis == b.axis &&
           a.inverseFlattening == b.inverseFlattening && a.scale == b.scale && a.falseNorthing == b.falseNorthing &&
           a.falseEasting == b.falseEasting && a.meridian == b.meridian && !a.meridian.isEmpty();
}

std::optional<double> ParseDms(QStringView text) {
    const bool negative = text.startsWith(u'-');
    QString digits = text.mid(negative ? 1 : 0).toString();
    digits.replace(u',', u'.');
    qsizetype point = digits.lastIndexOf(u'.');
    if (digits.isEmpty() || point == 0)
        return {};
    for (const QChar c : digits)
        if ((c < u'0' || c > u'9') && c != u'.')
            return {};

    bool ok = true;
    double degrees = 0;
    if ((point >= 1 && point <= 3) || digits.size() <= 3) {
        degrees = digits.toDouble(&ok);
    } else {
        // The last unit begins two digits before the point: seconds when four digits and more go before it.
        if (point < 0)
            point = digits.size();
        const qsizetype last = point - 2;
        degrees = digits.mid(last).toDouble(&ok) / (last >= 4 ? 3600 : 60);
        qsizetype whole = last;
        if (last >= 4) {
            whole = last - 2;
            degrees += digits.mid(whole, 2).toInt() / 60.0;
        }
        degrees += digits.left(whole).toInt(&ok);
    }
    if (!ok || degrees > 360)
        return {};
    return (negative ? -degrees : degrees) * radian;
}

double ParseDmsDegrees(QStringView text) {
    return ParseDms(text).value_or(0) / radian;
}

QString FormatDms(double degrees) {
    // Whole thousandths of a second first: 15.1 is 150600, not 150559.999.
    const qint64 total = std::llround(std::abs(degrees) * 3600000);
    const int thousandths = int(total % 1000), seconds = int(total / 1000 % 60), minutes = int(total / 60000 % 60);
    const qint64 whole = total / 3600000;
    const auto two = [](qint64 n) { return QStringLiteral("%1").arg(n, 2, 10, QLatin1Char('0')); };

    QString text = degrees < 0 && total ? QStringLiteral("-") : QString();
    if (!minutes && !seconds && !thousandths)
        return text + QString::number(whole);
    text += two(whole) + two(minutes); // 5°30' as 0530: 530 would be read as degrees
    if (seconds || thousandths)
        text += two(seconds);
    if (thousandths) {
        text += QStringLiteral(".%1").arg(thousandths, 3, 10, QLatin1Char('0'));
        while (text.endsWith(u'0'))
            text.chop(1);
    }
    return text;
}

double ArcTanh(double x) {
    const double size = std::abs(x);
    return std::copysign(size < 1 ? std::log1p(2 * size / (1 - size)) / 2 : 99999999.99, x);
}

} // namespace RivMath

#include "plan/mapwindow/gps/GPSSupport.h"

#include <cmath>
#include <numbers>

namespace GPSSupport {

namespace {

constexpr double radiansPerDegree = std::numbers::pi / 180;

struct Geocentric {
    double x, y, z; // metres from the middle of the earth
};

Geocentric geocentric(const Position& place) {
    constexpr double axis = 6378137, eccentricity = 0.0066943800229; // GRS 80; squared
    const double sine = std::sin(place.x), cosine = std::cos(place.x);
    const double normal = axis / std::sqrt(1 - eccentricity * sine * sine);
    return {(normal + place.z) * cosine * std::cos(place.y), (normal + place.z) * cosine * std::sin(place.y),
            (normal * (1 - eccentricity) + place.z) * sine};
}

// Seven parameters between the two datums.
Geocentric toBessel(const Geocentric& p) {
    constexpr double alpha = 4.123137e-6, beta = 8.810252e-6, gamma = -3.8117239e-5, scale = 1.00000099496;
    const double sa = std::sin(alpha), ca = std::cos(alpha), sb = std::sin(beta), cb = std::cos(beta),
                 sg = std::sin(gamma), cg = std::cos(gamma);
    return {scale * (cb * cg * p.x + (ca * sg + sa * sb * cg) * p.y + (sa * sg - ca * sb * cg) * p.z) - 419.375,
            scale * (-cb * sg * p.x + (ca * cg - sa * sb * sg) * p.y + (sa * cg + ca * sb * sg) * p.z) - 99.352,
            scale * (sb * p.x - sa * cb * p.y + ca * cb * p.z) - 591.349};
}

RivMath::Geodetic geodetic(const Geocentric& p) {
    constexpr double flattening = 0.99665722681782627007; // b / a of Bessel's ellipsoid
    constexpr double e2a = 42565.122482492320533, e2b = 42707.88525599340814;
    const double radius = std::hypot(p.x, p.y), angle = std::atan(p.z / (radius * flattening));
    return {std::atan((p.z + e2b * std::pow(std::sin(angle), 3)) / (radius - e2a * std::pow(std::cos(angle), 3))),
            std::atan2(p.y, p.x)};
}

// Gauss and Krüger's projection.
PointD grid(const RivMath::Geodetic& place) {
    constexpr double conformal[] = {0.0066743722318, 3.7073149758360270e-5, 2.5693740251404665e-7,
                                    1.9482327940980384e-9};
    constexpr double series[] = {8.3522527227434206e-4, 7.56304828217577133e-7, 1.1869133632592749e-9,
                                 2.4141993326531573e-12};
    constexpr double meridian = 0.27590649629207471489, radius = 6366742.520234042223, falseEasting = 1500000;
    const double sine = std::sin(place.latitude), square = sine * sine;
    const double latitude =
        place.latitude - (conformal[0] + square * (conformal[1] + square * (conformal[2] + square * conformal[3]))) *
                             sine * std::cos(place.latitude);
    const double longitude = place.longitude - meridian;
    const double north = std::atan2(std::tan(latitude), std::cos(longitude)),
                 east = std::atanh(std::cos(latitude) * std::sin(longitude));
    double x = north, y = east;
    for (int k = 0; k < 4; ++k) {
        const double turns = 2 * (k + 1);
        x += series[k] * std::sin(turns * north) * std::cosh(turns * east);
        y += series[k] * std::cos(turns * north) * std::sinh(turns * east);
    }
    return {radius * y + falseEasting, radius * x};
}

Position inRadians(Position position, CoordinateType type) {
    if (type == Nmea)
        position.x = NmeaToDegrees(position.x), position.y = NmeaToDegrees(position.y);
    if (type != Radians)
        position.x *= radiansPerDegree, position.y *= radiansPerDegree;
    return position;
}

} // namespace

Position RadiansToRt90(Position radians) {
    const PointD place = grid(geodetic(toBessel(geocentric(radians))));
    return {place.y, place.x, radians.z};
}

double NmeaToDegrees(double value) {
    const double degrees = std::trunc(value / 100);
    return degrees + (value - 100 * degrees) / 60;
}

MapGrid::MapGrid(CoordinateType type, const TProjektion& map)
    : type_(type),
      direct_(type != Rt90 && (map.ellipsoid == TProjektion::Grs80 || map.ellipsoid == TProjektion::Wgs84)) {
    if (direct_)
        para_ = RivMath::GeodeticToGridPara(map);
    else if (!RivMath::SameProjection(map, TProjektion()))
        pair_ = RivMath::SetupProjectionPair(TProjektion(), map);
}

std::optional<PointD> MapGrid::place(Position position) const {
    std::optional<PointD> at;
    if (direct_) {
        const Position radians = inRadians(position, type_);
        at = RivMath::GeodeticToGrid(para_, {radians.x, radians.y});
    } else {
        const Position rt90 = type_ == Rt90 ? position : RadiansToRt90(inRadians(position, type_));
        at = PointD{rt90.y, rt90.x};
        if (pair_)
            at = RivMath::TransformBetweenSystems(*pair_, *at);
    }
    return at && std::isfinite(at->x) && std::isfinite(at->y) ? at : std::nullopt;
}

DataType DataTypeOfHeader(QStringView name) {
    return name == u"WAYPOINTID" ? Waypoints : name == u"TRACKID" ? Tracks : name == u"ROUTEID" ? Routes : Unknown;
}

} // namespace GPSSupport

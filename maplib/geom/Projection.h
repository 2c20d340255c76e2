// Map projections: grid to latitude and longitude and back by the Gauss conformal projection, and from one grid to
// another. Grid places are PointD in metres with x east and y north, false origin included, as in the rest of the map
// library.
#pragma once

#include "maplib/geom/RivMath.h"

#include <QString>

// How a map's grid lies on the earth. As made: RT 90 2.5 gon V.
struct TProjektion {
    enum Ellipsoid : quint8 { Own = 0, Grs80 = 1, Bessel = 2, Wgs84 = 3 };
    quint8 formula = 0; // 0 Gauss-Krüger, the only one
    quint8 ellipsoid = Bessel;
    double axis = 6377397.155; // semi-major, metres
    double inverseFlattening = 299.1528128;
    QString meridian = QStringLiteral("154829.8"); // central meridian as an angle text, at most 16 characters
    double scale = 1;
    double falseNorthing = 0, falseEasting = 1500000; // metres
};

namespace RivMath {

struct Geodetic {
    double latitude = 0, longitude = 0; // radians
};
struct LatLon {
    double latitude = 0, longitude = 0; // degrees
};

// One direction of one projection.
struct TProjektionPara {
    double radius = 0;                 // of the meridian's sphere, metres
    std::array<double, 4> series{};    // corrections on the grid's side
    std::array<double, 4> conformal{}; // between geodetic and conformal latitude
    double scale = 1, falseNorthing = 0, falseEasting = 0;
    double meridian = 0; // radians
};
TProjektionPara GridToGeodeticPara(const TProjektion& projection); // for GridToGeodetic
TProjektionPara GeodeticToGridPara(const TProjektion& projection); // for GeodeticToGrid
Geodetic GridToGeodetic(const TProjektionPara& para, PointD grid);
PointD GeodeticToGrid(const TProjektionPara& para, Geodetic place);

// One side of a conversion. Between Bessel and a modern ellipsoid no datum shift is computed: the way goes over the
// published direct projection of RT 90 2.5 gon V, in one step from that grid and in two from others.
struct ProjectionSide {
    TProjektionPara para;
    struct Detour {
        TProjektionPara toGrid, toGeodetic;
    };
    std::optional<Detour> overRt90;
};
struct ProjectionPair {
    ProjectionSide source, target;
};
ProjectionSide SetupSourceProjection(const TProjektion& source, const TProjektion& target);
ProjectionSide SetupTargetProjection(const TProjektion& source, const TProjektion& target);
ProjectionPair SetupProjectionPair(const TProjektion& source, const TProjektion& target);

Geodetic SourceToGeodetic(const ProjectionSide& source, PointD grid);
PointD GeodeticToTarget(const ProjectionSide& target, Geodetic place);
// Nothing when the place has no image in the target grid.
std::optional<PointD> TransformBetweenSystems(const ProjectionPair& pair, PointD grid);
// SWEREF 99 for a Bessel grid, else on the grid's own ellipsoid.
std::optional<LatLon> GridToLatLon(const TProjektion& projection, PointD grid);

// All values equal and the same meridian text; two empty texts are not the same.
bool SameProjection(const TProjektion& a, const TProjektion& b);

// Angle texts: "154829.8" is 15°48'29.8", "1548.5" is 15°48.5', "15.5" is 15.5°.
std::optional<double> ParseDms(QStringView text); // radians
double ParseDmsDegrees(QStringView text);         // 0 for a text that is no angle
QString FormatDms(double degrees);                // to thousandths of a second
double ArcTanh(double x);                         // large but finite at and beyond 1

} // namespace RivMath

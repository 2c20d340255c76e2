// Places of GPS receivers in the grids of maps.
#pragma once

#include "maplib/geom/Projection.h"

namespace GPSSupport {

// Latitude, longitude and height above the ellipsoid; or northing, easting and height. Lengths in metres.
struct Position {
    double x = 0, y = 0, z = 0;
};

// From WGS 84 to RT 90 2.5 gon V, within half a metre. The height stays.
Position RadiansToRt90(Position radians);
double NmeaToDegrees(double value);

// As the import window lists them.
enum CoordinateType { Nmea, Rt90, Degrees, Radians };

// From positions of one type into the grid of one map.
class MapGrid {
public:
    MapGrid(CoordinateType type, const TProjektion& map);
    std::optional<PointD> place(Position position) const; // nothing where the grid has no such place

private:
    CoordinateType type_;
    bool direct_;                                 // a modern grid takes degrees as they are
    RivMath::TProjektionPara para_;               // of such a grid
    std::optional<RivMath::ProjectionPair> pair_; // from RT 90 to another old one
};

// What the first column of a list file says that it holds. Case counts.
enum DataType { Unknown, Waypoints, Tracks, Routes };
DataType DataTypeOfHeader(QStringView name);

} // namespace GPSSupport

// What a GPS receiver has seen becomes points and lines of the open map.
#pragma once

#include "plan/mapwindow/gps/GPSSupport.h"

#include "platform/base/Xml.h"

#include <QStringList>

// A list as receivers' files have it: named columns, then a place a row.
struct GpsTable {
    GPSSupport::DataType type = GPSSupport::Unknown;
    QStringList columns;
    std::vector<QStringList> rows;
};

namespace GpsObjects {

// What the symbology keeps for GPS data.
inline constexpr int pointCode = 56, areaCode = 68, lineCode = 90;

std::optional<double> number(const QString& text); // a finite one
// A place in metres of the map's grid in internal units; nothing outside `view`.
std::optional<Node> nodeIn(const Box& view, PointD at);

struct Place {
    PointD at;           // metres of the map's grid
    bool begins = false; // another line
};
// Empty with a `problem`, in words for the user, when a column is missing or a value is no number.
std::vector<Place> places(const GpsTable& table, GPSSupport::CoordinateType type, const TProjektion& map,
                          QString& problem);

// Fields between semicolons or, without one, as comma text.
QStringList fieldsOf(const QString& line);

struct Count {
    int inside = 0, outside = 0;
};
// Waypoints become points, all else lines; only what lies in `view`, in internal units. Nothing happens, after a
// message, when the map may not be changed.
std::optional<Count> add(const std::vector<Place>& places, GPSSupport::DataType type, const Box& view);

// Of a GPX file: all waypoints, and the points of a track or, without a name, of every track.
GpsTable waypoints(const pugi::xml_document& gpx);
GpsTable track(const pugi::xml_document& gpx, const QString& name);

} // namespace GpsObjects

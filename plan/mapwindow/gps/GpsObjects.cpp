#include "plan/mapwindow/gps/GpsObjects.h"

#include "maplib/state/RivData.h"
#include "plan/mapedit/edit/MapChange.h"
#include "platform/base/Numbers.h"
#include "platform/base/Text.h"

#include <cmath>

namespace GpsObjects {

namespace {

// Of latitude, longitude and height, as a GPX file has them.
QStringList positionOf(const pugi::xml_node& point) {
    return {Xml::attribute(point, "lat").value_or(QString()), Xml::attribute(point, "lon").value_or(QString()),
            Xml::text(point.child("ele"))};
}

} // namespace

std::optional<double> number(const QString& text) {
    const auto value = Numbers::parse(text);
    return value && std::isfinite(*value) ? value : std::nullopt;
}

std::optional<Node> nodeIn(const Box& view, PointD at) {
    const PointD exact = RivData::ToInternal(at);
    if (!(exact.x >= view.x0 && exact.x <= view.x1 && exact.y >= view.y0 && exact.y <= view.y1))
        return {};
    return RivMath::RoundCoord(exact);
}

QStringList fieldsOf(const QString& line) {
    return line.contains(u';') ? line.split(u';') : Text::splitCommaText(line);
}

std::vector<Place> places(const GpsTable& table, GPSSupport::CoordinateType type, const TProjektion& map,
                          QString& problem) {
    const auto column = [&](const char* name) {
        for (qsizetype at = 0; at < table.columns.size(); ++at)
            if (Text::sameText(table.columns[at], QString::fromLatin1(name)))
                return at;
        return qsizetype(-1);
    };
    const qsizetype latitude = column("LATITUDE"), longitude = column("LONGITUDE"), height = column("ALT"),
                    newTrack = column("NEWTRACK"), route = column("ROUTEID");
    if (latitude < 0 || longitude < 0 || height < 0) {
        problem = QStringLiteral("Hittade tyvärr inte LATITUDE, LONGITUDE och ALTITUDE, dvs felaktig data och jag kan "
                                 "tyvärr inte gå vidare.");
        return {};
    }
    if (table.type == GPSSupport::Routes && route < 0) {
        problem = QStringLiteral("Detta är \"Route\" men då krävs också att värden för \"ROUTEID\" finns med i "
                                 "indatan...");
        return {};
    }
    const GPSSupport::MapGrid grid(type, map);
    std::vector<Place> found;
    const QStringList* before = nullptr;
    for (const QStringList& row : table.rows) {
        const QString up = row.value(height).trimmed(); // most receivers leave it out, and the map has no use for it
        const auto x = number(row.value(latitude)), y = number(row.value(longitude)),
                   z = up.isEmpty() ? std::optional(0.0) : number(up);
        const auto at = x && y && z ? grid.place({*x, *y, *z}) : std::nullopt;
        if (!at) {
            problem = QStringLiteral("Rad %1 har ingen läsbar latitud, longitud och höjd. Inget har lagts in.\n%2")
                          .arg(found.size() + 1)
                          .arg(row.join(u';'));
            return {};
        }
        const bool begins = table.type == GPSSupport::Routes ? !before || before->value(route) != row.value(route)
                                                             : row.value(newTrack) == u"True";
        found.push_back({*at, begins});
        before = &row;
    }
    return found;
}

std::optional<Count> add(const std::vector<Place>& places, GPSSupport::DataType type, const Box& view) {
    if (!mapMayChange())
        return {};
    Count count;
    MapChange change;
    Nodes line;
    const auto endLine = [&] {
        if (line.size() > 1) {
            change.add(lineCode, Line(std::exchange(line, {})));
        } else { // a single place is no line
            count.outside += int(line.size()), count.inside -= int(line.size());
            line.clear();
        }
    };
    for (const Place& place : places) {
        if (place.begins)
            endLine();
        const auto at = nodeIn(view, place.at);
        if (!at) {
            ++count.outside;
            endLine(); // what comes back into view may do so far from here
            continue;
        }
        ++count.inside;
        if (type == GPSSupport::Waypoints)
            change.add(pointCode, PointObject{*at, {}, {}});
        else if (line.empty() || line.back() != *at)
            line.push_back(*at);
    }
    endLine();
    return change.commit() ? std::optional(count) : std::nullopt;
}

GpsTable waypoints(const pugi::xml_document& gpx) {
    GpsTable table{GPSSupport::Waypoints, {"LATITUDE", "LONGITUDE", "ALT"}, {}};
    for (const pugi::xml_node& point : Xml::select(gpx, "//wpt"))
        table.rows.push_back(positionOf(point));
    return table;
}

GpsTable track(const pugi::xml_document& gpx, const QString& name) {
    GpsTable table{GPSSupport::Tracks, {"NEWTRACK", "LATITUDE", "LONGITUDE", "ALT"}, {}};
    for (const pugi::xml_node& one : Xml::select(gpx, "//trk")) {
        if (!name.isEmpty() && Xml::text(one.child("name")) != name)
            continue;
        for (const pugi::xml_node& segment : Xml::select(one, "trkseg")) { // the recording paused between two
            QString first = QStringLiteral("True");
            for (const pugi::xml_node& point : Xml::select(segment, "trkpt"))
                table.rows.push_back(QStringList(std::exchange(first, QStringLiteral("False"))) + positionOf(point));
        }
        if (!name.isEmpty())
            break;
    }
    return table;
}

} // namespace GpsObjects

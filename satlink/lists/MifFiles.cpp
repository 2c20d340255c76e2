#include "satlink/lists/MifFiles.h"

#include "platform/base/Files.h"
#include "platform/base/Numbers.h"
#include "platform/base/Paths.h"
#include "platform/base/Text.h"
#include "satlink/lists/String32.h"

#include <stdexcept>

namespace MifFiles {

namespace {

const QString degrees = QStringLiteral("CoordSys Earth Projection 1, 104");

// In double quotes, those inside doubled; a row is one line.
QByteArray quoted(const QString& text) {
    QByteArray bytes = Text::encode(text);
    bytes.replace('"', "\"\"").replace('\r', ' ').replace('\n', ' ');
    return '"' + bytes + '"';
}

QString clauseOr(const QString& clause, const char* usual) {
    return clause.isEmpty() ? QString::fromLatin1(usual) : clause;
}

class Pair {
public:
    Pair(const QString& path, std::initializer_list<const char*> columns)
        : mif_(Paths::withExtension(path, QStringLiteral(".mif"))),
          mid_(Paths::withExtension(path, QStringLiteral(".mid"))) {
        if (!mif_.error().isEmpty() || !mid_.error().isEmpty()) {
            failure_ = CannotCreate;
            return;
        }
        QByteArray header = "Version 300\r\nCharset \"WindowsLatin1\"\r\nDelimiter \",\"\r\n" + degrees.toLatin1() +
                            "\r\nColumns " + QByteArray::number(qsizetype(columns.size())) + "\r\n";
        for (const char* column : columns)
            header += "  " + QByteArray(column) + "\r\n";
        if (!mif_.write(header + "Data\r\n"))
            failure_ = CannotWriteHeader;
    }

    void point(double x, double y, const QString& symbol) {
        objects_ += "Point ";
        pair(x, y);
        clause(symbol);
    }
    // A line has two ends, also where only one place is known.
    template <class Record> void line(const std::vector<const Record*>& points, const QString& pen) {
        if (points.empty())
            return;
        const bool single = points.size() == 1;
        objects_ += "Pline " + QByteArray::number(qsizetype(points.size()) + single) + "\r\n";
        for (const Record* point : points)
            pair(point->longitude, point->latitude);
        if (single)
            pair(points[0]->longitude, points[0]->latitude);
        clause(pen);
    }
    void row(std::initializer_list<QByteArray> values) { rows_ += QByteArrayList(values).join(',') + "\r\n"; }

    int save(int count) {
        if (failure_)
            return failure_;
        const bool written = mif_.write(objects_) && mid_.write(rows_);
        return written && mid_.commit() && mif_.commit() ? count : int(CannotWriteRecord);
    }

private:
    void pair(double x, double y) {
        Numbers::appendFixed(objects_, x, 6);
        objects_ += ' ';
        Numbers::appendFixed(objects_, y, 6);
        objects_ += "\r\n";
    }
    void clause(const QString& clause) { objects_ += "    " + Text::encode(clause) + "\r\n"; }

    Files::AtomicWriter mif_, mid_;
    QByteArray objects_, rows_;
    int failure_ = 0;
};

QByteArray decimals3(double value) {
    QByteArray text;
    Numbers::appendFixed(text, value, 3);
    return text;
}

// The text in quotes that a row begins with, and the row behind it and its comma.
QByteArray takeQuoted(QByteArrayView& row) {
    QByteArray text;
    if (!row.startsWith('"'))
        return text;
    qsizetype at = 1;
    for (; at < row.size() && (row[at] != '"' || (at + 1 < row.size() && row[at + 1] == '"')); ++at) {
        text += row[at];
        at += row[at] == '"';
    }
    row = row.sliced(std::min(at + 1, row.size()));
    if (row.startsWith(','))
        row = row.sliced(1);
    return text;
}

} // namespace

int exportWaypoints(const TWptList& waypoints, const QString& path, const QString& symbol) {
    if (waypoints.isEmpty())
        return 0;
    Pair files(path, {"Name Char(40)", "Comment Char(40)", "Symbol Integer", "Color Integer", "Options Integer",
                      "Altitude Decimal(8, 3)"});
    const QString look = clauseOr(symbol, "Symbol (35,0,12)");
    for (const TWptRec& waypoint : waypoints) {
        files.point(waypoint.longitude, waypoint.latitude, look);
        files.row({quoted(waypoint.name), quoted(waypoint.comment), QByteArray::number(waypoint.symbol),
                   QByteArray::number(waypoint.colour), QByteArray::number(waypoint.displayOption),
                   decimals3(waypoint.altitude)});
    }
    return files.save(waypoints.size());
}

int exportTrackLines(const TTrackList& points, const QString& path, const QString& pen) {
    if (points.isEmpty())
        return 0;
    Pair files(path, {"Name Char(25)", "DateTime Char(25)"});
    const QString look = clauseOr(pen, "Pen (1,2,0)");
    std::vector<const TTrackRec*> line;
    for (const TTrackRec& point : points) {
        if (point.newTrack || line.empty()) {
            files.line(line, look);
            line.clear();
            files.row({quoted(point.name), '"' + momentText(point.time) + '"'});
        }
        line.push_back(&point);
    }
    files.line(line, look);
    return files.save(points.size());
}

int exportTrackPoints(const TTrackList& points, const QString& path, const QString& symbol) {
    if (points.isEmpty())
        return 0;
    Pair files(path, {"Name Char(25)", "Altitude Float", "DateTime Char(25)"});
    const QString look = clauseOr(symbol, "Symbol (33,0,9)");
    for (const TTrackRec& point : points) {
        files.point(point.longitude, point.latitude, look);
        files.row({quoted(point.name), Numbers::formatGeneral(point.altitude).toLatin1(),
                   '"' + momentText(point.time) + '"'});
    }
    return files.save(points.size());
}

int exportRoutes(const TRteList& routes, const QString& path, const QString& symbol, const QString& pen) {
    if (routes.empty())
        return 0;
    Pair files(path, {"RouteNo Integer", "RouteName Char(40)", "WaypointName Char(40)", "Comment Char(40)",
                      "Symbol Integer", "Color Integer", "Options Integer", "Distance Decimal(8, 3)"});
    const QString pointLook = clauseOr(symbol, "Symbol (35,0,12)"), lineLook = clauseOr(pen, "Pen (1,2,0)");
    int count = 0;
    for (const TRteRec& route : routes) {
        const QByteArray number = QByteArray::number(route.number), name = quoted(route.name);
        std::vector<const TWptRec*> line;
        for (const TWptRec& waypoint : route.waypoints) {
            files.point(waypoint.longitude, waypoint.latitude, pointLook);
            files.row({number, name, quoted(waypoint.name), quoted(waypoint.comment),
                       QByteArray::number(waypoint.symbol), QByteArray::number(waypoint.colour),
                       QByteArray::number(waypoint.displayOption), decimals3(waypoint.distance)});
            line.push_back(&waypoint);
        }
        if (!line.empty()) {
            files.line(line, lineLook);
            files.row({number, name, "\"\"", "\"\"", "0", "0", "0", "0"});
        }
        count += int(line.size());
    }
    return files.save(count);
}

int importTracks(TTrackList& points, const QString& path) {
    const Text::Lines mif = Text::readLines(Paths::resolve(Paths::withExtension(path, QStringLiteral(".mif"))));
    const Text::Lines mid = Text::readLines(Paths::resolve(Paths::withExtension(path, QStringLiteral(".mid"))));
    if (!mif.ok || !mid.ok)
        return NoFile;
    if (!mif.lines.contains(degrees))
        return NoDegrees;

    // Only what was there before counts as known: all points of a line have one time, and it may come back to a place.
    const int before = points.size();
    TTrackList added = points;
    int row = -1;
    bool start = false;
    TTrackRec point;
    for (const QString& line : mif.lines) {
        if (line.contains(QStringLiteral("Pline "))) {
            start = true;
            if (++row >= mid.lines.size())
                return NoTrackName;
            const QByteArray bytes = Text::encode(mid.lines[row]);
            QByteArrayView rest = bytes;
            point = {};
            point.name = Text::decode(takeQuoted(rest));
            point.time = parseMoment(takeQuoted(rest)).value_or(0);
            if (point.name.isEmpty())
                return NoTrackName;
            continue;
        }
        if (row < 0 || line.contains(QStringLiteral("Pen")))
            continue;
        const QByteArray bytes = line.toLatin1().trimmed();
        const qsizetype blank = bytes.indexOf(' ');
        const auto x = realNumber(QByteArrayView(bytes).first(std::max<qsizetype>(blank, 0)));
        const auto y = realNumber(
            QByteArrayView(bytes).sliced(blank + 1).first(std::min<qsizetype>(50, bytes.size() - blank - 1)));
        if (!x || !y)
            throw std::runtime_error("a coordinate is no number");
        point.longitude = *x;
        point.latitude = *y;
        point.newTrack = added.isEmpty() || !Text::sameText(added.last().name, point.name);
        if (!point.newTrack) {
            const int known = added.find(point);
            if ((known >= 0 && known < before) || (!start && sameEntry(added.last(), point)))
                continue;
            point.newTrack = start;
        }
        added.append(point);
        start = false;
    }
    points = std::move(added);
    return points.size();
}

} // namespace MifFiles

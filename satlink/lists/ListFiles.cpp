#include "satlink/lists/ListFiles.h"

#include "platform/base/Files.h"
#include "platform/base/Numbers.h"
#include "platform/base/Text.h"
#include "satlink/lists/String32.h"

#include <algorithm>

namespace ListFiles {

namespace {

constexpr char waypointHeader[] = "WAYPOINTID;LATITUDE;LONGITUDE;ALT;SYMBOL;COLOR;OPTION;DISTANCE;TYPE;DESCRIPTION";
constexpr char trackHeader[] = "TRACKID;LATITUDE;LONGITUDE;DATETIME;ALT;COLOR;NEWTRACK";

// A text as a field: on one line, and without a quotation mark that is never closed, since readers that know quoted
// fields would look for its end in the lines below.
QByteArray fieldOf(const QString& text, char separator) {
    QByteArray bytes = Text::encode(text);
    for (char& byte : bytes)
        if (byte == separator || byte == '\r' || byte == '\n')
            byte = ' ';
    if (bytes.count('"') % 2)
        bytes[bytes.lastIndexOf('"')] = '\x94'; // the typographic one
    return bytes;
}

// Names seldom change from row to row, so the last one is kept in both forms.
class Names {
public:
    const QByteArray& bytes(const QString& name) {
        if (name != text_ || bytes_.isNull()) {
            text_ = name;
            bytes_ = fieldOf(name, ';');
        }
        return bytes_;
    }
    const QString& text(QByteArrayView name) {
        if (name != bytes_) {
            bytes_ = name.toByteArray();
            text_ = Text::decode(name);
        }
        return text_;
    }

private:
    QString text_;
    QByteArray bytes_;
};

class Rows {
public:
    Rows(const QByteArray& header, size_t rows) {
        bytes_.reserve(qsizetype(rows) * 90 + 200);
        bytes_ += header;
        bytes_ += "\r\n";
    }
    Rows& text(const QString& text) { return next(names_.bytes(text)); }
    Rows& bytes(QByteArrayView bytes) { return next(bytes); }
    Rows& number(double value, int decimals) {
        Numbers::appendFixed(bytes_, value, decimals);
        return next({});
    }
    Rows& number(int value) { return next(QByteArray::number(value)); }
    // The last field may hold separators: nothing comes behind it.
    void end(const QString& text) { bytes_ += fieldOf(text, ' ') + "\r\n"; }
    void endWithout() { bytes_.replace(bytes_.size() - 1, 1, "\r\n"); }
    int save(const QString& path) const { return Files::writeAll(path, bytes_) ? 0 : failed; }

private:
    Rows& next(QByteArrayView field) {
        bytes_.append(field.data(), field.size());
        bytes_ += ';';
        return *this;
    }
    QByteArray bytes_;
    Names names_;
};

void add(Rows& rows, const TWptRec& waypoint) {
    rows.text(waypoint.name).number(waypoint.latitude, 7).number(waypoint.longitude, 7).number(waypoint.altitude, 3);
    rows.number(waypoint.symbol).number(waypoint.colour).number(waypoint.displayOption);
    rows.number(waypoint.distance, 3).number(waypoint.type).end(waypoint.comment);
}

// Every line but the header, in pieces; first, how many there are.
template <class Count, class Row> int readRows(const QString& path, Count count, Row row) {
    const std::optional<QByteArray> bytes = Files::readAll(path);
    if (!bytes)
        return failed;
    count(int(bytes->count('\n')));
    QByteArrayView rest = *bytes;
    TextPieces pieces;
    for (bool header = true; !rest.isEmpty(); header = false) {
        const auto end = std::find(rest.begin(), rest.end(), '\n') - rest.begin();
        QByteArrayView line = rest.first(end);
        rest = rest.sliced(std::min<qsizetype>(end + 1, rest.size()));
        if (line.endsWith('\r'))
            line.chop(1);
        if (header)
            continue;
        SplitText(line, ';', pieces);
        row(pieces);
    }
    return 0;
}

// Reads fields one after the other; the first one that is missing or wrong makes the row a bad one.
class Fields {
public:
    Fields(const TextPieces& pieces, size_t first = 0) : pieces_(pieces), at_(first) {}
    QByteArrayView bytes() { return at_ < pieces_.size() ? pieces_[at_++] : bad(); }
    double real() { return value(realNumber(bytes())); }
    int whole() { return value(wholeNumber(bytes())); }
    // An empty field at the end of a line leaves no piece.
    QByteArrayView last() { return at_ < pieces_.size() ? pieces_[at_] : QByteArrayView(""); }
    template <class Value> Value value(const std::optional<Value>& found) {
        good_ = good_ && found;
        return found.value_or(Value{});
    }
    bool good() const { return good_; }

private:
    QByteArrayView bad() {
        good_ = false;
        return {};
    }
    const TextPieces& pieces_;
    size_t at_;
    bool good_ = true;
};

std::optional<TWptRec> waypointOf(Fields fields) {
    TWptRec waypoint;
    const QByteArrayView name = fields.bytes();
    waypoint.latitude = fields.real();
    waypoint.longitude = fields.real();
    waypoint.altitude = fields.real();
    waypoint.symbol = fields.whole();
    waypoint.colour = fields.whole();
    waypoint.displayOption = fields.whole();
    waypoint.distance = fields.real();
    waypoint.type = fields.whole();
    if (!fields.good())
        return {};
    waypoint.name = Text::decode(name);
    waypoint.comment = Text::decode(fields.last());
    return waypoint;
}

} // namespace

int save(const TWptList& waypoints, const QString& path) {
    Rows rows(waypointHeader, size_t(waypoints.size()));
    for (const TWptRec& waypoint : waypoints)
        add(rows, waypoint);
    return rows.save(path);
}

int save(const TTrackList& points, const QString& path) {
    Rows rows(trackHeader, size_t(points.size()));
    for (const TTrackRec& point : points) {
        QByteArray time = momentText(point.time);
        if (time.endsWith(" 00:00:00"))
            time.chop(9);
        rows.text(point.name).number(point.latitude, 7).number(point.longitude, 7).bytes(time);
        rows.number(point.altitude, 7).number(point.colour).bytes(point.newTrack ? "True" : "False").endWithout();
    }
    return rows.save(path);
}

int save(const TRteList& routes, const QString& path) {
    Rows rows(QByteArray("ROUTEID;").append(waypointHeader), 100 * routes.size());
    for (const TRteRec& route : routes)
        for (const TWptRec& waypoint : route.waypoints)
            add(rows.text(route.name), waypoint);
    return rows.save(path);
}

int load(TWptList& waypoints, const QString& path) {
    return readRows(
        path, [&](int rows) { waypoints.reserve(rows); },
        [&](const TextPieces& pieces) {
            if (const auto waypoint = waypointOf(pieces))
                waypoints.add(*waypoint);
        });
}

int load(TTrackList& points, const QString& path) {
    Names names;
    return readRows(
        path, [&](int rows) { points.reserve(rows); },
        [&](const TextPieces& pieces) {
            Fields fields(pieces);
            TTrackRec point;
            const QByteArrayView name = fields.bytes();
            point.latitude = fields.real();
            point.longitude = fields.real();
            point.time = fields.value(parseMoment(fields.bytes()));
            point.altitude = fields.real();
            point.colour = fields.whole();
            point.newTrack = IsYesText(fields.last());
            if (!fields.good())
                return;
            if (point.altitude > 9.9e23) // a receiver's word for none
                point.altitude = 0;
            point.name = names.text(name);
            points.add(point);
        });
}

int load(TRteList& routes, const QString& path) {
    TRteRec* current = nullptr;
    return readRows(
        path, [](int) {},
        [&](const TextPieces& pieces) {
            const auto waypoint = waypointOf({pieces, 1});
            if (!waypoint)
                return;
            const QString name = Text::decode(pieces[0]);
            if (!current || current->name != name) {
                const int number = int(routes.size()) + 1;
                current = &routes.emplace_back(TRteRec{number, name, {}});
            }
            current->waypoints.append(*waypoint);
        });
}

} // namespace ListFiles

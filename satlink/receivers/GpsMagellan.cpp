#include "satlink/receivers/GpsMagellan.h"

#include "platform/base/Numbers.h"
#include "platform/base/Text.h"

using namespace Sentences;

namespace {

constexpr double metresPerFoot = 0.3048;
constexpr int unknownLength = 20; // of a list, for the progress: the receiver does not tell

QByteArray positionText(double latitude, double longitude) {
    return minutesText(latitude) + (latitude < 0 ? ",S," : ",N,") + minutesText(longitude) +
           (longitude < 0 ? ",W," : ",E,");
}

} // namespace

TGpsMagellanCom::TGpsMagellanCom(GpsLink& link) : TGpsNMEACom(link) {
    untriggered_ = false;
}

// ---- what it says ---------------------------------------------------------------------------------------------------

void TGpsMagellanCom::lineReceived(QByteArrayView line) {
    line = line.sliced(std::max<qsizetype>(line.lastIndexOf('$'), 0)); // behind noise, or a sentence that was cut
    if (line.startsWith("$GP")) {
        fix.tick = int(link_.now());
        decodePosition(line);
    } else if (line.startsWith("$P")) {
        decodeProprietary(line);
    }
}

void TGpsMagellanCom::decodeProprietary(QByteArrayView line) {
    if (!split(line, fields_))
        return;
    const QByteArrayView kind = fields_[0];
    answered_ = true;
    if (kind.contains("$PMGNWPL")) {
        readWaypoint();
    } else if (kind.contains("$PMGNRTE")) {
        readRoute();
    } else if (kind.contains("$PMGNTRK")) {
        readTrackPoint();
    } else if (kind.contains("$PMGNCMD") && field(1).contains("END")) {
        say("PGMNCSM,3D"); // so spelt
        atEnd_ = true;
        ended();
    } else if (kind.contains("$PMGNVER")) {
        name_ = QStringLiteral("Magellan");
        version_ = Text::decode(field(3));
        secondVersion_ = Text::decode(field(2));
        number_ = wholeNumber(field(1)).value_or(0);
    }
}

QByteArray TGpsMagellanCom::field(size_t at) const {
    return at < fields_.size() ? fields_[at].toByteArray() : QByteArray();
}

double TGpsMagellanCom::place(size_t at) const {
    const double degrees = degreesOf(field(at)).value_or(0);
    const QByteArray hemisphere = field(at + 1).toUpper();
    return hemisphere.startsWith('S') || hemisphere.startsWith('W') ? -degrees : degrees;
}

double TGpsMagellanCom::altitude() const {
    return realNumber(field(5)).value_or(0) * (field(6) == "F" ? metresPerFoot : 1);
}

void TGpsMagellanCom::readWaypoint() {
    TWptRec waypoint;
    waypoint.type = waypoint.symbol = waypoint.displayOption = 1;
    waypoint.distance = 1;
    waypoint.latitude = place(1);
    waypoint.longitude = place(3);
    waypoint.altitude = altitude();
    waypoint.name = Text::decode(field(7));
    waypoint.comment = Text::decode(field(8));
    waypoints.append(waypoint);
    heard();
    step();
}

// "$PMGNRTE,2,1,c,1,LADA,a,BRO,a": route 1 goes by LADA and BRO. A small letter behind a name is its icon.
void TGpsMagellanCom::readRoute() {
    if (field(3) != "c")
        return;
    const QString name = Text::decode(field(4));
    if (routes.empty() || routes.back().name != name)
        routes.push_back({1, name, {}});
    bool named = false;
    for (size_t at = 5; at < fields_.size(); ++at) {
        const QByteArrayView text = fields_[at].trimmed();
        const bool icon = named && text.size() == 1 && text[0] >= 'a' && text[0] <= 'z';
        named = !icon && !text.isEmpty();
        if (!named)
            continue;
        const QString wanted = Text::decode(text);
        const auto found = std::find_if(waypoints.begin(), waypoints.end(), [&](const TWptRec& waypoint) {
            return Text::sameText(QStringView(waypoint.name).trimmed(), wanted);
        });
        if (found != waypoints.end())
            routes.back().waypoints.append(*found);
    }
    heard();
    step();
}

void TGpsMagellanCom::readTrackPoint() {
    TTrackRec point;
    point.name = QStringLiteral("TRACK");
    point.latitude = place(1);
    point.longitude = place(3);
    point.altitude = altitude();
    const auto time = timeOf(field(7)), date = dateOf(field(10));
    if (time && date)
        point.time = *date + *time;
    point.newTrack = tracks.isEmpty();
    tracks.append(point);
    heard();
    step();
}

// ---- what it is told ------------------------------------------------------------------------------------------------

bool TGpsMagellanCom::say(QByteArrayView body) {
    return link_.write(sentence(body));
}

bool TGpsMagellanCom::ask(QByteArrayView body) {
    answered_ = atEnd_ = false;
    return say(body) && await(answered_);
}

int TGpsMagellanCom::readList(QByteArrayView kind) {
    expect(unknownLength);
    if (!ask("PMGNCMD," + kind.toByteArray()))
        return -1;
    if (!atEnd_)
        begun();
    return await(atEnd_) ? 0 : -1;
}

int TGpsMagellanCom::ReadWaypoints(const GpsProgress& progress) {
    const Operation operation(*this, progress);
    waypoints.clear();
    say("PMGNCMD,HANDOFF");
    return readList("WAYPOINT");
}

int TGpsMagellanCom::ReadTracks(const GpsProgress& progress) {
    const Operation operation(*this, progress);
    tracks.clear();
    return readList("TRACK");
}

int TGpsMagellanCom::ReadRoutes(const GpsProgress& progress) {
    const Operation operation(*this, progress);
    routes.clear();
    if (const int status = ReadWaypoints(progress))
        return status;
    begun();
    return readList("ROUTE");
}

bool TGpsMagellanCom::requestVersion() {
    say("PMGNCMD,HANDOFF");
    if (ask("PMGNCMD,VERSION"))
        return true;
    version_.clear();
    secondVersion_.clear();
    number_ = 0;
    return false;
}

// Nothing is acknowledged, so somebody must be there before the first one.
template <class List, class Body>
int TGpsMagellanCom::sendEach(const List& list, const GpsProgress& progress, Body body) {
    const Operation operation(*this, progress);
    expect(list.size());
    if (!requestVersion())
        return -1;
    begun();
    for (const auto& entry : list) {
        if (aborted() || !say(body(entry)))
            return -1;
        pace();
        step();
    }
    ended();
    return 0;
}

int TGpsMagellanCom::SendWaypoints(TWptList& list, const GpsProgress& progress) {
    return sendEach(list, progress, [](const TWptRec& waypoint) {
        return "PMGNWPL," + positionText(waypoint.latitude, waypoint.longitude) +
               Numbers::formatFixed(waypoint.altitude, 0).toLatin1() + ",M," + fieldOf(waypoint.name) + ',' +
               fieldOf(waypoint.comment) + ",u";
    });
}

int TGpsMagellanCom::SendTracks(const TTrackList& list, const GpsProgress& progress) {
    return sendEach(list, progress, [](const TTrackRec& point) {
        return "PMGNTRK," + positionText(point.latitude, point.longitude) + ",,,A";
    });
}

int TGpsMagellanCom::SendRoutes(const TRteList& list, const GpsProgress& progress) {
    const Operation operation(*this, progress);
    expect(int(list.size()));
    say("PMGNCMD,HANDOFF");
    step();
    TWptList places;
    if (!list.empty())
        for (const TWptRec& waypoint : list.front().waypoints)
            places.add(waypoint);
    if (places.isEmpty())
        return -1001;
    if (SendWaypoints(places, progress) != 0)
        return -1000;

    const TWptList& stops = list.front().waypoints;
    const int sentences = (stops.size() + 1) / 2;
    expect(sentences);
    begun();
    for (int k = 0; k < sentences; ++k) {
        const QByteArray second = 2 * k + 1 < stops.size() ? fieldOf(stops[2 * k + 1].name) : QByteArray();
        if (aborted() || !say("PMGNRTE," + QByteArray::number(sentences) + ',' + QByteArray::number(k + 1) + ",c," +
                              fieldOf(list.front().name) + ',' + fieldOf(stops[2 * k].name) + ',' + second))
            return -1000;
        pace();
        step();
    }
    ended();
    return 0;
}

int TGpsMagellanCom::StartRealTime() {
    say("PMGNCMD,HANDOFF");
    return TGpsNMEACom::StartRealTime();
}

int TGpsMagellanCom::StopRealTime() {
    trigger_.clear();
    return unsupported;
}

QString TGpsMagellanCom::InfoText1() {
    const Operation operation(*this);
    requestVersion();
    return version_;
}

QString TGpsMagellanCom::InfoText2() {
    return name_;
}

QString TGpsMagellanCom::InfoText3() {
    return secondVersion_;
}

QString TGpsMagellanCom::InfoText4() {
    return QString::number(number_);
}

void TGpsMagellanCom::Abort() {
    TGpsCom::Abort();
    trigger_.clear();
    say("PMGNCMD,STOP");
}

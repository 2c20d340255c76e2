#include "satlink/receivers/GpsNexus2.h"

#include "satlink/lists/String32.h"

#include <cmath>

namespace {

enum PacketType {
    Height = 22,
    Position = 32,
    Speed = 33,
    Control = 43,
    Ping = 45,
    Pong = 46,
    AskRecord = 60,
    Record = 61,
    WriteRecord = 62,
    AskSlot = 76,
    Slot = 77,
    Details = 91,
    WriteDetails = 92,
    Counts = 93,
    TrackPoint = 94
};
enum List { Waypoints = 34, Tracks = 43 };

constexpr int finished = 126;
constexpr int missing = 65535;
constexpr int linkTime = 5000, retryTime = 500; // ms
constexpr double epoch = 33604;                 // 1 January 1992, in days since 30 December 1899

// Waypoints lie behind 28 other records.
constexpr int firstWaypoint = 28;

constexpr int routePlaces = 10, perBlock = 8, mostBlocks = 13;
int headerAddress(int place) {
    return 10032 + 4 * place;
}
int blockAddress(int place, int block) {
    return block < 3 ? headerAddress(place) + 1 + block : 11066 + 10 * place + block - 3;
}

// Bit 5 is north and bit 6 is east.
void takeHemispheres(int flags, double& latitude, double& longitude) {
    latitude *= flags & 32 ? 1 : -1;
    longitude *= flags & 64 ? 1 : -1;
}

} // namespace

// ---- the link -------------------------------------------------------------------------------------------------------

void TGpsNexus2Com::setBaud(int baud) {
    baud_ = baud;
    link_.setBaud(baud);
    linkUntil_ = link_.now() + linkTime;
}

void TGpsNexus2Com::nextBaud() {
    linked_ = false;
    setBaud(baud_ == 4800 ? 38400 : baud_ == 19200 ? 4800 : 19200);
}

bool TGpsNexus2Com::findReceiver() {
    const Operation operation(*this);
    if (link_.now() >= linkUntil_)
        linked_ = false;
    linkUntil_ = link_.now() + linkTime;
    const qint64 until = link_.now() + 2 * 3 * linkTime;
    while (!linked_ && !aborted() && link_.now() < until) {
        if (link_.now() >= linkUntil_)
            nextBaud();
        await(linked_, int(linkUntil_ - link_.now()));
    }
    return linked_ && !aborted();
}

void TGpsNexus2Com::DataReceived(QByteArrayView bytes) {
    reader_.add(bytes);
    while (const auto packet = reader_.next()) {
        linkUntil_ = link_.now() + linkTime;
        linked_ = true;
        decode(*packet);
        if (packet->type == expected_ && !block_) { // a route block may be an answer that came twice
            status_ = 0;
            answered_ = true;
        }
    }
    for (const char byte : reader_.between()) {
        text_ += byte;
        if (byte == '\n') {
            sentence(std::exchange(text_, {}));
        } else if (text_.size() > 256) {
            text_.clear();
        }
    }
    if (link_.now() > linkUntil_)
        nextBaud();
}

// "$PSILNPA,ACK19200*hh" names the speed that the receiver now speaks; to its other sentences one asks for that.
void TGpsNexus2Com::sentence(QByteArrayView text) {
    const qsizetype start = text.lastIndexOf('$'), star = text.size() - 5;
    if (start < 0 || star < start || text[star] != '*')
        return;
    constexpr QByteArrayView acknowledged = "$PSILNPA,ACK";
    if (text.sliced(start).startsWith(acknowledged)) {
        const qsizetype from = start + acknowledged.size();
        const auto baud = star > from ? wholeNumber(text.sliced(from, star - from)) : std::nullopt;
        setBaud(baud && *baud > 0 ? *baud : 19200);
    } else {
        link_.write("$PSILNPP,*64\r\n");
        linkUntil_ = link_.now() + linkTime;
    }
}

// ---- what it says ---------------------------------------------------------------------------------------------------

void TGpsNexus2Com::decode(const NexusPacket& packet) {
    const QByteArrayView data = packet.data;
    ByteReader reader(data);
    switch (packet.type) {
    case Height: {
        const int height = reader.i16(), rise = reader.i16();
        if (!reader.failed()) {
            fix.altitude = height / 2.0;
            fix.verticalSpeed = rise;
        }
        return;
    }
    case Position:
        return decodePosition(reader);
    case Speed: {
        const int speed = reader.u16(), course = reader.u16();
        if (!reader.failed()) {
            fix.speed = speed == missing ? 0 : speed / 100.0 * 1.852;
            fix.course = course == missing ? 0 : course * 360.0 / 65534;
        }
        return;
    }
    case Control:
        if (data.size() > 1 && quint8(data[1]) == finished) {
            ended();
            status_ = 0;
            answered_ = true;
        }
        return;
    case Ping:
        link_.write(NexusPacket{Pong, QByteArray("\1\1\0\0\1", 5)}.framed());
        return;
    case Record:
        if (block_)
            decodeRouteBlock(reader);
        else if (packet.intact && expected_ != Record)
            decodeWaypoint(data);
        return;
    case Slot: {
        const int done = reader.u8(), kind = reader.u8(), slot = reader.u16();
        if (!reader.failed() && done == 1 && (kind == 17 || kind == 20))
            freeSlot_ = slot;
        return;
    }
    case Details:
        if (expected_ != Details)
            decodeDetails(reader);
        return;
    case Counts:
        return decodeCounts(reader);
    case TrackPoint:
        return decodeTrackPoint(reader);
    }
}

void TGpsNexus2Com::decodePosition(ByteReader reader) {
    double latitude = readNexusCoordinate(reader), longitude = readNexusCoordinate(reader);
    const int flags = reader.u8(), satellites = reader.u8() >> 4;
    if (reader.failed())
        return;
    takeHemispheres(flags, latitude, longitude);
    fix.latitude = latitude;
    fix.longitude = longitude;
    fix.satellites = satellites;
    fix.status = flags & 1 ? TGpsFix::Unusable : (flags & 4 ? TGpsFix::Plane : TGpsFix::Space) + (flags & 8 ? 2 : 0);
    if (realTime_)
        announceFix();
}

void TGpsNexus2Com::decodeCounts(ByteReader reader) {
    const int waypoints = reader.u16();
    reader.u16();
    const int points = reader.u16();
    if (reader.failed())
        return;
    if (waypointCount_ == unknown)
        expect(waypoints);
    waypointCount_ = waypoints;
    if (trackCount_ == unknown)
        expect(points);
    trackCount_ = points;
    trackNumber_ = 0;
    heard();
}

void TGpsNexus2Com::decodeWaypoint(QByteArrayView data) {
    ByteReader reader(data);
    const int slot = reader.u16() - firstWaypoint;
    TWptRec waypoint;
    waypoint.type = waypoint.symbol = waypoint.displayOption = 1;
    waypoint.distance = 1;
    waypoint.latitude = readNexusCoordinate(reader);
    waypoint.longitude = readNexusCoordinate(reader);
    takeHemispheres(reader.u8(), waypoint.latitude, waypoint.longitude);
    waypoint.name = nexusNameOf(reader.bytes(8));
    if (reader.failed())
        return;
    places_.insert(slot, waypoints.size());
    waypoints.append(waypoint);
    begun();
    heard();
    step();
}

void TGpsNexus2Com::decodeDetails(ByteReader reader) {
    reader.skip(3);
    const quint32 seconds = reader.u32();
    const int height = reader.i16();
    if (reader.failed() || waypoints.isEmpty())
        return;
    if (seconds)
        waypoints.last().comment = QString::fromLatin1(momentText(epoch + seconds / 86400.0));
    waypoints.last().altitude = height / 2.0;
}

void TGpsNexus2Com::decodeTrackPoint(ByteReader reader) {
    const quint32 seconds = reader.u32();
    const int flags = reader.u8();
    double latitude = readNexusCoordinate(reader), longitude = readNexusCoordinate(reader);
    reader.skip(2);
    const int height = reader.i16();
    if (reader.failed())
        return;
    const bool starts = flags & 16, paused = flags & 2;
    begun();
    heard();
    TTrackRec point;
    if (flags & 128 && !(flags & 1)) {
        takeHemispheres(flags, latitude, longitude);
        point.latitude = latitude;
        point.longitude = longitude;
    } else if (paused && !tracks.isEmpty()) {
        point = tracks.last();
    } else {
        trackStarts_ = trackStarts_ || starts;
        return;
    }
    point.newTrack = starts || std::exchange(trackStarts_, false);
    trackNumber_ += point.newTrack;
    point.time = epoch + seconds / 86400.0;
    point.name = QStringLiteral("Track%1").arg(trackNumber_);
    point.altitude = height / 2.0;
    point.colour = paused ? 2 : 1;
    tracks.append(point);
    step();
}

void TGpsNexus2Com::decodeRouteBlock(ByteReader reader) {
    const int address = reader.u16();
    if (reader.failed() || address != block_)
        return;
    block_ = 0;
    if (address <= headerAddress(routePlaces - 1) && (address - headerAddress(0)) % 4 == 0) {
        reader.u8();
        route_ = {(address - headerAddress(0)) / 4, nexusNameOf(reader.bytes(9)), {}};
        routeLength_ = reader.u8();
        return;
    }
    for (int i = 0; i < perBlock; ++i) {
        const int slot = reader.u16(); // 0: none
        if (const auto place = places_.constFind(slot); slot && place != places_.constEnd())
            route_.waypoints.append(waypoints[*place]);
    }
}

// ---- asking ---------------------------------------------------------------------------------------------------------

// Asks again each half second, for ten seconds, until the answer or a first record has come.
int TGpsNexus2Com::askAndWait(const NexusPacket& packet, int expected) {
    expected_ = expected;
    status_ = -1;
    answered_ = false;
    const QByteArray wire = packet.framed();
    const qint64 until = link_.now() + silence;
    while (!answered_ && !aborted() && link_.now() < until && link_.write(wire))
        await(answered_, retryTime);
    expected_ = 0;
    if (aborted())
        status_ = stopped;
    return status_;
}

int TGpsNexus2Com::readList(int what, int& count) {
    count = unknown;
    const int status = askAndWait({Control, QByteArray(1, 1) + char(what)}, 0);
    if (status != 0 && count > 0)
        begun(); // announced, and never sent
    return status == stopped ? -stopped : status;
}

int TGpsNexus2Com::ReadWaypoints(const GpsProgress& progress) {
    const Operation operation(*this, progress);
    waypoints.clear();
    places_.clear();
    const int status = readList(Waypoints, waypointCount_);
    return status == 0 ? waypoints.size() : status;
}

int TGpsNexus2Com::ReadTracks(const GpsProgress& progress) {
    const Operation operation(*this, progress);
    tracks.clear();
    trackStarts_ = false;
    const int status = readList(Tracks, trackCount_);
    return status == 0 ? tracks.size() : status;
}

bool TGpsNexus2Com::readBlock(int address) {
    block_ = address;
    const int status = askAndWait({AskRecord, QByteArray(1, char(address)) + char(address >> 8)}, Record);
    const bool read = block_ == 0;
    block_ = 0;
    return status == 0 && read;
}

bool TGpsNexus2Com::readRoute(int place) {
    if (!readBlock(headerAddress(place)))
        return false;
    for (int block = 0; block < mostBlocks && block * perBlock < routeLength_; ++block)
        if (!readBlock(blockAddress(place, block)))
            return false;
    return true;
}

int TGpsNexus2Com::ReadRoutes(const GpsProgress& progress) {
    const Operation operation(*this, progress);
    routes.clear();
    if (const int status = ReadWaypoints(progress); status < 0)
        return status;
    expect(routePlaces);
    begun();
    for (int place = 0; place < routePlaces; ++place) {
        if (!readRoute(place))
            return int(routes.size());
        if (!route_.waypoints.isEmpty())
            routes.push_back(route_);
        step();
    }
    ended();
    return int(routes.size());
}

// ---- sending --------------------------------------------------------------------------------------------------------

int TGpsNexus2Com::sendWaypoint(TWptRec& waypoint) {
    if (const int status = askAndWait({AskSlot, QByteArray("\1\21", 2) + QByteArray(12, '\0')}, Slot))
        return status;
    waypoint.displayOption = freeSlot_;
    ByteWriter record;
    record.u16(freeSlot_ + firstWaypoint);
    writeNexusCoordinate(record, waypoint.latitude, NexusRounding::Down);
    writeNexusCoordinate(record, waypoint.longitude, NexusRounding::Down);
    record.u8(nexusHemispheres(waypoint.latitude, waypoint.longitude));
    record.bytes(nexusName(waypoint.name));
    record.u8(0);
    if (const int status = askAndWait({WriteRecord, record.data()}, Record))
        return status;
    const double seconds = (parseMoment(waypoint.comment.toLatin1()).value_or(epoch) - epoch) * 86400;
    ByteWriter details;
    details.u16(freeSlot_ + firstWaypoint);
    details.u8(7);
    details.i32(seconds > 0 && seconds < 4294967295.0 ? std::llround(seconds) : 0);
    details.i16(int(std::clamp(std::round(waypoint.altitude * 2), -32768.0, 32767.0)));
    return askAndWait({WriteDetails, details.data()}, Details);
}

int TGpsNexus2Com::SendWaypoints(TWptList& list, const GpsProgress& progress) {
    const Operation operation(*this, progress);
    expect(list.size());
    begun();
    for (int i = 0; i < list.size(); ++i) {
        if (const int status = sendWaypoint(list[i]))
            return status;
        step();
    }
    ended();
    return 0;
}

bool TGpsNexus2Com::writeBlock(int address, QByteArrayView content) {
    const QByteArray data = QByteArray(1, char(address)) + char(address >> 8) + content.toByteArray();
    const bool written = askAndWait({WriteRecord, data.leftJustified(18, '\0')}, Record) == 0;
    step();
    return written;
}

bool TGpsNexus2Com::writeRoute(int place, const TRteRec& route) {
    const int length = std::min(route.waypoints.size(), perBlock * mostBlocks);
    if (!writeBlock(headerAddress(place), char(128) + nexusName(route.name) + '\0' + char(length)))
        return false;
    for (int block = 0; block < mostBlocks && block * perBlock <= length; ++block) {
        ByteWriter slots;
        for (int i = block * perBlock; i < (block + 1) * perBlock; ++i)
            slots.u16(i < length ? route.waypoints[i].displayOption : 0);
        if (!writeBlock(blockAddress(place, block), slots.data()))
            return false;
    }
    return true;
}

int TGpsNexus2Com::SendRoutes(const TRteList& list, const GpsProgress& progress) {
    const Operation operation(*this, progress);
    expect(routePlaces);
    begun();
    TRteList routes = list;
    routes.resize(routePlaces);
    TWptList sent;
    for (TRteRec& route : routes)
        for (int i = 0; i < route.waypoints.size(); ++i) {
            TWptRec& waypoint = route.waypoints[i];
            if (waypoint.displayOption > 0)
                continue;
            const int before = sent.find(waypoint);
            if (before >= 0) {
                waypoint.displayOption = sent[before].displayOption;
            } else {
                if (const int status = sendWaypoint(waypoint))
                    return status;
                sent.append(waypoint);
            }
        }
    for (int place = 0; place < routePlaces; ++place)
        if (!writeRoute(place, routes[size_t(place)]))
            return status_ == stopped ? stopped : -1;
    ended();
    return 0;
}

int TGpsNexus2Com::StartRealTime() {
    realTime_ = true;
    return 0;
}

int TGpsNexus2Com::StopRealTime() {
    realTime_ = false;
    return 0;
}

#include "satlink/receivers/GpsNexus.h"

namespace {

enum PacketType { Position = 32, Speed = 33, Control = 43, Link = 60, Waypoint = 61, Session = 130 };
constexpr int reading = 34, writing = 35, finished = 126;
constexpr int missing = 65535;

} // namespace

void TGpsNexusCom::DataReceived(QByteArrayView bytes) {
    reader_.add(bytes);
    while (const auto packet = reader_.next())
        decode(*packet);
    reader_.between();
}

void TGpsNexusCom::decode(const NexusPacket& packet) {
    const QByteArrayView data = packet.data;
    switch (packet.type) {
    case Position:
        return decodePosition(ByteReader(data));
    case Speed:
        return decodeSpeed(ByteReader(data));
    case Control:
        if (data.size() > 1 && quint8(data[1]) == finished) {
            answered_ = atEnd_ = true;
            ended();
        }
        return;
    case Link:
        if (data.size() >= 2) {
            linkBytes_ = data.first(2).toByteArray();
            answered_ = true;
        }
        return;
    case Waypoint:
        if (packet.intact)
            decodeWaypoint(data);
        return;
    }
}

void TGpsNexusCom::decodePosition(ByteReader reader) {
    reader.u8();
    const double latitude = readNexusCoordinate(reader), longitude = readNexusCoordinate(reader);
    const int flags = reader.u8();
    if (reader.failed())
        return;
    fix.latitude = flags & 64 ? latitude : -latitude;
    fix.longitude = flags & 32 ? longitude : -longitude;
    announceFix();
}

void TGpsNexusCom::decodeSpeed(ByteReader reader) {
    reader.u8();
    const int speed = reader.u16(), course = reader.u16();
    if (reader.failed())
        return;
    fix.speed = speed == missing ? 0 : speed / 100.0 * 1.852;
    fix.course = course == missing ? 0 : course / 182.04;
}

void TGpsNexusCom::decodeWaypoint(QByteArrayView data) {
    ByteReader reader(data);
    reader.skip(2);
    TWptRec waypoint;
    waypoint.type = waypoint.symbol = waypoint.displayOption = 1;
    waypoint.distance = 1;
    waypoint.latitude = readNexusCoordinate(reader);
    waypoint.longitude = readNexusCoordinate(reader);
    const int flags = reader.u8();
    waypoint.name = nexusNameOf(reader.bytes(std::min<qsizetype>(8, reader.left())));
    if (reader.failed())
        return;
    if (flags & 128) {
        waypoint.latitude *= flags & 32 ? 1 : -1;
        waypoint.longitude *= flags & 64 ? 1 : -1;
    }
    waypoints.append(waypoint);
    begun();
    heard();
    step();
}

bool TGpsNexusCom::send(int type, std::initializer_list<int> data) {
    NexusPacket packet{type, {}};
    for (const int byte : data)
        packet.data += char(byte);
    return link_.write(packet.framed());
}

void TGpsNexusCom::wakeUp() {
    answered_ = false;
    send(Control, {1, 160});
    pause(50);
    send(Control, {1, 160});
    pause(2000);
    for (const int code : {160, 160, 160, 161, 134, 134, 138, 134})
        send(Control, {1, code});
}

void TGpsNexusCom::start(int direction) {
    pause(100);
    send(Session, {2, 10});
    answered_ = atEnd_ = false;
    send(Session, {8, 1});
    send(Control, {1, direction});
}

int TGpsNexusCom::ReadWaypoints(const GpsProgress& progress) {
    const Operation operation(*this, progress);
    wakeUp();
    await(answered_, 1000);
    waypoints.clear();
    expect(150);
    start(reading);
    await(atEnd_);
    send(Control, {1, 160});
    pause(50);
    send(Control, {1, 160});
    pause(2000);
    return 0;
}

int TGpsNexusCom::ReadTracks(const GpsProgress&) {
    tracks.clear();
    return answerStatus();
}

int TGpsNexusCom::ReadRoutes(const GpsProgress&) {
    routes.clear();
    return answerStatus();
}

// The receiver asks for each waypoint, and goes on asking until it has had enough empty ones.
int TGpsNexusCom::SendWaypoints(TWptList& list, const GpsProgress& progress) {
    const Operation operation(*this, progress);
    expect(999);
    begun();
    wakeUp();
    if (!await(answered_))
        return -1;
    start(writing);
    for (const TWptRec& waypoint : list) {
        step();
        if (!await(answered_) || atEnd_)
            return -1;
        answered_ = false;
        ByteWriter data;
        data.bytes(linkBytes_);
        writeNexusCoordinate(data, waypoint.latitude, NexusRounding::Nearest);
        writeNexusCoordinate(data, waypoint.longitude, NexusRounding::Nearest);
        data.u8(nexusHemispheres(waypoint.latitude, waypoint.longitude));
        data.bytes(nexusName(waypoint.name));
        data.u8(0);
        link_.write(NexusPacket{Waypoint, data.data()}.framed());
    }
    for (const qint64 until = link_.now() + 300000; !atEnd_ && link_.now() < until;) {
        step();
        if (!await(answered_))
            return -1;
        answered_ = false;
        if (!atEnd_)
            link_.write(NexusPacket{Waypoint, linkBytes_ + QByteArray(16, '\0')}.framed());
    }
    return atEnd_ ? list.size() : -1;
}

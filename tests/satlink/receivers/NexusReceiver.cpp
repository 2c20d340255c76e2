#include "tests/satlink/receivers/NexusReceiver.h"

#include "satlink/lists/String32.h"

#include <cmath>

namespace {

constexpr double epoch = 33604; // 1 January 1992
const QByteArray end("\1\176", 2);
const QByteArray linkBytes("\7\3", 2);

QByteArray number16(int value) {
    return QByteArray(1, char(value)) + char(value >> 8);
}

QByteArray placeOf(double latitude, double longitude) {
    ByteWriter place;
    writeNexusCoordinate(place, latitude, NexusRounding::Nearest);
    writeNexusCoordinate(place, longitude, NexusRounding::Nearest);
    return place.data();
}

QByteArray recordOf(const TWptRec& waypoint) {
    return placeOf(waypoint.latitude, waypoint.longitude) +
           char(nexusHemispheres(waypoint.latitude, waypoint.longitude)) + nexusName(waypoint.name) + '\0';
}

} // namespace

// ---- Nexus ----------------------------------------------------------------------------------------------------------

void NexusReceiver::put(const TWptList& list) {
    for (const TWptRec& waypoint : list)
        waypoints.push_back(linkBytes + recordOf(waypoint));
}

void NexusReceiver::hear(QByteArrayView bytes) {
    reader_.add(bytes);
    while (const auto packet = reader_.next())
        answer(*packet);
}

void NexusReceiver::answer(const NexusPacket& packet) {
    const int code = packet.data.size() > 1 ? quint8(packet.data[1]) : 0;
    if (packet.type == 43 && code == 161) {
        send(60, linkBytes);
    } else if (packet.type == 43 && code == 34) {
        for (const QByteArray& waypoint : waypoints)
            send(61, waypoint);
        send(43, end);
    } else if (packet.type == 43 && code == 35) {
        waypoints.clear();
        send(60, linkBytes);
    } else if (packet.type == 61 && packet.intact && packet.data.startsWith(linkBytes)) {
        if (packet.data.mid(2).count('\0') == packet.data.size() - 2)
            return send(43, end);
        waypoints.push_back(packet.data);
        send(60, linkBytes);
    }
}

void NexusReceiver::second() {
    send(33, QByteArray("\0\310\0\0\100", 5)); // 2 knots, 90 degrees
    send(32, QByteArray(1, 0) + placeOf(59.5, 18.25) + char(96));
}

// ---- Navigator ------------------------------------------------------------------------------------------------------

int NavigatorReceiver::freeSlot() const {
    int slot = 1;
    while (records.contains(slot + 28))
        ++slot;
    return slot;
}

void NavigatorReceiver::put(const TWptList& list) {
    for (const TWptRec& waypoint : list) {
        const int address = freeSlot() + 28;
        records[address] = recordOf(waypoint);
        ByteWriter more;
        more.u8(7);
        more.i32(std::llround((parseMoment(waypoint.comment.toLatin1()).value_or(epoch) - epoch) * 86400));
        more.i16(int(std::lround(waypoint.altitude * 2)));
        details[address] = more.data();
    }
}

void NavigatorReceiver::put(const TTrackList& list) {
    for (const TTrackRec& point : list) {
        ByteWriter data;
        data.i32(std::llround((point.time - epoch) * 86400));
        data.u8(nexusHemispheres(point.latitude, point.longitude) | (point.newTrack ? 16 : 0));
        data.bytes(placeOf(point.latitude, point.longitude));
        data.u16(0);
        data.i16(int(std::lround(point.altitude * 2)));
        tracks.push_back(data.data());
    }
}

void NavigatorReceiver::put(const TRteList& list) {
    for (size_t place = 0; place < list.size(); ++place) {
        const TRteRec& route = list[place];
        const int header = 10032 + 4 * int(place);
        records[header] = char(128) + nexusName(route.name) + '\0' + char(route.waypoints.size());
        for (int at = 0; at < route.waypoints.size(); ++at) {
            const int block = at / 8;
            const int address = block < 3 ? header + 1 + block : 11066 + 10 * int(place) + block - 3;
            const QByteArray wanted = recordOf(route.waypoints[at]);
            records[address] += number16(records.key(wanted) - 28);
        }
    }
}

void NavigatorReceiver::send(int type, const QByteArray& data) {
    if (droppedAnswers > 0)
        --droppedAnswers;
    else
        speak(NexusPacket{type, data}.framed());
}

void NavigatorReceiver::hear(QByteArrayView bytes) {
    if (!heard_)
        return;
    reader_.add(bytes);
    while (const auto packet = reader_.next())
        answer(*packet);
}

void NavigatorReceiver::answer(const NexusPacket& packet) {
    const QByteArray& data = packet.data;
    ByteReader reader(data);
    const int first = reader.u16();
    switch (packet.type) {
    case 43: {
        const auto waypointsEnd = records.lowerBound(10000);
        const int count = int(std::distance(records.begin(), waypointsEnd));
        send(93, number16(count) + number16(0) + number16(int(tracks.size())));
        if (data.endsWith(char(34)))
            for (auto record = records.begin(); record != waypointsEnd; ++record) {
                send(61, number16(record.key()) + *record);
                send(91, number16(record.key()) + details.value(record.key()));
            }
        else
            for (const QByteArray& point : tracks)
                send(94, point);
        return send(43, end);
    }
    case 60:
        return send(61, number16(first) + records.value(first).leftJustified(16, '\0'));
    case 62:
        records[first] = data.mid(2);
        return send(61, data);
    case 76:
        return send(77, QByteArray("\1\21", 2) + number16(freeSlot()));
    case 92:
        details[first] = data.mid(2);
        return send(91, data);
    }
}

void NavigatorReceiver::second() {
    if (!heard_)
        return;
    send(45, QByteArray(1, 0));
    send(22, number16(91) + number16(0)); // 45.5 m
    send(33, QByteArray("\310\0\377\77", 4));
    send(32, placeOf(59.5, 18.25) + char(96) + char(7 << 4));
}

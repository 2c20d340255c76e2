#include "tests/satlink/receivers/GarminReceiver.h"

#include "platform/base/Files.h"
#include "platform/base/Text.h"
#include "satlink/receivers/GarminTypes.h"

#include <cmath>

namespace {

QByteArray number16(int value) {
    return QByteArray(1, char(value)) + char(value >> 8);
}

} // namespace

GarminReceiver::GarminReceiver(int waypointType)
    : protocols("P0 L1 A10 A100 D" + QByteArray::number(waypointType) + " A201 D202 D" +
                QByteArray::number(waypointType) + " D210 A301 D310 D301 A600 D600 A700 D700 A800 D800"),
      waypointType_(waypointType) {}

void GarminReceiver::put(const TWptList& list) {
    for (const TWptRec& waypoint : list)
        waypoints.push_back({35, GarminTypes::writeWaypoint(waypointType_, waypoint)});
}

void GarminReceiver::put(const TTrackList& list) {
    for (const TTrackRec& point : list) {
        if (point.newTrack)
            tracks.push_back({99, QByteArray("\1\2", 2) + Text::encode(point.name) + '\0'});
        ByteWriter data;
        data.i32(GarminTypes::semicirclesOf(point.latitude));
        data.i32(GarminTypes::semicirclesOf(point.longitude));
        data.i32(std::llround((point.time - 32873) * 86400));
        data.f32(point.altitude);
        data.f32(1e25);
        data.u8(point.newTrack);
        tracks.push_back({34, data.data()});
    }
}

void GarminReceiver::put(const TRteList& list) {
    for (const TRteRec& route : list) {
        routes.push_back({29, Text::encode(route.name) + '\0'});
        for (const TWptRec& waypoint : route.waypoints) {
            if (routes.back().id == 30)
                routes.push_back({98, QByteArray(21, '\0')});
            routes.push_back({30, GarminTypes::writeWaypoint(waypointType_, waypoint)});
        }
    }
}

void GarminReceiver::hear(QByteArrayView bytes) {
    for (const char byte : bytes) {
        const auto found = reader_.take(byte);
        if (!found)
            continue;
        const int id = found->packet.id;
        const QByteArray about = QByteArray(1, char(id)) + '\0';
        if (!found->intact) {
            speak(GarminPacket{21, about}.framed());
        } else if (id == 6) {
            if (!queue_.empty())
                queue_.pop_front();
            next();
        } else if (id == 21) {
            next();
        } else {
            const bool refused = refuseFrom >= 0 && heardPackets >= refuseFrom;
            ++heardPackets;
            speak(GarminPacket{refused ? 21 : 6, about}.framed());
            if (!refused)
                answer(found->packet);
        }
    }
}

void GarminReceiver::next() {
    if (!queue_.empty())
        speak(queue_.front().framed());
}

void GarminReceiver::answer(const GarminPacket& packet) {
    const int command = packet.data.isEmpty() ? 0 : packet.data[0];
    switch (packet.id) {
    case 254: {
        queue_ = {{255, number16(product) + number16(version) + QByteArray("Provmottagare\0Ver 4.10\0", 23)}};
        QByteArray list;
        for (const QByteArray& item : protocols.split(' '))
            if (!item.isEmpty())
                list += item[0] + number16(item.mid(1).toInt());
        if (!list.isEmpty())
            queue_.push_back({253, list});
        return next();
    }
    case 10:
        switch (command) {
        case 2: {
            ByteWriter place;
            place.f64(59.5 / 57.29577951308232);
            place.f64(18.25 / 57.29577951308232);
            queue_ = {{17, place.data()}};
            return next();
        }
        case 4:
            return transfer(4, routes);
        case 5:
            queue_ = {{14, QByteArray("\x0C\x19\xEA\x07\x0D\x00\x0E\x0F", 8)}}; // 25 December 2026 13:14:15
            return next();
        case 6:
            return transfer(6, tracks);
        case 7:
            return transfer(7, waypoints);
        case 49:
            live_ = true;
            return second();
        case 50:
            live_ = false;
            return;
        }
        return;
    case 27:
        coming_.clear();
        return;
    case 12: // the records tell what they are, whatever the packet says
        if (!coming_.empty())
            (coming_[0].id == 35 ? waypoints : coming_[0].id == 29 ? routes : tracks) = coming_;
        return;
    default:
        coming_.push_back(packet);
    }
}

void GarminReceiver::transfer(int command, const std::vector<GarminPacket>& packets) {
    queue_ = {{27, number16(announced >= 0 ? announced : int(packets.size()))}};
    queue_.insert(queue_.end(), packets.begin(), packets.end());
    queue_.push_back({12, number16(command)});
    next();
}

void GarminReceiver::second() {
    if (!live_)
        return;
    ByteWriter fix;
    for (const double value : {130.0, 8.0, 5.0, 6.0})
        fix.f32(value);
    fix.u16(3);
    fix.f64(5 * 86400 + 3600);
    fix.f64(59.5 / 57.29577951308232);
    fix.f64(18.25 / 57.29577951308232);
    for (const double value : {3.0, 4.0, 0.5, 20.0}) // east, north, up; the sea above the ellipsoid
        fix.f32(value);
    fix.u16(18);
    fix.i32(13505);
    speak(GarminPacket{51, fix.data()}.framed());
}

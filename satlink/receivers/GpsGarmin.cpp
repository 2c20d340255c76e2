#include "satlink/receivers/GpsGarmin.h"

#include "platform/base/Files.h"
#include "platform/base/Messages.h"
#include "platform/base/Text.h"
#include "satlink/receivers/GarminTypes.h"

#include <cmath>

using namespace GarminTypes;

namespace {

constexpr char dle = 16, etx = 3;

enum PacketId {
    Ack = 6,
    Command = 10,
    TransferComplete = 12,
    DateTime = 14,
    Position = 17,
    Nak = 21,
    Records = 27,
    RouteHeader = 29,
    RouteWaypoint = 30,
    TrackPoint = 34,
    Waypoint = 35,
    Pvt = 51,
    TrackHeader = 99,
    ProtocolArray = 253,
    ProductRequest = 254,
    ProductData = 255
};
enum CommandId {
    TransferPosition = 2,
    TransferRoutes = 4,
    TransferTime = 5,
    TransferTracks = 6,
    TransferWaypoints = 7,
    TurnOff = 8,
    StartPvt = 49,
    StopPvt = 50
};

constexpr double epoch = 32873;        // 31 December 1989, in days since 30 December 1899
constexpr quint32 noTime = 0xFFFFFFFF; // of points in tracks that the receiver has saved
constexpr double degreesPerRadian = 57.29577951308232;
constexpr int listWait = 200; // ms; newer receivers name their protocols behind their product

char checksum(QByteArrayView bytes) {
    int sum = 0;
    for (const char byte : bytes)
        sum += byte;
    return char(-sum);
}

bool oneOf(int product, std::initializer_list<int> products) {
    return std::find(products.begin(), products.end(), product) != products.end();
}

// What receivers that do not name their protocols speak.
int waypointTypeOf(int product, int version) {
    if (oneOf(product, {15, 39}))
        return 151;
    if (oneOf(product, {20, 33, 34, 64, 98}))
        return 150;
    if (oneOf(product, {22, 36, 45, 53, 112}))
        return 152;
    if (product == 29)
        return version > 400 ? 102 : 101;
    if (product == 44)
        return 101;
    if (product == 48)
        return 154;
    if (oneOf(product, {49, 76, 88}))
        return 102;
    if (product == 71)
        return 155;
    if (product == 72)
        return 104;
    if (oneOf(product, {73, 77, 87, 95, 96, 97, 100, 105, 106}))
        return 103;
    return 100;
}

// Clockwise from north, in degrees.
double courseOf(double east, double north) {
    const double course = std::atan2(east, north) * degreesPerRadian;
    return course < 0 ? course + 360 : course;
}

quint32 secondsOf(double days) {
    const double seconds = std::round((days - epoch) * 86400);
    return seconds >= 0 && seconds < noTime ? quint32(seconds) : noTime;
}

} // namespace

// ---- packets --------------------------------------------------------------------------------------------------------

QByteArray GarminPacket::framed() const {
    QByteArray content = QByteArray(1, char(id)) + char(data.size()) + data;
    content += checksum(content);
    QByteArray wire;
    wire.reserve(content.size() + 6);
    wire += dle;
    for (qsizetype i = 0; i < content.size(); ++i) {
        wire += content[i];
        if (i > 0 && content[i] == dle)
            wire += dle;
    }
    return wire + dle + etx;
}

std::optional<GarminPacketReader::Found> GarminPacketReader::take(char byte) {
    if (byte == dle && (!escape_ || !inside_)) {
        escape_ = true;
        return {};
    }
    const bool escaped = std::exchange(escape_, false);
    if (escaped && byte == etx && inside_) {
        inside_ = false;
        const QByteArray content = std::exchange(bytes_, {});
        if (content.isEmpty())
            return {};
        Found found{{quint8(content[0]), content.mid(2, content.size() - 3)}, false};
        found.intact = content.size() >= 3 && quint8(content[1]) == content.size() - 3 && checksum(content) == 0;
        return found;
    }
    if (escaped && byte != dle) { // a packet begins; what came before was a half one
        inside_ = true;
        bytes_ = QByteArray(1, byte);
    } else if (inside_) {
        bytes_ += byte;
        inside_ = bytes_.size() <= 258;
    }
    return {};
}

void TGpsGarminCom::DataReceived(QByteArrayView bytes) {
    for (const char byte : bytes) {
        const auto found = reader_.take(byte);
        if (!found)
            continue;
        const int id = found->packet.id;
        const QByteArray answer = QByteArray(1, char(id)) + '\0';
        if (!found->intact) {
            link_.write(GarminPacket{Nak, answer}.framed());
            continue;
        }
        if (id != Ack && id != Nak)
            link_.write(GarminPacket{Ack, answer}.framed());
        handle(found->packet);
    }
}

void TGpsGarminCom::answer(Answer status) {
    status_ = status;
    answered_ = true;
}

void TGpsGarminCom::handle(const GarminPacket& packet) {
    const QByteArrayView data = packet.data;
    ByteReader reader(data);
    switch (packet.id) {
    case Ack:
    case Nak:
        accepted_ = packet.id == Ack ? Done : Refused;
        acknowledged_ = true;
        if (packet.id == Nak)
            answer(Refused);
        break;
    case TransferComplete:
        ended();
        answer(Done);
        break;
    case DateTime:
        readDate(data);
        break;
    case Position: {
        const double latitude = reader.f64(), longitude = reader.f64();
        if (reader.failed())
            break;
        fix.latitude = known(latitude) * degreesPerRadian;
        fix.longitude = known(longitude) * degreesPerRadian;
        answer(Done);
        break;
    }
    case Records:
        if (const int count = reader.u16()) {
            begun();
            heard();
            expect(count);
        }
        break;
    case RouteHeader:
        readRoute(data);
        break;
    case RouteWaypoint:
        readRouteWaypoint(data);
        break;
    case TrackPoint:
        readTrackPoint(data);
        break;
    case Waypoint:
        readWaypoint(data);
        break;
    case Pvt:
        readFix(data);
        break;
    case TrackHeader:
        heard();
        reader.u8();
        trackColour_ = reader.u8();
        trackName_ = textOf(data.sliced(reader.position()).first(std::min<qsizetype>(51, reader.left())));
        break;
    case ProtocolArray:
        readProtocols(data);
        break;
    case ProductData:
        readProduct(data);
        break;
    default:
        break;
    }
}

// ---- what the receiver is -------------------------------------------------------------------------------------------

void TGpsGarminCom::readProduct(QByteArrayView data) {
    ByteReader reader(data);
    product_ = reader.u16();
    version_ = reader.u16();
    if (reader.failed())
        return;
    const QByteArrayView texts = data.sliced(4);
    text1_ = textOf(texts);
    const qsizetype end = texts.indexOf('\0');
    text2_ = end < 0 ? QString() : textOf(texts.sliced(end + 1));

    const int type = waypointTypeOf(product_, version_);
    const int header = product_ > 42 || oneOf(product_, {20, 29, 31, 33, 34, 39, 41}) ? 201 : 200;
    waypoint_ = {100, {type}};
    route_ = {200, {header, type}};
    track_ = oneOf(product_, {7, 13, 14, 18, 31, 33, 50, 64, 97}) ? Protocol{} : Protocol{300, {300}};
    answer(Done);
}

void TGpsGarminCom::readProtocols(QByteArrayView data) {
    waypoint_ = route_ = track_ = {};
    Protocol other, *current = &other;
    size_t types = 0;
    ByteReader reader(data);
    while (reader.left() >= 3) {
        const char tag = char(reader.u8());
        const int number = reader.u16();
        if (tag == 'A') {
            current = number == 100                    ? &waypoint_
                      : number == 200 || number == 201 ? &route_
                      : number == 300 || number == 301 ? &track_
                                                       : &other;
            *current = {number, {}};
            types = 0;
        } else if (tag == 'D' && types < current->types.size()) {
            current->types[types++] = number;
        }
    }
    protocolsKnown_ = true;
}

// ---- records --------------------------------------------------------------------------------------------------------

// The message waits until the operation is over: a window in the middle of a packet would stop the line.
void TGpsGarminCom::unsupported(const char* what) {
    unsupported_ = QString::fromLatin1(what);
    answer(UnsupportedFormat);
}

void TGpsGarminCom::readDate(QByteArrayView data) {
    ByteReader reader(data);
    const int month = reader.u8(), day = reader.u8(), year = reader.u16(), hour = reader.u16(), minute = reader.u8(),
              second = reader.u8();
    const QDate date(year, month, day);
    if (reader.failed() || !date.isValid())
        return;
    fix.time = double(QDate(1899, 12, 30).daysTo(date)) + (hour * 3600 + minute * 60 + second) / 86400.0;
    answer(Done);
}

void TGpsGarminCom::readFix(QByteArrayView data) {
    ByteReader reader(data);
    const double altitude = known(reader.f32());
    const double position = known(reader.f32()), horizontal = known(reader.f32()), vertical = known(reader.f32());
    const int status = reader.u16();
    const double week = known(reader.f64());
    const double latitude = known(reader.f64()), longitude = known(reader.f64());
    const double east = known(reader.f32()), north = known(reader.f32()), up = known(reader.f32());
    const double geoid = known(reader.f32());
    reader.u16(); // leap seconds
    const double firstDay = reader.u32();
    if (reader.failed())
        return;
    fix.altitude = altitude + geoid;
    fix.positionError = position;
    fix.horizontalError = horizontal;
    fix.verticalError = vertical;
    fix.status = status <= TGpsFix::SpaceDifferential ? status : int(TGpsFix::Unusable);
    fix.latitude = latitude * degreesPerRadian;
    fix.longitude = longitude * degreesPerRadian;
    fix.verticalSpeed = up;
    fix.course = courseOf(east, north);
    fix.speed = std::hypot(east, north) * 3.6;
    fix.time = epoch + firstDay + std::trunc(week) / 86400;
    answer(Done);
    announceFix();
}

void TGpsGarminCom::readRoute(QByteArrayView data) {
    if (data.isEmpty())
        return;
    TRteRec route;
    if (route_.types[0] == 202 || oneOf(product_, {111, 130, 141})) {
        route.number = int(routes.size()) + 1;
        route.name = textOf(data);
    } else {
        route.number = quint8(data[0]);
        route.name = textOf(data.sliced(1).first(std::min<qsizetype>(20, data.size() - 1)));
    }
    routes.push_back(route);
    begun();
    heard();
}

void TGpsGarminCom::readRouteWaypoint(QByteArrayView data) {
    const int type = route_.types[1];
    if (!route_.number)
        return unsupported("Unknown/Unsuported Route protocol");
    if (!isWaypoint(type))
        return unsupported("Unknown/Unsuported Route-Waypoint format");
    heard();
    const auto waypoint = GarminTypes::readWaypoint(type, data);
    if (waypoint && !routes.empty())
        routes.back().waypoints.append(*waypoint);
    step();
}

void TGpsGarminCom::readWaypoint(QByteArrayView data) {
    const int type = waypoint_.types[0];
    if (!waypoint_.number)
        return unsupported("Unknown/Unsuported waypoint protocol");
    if (!isWaypoint(type))
        return unsupported("Unknown/Unsuported Waypoint format");
    begun();
    heard();
    if (const auto waypoint = GarminTypes::readWaypoint(type, data))
        waypoints.append(*waypoint);
    step();
}

void TGpsGarminCom::readTrackPoint(QByteArrayView data) {
    if (!track_.number)
        return unsupported("Unknown/Unsuported track protocol");
    const int type = trackType();
    if (type != 300 && type != 301)
        return unsupported("Unknown/Unsuported Track-point format");
    begun();
    heard();
    ByteReader reader(data);
    TTrackRec point;
    point.latitude = degreesOf(reader.i32());
    point.longitude = degreesOf(reader.i32());
    const quint32 seconds = reader.u32();
    point.time = seconds == noTime ? 0 : epoch + seconds / 86400.0;
    if (type == 301) {
        point.altitude = known(reader.f32());
        reader.f32(); // depth
    }
    point.newTrack = reader.u8();
    point.name = trackName_;
    point.colour = trackColour_;
    if (!reader.failed() && reader.atEnd())
        tracks.append(point);
    step();
}

// ---- asking ---------------------------------------------------------------------------------------------------------

// Without an answer nothing more is asked.
bool TGpsGarminCom::askProduct() {
    asked_ = true;
    unsupported_.clear();
    const qint64 until = link_.now() + silence;
    do {
        protocolsKnown_ = answered_ = false;
        status_ = Waiting;
        link_.write(GarminPacket{ProductRequest, QByteArray(2, '\0')}.framed());
        await(answered_);
    } while (status_ < 0 && !aborted() && link_.now() < until);
    if (status_ < 0) {
        text1_.clear();
        text2_.clear();
        version_ = 0;
        return false;
    }
    await(protocolsKnown_, listWait);
    return !aborted();
}

int TGpsGarminCom::command(int number) {
    const qint64 until = link_.now() + silence;
    do {
        answered_ = false;
        status_ = Waiting;
        link_.write(GarminPacket{Command, number16(number)}.framed());
        await(answered_);
    } while (status_ == Refused && !aborted() && link_.now() < until);
    return sayUnsupported(status_);
}

int TGpsGarminCom::sayUnsupported(int status) {
    if (const QString text = std::exchange(unsupported_, {}); !text.isEmpty())
        messages().error(text);
    return status;
}

QByteArray TGpsGarminCom::number16(int value) {
    return QByteArray(1, char(value)) + char(value >> 8);
}

TGpsGarminCom::Answer TGpsGarminCom::sendAndWait(const GarminPacket& packet) {
    const qint64 until = link_.now() + silence;
    const QByteArray wire = packet.framed();
    do {
        acknowledged_ = false;
        accepted_ = Waiting;
        if (!link_.write(wire))
            break;
        await(acknowledged_);
    } while (accepted_ == Refused && !aborted() && link_.now() < until);
    return accepted_;
}

int TGpsGarminCom::ReadTime() {
    const Operation operation(*this);
    fix.time = 0;
    return askProduct() ? command(TransferTime) : int(status_);
}

int TGpsGarminCom::ReadPosition() {
    const Operation operation(*this);
    fix.time = 0;
    return askProduct() ? command(TransferPosition) : int(status_);
}

int TGpsGarminCom::ReadWaypoints(const GpsProgress& progress) {
    const Operation operation(*this, progress);
    waypoints.clear();
    return askProduct() ? command(TransferWaypoints) : int(status_);
}

int TGpsGarminCom::ReadTracks(const GpsProgress& progress) {
    const Operation operation(*this, progress);
    trackName_.clear();
    trackColour_ = 0;
    tracks.clear();
    return askProduct() ? command(TransferTracks) : int(status_);
}

int TGpsGarminCom::ReadRoutes(const GpsProgress& progress) {
    const Operation operation(*this, progress);
    routes.clear();
    return askProduct() ? command(TransferRoutes) : int(status_);
}

int TGpsGarminCom::PowerOff() {
    const Operation operation(*this);
    return askProduct() ? command(TurnOff) : int(status_);
}

int TGpsGarminCom::StartRealTime() {
    const Operation operation(*this);
    begun();
    const int status = askProduct() ? command(StartPvt) : int(status_);
    if (status == Done)
        ended();
    return status;
}

int TGpsGarminCom::StopRealTime() {
    link_.write(GarminPacket{Command, number16(StopPvt)}.framed());
    return Done;
}

QString TGpsGarminCom::InfoText1() {
    const Operation operation(*this);
    askProduct();
    return text1_;
}

// The other texts belong to the same answer.
bool TGpsGarminCom::knowsProduct() {
    const Operation operation(*this);
    return asked_ || askProduct();
}

QString TGpsGarminCom::InfoText2() {
    knowsProduct();
    return text2_;
}

QString TGpsGarminCom::InfoText3() {
    knowsProduct();
    return QString::number(version_);
}

QString TGpsGarminCom::InfoText4() {
    knowsProduct();
    return QString::number(product_);
}

// ---- sending --------------------------------------------------------------------------------------------------------

int TGpsGarminCom::SendWaypoints(TWptList& list, const GpsProgress& progress) {
    const Operation operation(*this, progress);
    const int type = askProduct() ? waypoint_.types[0] : 0;
    if (!isWaypoint(type))
        return -1;
    expect(list.size());
    begun();
    if (sendCount(list.size()) != Done)
        return 0;
    int accepted = 0;
    for (const TWptRec& waypoint : list) {
        if (sendAndWait({Waypoint, writeWaypoint(type, waypoint)}) != Done)
            return accepted;
        ++accepted;
        step();
    }
    ended();
    sendEnd(TransferWaypoints);
    return accepted;
}

int TGpsGarminCom::SendTracks(const TTrackList& list, const GpsProgress& progress) {
    const Operation operation(*this, progress);
    const int type = askProduct() && track_.number ? trackType() : 0;
    if (type != 300 && type != 301)
        return -1;
    const bool headers = track_.number == 301;
    int records = list.size();
    for (const TTrackRec& point : list)
        records += headers && point.newTrack;
    expect(list.size());
    begun();
    if (sendCount(records) != Done)
        return 0;
    int accepted = 0;
    for (const TTrackRec& point : list) {
        if (headers && point.newTrack) {
            const QByteArray header = QByteArray(1, 1) + char(point.colour) + Text::encode(point.name).left(50) + '\0';
            if (sendAndWait({TrackHeader, header}) != Done)
                return accepted;
        }
        ByteWriter data;
        data.i32(semicirclesOf(point.latitude));
        data.i32(semicirclesOf(point.longitude));
        data.i32(secondsOf(point.time));
        if (type == 301) {
            data.f32(point.altitude);
            data.f32(1e25);
        }
        data.u8(point.newTrack);
        if (sendAndWait({TrackPoint, data.data()}) != Done)
            return accepted;
        ++accepted;
        step();
    }
    ended();
    sendEnd(TransferTracks);
    return accepted;
}

TGpsGarminCom::Answer TGpsGarminCom::sendRoute(const TRteRec& route) {
    const QByteArray name = Text::encode(route.name);
    const QByteArray header = route_.types[0] == 202 ? name.left(50) + '\0'
                                                     : char(route.number) + name.left(20).leftJustified(20, ' ') + '\0';
    Answer status = sendAndWait({RouteHeader, header});
    for (const TWptRec& waypoint : route.waypoints) {
        if (status != Done)
            break;
        status = sendAndWait({RouteWaypoint, writeWaypoint(route_.types[1], waypoint)});
        step();
    }
    return status;
}

int TGpsGarminCom::SendRoutes(const TRteList& list, const GpsProgress& progress) {
    const Operation operation(*this, progress);
    if (!askProduct())
        return status_;
    if (route_.types[0] != 201 && route_.types[0] != 202)
        unsupported("Unknown/Unsuported route data type");
    else if (!isWaypoint(route_.types[1]))
        unsupported("Unknown/Unsuported Route-Waypoint format");
    if (!unsupported_.isEmpty())
        return sayUnsupported(status_);
    int records = 0;
    for (const TRteRec& route : list)
        records += route.waypoints.size() + 1;
    expect(records);
    if (const Answer status = sendCount(records); status != Done)
        return status;
    Answer result = Done;
    for (const TRteRec& route : list)
        if (const Answer status = sendRoute(route); status != Done) {
            result = status;
            if (status == Waiting) // it is gone
                return result;
        }
    sendEnd(TransferRoutes);
    return result;
}

int TGpsGarminCom::SendOneRoute(const TRteRec& route) {
    TRteList list;
    list.push_back(route);
    return SendRoutes(list, {});
}

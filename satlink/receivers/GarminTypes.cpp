#include "satlink/receivers/GarminTypes.h"

#include "platform/base/Files.h"
#include "platform/base/Text.h"

#include <algorithm>
#include <cmath>

namespace GarminTypes {

namespace {

struct Number {
    int at = -1, bytes = 1; // no place: the type has none
};
struct Filler {
    int from = 0, to = 0; // the byte behind the last
    int byte = ' ';
};

// Places are bytes of the record. Of a type with a size the name has six characters and the comment forty; without one
// the name ends with a zero, and so does the comment or an empty text behind it.
struct Layout {
    int type, size, name, position;
    int comment = -1;
    Number symbol = {}, display = {}, colour = {};
    int distance = -1;
    Number altitude = {};
    Filler fillers[4] = {};
};

constexpr Layout layouts[] = {
    {.type = 100, .size = 58, .name = 0, .position = 6, .comment = 18},
    {.type = 101, .size = 63, .name = 0, .position = 6, .comment = 18, .symbol = {62}, .distance = 58},
    {.type = 102, .size = 64, .name = 0, .position = 6, .comment = 18, .symbol = {62, 2}, .distance = 58},
    {.type = 103, .size = 60, .name = 0, .position = 6, .comment = 18, .symbol = {58}, .display = {59}},
    {.type = 104,
     .size = 65,
     .name = 0,
     .position = 6,
     .comment = 18,
     .symbol = {62, 2},
     .display = {64},
     .distance = 58},
    {.type = 105, .size = 0, .name = 10, .position = 0, .symbol = {8, 2}},
    {.type = 106, .size = 0, .name = 24, .position = 14, .symbol = {22, 2}, .fillers = {{7, 14, 255}}},
    {.type = 107,
     .size = 65,
     .name = 0,
     .position = 6,
     .comment = 18,
     .symbol = {58},
     .display = {59},
     .colour = {64},
     .distance = 60},
    {.type = 108,
     .size = 0,
     .name = 48,
     .position = 24,
     .comment = 0,
     .symbol = {4, 2},
     .display = {2},
     .colour = {1},
     .distance = 40,
     .altitude = {32, 4},
     .fillers = {{3, 4, 0x60}, {12, 24, 255}}},
    {.type = 109,
     .size = 0,
     .name = 52,
     .position = 24,
     .comment = 0,
     .symbol = {4, 2},
     .distance = 40,
     .altitude = {32, 4},
     .fillers = {{0, 1, 1}, {3, 4, 0x70}, {12, 24, 255}, {48, 52, 255}}},
    {.type = 150,
     .size = 115,
     .name = 0,
     .position = 9,
     .comment = 75,
     .altitude = {17, 2},
     .fillers = {{6, 8}, {19, 75}}},
    {.type = 151,
     .size = 124,
     .name = 0,
     .position = 6,
     .comment = 18,
     .distance = 58,
     .altitude = {118, 2},
     .fillers = {{62, 118}, {120, 122}}},
    {.type = 152,
     .size = 124,
     .name = 0,
     .position = 6,
     .comment = 18,
     .distance = 58,
     .altitude = {118, 2},
     .fillers = {{62, 118}, {120, 122}}},
    {.type = 154,
     .size = 126,
     .name = 0,
     .position = 6,
     .comment = 18,
     .symbol = {124, 2},
     .distance = 58,
     .altitude = {118, 2},
     .fillers = {{62, 118}, {120, 122}}},
    {.type = 155,
     .size = 127,
     .name = 0,
     .position = 6,
     .comment = 18,
     .symbol = {124, 2},
     .display = {126},
     .distance = 58,
     .altitude = {118, 2},
     .fillers = {{62, 118}, {120, 122}}},
};

constexpr int nameLength = 6, commentLength = 40, freeLength = 51;
constexpr double none = 1e25;

const Layout* layoutOf(int type) {
    const auto found =
        std::find_if(std::begin(layouts), std::end(layouts), [&](const Layout& l) { return l.type == type; });
    return found == std::end(layouts) ? nullptr : found;
}

template <class Value> Value valueAt(QByteArrayView record, int at) {
    Value value{};
    memcpy(&value, record.data() + at, sizeof value);
    return value;
}

template <class Value> void put(QByteArray& record, int at, Value value) {
    memcpy(record.data() + at, &value, sizeof value);
}

int wholeAt(QByteArrayView record, Number number) {
    return number.at < 0       ? 0
           : number.bytes == 2 ? valueAt<quint16>(record, number.at)
                               : valueAt<quint8>(record, number.at);
}

// A number of the host's that the record cannot hold is as good as none.
void putWhole(QByteArray& record, Number number, int value, int otherwise) {
    if (number.at < 0)
        return;
    if (value < 0 || value >= 1 << 8 * number.bytes)
        value = otherwise;
    if (number.bytes == 2)
        put(record, number.at, quint16(value));
    else
        put(record, number.at, quint8(value));
}

QByteArray padded(const QString& text, int length) {
    return Text::encode(text).left(length).leftJustified(length, ' ');
}

} // namespace

double degreesOf(qint32 semicircles) {
    return semicircles * (180.0 / 2147483647);
}

qint32 semicirclesOf(double degrees) {
    // Truncated, but a place that came from a receiver is to stay where it was.
    const double value = std::clamp(degrees, -180.0, 180.0) * 2147483647 / 180;
    return qint32(std::trunc(value + std::copysign(1e-6, value)));
}

double known(double value) {
    return std::fabs(value) < 1e20 ? value : 0;
}

QString textOf(QByteArrayView bytes) {
    bytes = bytes.first(std::find(bytes.begin(), bytes.end(), '\0') - bytes.begin());
    while (bytes.endsWith(' '))
        bytes.chop(1);
    return Text::decode(bytes);
}

bool isWaypoint(int type) {
    return layoutOf(type);
}

std::optional<TWptRec> readWaypoint(int type, QByteArrayView record) {
    const Layout* layout = layoutOf(type);
    if (!layout || (layout->size ? record.size() != layout->size : record.size() <= layout->name))
        return {};
    TWptRec waypoint;
    waypoint.type = type;
    if (layout->size) {
        waypoint.name = textOf(record.sliced(layout->name, nameLength));
        waypoint.comment = textOf(record.sliced(layout->comment, commentLength));
    } else {
        const QByteArrayView texts = record.sliced(layout->name);
        const qsizetype end = texts.indexOf('\0');
        const qsizetype commentEnd = layout->comment < 0 ? end : texts.indexOf('\0', end + 1);
        if (end < 0 || commentEnd < 0)
            return {};
        waypoint.name = textOf(texts.first(end));
        if (commentEnd > end)
            waypoint.comment = textOf(texts.sliced(end + 1));
    }
    waypoint.latitude = degreesOf(valueAt<qint32>(record, layout->position));
    waypoint.longitude = degreesOf(valueAt<qint32>(record, layout->position + 4));
    waypoint.symbol = wholeAt(record, layout->symbol);
    waypoint.displayOption = wholeAt(record, layout->display);
    waypoint.colour = wholeAt(record, layout->colour);
    if (type == 109) { // both in one byte
        waypoint.colour = quint8(record[2]) & 31;
        waypoint.displayOption = quint8(record[2]) >> 5 & 3;
    }
    if (layout->distance >= 0)
        waypoint.distance = known(valueAt<float>(record, layout->distance));
    if (layout->altitude.at >= 0)
        waypoint.altitude = layout->altitude.bytes == 2 ? valueAt<qint16>(record, layout->altitude.at)
                                                        : known(valueAt<float>(record, layout->altitude.at));
    return waypoint;
}

QByteArray writeWaypoint(int type, const TWptRec& waypoint) {
    const Layout* layout = layoutOf(type);
    if (!layout)
        return {};
    QByteArray record(layout->size ? layout->size : layout->name, '\0');
    for (const Filler& filler : layout->fillers)
        std::fill(record.begin() + filler.from, record.begin() + filler.to, char(filler.byte));
    if (layout->size) {
        record.replace(layout->name, nameLength, padded(waypoint.name, nameLength));
        record.replace(layout->comment, commentLength, padded(waypoint.comment, commentLength));
    }
    put(record, layout->position, semicirclesOf(waypoint.latitude));
    put(record, layout->position + 4, semicirclesOf(waypoint.longitude));
    putWhole(record, layout->symbol, waypoint.symbol, type == 103 ? 0 : 18);
    putWhole(record, layout->display, waypoint.displayOption, 0);
    putWhole(record, layout->colour, waypoint.colour, type == 107 ? 0 : 255);
    if (type == 109) {
        const int colour = waypoint.colour >= 0 && waypoint.colour < 31 ? waypoint.colour : 31;
        record[2] = char(colour | std::clamp(waypoint.displayOption, 0, 3) << 5);
    }
    if (layout->distance >= 0)
        put(record, layout->distance, float(waypoint.distance));
    if (layout->altitude.bytes == 2)
        put(record, layout->altitude.at, qint16(std::clamp(std::round(waypoint.altitude), -32768.0, 32767.0)));
    else if (layout->altitude.at >= 0)
        put(record, layout->altitude.at, float(waypoint.altitude == 0 ? none : waypoint.altitude));
    if (!layout->size) {
        record += Text::encode(waypoint.name).left(freeLength) + '\0';
        if (layout->comment >= 0) // and behind it facility, city, address and crossing road, all empty
            record += Text::encode(waypoint.comment).left(freeLength) + QByteArray(5, '\0');
        else if (type == 106) // the link to the next one
            record += '\0';
    }
    return record;
}

} // namespace GarminTypes

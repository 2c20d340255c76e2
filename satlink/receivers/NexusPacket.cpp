#include "satlink/receivers/NexusPacket.h"

#include "platform/base/Text.h"
#include "satlink/lists/String32.h"

#include <cmath>

namespace {

constexpr char start = char(129);
constexpr int perDegree = 60000;

} // namespace

QByteArray NexusPacket::framed() const {
    const char size = char(data.size());
    return QByteArray(1, start) + char(type) + size + char(type ^ size) + data + char(XorChecksum(data));
}

std::optional<NexusPacket> NexusPacketReader::next() {
    qsizetype at = 0;
    std::optional<NexusPacket> found;
    while (at < bytes_.size() && !found) {
        const QByteArrayView rest = QByteArrayView(bytes_).sliced(at);
        if (rest[0] == start) {
            if (rest.size() < 4)
                break;
            const int size = quint8(rest[2]);
            if (size <= largest_ && rest[3] == char(rest[1] ^ rest[2])) {
                if (rest.size() < size + 5)
                    break;
                const QByteArrayView data = rest.sliced(4, size);
                found = {quint8(rest[1]), data.toByteArray(), quint8(rest[4 + size]) == XorChecksum(data)};
                at += found->intact ? size + 5 : 1; // a cut packet may have swallowed the next one
                break;
            }
        }
        between_ += rest[0];
        ++at;
    }
    bytes_.remove(0, at);
    return found;
}

double readNexusCoordinate(ByteReader& reader) {
    const int degrees = reader.u8();
    return degrees + reader.u16() / double(perDegree);
}

void writeNexusCoordinate(ByteWriter& writer, double degrees, NexusRounding rounding) {
    const double parts = std::fabs(degrees) * perDegree;
    // A place that came from a receiver is to stay where it was.
    const int whole = int(rounding == NexusRounding::Nearest ? std::round(parts) : std::floor(parts + 1e-6));
    writer.u8(whole / perDegree);
    writer.u16(whole % perDegree);
}

int nexusHemispheres(double latitude, double longitude) {
    return 128 | (latitude < 0 ? 0 : 32) | (longitude < 0 ? 0 : 64);
}

QByteArray nexusName(const QString& name) {
    return Text::encode(name).left(8).leftJustified(8, '\0');
}

QString nexusNameOf(QByteArrayView bytes) {
    return Text::decodeField(bytes).replace(u'@', u' ');
}

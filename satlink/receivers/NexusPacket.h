// The binary packets of Nexus and Navigator receivers: 129, type, size, type XOR size, data, XOR of the data.
#pragma once

#include "platform/base/Files.h"

#include <optional>

struct NexusPacket {
    int type = 0;
    QByteArray data;
    bool intact = true; // read: the data's checksum is right

    QByteArray framed() const;
};

// Finds packets in what comes. A start byte without a right check behind it is passed over.
class NexusPacketReader {
public:
    explicit NexusPacketReader(int largest) : largest_(largest) {} // data bytes of the largest packet
    void add(QByteArrayView bytes) { bytes_.append(bytes.data(), bytes.size()); }
    std::optional<NexusPacket> next();
    // What has come between packets since the last call.
    QByteArray between() { return std::exchange(between_, {}); }

private:
    int largest_;
    QByteArray bytes_, between_;
};

// A place on a great circle: whole degrees and thousandths of a minute, without a sign.
double readNexusCoordinate(ByteReader& reader);
enum class NexusRounding { Nearest, Down };
void writeNexusCoordinate(ByteWriter& writer, double degrees, NexusRounding rounding);
// The hemispheres of waypoints: bit 5 north, bit 6 east, and bit 7 says that they are given.
int nexusHemispheres(double latitude, double longitude);

// A name in eight bytes, the rest zeros; read, a commercial at stands for a blank.
QByteArray nexusName(const QString& name);
QString nexusNameOf(QByteArrayView bytes);

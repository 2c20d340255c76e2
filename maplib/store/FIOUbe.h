// Encodings that the map library's binary files share, on the bounded reader and writer of platform/base/Files.h.
#pragma once

#include "maplib/store/MapObjects.h"
#include "platform/base/Files.h"

namespace FIOUbe {

inline qint32 ReadCoord(ByteReader& file, bool wide) {
    return wide ? file.i32() : file.i16();
}
inline void WriteCoord(ByteWriter& file, bool wide, qint32 value) {
    wide ? file.i32(value) : file.i16(value);
}
// An int16 length and that many bytes, of which `capacity` at most are returned.
QByteArray ReadBlock(ByteReader& file, qsizetype capacity);
void WriteBlock(ByteWriter& file, QByteArrayView bytes);
// A length byte and that many characters, code page 1252.
QString ReadShortString(ByteReader& file);
void WriteShortString(ByteWriter& file, const QString& text); // cut at 255
// The same for a text that is kept in `capacity` characters: the rest is dropped.
QString ReadFixedString(ByteReader& file, int capacity);
void WriteFixedString(ByteWriter& file, const QString& text, int capacity);

// The three values that end lists in files, as x, would cut a list short: they give way to their neighbour.
inline qint32 NoEndValue(qint32 x) {
    return x >= -32767 && x <= -32765 ? -32764 : x;
}
// Coordinate pairs ended by an x of -32767. Writing gives false when a value did not fit into 16 bits.
Nodes ReadChain(ByteReader& file, bool wide);
bool WriteChain(ByteWriter& file, bool wide, const Nodes& nodes);

// The attribute block of a map object: records with their coordinate chains. The older block of 28 bytes gives none.
AttributeRecords ReadAttributes(ByteReader& file, bool wide);
bool WriteAttributes(ByteWriter& file, bool wide, const AttributeRecords& records); // false as WriteChain
void SkipAttributes(ByteReader& file, bool wide);

} // namespace FIOUbe

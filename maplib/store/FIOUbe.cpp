#include "maplib/store/FIOUbe.h"

#include "platform/base/Text.h"

namespace FIOUbe {

QByteArray ReadBlock(ByteReader& file, qsizetype capacity) {
    const int length = std::max<int>(file.i16(), 0);
    const QByteArray bytes = file.bytes(length).toByteArray();
    return bytes.left(capacity);
}

void WriteBlock(ByteWriter& file, QByteArrayView bytes) {
    const QByteArrayView fitting = bytes.first(std::min<qsizetype>(bytes.size(), std::numeric_limits<qint16>::max()));
    file.i16(int(fitting.size()));
    file.bytes(fitting);
}

QString ReadShortString(ByteReader& file) {
    const int length = file.u8();
    return Text::decode(file.bytes(length));
}

void WriteShortString(ByteWriter& file, const QString& text) {
    WriteFixedString(file, text, 255);
}

QString ReadFixedString(ByteReader& file, int capacity) {
    const int length = file.u8();
    const QByteArrayView bytes = file.bytes(length);
    return Text::decode(bytes.first(std::min<qsizetype>(bytes.size(), capacity)));
}

void WriteFixedString(ByteWriter& file, const QString& text, int capacity) {
    const QByteArray bytes = Text::encode(text).left(std::min(capacity, 255));
    file.u8(int(bytes.size()));
    file.bytes(bytes);
}

namespace {

// Counts the pairs before the end value and copies them; sixteen-bit values are widened.
template <class T> Nodes readPairs(ByteReader& file) {
    const qsizetype from = file.position();
    const QByteArrayView rest = file.bytes(file.left());
    const char* at = rest.data();
    const qsizetype most = rest.size() / qsizetype(sizeof(T));
    const auto value = [at](qsizetype i) {
        T v;
        memcpy(&v, at + i * qsizetype(sizeof(T)), sizeof(T));
        return v;
    };
    qsizetype end = 0;
    while (end < most && value(end) != Node::none)
        end += 2;
    if (end >= most) {
        file.fail();
        return {};
    }
    file.seek(from + (end + 1) * qsizetype(sizeof(T)));
    Nodes nodes(size_t(end) / 2);
    for (size_t i = 0; i < nodes.size(); ++i)
        nodes[i] = {value(qsizetype(2 * i)), value(qsizetype(2 * i + 1))};
    return nodes;
}

template <class T> bool writePairs(ByteWriter& file, const Nodes& nodes) {
    QByteArray& data = file.data();
    const qsizetype from = data.size();
    const qsizetype size = qsizetype(nodes.size()) * 2 * qsizetype(sizeof(T));
    data.resize(from + size + qsizetype(sizeof(T)));
    char* at = data.data() + from;
    qint32 outside = 0;
    for (const Node& node : nodes) {
        const qint32 x = NoEndValue(node.x);
        const T values[2] = {T(x), T(node.y)};
        outside |= (x ^ values[0]) | (node.y ^ values[1]);
        memcpy(at, values, sizeof values);
        at += sizeof values;
    }
    const T end = Node::none;
    memcpy(at, &end, sizeof end);
    return outside == 0;
}

} // namespace

Nodes ReadChain(ByteReader& file, bool wide) {
    return wide ? readPairs<qint32>(file) : readPairs<qint16>(file);
}

bool WriteChain(ByteWriter& file, bool wide, const Nodes& nodes) {
    return wide ? writePairs<qint32>(file, nodes) : writePairs<qint16>(file, nodes);
}

namespace {
constexpr int oldBlock = 28, entrySize = 80; // bytes
}

AttributeRecords ReadAttributes(ByteReader& file, bool wide) {
    AttributeRecords records;
    int length = file.i16();
    if (length == oldBlock) {
        file.skip(length);
        return records;
    }
    while (length != 0 && !file.failed()) {
        if (length < 0) {
            file.fail();
            break;
        }
        // A shorter entry leaves the rest zero, a longer one is newer than this program.
        ByteReader entry(file.bytes(length));
        TAttriRec record;
        if (length >= 1)
            record.flag = entry.u8();
        record.setBytes(entry.bytes(std::min<qsizetype>(entry.left(), TAttriRec::dataSize)));
        if (length >= entrySize) {
            record.anchor.x = entry.i32();
            record.anchor.y = entry.i32();
            for (quint8& byte : record.style)
                byte = entry.u8();
        }
        record.chain = ReadChain(file, wide);
        records.push_back(std::move(record));
        length = file.i16();
    }
    return records;
}

bool WriteAttributes(ByteWriter& file, bool wide, const AttributeRecords& records) {
    bool fits = true;
    for (const TAttriRec& record : records) {
        file.i16(entrySize);
        file.u8(record.flag);
        file.bytes(record.bytes());
        file.i32(record.anchor.x);
        file.i32(record.anchor.y);
        for (quint8 byte : record.style)
            file.u8(byte);
        fits &= WriteChain(file, wide, record.chain);
    }
    file.i16(0);
    return fits;
}

void SkipAttributes(ByteReader& file, bool wide) {
    ReadAttributes(file, wide);
}

} // namespace FIOUbe

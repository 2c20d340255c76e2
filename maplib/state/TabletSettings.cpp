#include "maplib/state/TabletSettings.h"

#include "platform/base/Files.h"

void TDigbordPara::read(QByteArrayView block) {
    ByteReader file(block);
    file.skip(1); // the pointing device: WindowSettings
    const int kind = file.i8();
    TDigbordPara read;
    read.type = kind;
    read.resolution = file.f64();
    read.maxY = file.i32();
    read.maxX = file.i32();
    read.menuY = file.i32();
    read.port = file.u8();
    read.baud = file.i32();
    read.stopBits = file.u8();
    read.dataBits = file.u8();
    read.parity = Parity(std::min<int>(file.u8(), Odd));
    read.start = file.bytes(64).toByteArray();
    read.start.truncate(read.start.indexOf('\0') < 0 ? 63 : read.start.indexOf('\0'));
    if (!file.failed())
        *this = read;
}

QByteArray TDigbordPara::write() const {
    ByteWriter file;
    file.u8(0);
    file.u8(quint8(type));
    file.f64(resolution);
    for (const qint32 value : {maxY, maxX, menuY})
        file.i32(value);
    file.u8(quint8(port));
    file.i32(baud);
    file.u8(quint8(stopBits));
    file.u8(quint8(dataBits));
    file.u8(quint8(parity));
    file.bytes(start.left(63));
    QByteArray block = file.data();
    block.resize(size, '\0');
    return block;
}

void TabletSettings::readKeys(QByteArrayView block) {
    for (size_t i = 0; i < keys.size() && qsizetype(2 * i + 1) < block.size(); ++i)
        keys[i] = {block[qsizetype(2 * i)], quint8(block[qsizetype(2 * i + 1)])};
}

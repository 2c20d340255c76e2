// The digitizer tablet that a project's definitions describe, and what its buttons type into windows. Part of the map
// session; DefFiler::LoadRivDef reads it.
#pragma once

#include "maplib/MapSession.h"

#include <QByteArray>
#include <array>

struct TDigbordPara {
    static constexpr int size = 94, types = 5;
    int type = 0;                         // which layout its packets have
    double resolution = 0.0254;           // mm a count
    qint32 maxX = 0, maxY = 0, menuY = 0; // counts: its corner, and where the printed menu begins
    int port = 1, baud = 9600, stopBits = 1, dataBits = 8;
    enum Parity { None, Even, Odd } parity = None;
    QByteArray start; // sent when it is opened

    void read(QByteArrayView block);
    QByteArray write() const;
    bool usable() const { return type >= 0 && type < types && resolution > 0 && maxX > 0 && maxY > 0; }
};

struct TabletSettings {
    TDigbordPara tablet;
    struct Key {
        char character = 0;
        quint8 code = 0; // of a key without a character: 13 Enter, 27 Esc
    };
    std::array<Key, 16> keys{}; // one a button
    void readKeys(QByteArrayView block);
};

inline TabletSettings& tabletSettings() {
    return session().part<TabletSettings>();
}

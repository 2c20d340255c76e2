// Finds the nearest colour of a palette; maps have few colours, so each is looked for once.
#pragma once

#include <QHash>
#include <QList>
#include <QRgb>
#include <array>

class Palette {
public:
    Palette(QList<QRgb> colours, int bits);

    int bits() const { return bits_; } // 1, 4 or 8
    const QList<QRgb>& colours() const { return colours_; }
    int nearest(QRgb colour);
    // One row, packed with the leftmost pixel in the highest bits.
    void pack(const QRgb* pixels, int width, uchar* out);

private:
    QList<QRgb> colours_; // 2, 16 or 256
    int bits_;
    QHash<QRgb, int> known_;
};

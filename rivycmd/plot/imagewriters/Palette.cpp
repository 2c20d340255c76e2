#include "rivycmd/plot/imagewriters/Palette.h"

#include <limits>

namespace {

QList<QRgb> commonColours(int bits) {
    if (bits == 1)
        return {0xffffffff, 0xff000000};
    QList<QRgb> colours;
    if (bits == 4) {
        for (int bright = 1; bright >= 0; --bright)
            for (int i = 7; i >= 0; --i) {
                const int on = bright ? 255 : 128;
                colours += qRgb(i & 1 ? on : 0, i & 2 ? on : 0, i & 4 ? on : 0);
            }
        return colours;
    }
    for (int r = 5; r >= 0; --r)
        for (int g = 5; g >= 0; --g)
            for (int b = 5; b >= 0; --b)
                colours += qRgb(r * 51, g * 51, b * 51);
    return colours;
}

} // namespace

Palette::Palette(QList<QRgb> colours, int bits)
    : colours_(std::move(colours)), bits_(bits <= 1   ? 1
                                          : bits <= 4 ? 4
                                                      : 8) {
    const int count = 1 << bits_;
    if (colours_.isEmpty() || colours_.size() > count)
        colours_ = commonColours(bits_);
    colours_.resize(count, 0xff000000);
}

int Palette::nearest(QRgb colour) {
    if (const auto found = known_.constFind(colour); found != known_.constEnd())
        return *found;
    int best = 0, least = std::numeric_limits<int>::max();
    for (int i = 0; i < colours_.size() && least > 0; ++i) {
        const int r = qRed(colour) - qRed(colours_[i]), g = qGreen(colour) - qGreen(colours_[i]),
                  b = qBlue(colour) - qBlue(colours_[i]);
        const int distance = 3 * r * r + 6 * g * g + b * b; // as eyes weigh them
        if (distance < least)
            least = distance, best = i;
    }
    known_.insert(colour, best);
    return best;
}

void Palette::pack(const QRgb* pixels, int width, uchar* out) {
    std::fill_n(out, (qsizetype(width) * bits_ + 7) / 8, uchar(0));
    QRgb last = 0;
    int index = nearest(last);
    for (int x = 0; x < width; ++x) {
        if (pixels[x] != last)
            index = nearest(last = pixels[x]);
        const qsizetype bit = qsizetype(x) * bits_;
        out[bit / 8] |= uchar(index << (8 - bits_ - bit % 8));
    }
}

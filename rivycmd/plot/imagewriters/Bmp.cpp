#include "platform/base/Files.h"
#include "rivycmd/plot/PlotError.h"
#include "rivycmd/plot/imagewriters/Formats.h"
#include "rivycmd/plot/imagewriters/Palette.h"

#include <cmath>
#include <limits>

namespace {

class Bmp : public ImageWriter {
public:
    Bmp(const QString& path, const ImageLook& look)
        : path_(path), file_(path), look_(look), palette_(look.palette, look.bits) {
        const int wanted[]{1, 4, 8, 15, 16, 24, 32};
        bits_ = *std::find_if(std::begin(wanted), std::end(wanted) - 1, [&](int bits) { return bits >= look.bits; });
        const int stored = bits_ == 15 ? 16 : bits_;
        stride_ = (qint64(look.width) * stored + 31) / 32 * 4;

        const bool masks = bits_ == 16; // five, six and five bits; 15 bits are three times five
        const qsizetype colours = bits_ <= 8 ? palette_.colours().size() : 0;
        start_ = 14 + 40 + (masks ? 12 : 0) + colours * 4;
        const qint64 size = start_ + stride_ * look.height;
        if (size > std::numeric_limits<quint32>::max())
            throw PlotError(QStringLiteral("För stor bild."));
        const int dots = int(std::lround(1000 / look.pixelMm)); // a metre
        ByteWriter head;
        head.bytes("BM");
        head.i32(size);
        head.i32(0);
        head.i32(start_);
        head.i32(40);
        head.i32(look.width);
        head.i32(look.height);
        head.i16(1);
        head.i16(stored);
        head.i32(masks ? 3 : 0);
        head.i32(stride_ * look.height);
        head.i32(dots);
        head.i32(dots);
        head.i32(colours);
        head.i32(0);
        if (masks)
            for (const int mask : {0xf800, 0x07e0, 0x001f})
                head.i32(mask);
        for (qsizetype i = 0; i < colours; ++i)
            head.i32(palette_.colours()[i] & 0xffffff);
        file_.write(head.data());
        line_.fill('\0', stride_); // rows end with zeros
    }

    void row(const QRgb* pixels) override {
        auto* out = reinterpret_cast<uchar*>(line_.data());
        if (bits_ <= 8)
            palette_.pack(pixels, look_.width, out);
        for (int x = 0; bits_ > 8 && x < look_.width; ++x) {
            const QRgb c = pixels[x];
            if (bits_ <= 16) {
                const int green = bits_ == 15 ? 5 : 6;
                const int value = qRed(c) >> 3 << (green + 5) | qGreen(c) >> (8 - green) << 5 | qBlue(c) >> 3;
                *out++ = uchar(value);
                *out++ = uchar(value >> 8);
                continue;
            }
            *out++ = uchar(qBlue(c));
            *out++ = uchar(qGreen(c));
            *out++ = uchar(qRed(c));
            if (bits_ == 32)
                *out++ = 0;
        }
        // The lowest row comes first in the file.
        if (!file_.writeAt(start_ + stride_ * (look_.height - 1 - y_++), line_))
            throw PlotError::storing(path_);
    }
    void finish() override {
        if (!file_.commit())
            throw PlotError::storing(path_);
    }

private:
    QString path_;
    Files::AtomicWriter file_;
    ImageLook look_;
    Palette palette_;
    int bits_ = 24, y_ = 0;
    qint64 stride_ = 0, start_ = 0;
    QByteArray line_;
};

} // namespace

std::unique_ptr<ImageWriter> writeBmp(const QString& path, const ImageLook& look) {
    return std::make_unique<Bmp>(path, look);
}

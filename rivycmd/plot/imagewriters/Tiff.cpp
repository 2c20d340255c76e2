#include "platform/base/Files.h"
#include "rivycmd/plot/PlotError.h"
#include "rivycmd/plot/imagewriters/Formats.h"
#include "rivycmd/plot/imagewriters/Palette.h"

#include <tiffio.h>

namespace {

class Tiff : public ImageWriter {
public:
    Tiff(const QString& path, const ImageLook& look)
        : path_(path), file_(path), look_(look), palette_(look.palette, look.bits), coloured_(look.bits > 8) {
        TIFFSetErrorHandler(nullptr);
        TIFFSetWarningHandler(nullptr);
        tiff_ = TIFFClientOpen("plot", "w", this, read, write, seek, close, size, nullptr, nullptr);
        if (!tiff_)
            throw PlotError::storing(path_);
        TIFFSetField(tiff_, TIFFTAG_IMAGEWIDTH, look.width);
        TIFFSetField(tiff_, TIFFTAG_IMAGELENGTH, look.height);
        TIFFSetField(tiff_, TIFFTAG_SAMPLESPERPIXEL, coloured_ ? 3 : 1);
        TIFFSetField(tiff_, TIFFTAG_BITSPERSAMPLE, coloured_ ? 8 : palette_.bits());
        TIFFSetField(tiff_, TIFFTAG_PHOTOMETRIC, coloured_ ? PHOTOMETRIC_RGB : PHOTOMETRIC_PALETTE);
        TIFFSetField(tiff_, TIFFTAG_PLANARCONFIG, PLANARCONFIG_CONTIG);
        TIFFSetField(tiff_, TIFFTAG_COMPRESSION, COMPRESSION_LZW);
        TIFFSetField(tiff_, TIFFTAG_RESOLUTIONUNIT, RESUNIT_CENTIMETER);
        TIFFSetField(tiff_, TIFFTAG_XRESOLUTION, 10 / look.pixelMm);
        TIFFSetField(tiff_, TIFFTAG_YRESOLUTION, 10 / look.pixelMm);
        TIFFSetField(tiff_, TIFFTAG_ROWSPERSTRIP, TIFFDefaultStripSize(tiff_, 0));
        if (!coloured_) {
            std::vector<uint16_t> red, green, blue;
            for (const QRgb c : palette_.colours()) {
                red.push_back(uint16_t(qRed(c) * 257));
                green.push_back(uint16_t(qGreen(c) * 257));
                blue.push_back(uint16_t(qBlue(c) * 257));
            }
            TIFFSetField(tiff_, TIFFTAG_COLORMAP, red.data(), green.data(), blue.data());
        }
        line_.resize(TIFFScanlineSize(tiff_));
    }
    ~Tiff() override {
        if (tiff_)
            TIFFClose(tiff_);
    }
    Tiff(const Tiff&) = delete;
    Tiff& operator=(const Tiff&) = delete;

    void row(const QRgb* pixels) override {
        auto* out = reinterpret_cast<uchar*>(line_.data());
        if (!coloured_)
            palette_.pack(pixels, look_.width, out);
        for (int x = 0; coloured_ && x < look_.width; ++x) {
            *out++ = uchar(qRed(pixels[x]));
            *out++ = uchar(qGreen(pixels[x]));
            *out++ = uchar(qBlue(pixels[x]));
        }
        if (TIFFWriteScanline(tiff_, line_.data(), uint32_t(y_++), 0) != 1)
            throw PlotError::storing(path_);
    }
    void finish() override {
        const bool written = TIFFFlush(tiff_) == 1;
        TIFFClose(std::exchange(tiff_, nullptr));
        if (!written || !file_.commit())
            throw PlotError::storing(path_);
    }

private:
    static Tiff& self(thandle_t handle) { return *static_cast<Tiff*>(handle); }
    static tmsize_t read(thandle_t, void*, tmsize_t) { return 0; }
    static tmsize_t write(thandle_t handle, void* bytes, tmsize_t count) {
        Tiff& tiff = self(handle);
        if (!tiff.file_.writeAt(qint64(tiff.at_), {static_cast<char*>(bytes), count}))
            return 0;
        tiff.at_ += toff_t(count);
        tiff.end_ = std::max(tiff.end_, tiff.at_);
        return count;
    }
    static toff_t seek(thandle_t handle, toff_t to, int from) {
        Tiff& tiff = self(handle);
        return tiff.at_ = to + (from == SEEK_CUR ? tiff.at_ : from == SEEK_END ? tiff.end_ : 0);
    }
    static int close(thandle_t) { return 0; }
    static toff_t size(thandle_t handle) { return self(handle).end_; }

    QString path_;
    Files::AtomicWriter file_;
    ImageLook look_;
    Palette palette_;
    bool coloured_;
    TIFF* tiff_ = nullptr;
    toff_t at_ = 0, end_ = 0;
    int y_ = 0;
    QByteArray line_;
};

} // namespace

std::unique_ptr<ImageWriter> writeTiff(const QString& path, const ImageLook& look) {
    return std::make_unique<Tiff>(path, look);
}

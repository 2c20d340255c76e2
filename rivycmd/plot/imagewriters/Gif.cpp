#include "platform/base/Files.h"
#include "rivycmd/plot/PlotError.h"
#include "rivycmd/plot/imagewriters/Formats.h"
#include "rivycmd/plot/imagewriters/Palette.h"

#include <gif_lib.h>

namespace {

class Gif : public ImageWriter {
public:
    Gif(const QString& path, const ImageLook& look)
        : path_(path), file_(path), palette_(look.palette, 8), line_(look.width, 0) {
        constexpr int longest = 65535;
        if (look.width > longest || look.height > longest)
            throw PlotError(QStringLiteral("För stor bild."));
        const auto write = [](GifFileType* gif, const GifByteType* bytes, int count) {
            return static_cast<Files::AtomicWriter*>(gif->UserData)->write({bytes, count}) ? count : 0;
        };
        gif_ = EGifOpen(&file_, write, nullptr);
        ColorMapObject* colours = GifMakeMapObject(int(palette_.colours().size()), nullptr);
        for (int i = 0; colours && i < colours->ColorCount; ++i) {
            const QRgb c = palette_.colours()[i];
            colours->Colors[i] = {GifByteType(qRed(c)), GifByteType(qGreen(c)), GifByteType(qBlue(c))};
        }
        const bool good = gif_ && colours &&
                          EGifPutScreenDesc(gif_, look.width, look.height, 8, 0, colours) == GIF_OK &&
                          EGifPutImageDesc(gif_, 0, 0, look.width, look.height, false, nullptr) == GIF_OK;
        GifFreeMapObject(colours);
        if (!good) {
            close();
            throw PlotError::storing(path_);
        }
    }
    ~Gif() override { close(); }
    Gif(const Gif&) = delete;
    Gif& operator=(const Gif&) = delete;

    void row(const QRgb* pixels) override {
        auto* out = reinterpret_cast<GifPixelType*>(line_.data());
        palette_.pack(pixels, int(line_.size()), out);
        if (EGifPutLine(gif_, out, int(line_.size())) != GIF_OK)
            throw PlotError::storing(path_);
    }
    void finish() override {
        if (!close() || !file_.commit())
            throw PlotError::storing(path_);
    }

private:
    bool close() {
        GifFileType* gif = std::exchange(gif_, nullptr);
        return gif && EGifCloseFile(gif, nullptr) == GIF_OK;
    }

    QString path_;
    Files::AtomicWriter file_;
    Palette palette_;
    QByteArray line_;
    GifFileType* gif_ = nullptr;
};

} // namespace

std::unique_ptr<ImageWriter> writeGif(const QString& path, const ImageLook& look) {
    return std::make_unique<Gif>(path, look);
}

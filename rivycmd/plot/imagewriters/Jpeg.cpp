#include "platform/base/Files.h"
#include "rivycmd/plot/PlotError.h"
#include "rivycmd/plot/imagewriters/Formats.h"

#include <cmath>
#include <csetjmp>
#include <cstdio>
#include <cstdlib>
#include <jpeglib.h>

namespace {

class Jpeg : public ImageWriter {
public:
    Jpeg(const QString& path, const ImageLook& look) : path_(path), file_(path), line_(qsizetype(look.width) * 3, 0) {
        if (look.width > JPEG_MAX_DIMENSION || look.height > JPEG_MAX_DIMENSION)
            throw PlotError(QStringLiteral("För stor bild."));
        jpeg_.err = jpeg_std_error(&errors_);
        errors_.error_exit = [](j_common_ptr jpeg) { std::longjmp(static_cast<Jpeg*>(jpeg->client_data)->failed_, 1); };
        errors_.output_message = [](j_common_ptr) {};
        jpeg_.client_data = this;
        guarded([&] {
            jpeg_create_compress(&jpeg_);
            jpeg_mem_dest(&jpeg_, &bytes_, &size_);
            jpeg_.image_width = JDIMENSION(look.width);
            jpeg_.image_height = JDIMENSION(look.height);
            jpeg_.input_components = 3;
            jpeg_.in_color_space = JCS_RGB;
            jpeg_set_defaults(&jpeg_);
            jpeg_set_quality(&jpeg_, look.quality, TRUE);
            if (look.progressive)
                jpeg_simple_progression(&jpeg_);
            jpeg_.density_unit = 2; // dots a centimetre
            jpeg_.X_density = jpeg_.Y_density = UINT16(std::clamp(std::lround(10 / look.pixelMm), 1L, 65535L));
            jpeg_start_compress(&jpeg_, TRUE);
        });
    }
    ~Jpeg() override {
        jpeg_destroy_compress(&jpeg_);
        std::free(bytes_);
    }
    Jpeg(const Jpeg&) = delete;
    Jpeg& operator=(const Jpeg&) = delete;

    void row(const QRgb* pixels) override {
        auto* out = reinterpret_cast<JSAMPLE*>(line_.data());
        JSAMPROW row = out;
        for (unsigned x = 0; x < jpeg_.image_width; ++x) {
            *out++ = JSAMPLE(qRed(pixels[x]));
            *out++ = JSAMPLE(qGreen(pixels[x]));
            *out++ = JSAMPLE(qBlue(pixels[x]));
        }
        guarded([&] { jpeg_write_scanlines(&jpeg_, &row, 1); });
    }
    void finish() override {
        guarded([&] { jpeg_finish_compress(&jpeg_); });
        if (!file_.write({bytes_, qsizetype(size_)}) || !file_.commit())
            throw PlotError::storing(path_);
    }

private:
    // The library leaves a call that fails by a jump, which must not pass objects that need an end.
    template <class Call> void guarded(Call call) {
        if (setjmp(failed_)) {
            char text[JMSG_LENGTH_MAX];
            errors_.format_message(reinterpret_cast<j_common_ptr>(&jpeg_), text);
            throw PlotError(QString::fromLatin1(text) + QStringLiteral("\r\nFör stor bild."));
        }
        call();
    }

    QString path_;
    Files::AtomicWriter file_;
    QByteArray line_;
    jpeg_compress_struct jpeg_{};
    jpeg_error_mgr errors_{};
    std::jmp_buf failed_;
    unsigned char* bytes_ = nullptr;
    unsigned long size_ = 0;
};

} // namespace

std::unique_ptr<ImageWriter> writeJpeg(const QString& path, const ImageLook& look) {
    return std::make_unique<Jpeg>(path, look);
}

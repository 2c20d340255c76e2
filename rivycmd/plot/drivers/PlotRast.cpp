#include "rivycmd/plot/drivers/PlotRast.h"

#include "maplib/draw/Grafikli.h"
#include "maplib/state/RivData.h"
#include "platform/base/Files.h"
#include "platform/base/Numbers.h"
#include "platform/base/Paths.h"
#include "rivycmd/cmd/RunState.h"
#include "rivycmd/plot/PlotError.h"
#include "rivycmd/plot/Plotface.h"

#include <cmath>

using Plotface::para;

namespace {

qint64 bandPixels = 16'000'000;

struct Extension {
    const char *image, *world;
};
constexpr Extension extensions[]{{".bmp", ".bpw"}, {".jpg", ".jgw"}, {".gif", ".gfw"}, {".tif", ".tfw"}};

int pixels(double mm) {
    return Numbers::toInt32(mm / para().pixelMm);
}

} // namespace

void PlotRast::setBandPixels(qint64 pixels) {
    bandPixels = pixels;
}

void PlotRast::BeginPlot(const QString& name, const PlotSheet& sheet) {
    const AnvParaType& p = para();
    const auto usable = [&](double size, double most) {
        const double inside = size - 2 * p.margin;
        return most > 0 && most < inside ? most : inside;
    };
    width_ = pixels(usable(sheet.width - sheet.offsetX, p.maxWidth));
    height_ = pixels(usable(sheet.height - sheet.offsetY, p.maxHeight));
    if (width_ <= 1 || height_ <= 1)
        throw PlotError(QStringLiteral("För liten bild"));
    times_ = p.smoothing + 1;
    // One object far from the others makes a map of kilometres: more than any paper needs would only fill the disk.
    constexpr double most = 1e9, mostDrawn = 2e10;
    const double size = double(width_) * height_;
    if (size > most || size * times_ * times_ > mostDrawn)
        throw PlotError(QStringLiteral("För stor bild."));
    if (!Paths::isPlainName(name))
        throw PlotError::storing(name);

    // Objects that begin in the margin reach into the picture.
    const Plotface::State& s = Plotface::state();
    margin_ = pixels(p.margin * s.scaleFactor);
    unitsPerPixel_ = p.pixelMm / s.mmPerUnit / times_;
    corner_ = PointD(s.paper.x0 + p.margin, s.paper.y0 + p.margin) * (1 / s.mmPerUnit);

    path_ = Paths::join(p.folder, name);
    ImageLook look{width_, height_, p.bitsPerPixel, palette_, p.pixelMm, p.jpegQuality, p.jpegProgressive};
    if (p.image == AnvParaType::Jpeg)
        look.bits = 24;
    writer_ = ImageWriter::create(path_ + QLatin1String(extensions[p.image].image), look);
    from_ = to_ = 0;
    startBand();
}

void PlotRast::startBand() {
    // Patterns repeat every eight drawn rows. The band's origin is a whole map unit, so of the heights that will do the
    // one is taken whose origin needs the least rounding.
    const qint64 rowPixels = qint64(width_) * times_ * times_;
    const int most = int(std::clamp<qint64>(bandPixels / rowPixels / 8 * 8, 8, height_));
    from_ = to_;
    to_ = height_;
    const double y0 = corner_.y, rowUnits = unitsPerPixel_ * times_;
    const auto originOf = [&](int row) { return std::nearbyint(y0) + row * rowUnits; };
    if (from_ + most < height_) {
        double least = 2;
        for (int rows = most; rows >= std::max(most / 2, 8); rows -= 8) {
            const double origin = originOf(from_ + rows), off = std::abs(origin - std::nearbyint(origin));
            if (off < least - 1e-6) {
                least = off;
                to_ = from_ + rows;
            }
        }
    }
    const int width = width_ * times_, top = from_ * times_, margin = margin_ * times_;
    band_ = std::make_unique<Surface>(width, (to_ - from_) * times_);
    if (band_->image().isNull())
        throw PlotError(QStringLiteral("För stor bild."));
    Grafikli::SetCanvas(band_.get());
    // The view is the whole picture's in every band: what stands at its edge is the same in all of them.
    Grafikli::SetViewReal(true, -margin, -margin - top, width + margin, height_ * times_ + margin - top, unitsPerPixel_,
                          Numbers::toInt32(std::nearbyint(corner_.x)), Numbers::toInt32(originOf(from_)));
}

void PlotRast::BeginLayout() {
    const MapRect& window = Plotface::state().window;
    const auto drawn = [&](double units) { return int(std::lround(units / unitsPerPixel_)); };
    const int top = from_ * times_, x0 = drawn(window.x0 - corner_.x), x1 = drawn(window.x1 - corner_.x),
              y0 = drawn(window.y0 - corner_.y) - top, y1 = drawn(window.y1 - corner_.y) - top;
    GrafBuff::FlushJoin();
    const int width = band_->width(), height = band_->height();
    band_->setInk(qRgb(255, 255, 255));
    band_->fillRect(0, 0, width, y0);
    band_->fillRect(0, y1, width, height);
    band_->fillRect(0, 0, x0, height);
    band_->fillRect(x1, 0, width, height);
}

void PlotRast::writeBand() {
    GrafBuff::FlushJoin();
    const QImage& image = band_->image();
    std::vector<QRgb> row(static_cast<size_t>(width_));
    std::vector<std::array<unsigned, 3>> sums(row.size());
    const unsigned area = unsigned(times_ * times_);
    for (int y = 0; y < to_ - from_; ++y) {
        if (times_ == 1) {
            writer_->row(reinterpret_cast<const QRgb*>(image.constScanLine(y)));
            continue;
        }
        std::fill(sums.begin(), sums.end(), std::array<unsigned, 3>{});
        for (int line = 0; line < times_; ++line) {
            const QRgb* from = reinterpret_cast<const QRgb*>(image.constScanLine(y * times_ + line));
            for (auto& sum : sums)
                for (int i = 0; i < times_; ++i, ++from) {
                    sum[0] += unsigned(qRed(*from));
                    sum[1] += unsigned(qGreen(*from));
                    sum[2] += unsigned(qBlue(*from));
                }
        }
        for (size_t x = 0; x < row.size(); ++x) {
            const auto mean = [&](int i) { return int((sums[x][i] + area / 2) / area); };
            row[x] = qRgb(mean(0), mean(1), mean(2));
        }
        writer_->row(row.data());
    }
}

bool PlotRast::NextBand() {
    if (to_ >= height_)
        return false;
    writeBand();
    startBand();
    return true;
}

void PlotRast::EndPlot() {
    writeBand();
    writer_->finish();
    runState().noteWritten(Paths::resolve(path_ + QLatin1String(extensions[para().image].image)));
    writeWorldFile();
}

void PlotRast::writeWorldFile() {
    const double metres = para().scale / 1000 * para().pixelMm;
    const PointD corner = RivData::ToWorld(corner_);
    QByteArray lines;
    for (const QString& line :
         {Numbers::formatFixed(metres, 6), QStringLiteral("0"), QStringLiteral("0"), Numbers::formatFixed(-metres, 6),
          Numbers::formatFixed(corner.x, 6), Numbers::formatFixed(corner.y, 6)})
        lines += line.toLatin1() + "\r\n";
    const QString file = path_ + QLatin1String(extensions[para().image].world);
    if (!Files::writeAll(file, lines))
        throw PlotError::storing(file);
    runState().noteWritten(Paths::resolve(file));
}

#include "plan/mapwindow/raster/PictureParts.h"

#include <QImageReader>
#include <QPainter>
#include <cmath>

namespace {

constexpr int block = 8; // pixels: a JPEG file is coded in such squares, and cut and shrunk fast along them

qint64 pixels(QSize size) {
    return qint64(size.width()) * size.height();
}

QSize shrunk(QSize size, int coarser) {
    return {(size.width() + coarser - 1) / coarser, (size.height() + coarser - 1) / coarser};
}

// A larger rectangle about `seen` that has so many pixels, within the picture and along its blocks.
QRect around(const QRect& seen, QSize whole, double mostPixels, int coarser) {
    const double grow = std::max(1.0, std::sqrt(mostPixels / double(pixels(seen.size()))));
    const auto side = [&](int from, int length, int all) {
        const int step = block * coarser, wanted = int(std::min<double>(all, length * grow)),
                  first = std::clamp(from - (wanted - length) / 2, 0, all - wanted);
        return std::pair(first / step * step, std::min(all, (first + wanted + step - 1) / step * step));
    };
    const auto [left, right] = side(seen.x(), seen.width(), whole.width());
    const auto [top, bottom] = side(seen.y(), seen.height(), whole.height());
    return {left, top, right - left, bottom - top};
}

} // namespace

qint64 PictureParts::heldPixels() const {
    const std::lock_guard lock(mutex_);
    qint64 sum = 0;
    for (const Part& part : parts_)
        sum += pixels(part.image.size());
    return sum;
}

PictureParts::Part PictureParts::partWith(const QString& path, QSize whole, const QRect& seen, int coarser,
                                          qint64 mostPixels) {
    const std::lock_guard lock(mutex_);
    const Files::Stamp stamp = Files::Stamp::of(path);
    std::erase_if(parts_, [&](const Part& part) { return part.path == path && part.stamp != stamp; });
    auto best = parts_.end();
    for (auto part = parts_.begin(); part != parts_.end(); ++part)
        if (part->path == path && part->coarser <= coarser && part->of.contains(seen) &&
            (best == parts_.end() || part->coarser > best->coarser))
            best = part;
    if (best != parts_.end()) {
        parts_.splice(parts_.begin(), parts_, best);
        return parts_.front();
    }
    Part read{path, stamp, QRect({}, whole), 1, {}};
    const qint64 most = mostPixels / 2; // beside the whole picture there is room for a part of it
    while (pixels(shrunk(whole, read.coarser)) > most)
        read.coarser *= 2;
    if (read.coarser > coarser) {
        read.coarser = coarser;
        read.of = around(seen, whole, double(most) * coarser * coarser, coarser);
    }
    QImageReader reader(path);
    QImageReader::setAllocationLimit(0);
    reader.setDecideFormatFromContent(true);
    if (read.of.size() != whole)
        reader.setClipRect(read.of);
    if (read.coarser > 1)
        reader.setScaledSize(shrunk(read.of.size(), read.coarser));
    read.image = reader.read().convertToFormat(QImage::Format_RGB32);
    parts_.push_front(read);
    qint64 held = 0;
    for (auto part = parts_.begin(); part != parts_.end();) {
        held += pixels(part->image.size());
        part = held > mostPixels && part != parts_.begin() ? parts_.erase(part) : std::next(part);
    }
    return read;
}

void PictureParts::paint(QPainter& painter, const QString& path, const QRectF& at, qint64 mostPixels) {
    QImageReader reader(path);
    reader.setDecideFormatFromContent(true);
    const QSize whole = reader.size();
    const QRect seen = at.toAlignedRect() & painter.viewport();
    if (!whole.isEmpty() && !seen.isEmpty())
        paintPart(painter, path, whole, at, seen, mostPixels);
}

void PictureParts::paintPart(QPainter& painter, const QString& path, QSize whole, const QRectF& at, const QRect& seen,
                             qint64 mostPixels) {
    const double x = whole.width() / at.width(), y = whole.height() / at.height(); // the file's pixels a pixel here
    int coarser = 1;
    while (2 * coarser <= std::min(x, y))
        coarser *= 2;
    const QRectF place = QRectF(seen) & at;
    const QRectF shown((place.x() - at.x()) * x, (place.y() - at.y()) * y, place.width() * x, place.height() * y);
    const QRect needed = shown.toAlignedRect().adjusted(-coarser, -coarser, coarser, coarser) &
                         QRect({}, whole); // smoothing looks there
    if (pixels(shrunk(needed.size(), coarser)) > mostPixels / 2 && std::max(seen.width(), seen.height()) > 1) {
        // A large sheet of paper takes it piece by piece.
        const bool wide = seen.width() > seen.height();
        QRect first = seen, second = seen;
        wide ? first.setWidth(seen.width() / 2) : first.setHeight(seen.height() / 2);
        wide ? second.setLeft(first.right() + 1) : second.setTop(first.bottom() + 1);
        paintPart(painter, path, whole, at, first, mostPixels);
        paintPart(painter, path, whole, at, second, mostPixels);
        return;
    }
    const Part part = partWith(path, whole, needed, coarser, mostPixels);
    if (part.image.isNull())
        return;
    const double across = double(part.image.width()) / part.of.width(),
                 down = double(part.image.height()) / part.of.height();
    const double ratio = x * across;
    painter.setRenderHint(QPainter::SmoothPixmapTransform, ratio < 1 || ratio > 1.2);
    painter.drawImage(place, part.image,
                      QRectF((shown.x() - part.of.x()) * across, (shown.y() - part.of.y()) * down,
                             shown.width() * across, shown.height() * down));
}

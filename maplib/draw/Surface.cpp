#include "maplib/draw/Surface.h"

#include "maplib/draw/Grafikli.h"

#include <QPainter>
#include <algorithm>
#include <cmath>

Surface::Surface(int width, int height)
    : image_(std::max(width, 1), std::max(height, 1), QImage::Format_RGB32), width_(image_.width()),
      height_(image_.height()) {
    image_.fill(Qt::white);
    bits_ = reinterpret_cast<QRgb*>(image_.bits());
}

Surface::Surface(uchar* pixels, int width, int height)
    : image_(pixels, width, height, qsizetype(width) * 4, QImage::Format_RGB32), bits_(reinterpret_cast<QRgb*>(pixels)),
      width_(width), height_(height) {}

Surface::~Surface() {
    Grafikli::AttachCanvas(this, false);
}

void Surface::span(qint64 x0, qint64 y, qint64 x1) {
    if (y < 0 || y >= height_)
        return;
    if (x0 > x1)
        std::swap(x0, x1);
    x0 = std::max<qint64>(x0, 0);
    x1 = std::min<qint64>(x1, width_ - 1);
    QRgb* row = bits_ + y * width_;
    if (invert_) {
        for (; x0 <= x1; ++x0)
            row[x0] ^= 0x00ffffffu;
    } else if (x0 <= x1) {
        std::fill(row + x0, row + x1 + 1, ink_);
    }
}

void Surface::fillRect(qint64 x0, qint64 y0, qint64 x1, qint64 y1) {
    if (x0 >= x1)
        return;
    for (qint64 y = std::max<qint64>(y0, 0); y < std::min<qint64>(y1, height_); ++y)
        span(x0, y, x1 - 1);
}

void Surface::run(qint32 ax, qint32 ay, qint32 bx, qint32 by) {
    if (ay == by)
        return span(ax, ay, bx);
    qint64 x0 = ax, y0 = ay, x1 = bx, y1 = by;
    const bool steep = std::abs(y1 - y0) > std::abs(x1 - x0);
    if (steep)
        std::swap(x0, y0), std::swap(x1, y1);
    if (x0 > x1) // one direction for both, so that a line drawn backwards covers the same pixels
        std::swap(x0, x1), std::swap(y0, y1);

    const qint64 length = steep ? height_ : width_, breadth = steep ? width_ : height_;
    const qint64 from = std::max<qint64>(x0, 0), to = std::min<qint64>(x1, length - 1);
    if (from > to || std::max(y0, y1) < 0 || std::min(y0, y1) >= breadth)
        return;
    const qint64 dx = x1 - x0, dy = std::abs(y1 - y0), step = y1 < y0 ? -1 : 1;
    qint64 y, rest; // rest: twice the error, 0 .. 2 dx
    if (dx < (qint64(1) << 30)) {
        const qint64 travelled = (from - x0) * 2 * dy + dx;
        y = y0 + step * (travelled / (2 * dx));
        rest = travelled % (2 * dx);
    } else { // the products would not fit; a pixel's fraction more or less cannot be seen on such a line
        const double exact = double(from - x0) * double(dy) / double(dx) + 0.5;
        y = y0 + step * qint64(std::floor(exact));
        rest = qint64((exact - std::floor(exact)) * 2.0 * double(dx));
    }
    const qint64 along = steep ? width_ : 1, across = step * (steep ? 1 : width_);
    QRgb* p = bits_ + from * along + y * (steep ? 1 : width_);
    for (qint64 x = from; x <= to; ++x) {
        if (y >= 0 && y < breadth)
            *p = invert_ ? *p ^ 0x00ffffffu : ink_;
        p += along;
        rest += 2 * dy;
        if (rest >= 2 * dx) {
            rest -= 2 * dx;
            y += step;
            p += across;
        }
    }
}

QPainter& Surface::painter() {
    if (!painter_) {
        painter_ = std::make_unique<QPainter>(&image_);
        painter_->setRenderHint(QPainter::Antialiasing);
        bits_ = reinterpret_cast<QRgb*>(const_cast<uchar*>(std::as_const(image_).constBits()));
    }
    return *painter_;
}

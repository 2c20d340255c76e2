// The bitmap that maps are drawn on: 32 bits a pixel, white to begin with, with a plain rasteriser that never
// smooths. Everything is clipped to the image by calculation, so a point may lie as far away as its type allows.
// Coordinates are pixels; pixel (0, 0) is the upper left one.
#pragma once

#include <QImage>
#include <memory>

class QPainter;

class Surface {
public:
    Surface(int width, int height);
    // On pixels that somebody else owns, one row after the other: several may draw there, each within its own view.
    Surface(uchar* pixels, int width, int height);
    ~Surface(); // the drawing layer forgets it
    Surface(const Surface&) = delete;
    Surface& operator=(const Surface&) = delete;

    int width() const { return width_; }
    int height() const { return height_; }
    // Paint from it at once; whoever keeps it takes a copy(), since later drawing writes into the same pixels.
    const QImage& image() const { return image_; }
    QRgb at(int x, int y) const { return bits_[qsizetype(y) * width_ + x] | 0xff000000u; }

    // What pixels, spans and runs do from now on: set a colour, or turn every bit of the colour (twice restores it).
    void setInk(QRgb color) { ink_ = color | 0xff000000u, invert_ = false; }
    void setInvert() { invert_ = true; }

    void pixel(qint64 x, qint64 y) { span(x, y, x); }
    void span(qint64 x0, qint64 y, qint64 x1);                 // x0..x1, both ends included
    void run(qint32 x0, qint32 y0, qint32 x1, qint32 y1);      // one pixel wide, both ends included
    void fillRect(qint64 x0, qint64 y0, qint64 x1, qint64 y1); // right and lower edge excluded

    // For smooth strokes and letters. Stays open, so that a redraw of many lines pays for it once.
    QPainter& painter();

private:
    QImage image_;
    QRgb* bits_;
    int width_, height_;
    QRgb ink_ = 0xff000000u;
    bool invert_ = false;
    std::unique_ptr<QPainter> painter_;
};

// Writes a picture row by row from the top, so that it may be larger than what fits in memory. The file takes its name
// when finish() has succeeded; until then, and after an error, there is none.
#pragma once

#include <QList>
#include <QRgb>
#include <QString>
#include <memory>

struct ImageLook {
    int width = 0, height = 0;
    int bits = 24;        // a pixel; formats that lack it take the next that holds as many colours
    QList<QRgb> palette;  // of 8 bits and fewer; the nearest colour is taken. Empty: a common one
    double pixelMm = 0.1; // the picture's size on paper
    int quality = 90;     // of JPEG
    bool progressive = true;
};

class ImageWriter {
public:
    virtual ~ImageWriter() = default;
    virtual void row(const QRgb* pixels) = 0;
    virtual void finish() = 0;

    // The format goes by the extension: .bmp, .jpg, .gif or .tif. All errors are PlotErrors.
    static std::unique_ptr<ImageWriter> create(const QString& path, const ImageLook& look);
};

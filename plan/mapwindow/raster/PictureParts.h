// Pictures from files, held as fine as they are looked at: a large one whole but coarse, and close up the part around
// what is seen. An aerial photo of some kilometres would take gigabytes. Drawings of several views may ask at once.
#pragma once

#include "platform/base/Files.h"

#include <QImage>
#include <QRectF>
#include <list>
#include <mutex>

class QPainter;

class PictureParts {
public:
    // What the painter's viewport shows of a file's picture, which lies at `at` there. Afterwards no more than
    // `mostPixels` are held, of all pictures together.
    void paint(QPainter& painter, const QString& path, const QRectF& at, qint64 mostPixels);
    qint64 heldPixels() const;

private:
    struct Part {
        QString path;
        Files::Stamp stamp;
        QRect of;        // the file's pixels that it shows
        int coarser = 1; // of them along a side of one of its own
        QImage image;
    };
    void paintPart(QPainter& painter, const QString& path, QSize whole, const QRectF& at, const QRect& seen,
                   qint64 mostPixels);
    Part partWith(const QString& path, QSize whole, const QRect& seen, int coarser, qint64 mostPixels);

    mutable std::mutex mutex_;
    std::list<Part> parts_; // the one used last in front
};

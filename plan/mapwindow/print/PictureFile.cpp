#include "plan/mapwindow/print/PictureFile.h"

#include "maplib/draw/RasterUtil.h"
#include "platform/base/Files.h"

#include <QBuffer>
#include <QImageWriter>

bool SaveImageAsJpeg(const QString& file, const QImage& image, double metres, PointD corner) {
    QByteArray bytes;
    QBuffer buffer(&bytes);
    QImageWriter writer(&buffer, "jpg");
    writer.setQuality(100);
    writer.setProgressiveScanWrite(true);
    if (!writer.write(image))
        return false;
    Files::AtomicWriter out(file);
    out.write(bytes);
    return out.commit() && RasterUtil::WriteWorldFile(file, metres, corner.y, corner.x);
}

#include "plan/mapwindow/print/PictureFile.h"

#include "platform/base/Files.h"
#include "platform/base/Numbers.h"
#include "platform/base/Paths.h"

#include <QBuffer>
#include <QImageWriter>

static bool write(const QString& path, const QByteArray& bytes) {
    Files::AtomicWriter file(path);
    file.write(bytes);
    return file.commit();
}

bool SaveImageAsJpeg(const QString& file, const QImage& image, double metres, PointD corner) {
    QByteArray bytes;
    QBuffer buffer(&bytes);
    QImageWriter writer(&buffer, "jpg");
    writer.setQuality(100);
    writer.setProgressiveScanWrite(true);
    if (!writer.write(image))
        return false;
    const auto line = [](double number) { return Numbers::formatFixed(number, 6).toLatin1() + "\r\n"; };
    const QByteArray place = line(metres) + "0\r\n0\r\n" + line(-metres) + line(corner.x) + line(corner.y);
    return write(file, bytes) && write(Paths::withExtension(file, QStringLiteral(".jgw")), place);
}

#include "rivycmd/plot/imagewriters/ImageWriter.h"
#include "rivycmd/plot/PlotError.h"

#include <QFile>
#include <QImage>
#include <QProcess>
#include <QTemporaryDir>
#include <gtest/gtest.h>

// Every format and depth, read by another program. The width is odd, so that rows end within a byte.
TEST(ImageWriter, OtherProgramsReadWhatWasWritten) {
    const QTemporaryDir folder;
    const QList<QRgb> two{0xffffffff, 0xff000000}, four{0xffffffff, 0xff000000, 0xffcbe5ff, 0xff96b162};
    const struct {
        const char* extension;
        int bits, tolerance;
    } cases[] = {{"bmp", 1, 0},  {"bmp", 4, 0},  {"bmp", 8, 0},  {"bmp", 15, 7}, {"bmp", 16, 7},
                 {"bmp", 24, 0}, {"bmp", 32, 0}, {"tif", 1, 0},  {"tif", 4, 0},  {"tif", 8, 0},
                 {"tif", 24, 0}, {"gif", 8, 0},  {"jpg", 24, 40}};
    for (const auto& [extension, bits, tolerance] : cases) {
        const QList<QRgb>& colours = bits == 1 ? two : four;
        constexpr int width = 45, height = 18, square = 9;
        const auto colour = [&](int x, int y) { return colours[(x / square + 2 * (y / square)) % colours.size()]; };
        const QString file = folder.filePath(QStringLiteral("%1.%2").arg(bits).arg(QLatin1String(extension)));
        const auto writer = ImageWriter::create(file, {width, height, bits, colours, 0.1, 100, true});
        for (int y = 0; y < height; ++y) {
            QRgb row[width];
            for (int x = 0; x < width; ++x)
                row[x] = colour(x, y);
            writer->row(row);
        }
        EXPECT_FALSE(QFile::exists(file));
        writer->finish();

        QImage image(file);
        if (image.isNull()) { // TIFF
            const QString png = file + QStringLiteral(".png");
            QProcess::execute(QStringLiteral("gdal_translate"),
                              {QStringLiteral("-q"), QStringLiteral("-of"), QStringLiteral("PNG"), file, png});
            image = QImage(png);
        }
        ASSERT_EQ(image.size(), QSize(width, height)) << extension << bits;
        int most = 0;
        for (int y = 4; y < height; y += square)
            for (int x = 4; x < width; x += square) {
                const QRgb p = image.pixel(x, y), q = colour(x, y);
                most = std::max({most, std::abs(qRed(p) - qRed(q)), std::abs(qGreen(p) - qGreen(q)),
                                 std::abs(qBlue(p) - qBlue(q))});
            }
        EXPECT_LE(most, tolerance) << extension << bits;
    }
    EXPECT_THROW(ImageWriter::create(folder.filePath("x.gif"), {70000, 10, 8, {}, 0.1, 90, true}), PlotError);
}

TEST(ImageWriter, EqualPicturesAreEqualFiles) {
    const QTemporaryDir folder;
    const QString file = folder.filePath("a.bmp");
    QByteArray first;
    for (const char before : {'x', 'y'}) {
        delete new QByteArray(8, before); // what the memory held
        const auto writer = ImageWriter::create(file, {5, 2, 8, {0xffffffff, 0xff000000}, 0.1, 100, true});
        const QRgb row[5]{0xffffffff, 0xff000000, 0xffffffff, 0xffffffff, 0xff000000};
        writer->row(row);
        writer->row(row);
        writer->finish();
        QFile written(file);
        ASSERT_TRUE(written.open(QFile::ReadOnly));
        const QByteArray bytes = written.readAll();
        EXPECT_TRUE(bytes.endsWith(QByteArray(3, '\0')));
        EXPECT_EQ(first.isEmpty() ? bytes : first, bytes);
        first = bytes;
    }
}

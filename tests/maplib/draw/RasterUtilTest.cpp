#include "maplib/draw/RasterUtil.h"
#include "platform/base/Files.h"
#include "tests/support/TestSupport.h"

#include <QDir>
#include <QImage>
#include <QProcess>
#include <gtest/gtest.h>

namespace {

class RasterTiles : public testing::Test {
protected:
    QString path(const QString& name) const { return home->filePath(name); }
    // 200 by 100 pixels of 2 m, its upper left corner given.
    void picture(const QString& name, QColor colour, int west, int north) const {
        QImage image(200, 100, QImage::Format_RGB32);
        image.fill(colour);
        ASSERT_TRUE(image.save(path(name + QStringLiteral(".jpg"))));
        ASSERT_TRUE(Files::writeAll(path(name + QStringLiteral(".jgw")),
                                    QStringLiteral("2\n0\n0\n-2\n%1\n%2\n").arg(west).arg(north).toUtf8()));
    }
    std::unique_ptr<QTemporaryDir> home = TestSupport::scratchHome();
};

} // namespace

TEST_F(RasterTiles, LieWhereTheirWorldFilesSay) {
    picture(QStringLiteral("a"), Qt::red, 1000, 5000);
    picture(QStringLiteral("b"), Qt::blue, 1400, 5000);
    TFileList list;
    QString why;
    EXPECT_EQ(list.ScanWorldFiles(home->path(), why), 0);
    ASSERT_EQ(list.files.size(), 2u);
    list.cache.resolution = {25, 5, 1};
    list.ComputeLevels({1100, 4850, 1700, 4950});
    ASSERT_EQ(list.cache.of(RasterLevel::Detail).size(), 1u);
    QDir().mkpath(path(QStringLiteral("ut")));
    ASSERT_TRUE(list.BuildCache(path(QStringLiteral("ut")), why, true)) << why.toStdString();
    const QString tile = RasterUtil::TileFileName(path(QStringLiteral("ut")), RasterLevel::Detail, 0);
    const QImage image(tile);
    EXPECT_EQ(image.size(), QSize(600, 100));
    EXPECT_GT(qRed(image.pixel(290, 50)), 200);
    EXPECT_GT(qBlue(image.pixel(310, 50)), 200);
    QProcess info;
    info.start(QStringLiteral("gdalinfo"), {tile});
    ASSERT_TRUE(info.waitForFinished(30000));
    // It takes the corner for the middle of the first pixel.
    EXPECT_TRUE(info.readAllStandardOutput().contains("Upper Left  (    1099.500,    4950.500)"));
    const auto cache = RasterUtil::ReadRasterDat(path(QStringLiteral("ut")));
    ASSERT_TRUE(cache);
    EXPECT_EQ(cache->of(RasterLevel::Detail).size(), 1u);
    EXPECT_EQ(cache->of(RasterLevel::Detail)[0].west, 1100);
    // A list survives its file, and tiles are no sources.
    ASSERT_TRUE(list.SaveToFile(path(QStringLiteral("lista"))));
    TFileList again;
    ASSERT_TRUE(again.LoadFromFile(path(QStringLiteral("lista")), why));
    EXPECT_EQ(again.files.size(), 2u);
    EXPECT_EQ(again.files[1].west, list.files[1].west);
    TFileList none;
    none.ScanWorldFiles(path(QStringLiteral("ut")), why);
    EXPECT_EQ(why, QStringLiteral("Mappen saknar .jgw och .bpw filer"));
    // Made anew they may lie elsewhere: no world file of an old one stays.
    ASSERT_TRUE(list.BuildCache(path(QStringLiteral("ut")), why, false)) << why.toStdString();
    EXPECT_EQ(QDir(path(QStringLiteral("ut"))).entryList(QDir::Files), (QStringList{"RASTER.DAT", "RivD0.jpg"}));
}

TEST_F(RasterTiles, LargeAreasGetManyTilesWithoutGaps) {
    TFileList list;
    list.files.push_back({QStringLiteral("x.jpg"), {}, 0, 20000, 1, 1, 30000, 20000});
    list.ComputeLevels({0, 0, 30000, 20000});
    const auto& detail = list.cache.of(RasterLevel::Detail);
    EXPECT_GE(detail.size(), 600u);
    EXPECT_EQ(list.cache.of(RasterLevel::High).size(), 1u);
    double area = 0;
    for (const auto& tile : detail)
        area += (tile.east - tile.west) * (tile.north - tile.south);
    EXPECT_NEAR(area, 6e8, 6e8 * 0.001);
}

TEST_F(RasterTiles, DamagedFilesAreNamed) {
    picture(QStringLiteral("a"), Qt::red, 0, 0);
    const struct {
        const char *world, *why;
    } cases[] = {{"2\n0\n0\n", "Fel i filen"},
                 {"0\n0\n0\n-2\n0\n0\n", "Fel i filen"},
                 {"2\n1\n0\n-2\n0\n0\n", "Kan ej hantera vridna bilder"},
                 {"x\n0\n0\n-2\n0\n0\n", "Fel i filen"}};
    for (const auto& [world, expected] : cases) {
        ASSERT_TRUE(Files::writeAll(path(QStringLiteral("a.jgw")), QByteArrayView(world)));
        QString why;
        EXPECT_FALSE(RasterUtil::ReadWorldFile(path(QStringLiteral("a.jgw")), why));
        EXPECT_EQ(why, QString::fromUtf8(expected));
        EXPECT_EQ(TFileList().ScanWorldFiles(home->path(), why), 1);
        EXPECT_EQ(why, QString::fromUtf8(expected));
    }
    ASSERT_TRUE(Files::writeAll(path(RasterUtil::indexName), QByteArray(60, '\x7f')));
    EXPECT_FALSE(RasterUtil::ReadRasterDat(home->path()));
}

// What is on the plots: the same map in every format, size and place.
#include "maplib/state/RivData.h"
#include "rivycmd/plot/drivers/PlotRast.h"
#include "tests/rivycmd/plot/PlotJob.h"

namespace {

// The part of two pictures that differs by more than a quarter of full light, seen from a little way off. They may be
// shifted by the point that a page is larger than its plot.
double difference(const QImage& a, const QImage& b) {
    constexpr int step = 4, slack = 4;
    const int width = std::min(a.width(), b.width()) - 2 * slack, height = std::min(a.height(), b.height()) - 2 * slack;
    const auto seen = [&](const QImage& image, int dx, int dy) {
        return image.copy(slack + dx, image.height() - height - slack + dy, width, height)
            .convertToFormat(QImage::Format_RGB32)
            .scaled(width / step, height / step, Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
    };
    const QImage still = seen(b, 0, 0);
    double least = 1;
    for (int dy = -slack; dy <= slack; ++dy)
        for (int dx = -1; dx <= 1; ++dx) {
            const QImage moved = seen(a, dx, dy);
            int different = 0;
            for (int y = 0; y < still.height(); ++y)
                for (int x = 0; x < still.width(); ++x) {
                    const QRgb p = moved.pixel(x, y), q = still.pixel(x, y);
                    different += std::max({std::abs(qRed(p) - qRed(q)), std::abs(qGreen(p) - qGreen(q)),
                                           std::abs(qBlue(p) - qBlue(q))}) > 64;
                }
            least = std::min(least, double(different) / still.width() / still.height());
        }
    return least;
}

class Picture : public PlotJob {};

} // namespace

TEST_F(Picture, PostScriptShowsWhatTheBitmapShows) {
    const struct {
        const char *name, *format, *rest;
        double most; // the fonts' letters differ a little; a tenth too large they give four times as much
    } cases[] = {
        {"whole", "", "", 0.002},
        {"a window at another scale", "", "Skala: 4000 KapRekt: K 1450.9 1451.5 6345.8 6346.3", 0.01},
        {"turned", "Staende: N", "Skala: 20000", 0.001},
    };
    for (const auto& [name, format, rest, most] : cases) {
        ASSERT_EQ(plot("UTFORMAT: RASTER_BMP BitPerPixel: 24 RasterFil_KantUtjamn: 1", rest).code, 0);
        const Result result = plot(QStringLiteral("UTFORMAT: PostScript_Farg Staende: J ") + format, rest);
        ASSERT_EQ(result.code, 0) << result.page.toStdString();
        QImage paper = rendered(file("Ekbacken.EPS"), 0.1);
        if (*format)
            paper = paper.transformed(QTransform().rotate(90));
        const QImage bitmap(file("Ekbacken.bmp"));
        EXPECT_NEAR(paper.width(), bitmap.width(), 6) << name;
        EXPECT_NEAR(paper.height(), bitmap.height(), 6) << name;
        EXPECT_LT(difference(paper, bitmap), most) << name;
    }
}

// An area with more points than a path may have is filled by strokes, inside its boundary and without a gap.
TEST_F(Picture, StrokesFillAnAreaAsAPathDoes) {
    const QString colours = "UTFORMAT: PostScript_Farg Staende: J MaxKoord: ";
    for (const char* rest : {"", "Skala: 3000 KapRekt: K 1450.9 1451.5 6345.8 6346.3"}) {
        ASSERT_EQ(plot(colours + "100000", rest).code, 0);
        const QImage paths = rendered(file("Ekbacken.EPS"), 0.1);
        ASSERT_EQ(plot(colours + "10", rest).code, 0);
        EXPECT_LT(difference(rendered(file("Ekbacken.EPS"), 0.1), paths), 0.0005) << rest;
    }
}

TEST_F(Picture, ThePlotLogThatShipsDrawsAsTheSymbologyDoes) {
    const QString format = "UTFORMAT: PostScript_Farg Staende: J MaxKoord: 100000";
    ASSERT_EQ(plot(format).code, 0);
    const QImage symbology = rendered(file("Ekbacken.EPS"), 0.1);
    ASSERT_EQ(plot(format, "ViaPlotlog: J -").code, 0); // the map's own
    EXPECT_LT(difference(rendered(file("Ekbacken.EPS"), 0.1), symbology), 0.0005);
}

TEST_F(Picture, BandsLeaveNoSeam) {
    const QString format = "UTFORMAT: RASTER_BMP BitPerPixel: 24 RasterFil_KantUtjamn: 1 RasterFil_Upplos: 0.13";
    ASSERT_EQ(plot(format).code, 0);
    const QImage whole(file("Ekbacken.bmp"));
    PlotRast::setBandPixels(500'000);
    ASSERT_EQ(plot(format).code, 0);
    PlotRast::setBandPixels(16'000'000);
    const QImage banded(file("Ekbacken.bmp"));
    ASSERT_EQ(whole.size(), banded.size());
    qint64 different = 0;
    for (int y = 0; y < whole.height(); ++y)
        for (int x = 0; x < whole.width(); ++x)
            different += whole.pixel(x, y) != banded.pixel(x, y);
    EXPECT_EQ(different, 0);
}

// A frame, crosses, a title: the same sheet in every format.
TEST_F(Picture, TheSheetHasItsFrameCrossesAndTitle) {
    const QString layout = "\n#LAYOUT ;\nRubrik: 'Ekbacken (2026) \\ vår' Passmarke: J\nRam: 2 4 7 0:0:0:30 N\n"
                           "RamKoord: 3 0:0:0:100\nKryss: 10 250 J";
    ASSERT_EQ(plot("UTFORMAT: RASTER_BMP BitPerPixel: 24 RasterFil_KantUtjamn: 1" + layout).code, 0);
    const Result result = plot("UTFORMAT: PostScript_Farg Staende: J" + layout);
    ASSERT_EQ(result.code, 0) << result.page.toStdString();
    const QImage paper = rendered(file("Ekbacken.EPS"), 0.1), bitmap(file("Ekbacken.bmp"));
    EXPECT_NEAR(paper.width(), bitmap.width(), 6);
    EXPECT_NEAR(paper.height(), bitmap.height(), 6);
    EXPECT_LT(difference(paper, bitmap), 0.01); // their titles differ in size
    // The picture's world file knows where the crosses stand.
    const QList<QByteArray> world = bytes("Ekbacken.bpw").split('\n');
    const double step = world[0].toDouble(), west = world[4].toDouble(), north = world[5].toDouble();
    int dark = 0, crosses = 0;
    for (double e = std::ceil(west / 250 + 1) * 250; (e - west) / step < bitmap.width() - 300; e += 250)
        for (double n = std::floor(north / 250 - 1) * 250; (north - n) / step < bitmap.height() - 300; n -= 250) {
            const int x = int((e - west) / step), y = int((north - n) / step);
            int darkest = 255;
            for (int dx = -1; dx <= 1; ++dx)
                for (int dy = -1; dy <= 1; ++dy)
                    darkest = std::min(darkest, qGray(bitmap.pixel(x + dx, y + dy)));
            dark += darkest < 100;
            ++crosses;
        }
    EXPECT_GT(crosses, 10);
    EXPECT_EQ(dark, crosses);
}

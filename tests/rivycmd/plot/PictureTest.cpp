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

// What an Illustrator document's operators do, for Ghostscript. An area of several rings is painted at its end.
const char* const illustrator = R"(%!PS-Adobe-3.0 EPSF-3.0
%%BoundingBox: 0 0 WIDTH HEIGHT
%%EndComments
/b { bind def } bind def  /paint { aload pop setcmykcolor } b  /whole false def
/k { 4 array astore /inside exch def } b  /K { 4 array astore /around exch def } b
/m { moveto } b  /l { lineto } b  /c { curveto } b  /w { setlinewidth } b  /J { setlinecap } b  /j { setlinejoin } b
/F { whole not { inside paint eofill newpath } if } b  /S { around paint stroke newpath } b
/*u { /whole true def newpath } b  /*U { /whole false def F } b
/Lb { 10 { pop } repeat } b  /Ln { pop } b  /LB { } b  /XR { pop } b  /O { pop } b  /R { pop } b  /TZ { cleartomark } b
/To { pop gsave } b  /Tp { pop 6 array astore concat 0 0 moveto } b  /TP { } b  /TO { grestore } b
/Tr { /outlined exch 1 eq def } b  /Tk { pop pop } b  /TX { pop } b
/Tf { exch 100 string cvs (Bold) search { pop pop pop /Helvetica-Bold } { pop /Helvetica } ifelse findfont
      dup length dict copy dup /Encoding ISOLatin1Encoding put /Letters exch definefont exch scalefont
      /letters exch def } b
/Tx { letters setfont outlined { false charpath S } { inside paint show } ifelse } b
)";

} // namespace

// Areas, holes, lines, texts and crosses lie in the same places in all of them.
TEST_F(Picture, DrawingProgramsAndPlottersGetTheSameSheet) {
    const QString layout = " MaxKoord: 100000 Staende: J\n#LAYOUT ;\nRam: 1 0.5 7 000A N\nKryss: 10 500 N";
    ASSERT_EQ(plot("UTFORMAT: RASTER_BMP BitPerPixel: 24 RasterFil_KantUtjamn: 1" + layout).code, 0);
    const QImage bitmap(file("Ekbacken.bmp"));
    ASSERT_EQ(plot("UTFORMAT: AI" + layout).code, 0);
    const QByteArray document = bytes("Ekbacken.ai");
    const QByteArrayList size = document.mid(document.indexOf("%%BoundingBox: 0 0 ") + 19, 20).simplified().split(' ');
    ASSERT_TRUE(Files::writeAll(file("ai.eps"),
                                QByteArray(illustrator).replace("WIDTH", size[0]).replace("HEIGHT", size[1].left(3)) +
                                    document + "\r\nshowpage\r\n"));
    EXPECT_LT(difference(rendered(file("ai.eps"), 0.1), bitmap), 0.01); // the letters are another font's
    ASSERT_EQ(plot("UTFORMAT: HPGL/2 MedCmykFarg: J" + layout).code, 0);
    QProcess reader;
    reader.start("hp2xx", {"-q", "-t", "-m", "eps", "-f", file("hpgl.eps"), file("Ekbacken.HPG")});
    ASSERT_TRUE(reader.waitForFinished(60000));
    EXPECT_LT(difference(rendered(file("hpgl.eps"), 0.1), bitmap), 0.015); // its letters are strokes
}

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

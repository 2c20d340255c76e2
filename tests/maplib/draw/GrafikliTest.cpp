#include "maplib/draw/Grafikli.h"
#include "Recorder.h"
#include "maplib/draw/DrawFonts.h"
#include "maplib/draw/Surface.h"
#include "maplib/state/RivData.h"
#include "platform/base/Messages.h"

#include <gtest/gtest.h>
#include <random>

namespace {

constexpr QRgb white = 0xffffffff, black = 0xff000000, red = 0xffff0000, blue = 0xff0000ff;

class Drawing : public testing::Test {
protected:
    Drawing() { view(1); }
    void view(double scale, int ox = 0, int oy = 0) {
        Grafikli::SetCanvas(&surface);
        Grafikli::SetViewReal(true, 0, 0, surface.width() - 1, surface.height() - 1, scale, ox, oy);
        Grafikli::SetColor(7, {0, 0, 0, 100});
        Grafikli::SetLineCap(0);
    }
    void line(int x0, int y0, int x1, int y1) {
        Grafikli::MoveTo(x0, y0);
        Grafikli::LineTo(x1, y1);
        GrafBuff::FlushJoin();
    }
    int painted(const Surface& s) const {
        int count = 0;
        for (int y = 0; y < s.height(); ++y)
            for (int x = 0; x < s.width(); ++x)
                count += s.at(x, y) != white;
        return count;
    }
    // The painted pixels of a row or column as "3-7 9-9".
    QString row(int y) const {
        return runs(surface.width(), [&](int x) { return surface.at(x, y) != white; });
    }
    QString column(int x) const {
        return runs(surface.height(), [&](int y) { return surface.at(x, y) != white; });
    }

    Grafikli::Scope keep;
    Surface surface{40, 30};

private:
    template <class Set> static QString runs(int count, Set set) {
        QStringList out;
        for (int i = 0; i < count; ++i) {
            if (!set(i))
                continue;
            const int from = i;
            while (i + 1 < count && set(i + 1))
                ++i;
            out << QStringLiteral("%1-%2").arg(from).arg(i);
        }
        return out.join(u' ');
    }
};

TEST_F(Drawing, widthsCoverTheirRowsAndNoMore) {
    struct {
        int width;
        const char* rows;
    } const cases[] = {{1, "15-15"}, {2, "14-15"}, {3, "14-16"}, {5, "13-17"}, {6, "12-18"}, {8, "11-19"}};
    for (const auto& c : cases) {
        surface.setInk(white);
        surface.fillRect(0, 0, 40, 30);
        Grafikli::SetLineWidth(c.width);
        Grafikli::SetColor(7, {0, 0, 0, 100});
        line(10, 15, 20, 15);
        EXPECT_EQ(column(15), c.rows) << c.width;
        EXPECT_EQ(row(15), "10-20") << c.width;
    }
}

TEST_F(Drawing, wideSlantedLinesHaveNoHoles) {
    for (int width : {4, 5, 7, 12}) {
        for (int degrees = 0; degrees < 180; degrees += 7) {
            Surface one(60, 60);
            Grafikli::SetCanvas(&one);
            Grafikli::SetViewReal(true, 0, 0, 59, 59, 1, 0, 0);
            Grafikli::SetLineWidth(width);
            const double a = degrees * M_PI / 180;
            line(int(30 - 20 * std::cos(a)), int(30 - 20 * std::sin(a)), int(30 + 20 * std::cos(a)),
                 int(30 + 20 * std::sin(a)));
            for (int y = 1; y < 59; ++y)
                for (int x = 1; x < 59; ++x)
                    ASSERT_FALSE(one.at(x, y) == white && one.at(x - 1, y) != white && one.at(x + 1, y) != white &&
                                 one.at(x, y - 1) != white && one.at(x, y + 1) != white)
                        << "width " << width << " at " << degrees << " degrees, pixel " << x << "," << y;
        }
    }
}

TEST_F(Drawing, roundCapsReachBeyondOpenEndsAndFlatOnesDoNot) {
    Grafikli::SetLineWidth(8);
    line(10, 15, 25, 15);
    EXPECT_EQ(row(15), "10-25");
    Grafikli::SetLineCap(1);
    line(10, 15, 25, 15);
    EXPECT_EQ(row(15), "7-28");
}

TEST_F(Drawing, highlightedTwiceThePictureIsAsBefore) {
    Grafikli::SetLineWidth(3);
    line(2, 2, 30, 25);
    const QImage before = surface.image().copy();
    Grafikli::SetPenMode(2);
    for (int width : {1, 3, 8}) {
        Grafikli::SetLineWidth(width);
        line(0, 28, 39, 1);
        line(5, 5, 5, 25);
        EXPECT_NE(surface.image(), before);
        line(39, 1, 0, 28); // backwards
        line(5, 25, 5, 5);
        EXPECT_EQ(surface.image(), before) << width;
    }
}

TEST_F(Drawing, linesAreCutAtTheViewHoweverFarTheyReach) {
    line(-1000000, 10, 1000000, 10);
    EXPECT_EQ(row(10), "0-39");
    line(-5, 20, -1, 25); // wholly outside
    EXPECT_EQ(column(0), "10-10");

    Grafikli::SetView(false, 0, 0, 39, 29, 1, 0, 0); // and without clipping
    line(5, -2000000000, 5, 2000000000);
    EXPECT_EQ(column(5), "0-29");
    line(-2000000000, -2000000000, 2000000000, 2000000000);
    EXPECT_NE(surface.at(12, 12), white);
}

TEST_F(Drawing, placesRoundToPixels) {
    Grafikli::SetViewReal(true, 0, 0, 39, 29, 2.6, 100, 50);
    qint32 x = 126, y = 63;
    Grafikli::WorldToPixel(x, y);
    EXPECT_EQ(x, 10);
    EXPECT_EQ(y, 5);
}

TEST_F(Drawing, widthsAreThinnedAtCoarseScales) {
    auto& exact = RivData::DrawOptions().widthsByMm;
    const bool kept = std::exchange(exact, false);
    auto width = [](int scale, int pixels) {
        Grafikli::SetView(true, 0, 0, 39, 29, scale, 0, 0);
        Grafikli::SetLineWidth(pixels);
        return Grafikli::state().lineWidth;
    };
    EXPECT_EQ(width(7, 5), 3);
    EXPECT_EQ(width(10, 5), 1);
    EXPECT_EQ(width(1, 0), 1);
    EXPECT_EQ(width(1, 1001), 1);
    exact = true;
    EXPECT_EQ(width(10, 5), 5);
    exact = kept;
}

TEST(Colours, percentagesAndNumbers) {
    EXPECT_EQ(Grafikli::CmykToRgb({0, 0, 0, 0}), white);
    EXPECT_EQ(Grafikli::CmykToRgb({0, 0, 0, 100}), black);
    EXPECT_EQ(Grafikli::CmykToRgb({100, 0, 0, 0}), blue);
    EXPECT_EQ(Grafikli::CmykToRgb({50, 0, 0, 0}), qRgb(125, 255, 255));
    EXPECT_EQ(Grafikli::CmykToRgb({100, 0, 0, 10}), qRgb(0, 229, 229));
    EXPECT_EQ(Grafikli::CmykToRgb({-10, -10, -10, 100}), black);
    EXPECT_EQ(Grafikli::ColorNumberToRgb(3), red);
    EXPECT_EQ(Grafikli::ColorNumberToRgb(8), qRgb(128, 128, 128));
    EXPECT_EQ(Grafikli::ColorNumberToRgb(-1), qRgb(128, 128, 128));
}

TEST_F(Drawing, discsAreWholeOrNotThere) {
    Grafikli::DrawDisc(20, 15, 7);
    EXPECT_EQ(row(15), "17-23");
    EXPECT_EQ(column(20), "12-18");
    const int before = painted(surface);
    Grafikli::DrawDisc(2, 2, 7);
    EXPECT_EQ(painted(surface), before);
    Grafikli::DrawQuad(true, {QPointF(5, 5), QPointF(9, 5), QPointF(9, 5), QPointF(5, 5)}); // no height
    EXPECT_EQ(painted(surface), before);
}

// What two areas share belongs to one of them, and nothing stays white between them.
TEST_F(Drawing, neighboursMeetWithoutGapOrOverlap) {
    std::mt19937 random(5);
    for (bool smooth : {false, true}) {
        for (int round = 0; round < 40; ++round) {
            Surface one(40, 30);
            Grafikli::SetCanvas(&one);
            Grafikli::SetViewReal(true, 0, 0, 39, 29, 7.3, 0, 0);
            Grafikli::SetSmooth(smooth);
            std::vector<QPointF> border{{140, -50}};
            for (int y = 0; y <= 220; y += 9)
                border.emplace_back(100 + int(random() % 80), y);
            border.emplace_back(140, 260);
            Grafikli::Rings west{{{-50, -50}}}, east{{{400, -50}}};
            west[0].insert(west[0].end(), border.begin(), border.end());
            west[0].emplace_back(-50, 260);
            east[0].insert(east[0].end(), border.begin(), border.end());
            east[0].emplace_back(400, 260);
            std::reverse(east[0].begin(), east[0].end()); // the neighbour runs the other way round
            Grafikli::SetColor(3, {0, 100, 100, 0});
            Grafikli::FillPolygon(west);
            const int first = painted(one);
            Grafikli::SetColor(6, {100, 0, 0, 0});
            Grafikli::FillPolygon(east);
            ASSERT_EQ(painted(one), 40 * 30);
            int reds = 0;
            for (int y = 0; y < 30; ++y)
                for (int x = 0; x < 40; ++x)
                    reds += one.at(x, y) == red;
            ASSERT_EQ(reds, first);
        }
    }
}

TEST_F(Drawing, holesStayOpenAndPatternsKeepTheirPhase) {
    const Grafikli::Rings ring{{{5, 5}, {30, 5}, {30, 25}, {5, 25}}, {{10, 10}, {20, 10}, {20, 20}, {10, 20}}};
    Grafikli::FillPolygon(ring);
    EXPECT_EQ(row(15), "5-9 20-29");
    EXPECT_EQ(row(5), "5-29");
    EXPECT_EQ(row(25), "");

    Surface other(40, 30);
    Grafikli::SetCanvas(&other);
    Grafikli::state().cmyk = false;
    Grafikli::SetColorPair(3, 0);
    Grafikli::FillRows rows{};
    rows[2] = 0x11;
    Grafikli::FillPolygon({{{3, 0}, {20, 0}, {20, 29}, {3, 29}}}, rows);
    QString found;
    for (int x = 0; x < 40; ++x)
        if (other.at(x, 10) == red)
            found += QString::number(x) + u' ';
    EXPECT_EQ(found, "4 8 12 16 20 "); // the last pixel of a patterned row is painted
    EXPECT_EQ(other.at(4, 11), white);
}

TEST_F(Drawing, driversGetMapUnitsUnclipped) {
    Recorder recorder;
    recorder.pens = true;
    {
        const Grafikli::Scope scope;
        Grafikli::SetDriver(&recorder);
        Grafikli::SetColor(3, {1, 2, 3, -10});
        Grafikli::MoveToReal(-5000.25, 3);
        Grafikli::LineTo(7, 8);
        Grafikli::DrawCircle(true, 1, 2, 3);
        Grafikli::FillPolygon({{{0, 0}, {1, 0}, {1, 1}}, {{2, 2}}});
    }
    EXPECT_EQ(recorder.all(), "C 1 2 3 -10,M -5000.25 3,L 7 8,O 1 1 2 3,P 0 0 0,P 1 1 0,P 1 1 1,P 2 2 2,P 3 0 0");
    EXPECT_EQ(painted(surface), 0);
    line(1, 1, 5, 1); // the bitmap is the target again, in its own pen
    EXPECT_EQ(surface.at(3, 1), black);
}

TEST_F(Drawing, everythingIsPutBackAfterAnError) {
    Grafikli::SetLineWidth(4);
    Grafikli::SetColor(3, {0, 100, 100, 0});
    try {
        const Grafikli::Scope scope;
        Surface other(5, 5);
        Grafikli::SetCanvas(&other);
        Grafikli::SetView(false, 1, 1, 2, 2, 9, 9, 9);
        Grafikli::SetSmooth(true);
        Grafikli::SetColorNumber(5);
        Grafikli::SetPenMode(2);
        Grafikli::LineTo(3, 3);
        throw std::runtime_error("stopped");
    } catch (const std::exception&) {
    }
    EXPECT_EQ(Grafikli::GetPenMode(), 1);
    EXPECT_EQ(Grafikli::state().view.px1, 39);
    line(10, 10, 20, 10);
    EXPECT_EQ(surface.at(15, 10), red);
    EXPECT_EQ(column(15), "8-11");
}

TEST_F(Drawing, smoothLinesStayCrispWhenTheyAreLevel) {
    Grafikli::SetSmooth(true);
    Grafikli::SetLineWidth(1);
    line(5, 10, 30, 10);
    EXPECT_EQ(column(20), "10-10");
    EXPECT_EQ(surface.at(20, 10), black);
    line(5, 12, 30, 27);
    bool grey = false;
    for (int x = 8; x < 28; ++x)
        for (int y = 12; y < 28; ++y)
            grey = grey || (surface.at(x, y) != white && surface.at(x, y) != black);
    EXPECT_TRUE(grey);
    // A frame that falls between the pixels has four sharp sides and closed corners.
    Surface page(40, 30);
    Grafikli::SetCanvas(&page);
    Grafikli::SetViewReal(true, 0, 0, 39, 29, 10, 0, 0);
    Grafikli::SetSmooth(true);
    Grafikli::MoveTo(54, 53);
    for (const Node corner : {Node{154, 53}, {254, 53}, {254, 153}, {54, 153}, {54, 53}})
        Grafikli::LineTo(corner.x, corner.y);
    GrafBuff::FlushJoin();
    EXPECT_EQ(painted(page), 2 * 21 + 2 * 9);
    for (int x = 5; x <= 25; ++x)
        EXPECT_LT(qGray(page.at(x, 5)), 70) << x; // corners are round
    Grafikli::SetCanvas(&surface);
    Grafikli::SetViewReal(true, 0, 0, 39, 29, 1, 0, 0);
    Grafikli::SetPenMode(0); // erasing leaves no grey beside the line
    line(5, 12, 30, 27);
    line(5, 10, 30, 10);
    EXPECT_EQ(painted(surface), 0);
}

TEST_F(Drawing, textsStandOnTheirBaseLine) {
    Surface page(200, 60);
    Grafikli::SetCanvas(&page);
    Grafikli::SetViewReal(true, 0, 0, 199, 59, 1, 0, 0);
    Grafikli::SetColor(7, {0, 0, 0, 100});
    TextRun run;
    run.text = QStringLiteral("HÅÄÖ");
    run.fontName = QStringLiteral("Arial");
    run.heightMm = 20 * RivData::UnitMm();
    run.baseLeft = {10, 40};
    run.baseRight = {100, 40};
    Grafikli::TextOut(run);
    int top = 60, bottom = 0;
    for (int y = 0; y < 60; ++y)
        for (int x = 10; x < 28; ++x) // the H
            if (page.at(x, y) != white)
                top = std::min(top, y), bottom = std::max(bottom, y);
    EXPECT_NEAR(bottom, 40, 1);
    EXPECT_NEAR(bottom - top, 19, 1.5); // a capital is as high as the text's height
    const int before = painted(page);
    run.baseLeft = {-200, 40}; // nothing of it is seen
    run.baseRight = {-110, 40};
    Grafikli::TextOut(run);
    EXPECT_EQ(painted(page), before);
}

TEST_F(Drawing, aSymbolLettersOutlineIsWhereTheLetterIs) {
    GlyphRun run;
    run.code = U'B';
    run.fontName = QStringLiteral("Arial");
    run.baseStart = {50, 70};
    run.baseEnd = {90, 50};
    run.centre = {70, 40};
    run.height = 60;
    Surface letter(120, 100), outline(120, 100);
    for (Surface* page : {&letter, &outline}) {
        Grafikli::SetCanvas(page);
        Grafikli::SetViewReal(true, 0, 0, 119, 99, 1, 0, 0);
        Grafikli::SetColor(7, {0, 0, 0, 100});
        page == &letter ? Grafikli::GlyphOut(run) : Grafikli::FillFigure(Grafikli::GlyphOutline(run));
    }
    int different = 0;
    for (int y = 0; y < 100; ++y)
        for (int x = 0; x < 120; ++x)
            different += letter.at(x, y) != outline.at(x, y);
    EXPECT_GT(painted(letter), 500);
    EXPECT_LT(different, painted(letter) / 5); // edges
}

// What a window or a strip shows is what the whole picture has there.
TEST_F(Drawing, lettersAreCutAtTheEdgeOfTheView) {
    RivData::map().unitMm = 1;
    Surface whole(120, 40), part(120, 40);
    const auto draw = [&](Surface& target, int from, bool smooth) {
        Grafikli::SetCanvas(&target);
        Grafikli::SetViewReal(true, from, 0, 119, 39, 1, 0, 0);
        Grafikli::SetSmooth(smooth);
        target.setInk(0xffffffffu);
        target.fillRect(0, 0, target.width(), target.height());
        TextRun name;
        name.text = "Ekbacken";
        name.fontName = "Arial";
        name.heightMm = 14;
        name.topLeft = {5, 6};
        name.baseLeft = {5, 20};
        name.baseRight = {90, 20};
        name.outlineMm = 2;
        Grafikli::SetColor(1, {0, 0, 0, 20});
        Grafikli::TextOutline(name);
        Grafikli::SetColor(7, {0, 0, 0, 100});
        Grafikli::TextOut(name);
        Grafikli::GlyphOut({.code = U'W',
                            .fontName = "Arial",
                            .baseStart = {35, 38},
                            .baseEnd = {45, 38},
                            .centre = {40, 30},
                            .height = 16});
        GrafBuff::FlushJoin();
    };
    for (const bool smooth : {false, true}) {
        draw(whole, 0, smooth);
        draw(part, 40, smooth);
        int different = 0, seen = 0;
        for (int y = 0; y < 40; ++y)
            for (int x = 0; x < 120; ++x) {
                different += part.at(x, y) != (x < 40 ? white : whole.at(x, y));
                seen += x >= 40 && whole.at(x, y) != white;
            }
        EXPECT_GT(seen, 300) << smooth;
        EXPECT_EQ(different, 0) << smooth;
    }
}

TEST_F(Drawing, anInkThatIsNotSetCountsAsNone) {
    EXPECT_EQ(Grafikli::CmykToRgb({100, -1, -1, -1}), Grafikli::CmykToRgb({100, 0, 0, 0}));
    EXPECT_EQ(Grafikli::CmykToRgb({-10, 50, -1, 30}), Grafikli::CmykToRgb({0, 50, 0, 30}));
}

TEST_F(Drawing, aMissingFontIsSaidOnceAndReplaced) {
    QStringList said;
    installMessages(
        std::make_unique<UnattendedMessages>([&](UnattendedMessages::Kind, const QString& text) { said << text; }));
    Grafikli::TakeMissing();
    EXPECT_FALSE(DrawFonts::outline({"Ingen sådan"}, "abc", 20).isEmpty());
    DrawFonts::outline({"Ingen sådan"}, "def", 20);
    EXPECT_EQ(said, QStringList{"Typsnittet Ingen sådan saknas."});
    installMessages(std::make_unique<UnattendedMessages>());
    EXPECT_NEAR(DrawFonts::width({"Arial"}, "HH"), 2 * 0.722, 0.002);
}

} // namespace

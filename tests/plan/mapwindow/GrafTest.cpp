#include "plan/mapedit/view/Graf.h"

#include <gtest/gtest.h>

namespace {

const Box sheet{0, 0, 24000, 19000};

Graf graf() {
    Graf graf;
    graf.setWindow({1000, 800}, 1);
    graf.FitRitarea(sheet, sheet);
    return graf;
}

TEST(Graf, theChosenRectangleKeepsWithinTheSheet) {
    Graf view = graf();
    view.FitRitarea({-500, 100, 1500, 30000}, sheet);
    EXPECT_EQ(view.rectangle(), (Box{0, 0, 2000, 19000}));
    view.FitRitarea({23000, 18000, 26000, 19500}, sheet);
    EXPECT_EQ(view.rectangle(), (Box{21000, 17500, 24000, 19000}));
}

TEST(Graf, theBaseDivisorStaysBelowTheMegapixels) {
    Graf view;
    view.setMegapixels(1);
    view.FitRitarea({0, 0, 2000, 2000}, {0, 0, 2000, 2000});
    EXPECT_EQ(view.baseDivisor(), 3); // a million pixels are one too many
    view.FitRitarea({0, 0, 1998, 2000}, {0, 0, 2000, 2000});
    EXPECT_EQ(view.baseDivisor(), 2);
}

TEST(Graf, zoomStepsGoThroughOneAndEnd) {
    Graf view = graf();
    view.ApplyZoom(4, {0, 0});
    QList<int> steps;
    for (const bool in : {true, true, false, false, false, false})
        steps << (view.ZoomStep(in), view.zoom());
    EXPECT_EQ(steps, (QList<int>{-2, -3, -2, 1, 2, 3}));
    while (view.ZoomStep(false))
        view.RedrawAtZoom();
    EXPECT_GE(view.unitsPerPixel(), view.FitZoom());
    int count = 0;
    for (; view.ZoomStep(true) && count < 100; ++count)
        view.RedrawAtZoom();
    EXPECT_LT(count, 20);
    view.setWindow({0, 0}, 1); // minimised
    EXPECT_EQ(view.window(), QSize(1000, 800));
}

TEST(Graf, aPlaceStaysWhereItIsWhenTheViewZooms) {
    Graf view = graf();
    view.ApplyZoom(8, {4000, 4000});
    const QPointF at(700, 100);
    const Node place = view.ScreenToMap(at);
    EXPECT_EQ(place, (Node{9600, 4800}));
    view.ZoomStep(true, at);
    EXPECT_EQ(view.WindowToScreen(place), at);
}

TEST(Graf, scrollingEndsAtTheEdgesAndAsksForAPictureBeforeTheOldOneDoes) {
    Graf view = graf();
    view.ApplyZoom(4, {0, 0});
    ASSERT_TRUE(view.pictureToDraw());
    EXPECT_FALSE(view.pictureToDraw());
    EXPECT_FALSE(view.ScrollWindow(-10, 0));
    int pictures = 0;
    while (view.ScrollWindow(20, 0)) {
        const auto next = view.pictureToDraw();
        pictures += next.has_value();
        static MapPicture::View last;
        if (next)
            last = *next;
        if (pictures) { // the window lies within it
            EXPECT_LE(last.origin.x, view.visible().x0);
            EXPECT_GE(last.origin.x + last.pixels.width() * last.unitsPerPixel, view.visible().x1);
        }
    }
    EXPECT_EQ(view.visible().x1, sheet.x1);
    EXPECT_GT(pictures, 3);
    EXPECT_LT(pictures, 40);
}

TEST(Graf, scalesAreRoundedAsPeopleSayThem) {
    const struct {
        double units;
        int scale;
    } cases[] = {{1, 3800}, {0.394, 1500}, {0.02, 76}, {0.1, 380}, {2.4, 9100}, {2.9, 10000}, {20, 80000}};
    for (const auto& [units, scale] : cases)
        EXPECT_EQ(Graf::RoundScale(units, 1, 96), scale) << units;
}

TEST(Graf, aFineScreenGetsAFinePicture) {
    Graf view = graf();
    view.setWindow({1000, 800}, 2);
    view.ApplyZoom(8, {0, 0});
    const auto picture = view.pictureToDraw();
    ASSERT_TRUE(picture);
    EXPECT_EQ(picture->unitsPerPixel, 4);
    EXPECT_GE(picture->pixels.width(), 2000);
}

} // namespace

// What is zoomed and placed by a form or by pointing.
#include "MapWindowFixture.h"
#include "maplib/draw/ToolScript.h"
#include "maplib/state/RivData.h"
#include "plan/mapwindow/dialogs/FrmZooma.h"
#include "plan/mapwindow/dialogs/Inpass.h"
#include "plan/mapwindow/raster/RasterBackground.h"
#include "tests/support/InWindow.h"

#include <QAbstractButton>
#include <QSpinBox>

namespace {

class Zoom : public MapWindow {
protected:
    static void press(QDialog& form, const char* button) { form.findChild<QAbstractButton*>(button)->click(); }
};

TEST_F(Zoom, theFormChoosesAPartOfTheSheet) {
    const Box sheet = window->sheetExtent();
    int divisor = 0;
    inWindow([&](QDialog& form) {
        divisor = form.findChild<QSpinBox*>("EditStorlek")->value();
        for (int i = 0; i < 9; ++i) // past the edge
            press(form, "ButtonPil4");
        form.accept();
    });
    EXPECT_TRUE(FrmZooma::ShowZoomDialog());
    const Box part = window->drawingArea();
    EXPECT_EQ(part.x1, sheet.x1);
    EXPECT_EQ(part.y0, sheet.y0);
    EXPECT_GT(part.x0, sheet.x0);
    EXPECT_EQ(window->unitsPerPixel(), divisor);

    inWindow([](QDialog& form) {
        press(form, "ButtonHelaPaSkarmen");
        form.accept();
    });
    EXPECT_TRUE(FrmZooma::ShowZoomDialog());
    EXPECT_EQ(window->drawingArea(), sheet);
    EXPECT_EQ(window->unitsPerPixel(), window->graf().FitZoom());
}

TEST_F(Zoom, aPartIsPointedOut) {
    const Box sheet = window->sheetExtent();
    ToolScript user(QStringLiteral("blå %1,%2; vit %1,%2; pek 0,0; blå %3,%4")
                        .arg(sheet.x1)
                        .arg(sheet.y1)
                        .arg(sheet.x1 - 100)
                        .arg(sheet.y1 - 100));
    Inpass::ZoomByPointing(user);
    const Box part = window->drawingArea();
    EXPECT_EQ(part.x1, sheet.x1);
    EXPECT_EQ(part.y1, sheet.y1);
    EXPECT_GT(part.x0, sheet.x0);

    ToolScript backs("blå 100,100; röd 100,100; grön 1,1; röd 1,1");
    Inpass::ZoomByPointing(backs);
    EXPECT_EQ(window->drawingArea(), sheet);
}

TEST_F(Zoom, twoPointsPlaceAPicture) {
    QImage(400, 400, QImage::Format_RGB32).save(home->filePath("Ekbacken/flyg.png"));
    window->showWholeInWindow();
    const double before = window->unitsPerPixel() * RivData::UnitGround();
    // 1000 units of the picture are 2000 of the map.
    ToolScript user("vit 8000,8000; vit 5000,5000; vit 10000,8000; vit 6000,5000");
    Inpass::FitRasterImage(user, "flyg.png");
    const auto placed = RasterBackground::placed(RasterBackground::current());
    ASSERT_TRUE(placed);
    EXPECT_DOUBLE_EQ(placed->pixelX, 2 * before);
    const Box seen = window->visible();
    const PointD corner = RivData::ToInternal({placed->west, placed->north});
    EXPECT_NEAR(corner.x, 8000 - 2 * (5000 - seen.x0), 1);
    EXPECT_NEAR(corner.y, 8000 - 2 * (5000 - seen.y0), 1);
}

} // namespace

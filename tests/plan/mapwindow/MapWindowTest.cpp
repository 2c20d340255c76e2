#include "MapWindowFixture.h"

namespace {

TEST_F(MapWindow, showsTheMapOfTheProperty) {
    const QImage picture = window->picture();
    if (const QString path = qEnvironmentVariable("PICTURES"); !path.isEmpty()) {
        window->grab().save(path + "/window.png");
        window->zoomStep(true);
        window->zoomStep(true);
        window->picture();
        window->grab().save(path + "/zoomed.png");
        window->zoomStep(true);
        window->zoomStep(true);
        window->picture();
        window->grab().save(path + "/closer.png");
    }
    int coloured = 0;
    for (int y = 0; y < picture.height(); ++y)
        for (int x = 0; x < picture.width(); ++x)
            coloured += picture.pixel(x, y) != 0xffffffffu;
    EXPECT_GT(coloured, picture.width() * picture.height() / 4);
    EXPECT_TRUE(window->windowTitle().contains("Ekbacken - 0101")) << window->windowTitle().toStdString();
}

} // namespace

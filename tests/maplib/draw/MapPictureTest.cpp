// The map drawn behind the caller, in strips.
#include "maplib/draw/MapPicture.h"
#include "maplib/draw/GrafBuff.h"
#include "maplib/draw/Grafikli.h"
#include "maplib/draw/Surface.h"
#include "maplib/draw/Uppritni.h"
#include "maplib/state/RivData.h"
#include "maplib/symbology/LagraMan.h"
#include "tests/maplib/store/AddObject.h"

#include <QCoreApplication>
#include <QElapsedTimer>
#include <QPainter>
#include <gtest/gtest.h>
#include <random>

namespace {

constexpr QSize size(300, 400);

class Picture : public testing::Test {
protected:
    void SetUp() override {
        TManerListor& set = *LagraMan::Set();
        TManerDef area(ObjectType::Area), line(ObjectType::Line), text(ObjectType::Text);
        area.Code = line.Code = text.Code = 1;
        area.Pen[0].Cmyk = {30, 0, 60, 0};
        line.Pen[0].Width = 2.5f;
        text.Height = 30;
        text.LetterOutline = true;
        text.Pen[1].Width = 3;
        TManerDef bordered = area;
        bordered.Code = 2;
        bordered.Border = true;
        bordered.Pen[2].Width = 1.5f;
        for (const TManerDef& definition : {area, bordered, line, text})
            set.add(definition);
        LagraMan::RebuildLevelTables(set);
        std::mt19937 random(4);
        const auto place = [&] { return Node{int(random() % 600), int(random() % 800)}; };
        for (int i = 0; i < 30; ++i) {
            addObject(1, Line({place(), place(), place()}));
            Area area;
            const Node first = place();
            area.rings.emplace_back(Nodes{first, place(), place(), first});
            addObject(1, std::move(area));
            const qint32 left = 20 * i, level = 27 * i; // its edges lie along the strips'
            Area square;
            square.rings.emplace_back(
                Nodes{{left, -60}, {left + 15, -60}, {left + 15, level}, {left, level}, {left, -60}});
            addObject(2, std::move(square));
            TextPlacement text;
            text.text = QStringLiteral("Hygge");
            text.start = text.end = text.anchor = place();
            addObject(ObjectType::Text, 1, {{}, {text}, {}});
        }
    }

    MapSession own;
    const SessionScope scope{own};
    const MapPicture::View view{size, 2, {0, 0}};
};

TEST_F(Picture, inStripsIsThePictureInOnePiece) {
    Surface surface(size.width(), size.height());
    const Grafikli::Scope keep;
    Grafikli::SetCanvas(&surface);
    Grafikli::SetViewReal(true, 0, 0, size.width() - 1, size.height() - 1, 2, 0, 0);
    Grafikli::SetSmooth(true);
    MapPicture::UseColourMode();
    Uppritni::DrawObjects(true, [] { return true; });
    GrafBuff::FlushJoin();
    MapPicture drawing;
    drawing.draw({MapLayer::current()}, view);
    const QImage strips = drawing.wait();
    ASSERT_EQ(strips.size(), size);
    int furthest = 0; // in shades of 255
    for (int y = 0; y < size.height(); ++y)
        for (int x = 0; x < size.width(); ++x) {
            const QRgb a = strips.pixel(x, y), b = surface.at(x, y);
            for (const int apart : {qRed(a) - qRed(b), qGreen(a) - qGreen(b), qBlue(a) - qBlue(b)})
                furthest = std::max(furthest, std::abs(apart));
        }
    EXPECT_LE(furthest, 2);
}

TEST_F(Picture, isOfTheMapAsItWasWhenItWasAskedFor) {
    MapPicture drawing;
    drawing.draw({MapLayer::current()}, view);
    const QImage before = drawing.wait();
    drawing.draw({MapLayer::current()}, view);
    mapStore().clear();
    EXPECT_EQ(drawing.wait(), before);
}

TEST_F(Picture, comesOnceAndOnlyTheLastOneAskedFor) {
    MapPicture drawing;
    std::vector<QSize> come;
    drawing.ready = [&](const QImage& picture, const MapPicture::View&, bool whole) {
        if (whole)
            come.push_back(picture.size());
    };
    for (const int side : {400, 300, 100})
        drawing.draw({MapLayer::current()}, {{side, side}, 2, {0, 0}});
    QElapsedTimer timer;
    timer.start();
    while (come.empty() && timer.elapsed() < 20000)
        QCoreApplication::processEvents();
    drawing.wait();
    QCoreApplication::processEvents();
    EXPECT_EQ(come, std::vector<QSize>{QSize(100, 100)});
    drawing.stop();
    EXPECT_TRUE(drawing.wait().isNull());
}

TEST_F(Picture, layersLieOnWhatIsUnderThem) {
    mapStore().clear();
    MapPicture drawing;
    drawing.draw({MapLayer::current()}, view, [](QPainter& painter, const MapPicture::View& view) {
        painter.fillRect(QRect({}, view.pixels), Qt::red);
    });
    const QImage picture = drawing.wait();
    EXPECT_EQ(picture.pixel(5, 5), qRgb(255, 0, 0));
}

} // namespace

#include "PassFixture.h"
#include "maplib/draw/ToolScript.h"
#include "maplib/store/MapSearch.h"
#include "maplib/symbology/LagraMan.h"
#include "plan/mapedit/edit/MapView.h"
#include "plan/mapedit/edit/NewAttributes.h"
#include "plan/mapedit/tools/AreaFill.h"
#include "plan/mapedit/tools/Pixelri.h"

#include <QImage>

namespace {

class AreaPictures : public PassTest {
protected:
    AreaPictures() {
        TManerDef boundary(ObjectType::Line);
        boundary.Code = 3;
        boundary.Name = QStringLiteral("Gräns");
        boundary.AreaBoundary = 1;
        LagraMan::Set()->add(boundary);
    }
    QString generated(const QString& map, const QString& script, int unitsPerPixel = 4, int code = 7) {
        load(map);
        MapSearch::setReach(unitsPerPixel);
        BoundaryPicture picture = Pixelri::PrepareBitmaps();
        ToolScript user(script.section(u';', 1));
        ToolScript first(script.section(u';', 0, 0));
        const Pixelri::Generated made = Pixelri::GenerateArea(user, picture, code, first.inputs.front().at);
        QStringList ring;
        for (const Node& node : made.ring)
            ring << QStringLiteral("%1,%2").arg(node.x).arg(node.y);
        return made.unwanted ? QStringLiteral("bort %1").arg(made.unwanted.ring) : ring.join(u' ');
    }
};

// Neighbours share every node of their boundary, wherever the lines meet.
TEST_F(AreaPictures, outlinesRunAlongTheNodesOfTheLines) {
    const char* lines = "linje 3 0,0 400,0 400,300 0,300 0,0\nlinje 3 200,0 213,150 200,300";
    EXPECT_EQ(generated(lines, "vit 100,100; blå 0,0; blå 0,0"), "0,0 200,0 213,150 200,300 0,300 0,0");
    EXPECT_EQ(generated(lines, "vit 300,100; blå 0,0; blå 0,0"), "200,0 400,0 400,300 200,300 213,150 200,0");
    EXPECT_EQ(generated(lines, "vit 300,100; blå 0,0; röd 0,0"), ""); // given up
    EXPECT_EQ(generated(lines, "vit 300,100"), "");
    EXPECT_EQ(generated(lines, "vit 900,100; blå 0,0; blå 0,0"), ""); // outside
    // Lines that cross without a node there, seen from near and far.
    const char* crossing = "linje 3 0,0 4000,0 4000,3000 0,3000 0,0\nlinje 3 2010,-200 1990,3200";
    for (const int unitsPerPixel : {30, 76}) {
        EXPECT_EQ(generated(crossing, "vit 1000,1000; blå 0,0; blå 0,0", unitsPerPixel),
                  "0,0 2009,0 1991,3000 0,3000 0,0");
        EXPECT_EQ(generated(crossing, "vit 3000,1000; blå 0,0; blå 0,0", unitsPerPixel),
                  "2009,0 4000,0 4000,3000 1991,3000 2009,0");
    }
}

TEST_F(AreaPictures, anAreaThatIsThereIsOfferedForRemoval) {
    const char* map = "linje 3 0,0 400,0 400,300 0,300 0,0\nyta 7 0,0 400,0 400,300 0,300 0,0";
    EXPECT_TRUE(generated(map, "vit 200,100; blå 0,0").startsWith("bort "))
        << generated(map, "vit 200,100; blå 0,0").toStdString();
    // A closed line inside it bounds a hole.
    EXPECT_EQ(
        generated(QString(map) + "\nlinje 3 100,100 200,100 200,200 100,200 100,100", "vit 150,150; blå 0,0; blå 0,0"),
        "100,100 200,100 200,200 100,200 100,100");
}

TEST_F(AreaPictures, anOpenEndIsMended) {
    const char* lines = "linje 3 0,0 400,0 400,300 0,300 0,0\nlinje 3 200,0 200,250";
    // The outline runs into the loose end; going on leads round it, from wherever it began.
    const QString whole = "0,0 200,0 400,0 400,300 0,300 0,0";
    EXPECT_EQ(generated(lines, "vit 100,100; blå 0,0; blå 0,0; blå 0,0"), whole);
    EXPECT_EQ(generated(lines, "vit 300,100; blå 0,0; blå 0,0; blå 0,0"), "200,0 400,0 400,300 0,300 0,0 200,0");
    EXPECT_EQ(generated("linje 3 200,0 200,250", "vit 300,100; blå 0,0; blå 0,0; blå 0,0; blå 0,0"), "");
    EXPECT_EQ(generated(lines, "vit 100,100; blå 0,0; grön 0,0; grön 200,240; grön 200,300"), "");
    EXPECT_TRUE(text().contains("linje 3 200,0 200,300")) << text().toStdString();
}

TEST_F(AreaPictures, aRegionIsFilledRoundItsIslands) {
    BoundaryPicture picture({0, 0, 99, 79}, 1);
    picture.draw({{10, 10}, {90, 10}, {90, 70}, {10, 70}, {10, 10}});
    picture.draw({{30, 30}, {50, 30}, {50, 50}, {30, 50}, {30, 30}});
    const auto pixels = [](const AreaFill& fill) {
        int count = 0;
        for (const PixelRow& row : fill.rows)
            count += row.x1 - row.x0 + 1;
        return count;
    };
    const AreaFill fill = fillArea(picture, {20, 20}, true);
    EXPECT_TRUE(fill.whole());
    EXPECT_EQ(pixels(fill), 79 * 59 - 21 * 21);
    EXPECT_EQ(pixels(fillArea(picture, {40, 40}, true)), 19 * 19);
    EXPECT_EQ(fillArea(picture, {10, 20}, true).error, QStringLiteral("Cursorn på en gräns."));
    EXPECT_EQ(fillArea(picture, {5, 20}, true).error, QStringLiteral("Hål till vänster i ytan"));
    picture.erase({60, 10});
    EXPECT_TRUE(fillArea(picture, {20, 20}, true).leak);
    EXPECT_TRUE(fillArea(picture, {20, 20}, true, [] { return true; }).stopped);
}

// Rows of a narrow region that end on slanting lines close it.
TEST_F(AreaPictures, aWedgeIsClosed) {
    BoundaryPicture picture({0, 0, 199, 99}, 1);
    picture.draw({{10, 50}, {190, 20}, {190, 80}, {10, 50}});
    EXPECT_TRUE(fillArea(picture, {150, 50}, true).whole());
    picture.draw({{100, 90}, {20, 95}, {20, 80}, {100, 90}});
    EXPECT_TRUE(fillArea(picture, {30, 88}, true).whole());
}

TEST_F(AreaPictures, aRegionThatBeginsAtThePicturesEdgeIsOpen) {
    BoundaryPicture picture({0, 0, 99, 79}, 1);
    picture.draw({{10, 0}, {10, 10}, {90, 10}, {90, 0}});
    EXPECT_TRUE(fillArea(picture, {20, 0}, true).leak);
    picture.draw({{10, 79}, {10, 70}, {90, 70}, {90, 79}});
    EXPECT_TRUE(fillArea(picture, {20, 79}, true).leak);
}

class Window : public MapView {
public:
    Window() { installMapView(this); }
    ~Window() override { installMapView(nullptr); }
    Box visible() const override { return {0, 0, 400, 300}; }
    double unitsPerPixel() const override { return 1; }
    void centre(Node, double) override {}
    void redraw() override {}
    void refresh(const Box&) override {}
    void setPointerMode(PointerMode) override {}
    bool run(const QString&, int) override { return false; }
    void paintOver(const QImage& picture, const Box& part) override {
        painted = picture;
        place = part;
    }
    QImage painted;
    Box place;
};

TEST_F(AreaPictures, areasRoundPointsArePainted) {
    TManerDef forest(ObjectType::Area);
    forest.Code = 7;
    forest.Name = QStringLiteral("Skog");
    forest.Pen[0].Color = 2;
    forest.Pen[0].Cmyk = {0, 100, 100, 0};
    LagraMan::Set()->add(forest);
    RivData::DrawOptions().colourMode = 0;
    load("linje 3 50,50 150,50 150,150 50,150 50,50\npunkt 7 100,100\npunkt 7 50,100");
    MapSearch::setReach(1);
    Window window;
    messages.input("-1");
    Pixelri::FillAllAreas();
    EXPECT_TRUE(messages.said().last().contains("1 ytor gick ej att rita upp."))
        << messages.said().join('\n').toStdString();
    EXPECT_EQ(window.painted.size(), QSize(99, 99));
    EXPECT_EQ(window.place, (Box{51, 51, 150, 150}));
    const QColor colour = window.painted.pixelColor(50, 50);
    EXPECT_TRUE(colour.red() > 200 && colour.green() < 80) << colour.name().toStdString();

    window.painted = {};
    ToolScript one(QStringLiteral("vit 90,100; blå 100,100")); // the point that was pointed at
    EXPECT_TRUE(Pixelri::FillAreas(one));
    EXPECT_EQ(window.painted.size(), QSize(99, 99));
    ToolScript none(QStringLiteral("vit 90,100; röd 100,100"));
    window.painted = {};
    Pixelri::FillAreas(none);
    EXPECT_TRUE(window.painted.isNull());
}

class Keys : public NewAttributes {
public:
    Keys() { newAttributes = this; }
    ~Keys() override { newAttributes = nullptr; }
    bool prepare() override { return ready; }
    void step(bool up) override { number += up ? 1 : -1; }
    bool numberAgreed() override { return true; }
    void mapWentBack() override {}
    QByteArray data() const override { return "A" + QByteArray::number(number); }
    QString counter() const override { return QString::number(number); }
    bool ready = true;
    int number = 17;
};

TEST_F(AreaPictures, areasAreMadeWithTheirCodes) {
    Keys keys;
    const char* lines = "linje 3 0,0 400,0 400,300 0,300 0,0";
    EXPECT_TRUE(after(lines, "skala 4; kör ytor 10 0; blå 100,100; blå 0,0; blå 0,0").contains("yta 17 0,0"))
        << said.join('\n').toStdString();
    after(lines, "kör ytor 10 0; röd 1,1; röd 1,1; vit 1,1");
    EXPECT_EQ(keys.number, 18);
    EXPECT_TRUE(said.contains("Minska kod | Öka kod | Flytta kod | Skapa"));
    after(lines, "kör ytor 10 0; grön 1,1");
    EXPECT_TRUE(said.contains("status: Utritade nycklar saknas"));
    keys.ready = false;
    EXPECT_EQ(after(lines, "kör ytor 10 0"), QString(lines));
}

TEST_F(AreaPictures, pointsGetAnotherCode) {
    const char* map = "punkt 3 10,20\npunkt 4 500,20";
    EXPECT_EQ(after(map, "kör punkter 1 9; blå 12,20; blå 12,20"), "punkt 4 500,20\npunkt 9 10,20");
    EXPECT_EQ(after(map, "kör punkter 1 9; blå 12,20; vit 490,20; blå 490,20"), "punkt 3 10,20\npunkt 9 500,20");
    EXPECT_EQ(after(map, "kör punkter 1 9; blå 12,20; röd 12,20"), QString(map));
}

} // namespace

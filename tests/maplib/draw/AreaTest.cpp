#include "Recorder.h"
#include "maplib/draw/Grafikli.h"
#include "maplib/draw/RitaPunk.h"
#include "maplib/draw/RitaYta.h"
#include "maplib/draw/Surface.h"
#include "maplib/state/RivData.h"
#include "maplib/symbology/LagraMan.h"
#include "tests/maplib/store/AddObject.h"

#include <gtest/gtest.h>

namespace {

Area areaOf(std::initializer_list<Nodes> rings) {
    Area area;
    for (Nodes nodes : rings) {
        nodes.push_back(nodes.front());
        area.rings.emplace_back(std::move(nodes));
    }
    return area;
}

class Symbols : public testing::Test {
protected:
    Symbols() {
        RivData::map().unitMm = 1;
        Grafikli::SetDriver(&recorder);
    }
    void onBitmap() {
        Grafikli::SetDriver(nullptr);
        Grafikli::SetCanvas(&surface);
        Grafikli::SetViewReal(true, 0, 0, 59, 39, 1, 0, 0);
    }
    int painted() const {
        int count = 0;
        for (int y = 0; y < 40; ++y)
            for (int x = 0; x < 60; ++x)
                count += surface.at(x, y) != 0xffffffffu;
        return count;
    }

    MapSession own;
    SessionScope current{own};
    Grafikli::Scope keep;
    Recorder recorder;
    Surface surface{60, 40};
};

using Areas = Symbols;
using Points = Symbols;

TEST_F(Areas, hatchesLieOnMultiplesOfTheirSpacing) {
    TManerDef style(ObjectType::Area);
    style.HatchLines = true;
    style.HatchCount = 1;
    style.HatchMask = {1};
    style.HatchSpacing = 4;
    const Area area = areaOf({{{1, 1}, {11, 1}, {11, 14}, {1, 14}}, {{3, 3}, {5, 3}, {5, 9}, {3, 9}}});
    auto hatch = [&](int kind) {
        recorder.lines.clear();
        style.HatchKind = quint8(kind);
        RitaYta::SetAreaStyle(style, 0);
        RitaYta::DrawArea(area);
        return recorder.all();
    };
    EXPECT_EQ(hatch(0), "M 1 4,L 3 4,M 5 4,L 11 4,M 1 8,L 3 8,M 5 8,L 11 8,M 1 12,L 11 12");
    EXPECT_EQ(hatch(1), "M 4 1,L 4 3,M 4 9,L 4 14,M 8 1,L 8 14");
    hatch(5);
    ASSERT_FALSE(recorder.lines.isEmpty());
    for (qsizetype i = 0; i + 1 < recorder.lines.size(); i += 2) { // both diagonals, four apart
        const QStringList a = recorder.lines[i].split(u' '), b = recorder.lines[i + 1].split(u' ');
        const double dx = b[1].toDouble() - a[1].toDouble(), dy = b[2].toDouble() - a[2].toDouble();
        EXPECT_NEAR(std::abs(dx), std::abs(dy), 1e-4);
        const double across = (a[1].toDouble() - a[2].toDouble() * dx / dy) * M_SQRT1_2 / 4;
        EXPECT_NEAR(across, std::nearbyint(across), 1e-4);
    }
    for (float bad : {0.0f, -1.0f}) {
        style.HatchSpacing = bad;
        EXPECT_EQ(hatch(0), "");
    }
    style.HatchSpacing = 4; // dots: two of three in a row run together
    style.HatchDots = true;
    style.HatchCount = 3;
    style.HatchMask = {6, 0, 0};
    EXPECT_EQ(hatch(0), "M 4 12,L 8 12");
}

TEST_F(Areas, partsComeOneByOneOrTogether) {
    onBitmap();
    TManerDef style(ObjectType::Area);
    style.Border = true;
    style.Pen[0].Cmyk = {0, 100, 100, 0};
    style.Pen[2].Cmyk = {0, 0, 0, 100};
    addObject(5, areaOf({{{5, 5}, {30, 5}, {30, 25}, {5, 25}}, {{10, 10}, {20, 10}, {20, 20}, {10, 20}}}));
    RitaYta::SetAreaStyle(style, 0);
    RitaYta::DrawAreaCode(5, 0, false);
    EXPECT_EQ(painted(), 25 * 20 - 10 * 10);
    EXPECT_EQ(surface.at(5, 5), 0xffff0000u);
    RitaYta::SetAreaStyle(style, 2);
    RitaYta::DrawAreaCode(5, 2, false);
    EXPECT_EQ(surface.at(5, 5), 0xff000000u);
    EXPECT_EQ(surface.at(7, 7), 0xffff0000u);
}

TEST_F(Areas, surfaceByRows) {
    const Area area = areaOf({{{0, 0}, {100, 0}, {100, 50}, {0, 50}}, {{10, 10}, {20, 10}, {20, 20}, {10, 20}}});
    EXPECT_EQ(RitaYta::AreaByScanlines(area), 100 * 50 - 10 * 10);
    // A hundred million rows are not walked.
    EXPECT_DOUBLE_EQ(RitaYta::AreaByScanlines(areaOf({{{0, 0}, {1000, 0}, {1000, 100000000}, {0, 100000000}}})), 1e11);
}

TEST_F(Points, drawingsAreScaledTurnedAndFilled) {
    TManerDef style(ObjectType::Point);
    style.PointSize = 2;
    // Units of 0.05 mm at size 2: ten to a map unit. A line, a dot, a fill with a hole that nobody closed.
    style.PointDrawing[0] = {{1100, 0}, {-100, 50}, {3020, 0}, {4000, 0}, {100, 0}, {100, 100}, {5010, 10}, {20, 10}};
    PointObject point;
    point.at = {10, 10};
    auto draw = [&](Node towards) {
        recorder.lines.clear();
        point.towards = towards;
        RitaPunk::SetPointStyle(style, -1);
        RitaPunk::SetDirection(point);
        RitaPunk::DrawPointSymbol(PointD(point.at));
        return recorder.all();
    };
    const QString plain = "M 20 10,L 0 15,D 12 10,P 0 10 10,P 1 20 10,P 1 20 20,P 2 11 11,P 1 12 11,P 3 0 0";
    EXPECT_EQ(draw({}), plain);
    EXPECT_EQ(draw({50, 10}), plain);
    EXPECT_EQ(draw(point.at), plain); // no direction at all
    EXPECT_EQ(draw({10, 99}), "M 10 20,L 5 0,D 10 12,P 0 10 10,P 1 10 20,P 1 0 20,P 2 9 11,P 1 9 12,P 3 0 0");
}

TEST_F(Points, drawingLeavesTheStoreAlone) {
    onBitmap();
    TManerDef style(ObjectType::Point);
    style.PointDrawing[0] = {{4000, 0}, {100, 0}, {100, 100}, {0, 100}};
    addObject(3, PointObject{{20, 20}, {20, 20}, {}});
    const quint64 revision = mapStore().revision();
    RitaPunk::SetPointStyle(style, 0);
    RitaPunk::DrawPointCode(3, 0, false);
    EXPECT_EQ(painted(), 25);
    EXPECT_EQ(mapStore().revision(), revision);

    Grafikli::SetPenMode(2); // highlighted: the outline alone, and nothing left after the second time
    RitaPunk::DrawPointCode(3, 0, false);
    RitaPunk::DrawPointCode(3, 0, false);
    EXPECT_EQ(painted(), 25);
}

} // namespace

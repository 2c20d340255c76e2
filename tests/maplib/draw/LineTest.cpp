#include "Recorder.h"
#include "maplib/draw/Grafikli.h"
#include "maplib/draw/RitaLinj.h"
#include "maplib/draw/StreckAn.h"
#include "maplib/draw/Surface.h"
#include "maplib/state/RivData.h"

#include <gtest/gtest.h>

namespace {

// A map with one millimetre a map unit, and everything that is drawn written down.
class Lines : public testing::Test {
protected:
    Lines() {
        RivData::map().unitMm = 1;
        Grafikli::SetDriver(&recorder);
        for (TManerPen& pen : style.Pen)
            pen.Cap = 1;
    }
    QString strokes(const Nodes& nodes) {
        draw(nodes);
        return recorder.strokesAlongX();
    }
    // Where dots lie along x.
    QString dots(const Nodes& nodes) {
        draw(nodes);
        QStringList out;
        for (const QString& line : recorder.lines)
            if (line[0] == u'D')
                out << line.section(u' ', 1);
        return out.join(u',');
    }
    void draw(const Nodes& nodes) {
        recorder.lines.clear();
        RitaLinj::SetLineStyle(style, 0);
        RitaLinj::DrawLine(Line(nodes));
    }
    void dashes(float dash, float gap) {
        style.LineKind = 1;
        style.DashLength = dash;
        style.GapLength = gap;
    }

    MapSession own;
    SessionScope current{own};
    Grafikli::Scope keep;
    Recorder recorder;
    TManerDef style{ObjectType::Line};
};

TEST_F(Lines, dashesRunOnAcrossNodes) {
    dashes(4, 2);
    EXPECT_EQ(strokes({{0, 0}, {15, 0}}), "0-4 6-10 12-15");
    EXPECT_EQ(RitaLinj::state().pattern.remaining, 1);
    EXPECT_EQ(strokes({{0, 0}, {8, 0}, {15, 0}}), "0-4 6-8 8-10 12-15");
    EXPECT_EQ(strokes({{0, 0}, {5, 0}, {15, 0}}), "0-4 6-10 12-15"); // a node in a gap
    for (int i = 0; i < 3; ++i)
        style.Pen[size_t(i)].Cap = 0; // flat ends look after corners, on a straight line without a trace
    EXPECT_EQ(strokes({{0, 0}, {8, 0}, {15, 0}}), "0-4 6-8 8-10 12-15");

    style.LineKind = 2;
    style.Dash2Length = style.Gap2Length = 1;
    EXPECT_EQ(strokes({{0, 0}, {16, 0}}), "0-4 6-7 8-12 14-15");
}

TEST_F(Lines, markersStartDashesAndLiftThePen) {
    dashes(4, 2);
    EXPECT_EQ(strokes({{0, 0}, {5, 0}, {3, Node::dashMarker}, {20, 0}}), "0-4 5-8 10-14 16-20");
    EXPECT_EQ(strokes({{0, 0}, {3, 0}, {0, Node::gapMarker}, {11, 0}, {0, Node::gapMarker}, {20, 0}}),
              "0-3 12-16 18-20");
}

TEST_F(Lines, patternsThatCannotMoveOnAreSolid) {
    for (float bad : {0.0f, -3.0f, std::numeric_limits<float>::quiet_NaN()}) {
        dashes(bad, bad);
        EXPECT_EQ(strokes({{0, 0}, {15, 0}}), "0-15") << bad;
        style.LineKind = 3;
        style.SymbLinTy = 0;
        style.SymbolSpacing = style.GroupStep = bad;
        style.GroupCount = 3;
        EXPECT_EQ(strokes({{0, 0}, {15, 0}}), "0-15") << bad;
    }
    dashes(4, 2); // a line that nobody could have drawn
    EXPECT_EQ(strokes({{0, 0}, {1000000000, 0}}), "0-1e+09");
}

TEST_F(Lines, symbolsStandInGroups) {
    style.LineKind = 3;
    style.SymbLinTy = 3;
    style.SymbolShape = 0;
    style.SymbolSpacing = 10;
    style.GroupCount = 3;
    style.GroupStep = 2;
    style.StartPercent = 50;
    EXPECT_EQ(dots({{0, 0}, {18, 0}}), "3 0,5 0,7 0,13 0,15 0,17 0");
    EXPECT_EQ(dots({{0, 0}, {4, 0}, {14, 0}, {18, 0}}), "3 0,5 0,7 0,13 0,15 0,17 0");
    EXPECT_EQ(recorder.strokesAlongX(), ""); // no line between them
    style.SideOffset = 1;
    style.AlternateSides = true;
    EXPECT_EQ(dots({{0, 0}, {14, 0}}), "3 1,5 1,7 1,13 -1");
    style.GroupCount = 5; // too many for the spacing: they move together
    style.GroupStep = 3;
    style.AlternateSides = false;
    style.SideOffset = 0;
    EXPECT_EQ(dots({{0, 0}, {8, 0}}), "1 0,3 0,5 0,7 0");
    style.GroupCount = 1;
    style.StartPercent = 0;
    EXPECT_EQ(dots({{0, 0}, {20, 0}}), "0 0,10 0,20 0");
}

TEST_F(Lines, symbolsOnDashesAndInGaps) {
    style.LineKind = 3;
    style.SymbLinTy = 1;
    style.DashLength = 4;
    style.GapLength = 2;
    style.SymbolShape = 0;
    style.DashPercent = 50;
    EXPECT_EQ(dots({{0, 0}, {15, 0}}), "2 0,8 0,14 0");
    EXPECT_EQ(recorder.strokesAlongX(), "0-4 6-10 12-15");
    EXPECT_EQ(dots({{0, 0}, {7, 0}, {15, 0}}), "2 0,8 0,14 0");
    style.DashPercent = -10;
    style.GapPercent = 50;
    EXPECT_EQ(dots({{0, 0}, {12, 0}}), "5 0,11 0");
}

TEST_F(Lines, figuresOfSymbols) {
    style.LineKind = 3;
    style.SymbLinTy = 3;
    style.SymbolSpacing = 20;
    style.StartPercent = 50;
    style.SymbolWidth = 4;
    style.SymbolLength = 2;
    const char* const figures[] = {"D 10 0",
                                   "M 9 0,L 11 0",
                                   "M 10 -2,L 10 2",
                                   "M 10 0,L 10 4",
                                   "M 11 -2,L 9 2",
                                   "M 8 4,L 10 0",
                                   "M 8 4,L 10 0,L 8 -4",
                                   "M 10 -2,L 10 2,M 9 0,L 11 0",
                                   "M 11 -2,L 9 2,M 9 -2,L 11 2",
                                   "M 11 0,L 10 2,L 9 0,L 10 -2,L 11 0",
                                   "M 9 0,L 10 -2,L 11 0",
                                   "M 10 -4,L 9 0,L 11 0,L 10 -4"};
    for (int shape = 0; shape < 12; ++shape) {
        style.SymbolShape = quint8(shape);
        draw({{0, 0}, {19, 0}});
        EXPECT_EQ(recorder.lines.mid(1).join(u','), figures[shape]) << shape;
    }
}

TEST_F(Lines, doubleLinesLieHalfTheirPensApart) {
    style.LineKind = 5;
    style.Pen[0].Width = 0.5f;
    style.Pen[1].Width = 0.3f;
    draw({{0, 0}, {10, 0}, {10, 10}});
    EXPECT_EQ(recorder.all(), "M 0 0.25,L 9.75 0.25,L 9.75 10,M 0 -0.15,L 10.15 -0.15,L 10.15 10");
}

TEST_F(Lines, finePatternsBecomeSolidOnTheBitmapAndNothingOutsideIsWalked) {
    Surface surface(50, 20);
    Grafikli::SetDriver(nullptr);
    Grafikli::SetCanvas(&surface);
    Grafikli::SetViewReal(true, 0, 0, 49, 19, 100, 0, 0);
    dashes(4, 2);
    draw({{0, 1000}, {4900, 1000}});
    for (int x = 0; x < 49; ++x)
        EXPECT_NE(surface.at(x, 10), 0xffffffffu) << x;

    surface.setInk(0xffffffffu);
    surface.fillRect(0, 0, surface.width(), surface.height());
    Grafikli::SetViewReal(true, 0, 0, 49, 19, 0.5, 600000000, 0);
    draw({{0, 5}, {1000000000, 5}}); // 166 million dashes, of which four are seen
    EXPECT_NE(surface.at(2, 10), 0xffffffffu);
}

TEST_F(Lines, aFittedDashKeepsItsSymbol) {
    style.LineKind = 3;
    style.SymbLinTy = 1;
    style.DashLength = 4;
    style.GapLength = 2;
    style.SymbolShape = 0;
    const Node newDash{4, Node::dashMarker};
    style.DashPercent = 50;
    EXPECT_EQ(dots({{0, 0}, {9, 0}, newDash, {20, 0}}), "2 0,8 0,11 0,17 0");
    style.DashPercent = 0;
    EXPECT_EQ(dots({{0, 0}, {9, 0}, newDash, {20, 0}}), "0 0,6 0,9 0,15 0");
}

TEST_F(Lines, aFigureTooLargeToBeSeenEnds) {
    style.LineKind = 3;
    style.SymbLinTy = 3;
    style.SymbolSpacing = 20;
    style.SymbolWidth = style.SymbolLength = 1e20f;
    style.SymbolShape = 9;
    draw({{0, 0}, {19, 0}});
    EXPECT_LT(recorder.lines.size(), 1000);
    Surface surface(50, 20);
    Grafikli::SetDriver(nullptr);
    Grafikli::SetCanvas(&surface);
    Grafikli::DrawCircle(false, 0, 0, 1e20);
}

// A dashed line ends whole after fitting, however long it is.
TEST_F(Lines, fittingEndsALineWithAWholeDash) {
    dashes(40, 20);
    for (int length = 200; length <= 320; length += 7) {
        Line line({{0, 0}, {length / 3, 0}, {length, 0}});
        RitaLinj::SetLineStyle(style, 0);
        StreckAn::Fit(line);
        recorder.lines.clear();
        RitaLinj::DrawLine(line);
        const QStringList drawn = recorder.strokesAlongX().split(u' ');
        const QString last = drawn.last();
        EXPECT_EQ(last.section(u'-', 1).toInt(), length) << qPrintable(recorder.strokesAlongX());
        const int begins = last.section(u'-', 0, 0).toInt();
        EXPECT_GE(length - begins, 18) << length << ": " << qPrintable(recorder.strokesAlongX());
    }
}

TEST_F(Lines, aDashEndsWhereItIsMoved) {
    dashes(40, 20);
    const auto drawn = [&](std::initializer_list<std::pair<Node, Node>> moves) {
        Line line({{0, 0}, {150, 0}, {400, 0}});
        RitaLinj::SetLineStyle(style, 0);
        StreckAn::Fit(line);
        for (const auto& [picked, to] : moves)
            StreckAn::MoveDashEnd(line, picked, to);
        recorder.lines.clear();
        RitaLinj::DrawLine(line);
        return recorder.strokesAlongX();
    };
    const QString before = drawn({});
    EXPECT_TRUE(before.startsWith("0-40 60-100 ")) << qPrintable(before);
    const QString first = drawn({{{38, 2}, {25, 7}}}), second = drawn({{{98, 0}, {130, 0}}});
    EXPECT_TRUE(first.startsWith("0-1 1-25 45-85 ")) << qPrintable(first);
    EXPECT_TRUE(second.startsWith("0-40 60-130 150-190 ")) << qPrintable(second);
    for (const QString& moved : {first, second})
        EXPECT_TRUE(moved.endsWith("-400")) << qPrintable(moved);
    EXPECT_EQ(drawn({{{38, 0}, {25, 0}}, {{25, 0}, {0, 0}}}), before); // back to the line's start
}

} // namespace

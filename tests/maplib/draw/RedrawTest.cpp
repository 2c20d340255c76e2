#include "Recorder.h"
#include "maplib/state/RivData.h"
#include "maplib/draw/Grafikli.h"
#include "maplib/draw/Surface.h"
#include "maplib/draw/Uppritni.h"
#include "maplib/store/Lagra.h"
#include "maplib/symbology/LagraMan.h"
#include "platform/base/Messages.h"

#include <gtest/gtest.h>

namespace {

// What each code is drawn with, by the colours that reach the driver: the code, then the pen.
class Redraw : public testing::Test {
protected:
    struct Colours : Recorder {
        QStringList seen;
        int throwAfter = -1;
        void Color(const Cmyk& c) override { colour = QStringLiteral("%1.%2").arg(c[0]).arg(c[1]); }
        void LineTo(double, double) override { note(); }
        void Polygon(PolygonOp op, double, double) override {
            if (op == PolygonOp::Fill)
                note();
        }
        void note() {
            if (throwAfter-- == 0)
                throw std::runtime_error("plotter on fire");
            if (seen.isEmpty() || seen.last() != colour)
                seen << colour;
        }
        QString colour;
    };

    Redraw() {
        RivData::map().unitMm = 1;
        TManerDef area(ObjectType::Area), line(ObjectType::Line);
        area.Border = true;
        line.LineKind = 4;
        for (int code : {5, 6, 7}) {
            for (int pen = 0; pen < 3; ++pen)
                area.Pen[size_t(pen)].Cmyk = line.Pen[size_t(pen)].Cmyk = {qint8(code), qint8(pen), 0, 0};
            area.Code = line.Code = code;
            LagraMan::Set()->add(area);
            LagraMan::Set()->add(line);
            Area square;
            square.rings.emplace_back(Nodes{{0, 0}, {20, 0}, {20, 20}, {0, 20}, {0, 0}});
            Lagra::PutArea(code, square);
            Lagra::PutLine(code + 10, Line({{0, 0}, {9, 9}}));
            line.Code = code + 10;
            for (TManerPen& pen : line.Pen)
                pen.Cmyk[0] = qint8(code + 10);
            LagraMan::Set()->add(line);
        }
        LagraMan::RebuildLevelTables(*LagraMan::Set());
        order() = {entry(ObjectType::Area, 5, 0), entry(ObjectType::Line, 15, 1), entry(ObjectType::Area, 5, 2),
                   entry(ObjectType::Line, 15, 0)};
        Grafikli::SetDriver(&driver);
    }
    static TManerOrderEntry entry(ObjectType type, int code, int pen, int level = 0) {
        TManerOrderEntry e;
        e.type = type;
        e.code = code;
        e.pen = pen;
        e.level = level;
        return e;
    }
    ManerOrder& order() { return LagraMan::Set()->order[TManerListor::DrawOrder]; }
    QString redraw(bool areas = true) {
        driver.seen.clear();
        Uppritni::UnlistedCodes() = 0;
        Uppritni::RedrawMap(areas);
        return driver.seen.join(u' ');
    }

    MapSession own;
    SessionScope current{own};
    Grafikli::Scope keep;
    Colours driver;
};

TEST_F(Redraw, listedPensFirstAndThenWhatStandsInNoList) {
    EXPECT_EQ(redraw(), "5.0 15.1 5.2 15.0 6.0 7.0 16.0 17.0");
    EXPECT_EQ(Uppritni::UnlistedCodes(), 4);
    // Areas switched off: those in the list go, the others are still drawn.
    EXPECT_EQ(redraw(false), "15.1 15.0 6.0 7.0 16.0 17.0");
    order().push_back(entry(ObjectType::Area, 6, 0, 2)); // no such level: listed, but not drawn
    EXPECT_EQ(redraw(), "5.0 15.1 5.2 15.0 7.0 16.0 17.0");
    RivData::map().selection.codes[size_t(ObjectType::Area)][5] = false;
    EXPECT_EQ(redraw(), "15.1 15.0 7.0 16.0 17.0");
}

TEST_F(Redraw, theUserCanStopIt) {
    ScriptedMessages user;
    user.cancelAfter(2).answer(Answer::Yes);
    const QString drawn = redraw();
    EXPECT_TRUE(drawn.startsWith("5.0"));
    EXPECT_FALSE(drawn.contains("17.0")) << qPrintable(drawn);
    EXPECT_EQ(user.said(), QStringList{"Ask: Avbryt uppritningen"});
    EXPECT_TRUE(redraw().endsWith("17.0")); // the next one is not stopped any more
}

TEST_F(Redraw, nothingIsLeftChangedNotEvenByAnError) {
    Surface surface(30, 30);
    Grafikli::SetDriver(nullptr);
    Grafikli::SetCanvas(&surface);
    Grafikli::SetViewReal(true, 0, 0, 29, 29, 1.5, 3, 4);
    Grafikli::SetPenMode(2);
    Grafikli::SetDriver(&driver);
    const quint64 revision = mapStore().revision();
    Lagra::SelectCode(Lagra::Lines, 15);
    Lagra::FirstLine();
    const LineRef line = Lagra::CurrentLineRef();
    const Ref<Area> area = Lagra::CurrentAreaRef();
    auto unchanged = [&] {
        return Grafikli::GetPenMode() == 2 && Grafikli::GetScale() == 1.5 && Grafikli::state().canvas == &surface &&
               &Grafikli::Driver() == &driver && mapStore().revision() == revision &&
               Lagra::CurrentLineRef() == line && Lagra::CurrentAreaRef() == area;
    };
    for (int after : {0, 3, 6}) {
        driver.throwAfter = after;
        EXPECT_THROW(redraw(), std::runtime_error);
        EXPECT_TRUE(unchanged()) << after;
    }
    driver.throwAfter = -1;
    EXPECT_TRUE(redraw().endsWith("17.0"));
    EXPECT_TRUE(unchanged());
}

} // namespace

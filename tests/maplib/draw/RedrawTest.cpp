#include "Recorder.h"
#include "maplib/draw/Grafikli.h"
#include "maplib/draw/RitaLinj.h"
#include "maplib/draw/RitaPunk.h"
#include "maplib/draw/RitaText.h"
#include "maplib/draw/RitaYta.h"
#include "maplib/draw/Surface.h"
#include "maplib/draw/Uppritni.h"
#include "maplib/state/RivData.h"
#include "maplib/symbology/LagraMan.h"
#include "platform/base/Messages.h"
#include "tests/maplib/store/AddObject.h"

#include <gtest/gtest.h>
#include <thread>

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
            addObject(code, square);
            addObject(code + 10, Line({{0, 0}, {9, 9}}));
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
    auto unchanged = [&] {
        return Grafikli::GetPenMode() == 2 && Grafikli::GetScale() == 1.5 && Grafikli::state().canvas == &surface &&
               &Grafikli::Driver() == &driver && mapStore().revision() == revision;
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

TEST_F(Redraw, aWaitingToolDrawsOnAsBefore) {
    TManerDef dashed(ObjectType::Line), flag(ObjectType::Point), text(ObjectType::Text);
    dashed.Code = 21;
    dashed.LineKind = 1;
    dashed.DashLength = 2;
    dashed.GapLength = 1;
    dashed.Pen[0].Width = 0.7f;
    dashed.Pen[0].Cmyk = {21, 0, 0, 0};
    LagraMan::Set()->add(dashed);
    flag.PointDrawing[0] = {{1000, 0}, {20, -20}};
    LagraMan::Set()->add(flag);
    LagraMan::Set()->add(text);
    LagraMan::RebuildLevelTables(*LagraMan::Set());
    addObject(0, PointObject{{5, 5}, {}, {}});
    TextPlacement farm;
    farm.text = "Ekbacken";
    addObject(ObjectType::Text, 0, {{}, {farm}, {}});

    RitaLinj::SelectLineCode(21);
    RitaPunk::SetPointStyle(flag, -1);
    RitaYta::SelectAreaCode(6);
    Recorder tool;
    tool.pens = true;
    const auto goesOn = [&] {
        const Grafikli::Scope keep;
        Grafikli::SetDriver(&tool);
        tool.lines.clear();
        RitaLinj::DrawLine(Line({{0, 0}, {9, 0}}));
        RitaPunk::DrawPointSymbol({3, 3});
        RitaYta::DrawArea(*mapStore().areas(7).begin());
        return tool.all();
    };
    const QString before = goesOn();
    EXPECT_TRUE(before.contains("M 0 0,L 2 0,M 3 0,L 5 0")) << before.toStdString();
    RitaLinj::SelectLineCode(21);
    redraw();
    EXPECT_EQ(goesOn(), before);
}

TEST_F(Redraw, severalThreadsDrawOneMap) {
    Grafikli::SetDriver(nullptr);
    TManerDef text(ObjectType::Text);
    LagraMan::Set()->add(text);
    LagraMan::RebuildLevelTables(*LagraMan::Set());
    for (int i = 0; i < 40; ++i) {
        MapText number;
        number.placement.text = QString::number(i * 7919);
        RitaText::SetTextPlacement(number, {i % 5 * 40, 5 * i}, {}, false, false, false, 7);
        addObject(ObjectType::Text, 0, {{}, {number.placement}, {}});
    }
    const auto picture = [](MapSession& map) {
        const SessionScope session(map);
        Surface surface(200, 200);
        const Grafikli::Scope keep;
        Grafikli::SetCanvas(&surface);
        Grafikli::SetViewReal(true, 0, 0, 199, 199, 1, 0, 0);
        Grafikli::SetSmooth(true);
        EXPECT_TRUE(Uppritni::DrawObjects(true, [] { return true; }));
        GrafBuff::FlushJoin();
        return surface.image().copy();
    };
    const QImage alone = picture(own);
    std::array<QImage, 4> together;
    std::vector<std::thread> threads;
    for (QImage& image : together)
        threads.emplace_back([&] {
            for (int i = 0; i < 5; ++i)
                image = picture(own);
        });
    for (std::thread& thread : threads)
        thread.join();
    for (const QImage& image : together)
        EXPECT_EQ(image, alone);
}

} // namespace

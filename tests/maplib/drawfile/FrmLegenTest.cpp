#include "maplib/drawfile/FrmLegen.h"

#include "maplib/draw/Grafikli.h"
#include "maplib/symbology/LagraMan.h"
#include "platform/base/Text.h"
#include "tests/maplib/store/StoreFixture.h"

#include <QTemporaryDir>

using FrmLegen::Run;

namespace {

// Ten map units a millimetre; the placement is 100, 100 to 1100, 600.
class DrawingFile : public MapTest {
protected:
    void SetUp() override {
        MapState& map = RivData::map();
        map.wide = true;
        map.unitMm = map.para.unitMm = 0.1;
        map.para.scale = 10000;
        map.para.origin = {1000, 5000};
        map.updateResolution();
        map.unitMm = 0.1;
    }
    QString file(const QString& lines, const QString& first = QStringLiteral("Placering=1100;4900;2100;4400")) {
        const QString path = folder.filePath(QStringLiteral("A.LEG"));
        Text::writeLines(path, (first + u'\n' + lines).split(u'\n'));
        return path;
    }
    QTemporaryDir folder;
};

} // namespace

TEST_F(DrawingFile, EachLetterMakesItsObject) {
    const struct {
        const char *line, *object;
    } cases[] = {
        {"10 20 L5 30 20", "linje 5 200,300 400,300\n"},
        {"0 0 R7 40 10", "linje 7 100,100 500,100 500,200 100,200 100,100\n"},
        {" 45 10 Y101 8.3 5.3", "yta 101 550,200 633,200 633,253 550,253 550,200\n"},
        {"5,5 5 S3", ""}, // the numbers 5, 5 and then 5, with no letter behind them
        {"5 5 S3", "punkt 3 150,150\n"},
        {"5 5 Q3 1 1", ""},
        {"5 5 L5 30", ""},
        {"5 5 L999 30 30", ""},
        {"5 5 Y3 0 5", ""}, // one without an inside
        {"", ""},
    };
    for (const auto& [line, object] : cases) {
        const auto drawn = FrmLegen::ReadDrawingFile(file(QString::fromUtf8(line)), Run::ClearAndCreate);
        EXPECT_EQ(text(), object) << line;
        EXPECT_EQ(drawn.error.contains("innehåller inget"), *line && !*object && !strchr(line, 'Y')) << line;
    }
}

TEST_F(DrawingFile, TextsKeepTheirStyleBesideTheCodeOrBeforeIt) {
    TManerDef style(ObjectType::Text);
    style.StylePrefix = true;
    LagraMan::Set()->add(style);
    for (const char* line : {"3 5 T0F3.5 Skogs mark  ", "3 5 TF 250 3.5 Skogs mark"}) {
        FrmLegen::ReadDrawingFile(file(QString::fromUtf8(line)), Run::ClearAndCreate);
        ASSERT_FALSE(mapStore().texts(0).empty()) << line;
        const TextPlacement& placed = mapStore().texts(0).begin()->placements.front();
        EXPECT_EQ(placed.text, "Skogs mark");
        EXPECT_EQ(placed.start, (Node{130, 150}));
        EXPECT_EQ(placed.style, (LetterStyle{4, 35})) << line;
    }
}

TEST_F(DrawingFile, ALegendTakesThePlaceOfAnotherAndLeavesStandsAlone) {
    load("yta 102 200,200 300,200 300,300 200,200 attribut \"0000\" stil 34,16,0,0,0,0,0\n"
         "yta 5 200,200 300,200 300,300 200,200\nlinje 1 100,100 1100,100\nlinje 1 90,100 300,100\n");
    auto drawn = FrmLegen::ReadDrawingFile(file("0 0 R2 10 10"), Run::Clear);
    EXPECT_TRUE(drawn.any);
    EXPECT_EQ(mapStore().areas(5).empty(), true);
    EXPECT_EQ(mapStore().areas(102).empty(), false);
    EXPECT_EQ(mapStore().lines(1).begin()->nodes.front(), (Node{90, 100}));
    EXPECT_TRUE(mapStore().lines(2).empty());
    EXPECT_TRUE(drawn.changed.contains({100, 100}) && drawn.changed.contains({1100, 300}));
    EXPECT_EQ(messages.said(), QStringList());
}

TEST_F(DrawingFile, WhatDoesNotFitIsLeftOutAndTold) {
    const auto drawn = FrmLegen::ReadDrawingFile(file("99 0 R1 5 5\n1 1 R1 5 5\n1 1 T0 3 Över kanten"), Run::Create);
    EXPECT_EQ(text(), "linje 1 110,110 160,110 160,160 110,160 110,110\n");
    EXPECT_TRUE(drawn.error.startsWith("Objekt i ritfilen \"")) << drawn.error.toStdString();
    EXPECT_TRUE(drawn.error.endsWith("\" fanns utanför gränserna. Den behöver 104 * 6 mm, och utbredningen är 100 * "
                                     "50 mm."))
        << drawn.error.toStdString();

    for (const char* bad : {"", "Placering=1;2;3", "Placering=2100;4900;1100;4400", "Placering=a;b;c;d"}) {
        const auto none = FrmLegen::ReadDrawingFile(file("0 0 R1 5 5", QString::fromUtf8(bad)), Run::ClearAndCreate);
        EXPECT_TRUE(none.error.endsWith("\" saknar utbredning.")) << bad;
        EXPECT_FALSE(none.any);
    }
    EXPECT_EQ(FrmLegen::ReadDrawingFile("Inte.leg", Run::Create).error, "Filen \"Inte.leg\" saknas.");
}

TEST_F(DrawingFile, IsMeasuredWithAndWithoutPlacement) {
    for (const char* first : {"", "Placering=1100,5;4900;2100;4400"}) {
        const auto drawn =
            FrmLegen::ReadDrawingFile(file("0 0 R2 56 130\n3 5 S1", QString::fromUtf8(first)), Run::Measure);
        EXPECT_EQ(drawn.extent, (Box{0, 0, 560, 1300}));
        EXPECT_EQ(text(), "");
    }
}

TEST_F(DrawingFile, GetsAPlacementAndKeepsItsObjects) {
    const Box box{100, 100, 1100, 600};
    for (const char* first : {"Placering=1;2;3;4", ""}) {
        const QString path = file("0 0 R2 5 5", QString::fromUtf8(first));
        EXPECT_EQ(FrmLegen::WritePlacement(path, box), QString());
        EXPECT_EQ(Text::readLines(path).lines,
                  (QStringList{"Placering=1100.000;4900.000;2100.000;4400.000", "0 0 R2 5 5"}));
        EXPECT_EQ(FrmLegen::ReadPlacement(path), box);
    }
}

TEST_F(DrawingFile, ArchivesArePastedByPlainName) {
    load("linje 4 100,100 200,100\n");
    ByteWriter bytes;
    for (const qint16 value : {100, 100, 200, 150})
        bytes.i16(value);
    LagraFil::WriteKar(bytes, false);
    mapStore().clear();
    RivData::map().secondFolder = folder.path();
    Files::writeAll(folder.filePath("pil.LIB"), bytes.data());
    FrmLegen::ReadDrawingFile(file("10 10 Fpil 2\n"), Run::Create);
    EXPECT_EQ(text(), "linje 4 200,200 400,200\n");
    FrmLegen::ReadDrawingFile(file("10 10 F../pil 2\n95 10 Fpil\n"), Run::Create);
    EXPECT_EQ(text(), "linje 4 200,200 400,200\n");
    EXPECT_EQ(messages.said().size(), 2);
}

TEST_F(DrawingFile, TextsOfTheMapGetTheirValues) {
    load("text 2 \"%Kommun%Kommun:\" plats \"x\" 10,10 20,10 10,10 läge=7\n"
         "text 3 \"%Kommun\" plats \"y\" 10,10 20,10 10,10 läge=7 plats \"z\" 10,90 20,90 10,90 läge=7\n"
         "text 3 \"Kommun\" plats \"w\" 10,10 20,10 10,10 läge=7\n");
    EXPECT_EQ(FrmLegen::ReplaceTextMacro("%Kommun", "", "").count, 0);
    const auto replaced = FrmLegen::ReplaceTextMacro("%Kommun", " Kommun:", "Nybro");
    EXPECT_EQ(replaced.count, 3);
    EXPECT_TRUE(replaced.changed.contains({12, 88}));
    EXPECT_EQ(text().count("plats \"Nybro\""), 3);
    EXPECT_EQ(text().count("\"%Kommun Kommun:\""), 2);
    EXPECT_TRUE(text().contains("\"w\""));
}

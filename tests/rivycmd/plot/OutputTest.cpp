// Files, pages and print jobs of plot runs, and what is said when there can be none.
#include "maplib/MapSession.h"
#include "maplib/store/KarText.h"
#include "maplib/symbology/LagraMan.h"
#include "maplib/symbology/ManerFile.h"
#include "platform/base/Messages.h"
#include "rivycmd/plot/PlotYt.h"
#include "rivycmd/plot/Plotface.h"
#include "rivycmd/plot/drivers/PlotHpgl.h"
#include "rivycmd/plot/drivers/PlotPost.h"
#include "tests/rivycmd/plot/PlotJob.h"

namespace {

class PlotOutputFiles : public PlotJob {
protected:
    // In place of the sample map, as kardump writes it.
    void setMap(const QString& text, const char* sheet = "Ekba0101.KAR") {
        MapContents map;
        QString error;
        ASSERT_TRUE(KarText::toMap(text, map, error)) << error.toStdString();
        ByteWriter kar;
        KarFile::write(kar, map);
        ASSERT_TRUE(Files::writeAll(home->filePath("Ekbacken/") + sheet, kar.data()));
    }
    // What is drawn on a sheet of 100 x 50 mm, as the file "Text.EPS" or "Text.HPG".
    QByteArray postScript(const std::function<void()>& draw) { return drawn<PlotPost>({}, "Text.EPS", draw); }
    QByteArray hpgl(bool second, const std::function<void()>& draw) {
        AnvParaType para;
        para.format = AnvParaType::HpGl;
        para.hpgl2 = second;
        para.maxPoints = 10;
        return drawn<PlotHpgl>(para, "Text.HPG", draw).replace("\r\n", "");
    }
    template <class Driver>
    QByteArray drawn(const AnvParaType& para, const char* file, const std::function<void()>& draw) {
        Plotface::State& s = Plotface::state();
        s = {};
        s.para = para;
        s.para.folder = home->path();
        s.paper = {0, 0, 100, 50};
        Plotface::SetPlotTransform(true, 0, 0);
        Plotface::SetClipWindow({0, 0}, {100, 50});
        Driver driver;
        Plotface::OpenPlot("Text", driver);
        draw();
        Plotface::ClosePlot();
        s = {};
        return Files::readAll(home->filePath(file)).value_or(QByteArray());
    }
};

const QString eps = QStringLiteral("UTFORMAT: PostScript_Farg");

} // namespace

TEST_F(PlotOutputFiles, WhatCannotBePlottedIsSaidAndLeavesNoFile) {
    const struct {
        const char *format, *rest, *says;
        int code;
    } cases[] = {
        {"UTFORMAT: PostScript", "ManerFil: 'R BORTA'", "FEL: Kunde ej läsa in manerfil: R BORTA", 1},
        {"UTFORMAT: NYTT", "", "FEL: Utformatet", 1},
        {"NYCKEL: 1", "", "FEL: KOMMANDOFIL FEL.  Rad: 2", 1},
        {"UTFORMAT: PostScript", "Skala: 0", "FEL: KOMMANDOFIL FEL.", 1},
        {"UTFORMAT: RASTER_BMP", "Skala: 999999999", "FEL: För liten bild", 1},
        {"UTFORMAT: RASTER_BMP", "Skala: 1", "FEL: För stor bild.", 1},
        {"UTFORMAT: RASTER_BMP RasterFil_Upplos: 0.01 RasterFil_KantUtjamn: 32", "", "FEL: För stor bild.", 1},
        {"UTFORMAT: RASTER_BMP", "TillFil: N 'Kontor'", "FEL: Parametrar", 1},
        {"UTFORMAT: PostScript", "KapRekt: K 0 0.0001 0 0.0001", "FEL:  utbredning", 1},
        {"UTFORMAT: PostScript", "KapRekt: E 'Borta'", "FEL: ", 1},
        {"UTFORMAT: PostScript", "FILVAL: '0909'", "FEL: Inga delblad hittades.", 1},
        {"UTFORMAT: PostScript", "TillFil: J ''", "FEL:  Utkatalog", 1},
        {"UTFORMAT: PostScript StartInitFil: 'borta.ps'", "", "FEL: Start initfilen borta.ps saknas.", 1},
        {"UTFORMAT: PostScript", "FilRubrikNamn: '..\\ut'", "FEL:  System fel vid lagring av plotdata: ", 1},
        {"UTFORMAT: PostScript", "FilRubrikNamn: '../ut.eps'", "FEL:  System fel vid lagring av plotdata: ", 1},
        {"UTFORMAT: RASTER_BMP", "FilRubrikNamn: '../ut'", "FEL:  System fel vid lagring av plotdata: ", 1},
        {"UTFORMAT: PostScript\n#LAYOUT ;\nKryss: 10 0.01 N", "", "FEL: Kryssen ligger tätare", 1},
        {"UTFORMAT: METAFILE", "", "FEL: METAFILE finns inte i det här programmet", 1},
        {"UTFORMAT: PostScript", "ViaPlotlog: J 'R FARG'", "FEL: Plotlogfilen kan inte användas: R FARG", 1},
    };
    for (const auto& [format, rest, says, code] : cases) {
        const Result result = plot(QString::fromUtf8(format), QString::fromUtf8(rest));
        EXPECT_EQ(result.code, code) << format << ' ' << rest;
        EXPECT_TRUE(result.page.contains(QString::fromUtf8(says))) << rest << "\n" << result.page.toStdString();
        EXPECT_EQ(files(), QStringList()) << rest;
    }
    EXPECT_FALSE(QFile::exists(home->filePath("ut.EPS")) || QFile::exists(home->filePath("ut.eps")));
}

TEST_F(PlotOutputFiles, AnEmptySheetOfPaperIsWarnedOf) {
    const Result result = plot(eps, QStringLiteral("KapRekt: K 9000 9001 9000 9001"));
    EXPECT_EQ(result.code, 2) << result.page.toStdString();
}

TEST_F(PlotOutputFiles, TextsAtTheMapsEdgeArePlotted) {
    QString text = QStringLiteral("karta attribut bred\n");
    const std::pair<int, int> ends[]{{900, 0}, {0, 900}, {-900, 7}, {5, -900}};
    for (const auto& [x, y] : ends)
        text += QStringLiteral("text 1 \"Kant\" plats \"Kant\" %1,%2 %3,%4 %1,%2 läge=7 vriden\n")
                    .arg(9000 + x)
                    .arg(9000 + y)
                    .arg(9000 + 3 * x)
                    .arg(9000 + 3 * y);
    setMap(text);
    ASSERT_EQ(plot(eps).code, 0);
    EXPECT_EQ(bytes("Ekbacken.EPS").count("(Kant) show"), 4);
}

// Billions of dashes and hatch lines would fill the disk.
TEST_F(PlotOutputFiles, AMapOfAContinentEnds) {
    setMap(QStringLiteral("karta attribut bred\nlinje 32 0,0 2147483647,2147483647\nlinje 41 0,0 2147483647,9\n"
                          "yta 131 -2147483647,0 2147483647,0 2147483647,2147483647 -2147483647,0\n"));
    for (const char* rest : {"KapRekt: K 1450 1451 6345 6346", "Skala: 999999999", ""}) {
        EXPECT_EQ(plot(eps, QString::fromUtf8(rest)).code, 0) << rest;
        EXPECT_GT(bytes("Ekbacken.EPS").size(), 1000) << rest;
        EXPECT_LT(bytes("Ekbacken.EPS").size(), 50'000'000) << rest;
    }
}

TEST_F(PlotOutputFiles, ALockedMapIsPlottedAsItWasSaved) {
    const QString lock = home->filePath("Ekbacken/Ekba0101.$AR");
    ASSERT_TRUE(Files::writeAll(lock, "eva\nannan-dator\n4711\n"));
    EXPECT_EQ(plot(eps).code, 0);
    EXPECT_TRUE(QFile::exists(lock));
    EXPECT_EQ(files(), QStringList("Ekbacken.EPS"));
}

TEST_F(PlotOutputFiles, ADamagedMapIsNotPlotted) {
    const QString sheet = home->filePath("Ekbacken/Ekba0101.KAR");
    const QByteArray whole = Files::readAll(sheet).value_or(QByteArray());
    ASSERT_TRUE(Files::writeAll(sheet, whole.first(whole.size() / 2)));
    EXPECT_EQ(plot(eps).code, 1);
    EXPECT_EQ(files(), QStringList());
}

TEST_F(PlotOutputFiles, LettersBeyondTheCodePageGoByTheirNames) {
    const QByteArray file = postScript([] {
        for (const char* letters : {"Å(ř)ž\\", "Dvořák"}) {
            const PlotText run{QString::fromUtf8(letters), 0, {}, {10, 20}, {10, 30}, {60, 30}};
            Plotface::PlotText(run, true);
            Plotface::PlotText(run, false);
        }
    });
    EXPECT_TRUE(file.contains("1000 2000 m (\xc5\\050) show /rcaron glyphshow (\\051\x9e\\134) show\r\n"));
    EXPECT_TRUE(file.contains("1000 2000 m (Dvo) show /rcaron glyphshow (\xe1k) show\r\n"));
    EXPECT_TRUE(file.contains("(\xc5\\050r\\051\x9e\\134) show\r\n"));
    EXPECT_FALSE(rendered(home->filePath("Text.EPS"), 0.2).isNull());
}

TEST_F(PlotOutputFiles, ATextOverThePagesEdgeIsCutThere) {
    const auto text = [](const char* letters, PointD from, PointD to) {
        Plotface::PlotText({QString::fromLatin1(letters), 0, {}, from - PointD(0, 10), from, to}, false);
    };
    const QByteArray file = postScript([&] {
        text("WWWWWW", {-30, 15}, {30, 15});
        text("Over", {80, 15}, {120, 15});
        text("Outside", {104, 40}, {140, 40});
    });
    EXPECT_TRUE(file.contains("(Over) show"));
    EXPECT_FALSE(file.contains("(Outside) show"));
    const QImage page = rendered(home->filePath("Text.EPS"), 0.5);
    ASSERT_FALSE(page.isNull());
    int left = 0;
    for (int y = 0; y < page.height(); ++y)
        for (int x = 0; x < 40; ++x)
            left += qGray(page.pixel(x, y)) < 128;
    EXPECT_GT(left, 50);
}

TEST_F(PlotOutputFiles, CirclesAreWholeWhereverTheyStand) {
    const QByteArray file = postScript([] {
        for (double at = 20; at < 22; at += 0.0137) {
            Plotface::MoveTo({at, at - 0.351});
            Plotface::ArcTo({at, at - 0.351}, {at, at});
        }
    });
    int whole = 0, all = 0;
    for (const QByteArray& line : file.split('\n'))
        if (const QByteArrayList words = line.trimmed().split(' '); words.last() == "arcn") {
            ++all;
            whole += std::abs(words[3].toDouble() - words[4].toDouble() - 360) < 0.02;
        }
    EXPECT_GT(all, 100);
    EXPECT_EQ(whole, all);
}

TEST_F(PlotOutputFiles, APlotLogNamesFilesAndWhatIsInThem) {
    ASSERT_TRUE(Text::writeLines(home->filePath("RITVY.UBE/MfDELAR.INS"),
                                 {"FIL=VATT sjöar", "Y131 100:0:0:0", "FIL=", "L32 0:0:0:100 0.5", "P1 0:0:0:100"}));
    setMap("karta attribut bred\nyta 131 0,0 5000,0 5000,5000 0,5000\nlinje 32 0,0 9000,9000\n");
    for (const char* format : {"PostScript_Farg", "RASTER_BMP"}) {
        const Result result = plot(QStringLiteral("UTFORMAT: ") + format, "ViaPlotlog: J 'R DELAR'");
        EXPECT_EQ(result.code, 0) << result.page.toStdString();
    }
    EXPECT_EQ(files(), (QStringList{"Ekbacken.bmp", "Ekbacken.bpw", "Ekbacken.EPS", "EkbaVATT.bmp", "EkbaVATT.bpw",
                                    "EkbaVATT.EPS"}));
    EXPECT_TRUE(bytes("EkbaVATT.EPS").contains("1 0 0 0 cmyk"));
    EXPECT_FALSE(bytes("Ekbacken.EPS").contains("1 0 0 0 cmyk"));
    EXPECT_TRUE(bytes("Ekbacken.EPS").contains("\n50 w\r\n"));
}

// A plotter without fills draws areas to and fro.
TEST_F(PlotOutputFiles, APenHatchesAreas) {
    const QByteArray file = hpgl(false, [] {
        PolygonOp op = PolygonOp::OuterStart;
        for (const PointD p : {PointD(10, 10), PointD(40, 10), PointD(40, 13), PointD(10, 13)}) {
            PlotYt::FillHook(op, p.x / Plotface::state().mmPerUnit, p.y / Plotface::state().mmPerUnit);
            op = PolygonOp::Node;
        }
        PlotYt::FillHook(PolygonOp::Fill, 0, 0);
    });
    const auto points = QByteArray(file.mid(file.indexOf("PU"))).replace(";PU;PD", ",").split(';');
    EXPECT_EQ(points.value(0), "PU400,1594"); // half a line inside
    const QByteArrayList drawn = points.value(1).mid(2).split(',');
    EXPECT_EQ(drawn.size() / 2, 2 * 10 - 1) << file.toStdString(); // ten lines 0.3 mm apart, joined at their ends
    for (qsizetype i = 0; i < drawn.size(); i += 2)
        EXPECT_TRUE(drawn[i] == "400" || drawn[i] == "1600");
}

TEST_F(PlotOutputFiles, MergedSheetsHoldEachObjectOnce) {
    const QString folder = home->filePath("Ekbacken/");
    setMap("karta attribut bred\nlinje 32 0,0 9000,9000\n", "Ekba0101.KAR");
    setMap("karta attribut bred\nlinje 32 9000,0 0,9000\n", "Ekba0102.KAR");
    const QByteArray first = Files::readAll(folder + "Ekba0101.KAR").value_or(QByteArray()),
                     second = Files::readAll(folder + "Ekba0102.KAR").value_or(QByteArray());
    const auto strokes = [&](const char* merge, const char* sheets) {
        const Result result =
            run(QStringLiteral("#FORMAT ;\nUTFORMAT: PostScript_Farg\n#KARTA ;\nBASKAT: Ekbacken %1 FILVAL: '%2'\n"
                               "#UTKORNING ;\nTillFil: J 'PLOTFILE'\nSTARTDIREKT:")
                    .arg(QString::fromLatin1(merge), QString::fromLatin1(sheets)));
        EXPECT_EQ(result.code, 0) << result.page.toStdString();
        return bytes("Ekbacken.EPS").count(" m\r\n");
    };
    const auto one = strokes("", "0101");
    for (int again = 0; again < 2; ++again) {
        EXPECT_EQ(strokes("SLASAMMALLT: 1010", "1010"), 2 * one) << again;
        EXPECT_EQ(strokes("SLASAM: 0101 SLASAM: 0102 SLASAMSLUT: 0909", "0909"), 2 * one) << again;
    }
    EXPECT_EQ(Files::readAll(folder + "Ekba0101.KAR"), first);
    EXPECT_EQ(Files::readAll(folder + "Ekba0102.KAR"), second);
    // A sheet with objects of its own may be the target: they are kept, and merged once.
    for (int again = 0; again < 2; ++again)
        EXPECT_EQ(strokes("SLASAMMALLT: 0102", "0102"), 2 * one) << again;
    EXPECT_EQ(Files::readAll(folder + "Ekba0102.URS"), second);
    ASSERT_TRUE(Files::writeAll(folder + "Ekba0102.$AR", "eva\nannan-dator\n4711\n"));
    const QByteArray held = Files::readAll(folder + "Ekba0102.KAR").value_or(QByteArray());
    EXPECT_TRUE(plot(eps, "SLASAMMALLT: 0102").page.contains("FEL: Ekba0102.KAR: "));
    EXPECT_EQ(Files::readAll(folder + "Ekba0102.KAR"), held);
}

TEST_F(PlotOutputFiles, AnIllustratorFileHasLayersHolesAndTexts) {
    ASSERT_EQ(plot("UTFORMAT: AI MaxKoord: 100000").code, 0);
    EXPECT_EQ(bytes("Ekbacken.ai").count("\n*u\r\n"), 2);
    EXPECT_EQ(bytes("Ekbacken.ai").count("\n*U\r\n"), 2);
    QSet<QByteArray> wanted, used;
    for (const QByteArray& line : bytes("Ekbacken.ai").split('\n'))
        if (line.startsWith("%%IncludeFont: "))
            wanted += line.trimmed().mid(15);
        else if (line.startsWith("/_"))
            used += line.mid(2, line.indexOf(' ') - 2);
    EXPECT_EQ(wanted, used);
    ASSERT_TRUE(Text::writeLines(home->filePath("RITVY.UBE/MfLAGER.INS"),
                                 {"FIL=", "LAGER=\"Mark (ytor)\" \"1 1 1 1 0 0 0 9 9 9\"", "Y131 100:0:0:0"}));
    const Result result = plot("UTFORMAT: AI\n#LAYOUT ;\nRubrik: '(a)'", "ViaPlotlog: J 'R LAGER'");
    ASSERT_EQ(result.code, 0) << result.page.toStdString();
    const QByteArray text = bytes("Ekbacken.ai");
    EXPECT_EQ(text.count("%AI5_BeginLayer\r\n1 1 1 1 0 0 0 9 9 9 Lb\r\n(Mark \\050ytor\\051) Ln"), 1);
    EXPECT_EQ(text.count("LB\r\n%AI5_EndLayer--"), 1);
    EXPECT_TRUE(text.contains("/_LiberationSans "));
    EXPECT_TRUE(text.contains("\\050a\\051) Tx 1 0 Tk\r\n"));

    // Another program would take any font for one that it cannot be told.
    MapSession map;
    const SessionScope scope(map);
    ASSERT_TRUE(LagraMan::LoadManer(home->filePath("RITVY.UBE/M_SKOG.INS")));
    LagraMan::Set()->find(ObjectType::Text, 1)->Font = "9";
    ASSERT_TRUE(Files::writeAll(home->filePath("RITVY.UBE/M_EGEN.INS"), ManerFile::write(*LagraMan::Set())));
    EXPECT_TRUE(plot("UTFORMAT: AI", "ManerFil: 'R EGEN'").page.contains("FEL: Windows font saknas för font nr: 9"));
}

TEST_F(PlotOutputFiles, PensGetCirclesWideLinesAndLongLists) {
    const auto line = [] {
        Plotface::SetPenNumber(12);
        Plotface::SetLineWidth(0.5);
        Plotface::MoveTo({10, 10});
        Plotface::LineTo({20, 10});
    };
    // 10 mm are 400 units; the paper's north is at 50 mm.
    EXPECT_EQ(hpgl(false, line), "SP8;PU400,1600;PD800,1600,800,1610,400,1610,400,1590,800,1590,800,1600;PU;SP0;");
    EXPECT_TRUE(hpgl(true, line).endsWith("PW0.50,8;LA1,4;LA2,4;PU400,1600;PD800,1600;PU;SP0;PG;"));
    const QByteArray circle = hpgl(true, [] {
        Plotface::MoveTo({50, 20});
        Plotface::ArcTo({50, 20}, {50, 25});
    });
    EXPECT_TRUE(circle.endsWith("PU2000,1000;CI200;PU;SP0;PG;")) << circle.toStdString();
    const QByteArray list = hpgl(false, [] {
        Plotface::SetLineWidth(0.1);
        for (int i = 0; i <= 12; ++i)
            Plotface::PenTo(i ? TPlotDriver::Draw : TPlotDriver::Move, {double(i), 0});
    });
    EXPECT_TRUE(list.endsWith(",440,2000;PU;PD480,2000;PU;SP0;")) << list.toStdString();
}

TEST_F(PlotOutputFiles, APlotInPartsIsTheSameStreamOfBytes) {
    ASSERT_TRUE(Files::writeAll(home->filePath("före.ps"), "% före\n"));
    const QString format = eps + QStringLiteral(" StartInitFil: '%1'").arg(home->filePath("före.ps"));
    ASSERT_EQ(plot(format).code, 0);
    const QByteArray whole = bytes("Ekbacken.EPS");
    EXPECT_TRUE(whole.startsWith("% före\r\n%!PS-Adobe"));
    EXPECT_TRUE(whole.endsWith("showpage\r\n%%Trailer\r\n"));
    ASSERT_EQ(plot(format, "FilbytGrans: 0.06").code, 0);
    QByteArray joined;
    const QStringList parts = files().mid(0, files().size() - 1);
    ASSERT_GE(parts.size(), 3);
    EXPECT_EQ(parts.first(), "Ekbacken.001");
    for (const QString& part : parts)
        joined += bytes(part);
    EXPECT_EQ(joined, whole);
}

TEST_F(PlotOutputFiles, ALargePlotFallsIntoPages) {
    // 294 x 191 mm on pages of 150 x 150 that share 10 mm.
    ASSERT_EQ(plot("UTFORMAT: RASTER_BMP PlotBredd: 150 PlotHojd: 150 ManyPage: J 10").code, 0);
    EXPECT_EQ(files().filter(".bmp"), (QStringList{"Ekbacken__0__0.bmp", "Ekbacken__0__1.bmp", "Ekbacken__1__0.bmp",
                                                   "Ekbacken__1__1.bmp", "Ekbacken__2__0.bmp", "Ekbacken__2__1.bmp"}));
    const QImage left(file("Ekbacken__0__0.bmp")), right(file("Ekbacken__1__0.bmp"));
    EXPECT_EQ(left.size(), QSize(1500, 1500));
    EXPECT_NEAR(QImage(file("Ekbacken__2__0.bmp")).width(), 2942 - 2800, 1);
    int different = 0;
    for (int y = 0; y < 1500; ++y)
        for (int x = 10; x < 90; ++x)
            different += left.pixel(1400 + x, y) != right.pixel(x, y);
    EXPECT_LT(different, 80 * 1500 / 100);
    EXPECT_EQ(plot("UTFORMAT: RASTER_BMP PlotBredd: 150 PlotHojd: 150 ManyPage: J 150").code, 1);
}

TEST_F(PlotOutputFiles, FilmsAreFilesOfTheirOwn) {
    ASSERT_EQ(plot("UTFORMAT: PostScript_4Farg").code, 0);
    EXPECT_EQ(files(), (QStringList{"EkbaCYAN.EPS", "EkbaGUL.EPS", "EkbaMAGE.EPS", "EkbaSVAR.EPS"}));
    EXPECT_TRUE(bytes("EkbaMAGE.EPS").contains("90 15 {dup mul exch dup mul add 1 exch sub} setscreen"));
    EXPECT_FALSE(bytes("EkbaMAGE.EPS").contains("cmyk"));
    EXPECT_FALSE(rendered(file("EkbaCYAN.EPS"), 1).isNull());
}

TEST_F(PlotOutputFiles, AFilmHasOnlyItsOwnPens) {
    setMap("karta attribut bred\nlinje 20 9000,9000 9900,9000\nlinje 35 9000,9500 9900,9500\n"); // a brook and a road
    ASSERT_EQ(plot("UTFORMAT: PostScript_FlerFarg").code, 0);
    EXPECT_EQ(files(), (QStringList{"EkbaSVAR.EPS", "EkbaTURK.EPS"}));
    for (const QString& film : files())
        EXPECT_EQ(bytes(film).count(" l\r\n"), 1) << film.toStdString();
    EXPECT_TRUE(bytes("EkbaTURK.EPS").contains("\r\n.51 setgray\r\n")); // the brook's part of that colour
    ASSERT_EQ(plot("UTFORMAT: PostScript_4Farg").code, 0);
    EXPECT_TRUE(bytes("EkbaCYAN.EPS").contains("\r\n.20 setgray\r\n"));
    EXPECT_TRUE(bytes("EkbaMAGE.EPS").contains("\r\n.60 setgray\r\n"));
}

TEST_F(PlotOutputFiles, APlotThatTakesThePlaceOfTheOneBeforeSaysSo) {
    const Result result = plot(eps, "STARTDIREKT:\n#UTKORNING ;\nSkala: 20000"); // has no name of its own
    EXPECT_EQ(result.code, 2) << result.page.toStdString();
    EXPECT_EQ(result.page.count("ersätter en plott"), 1) << result.page.toStdString();
    EXPECT_EQ(files().size(), 1);
}

TEST_F(PlotOutputFiles, AFilmPlotWithoutAnyFilmSaysSo) {
    setMap("karta attribut bred\npunkt 1 9000,9000\npunkt 1 9900,9900\n");
    const Result result = plot("UTFORMAT: PostScript_FlerFarg"); // the sample's symbology names no films
    EXPECT_EQ(result.code, 2);
    EXPECT_TRUE(result.page.contains("Ingen film har objekt")) << result.page.toStdString();
    EXPECT_EQ(files(), QStringList());
}

TEST_F(PlotOutputFiles, SettingsBringNoPostScriptOfTheirOwn) {
    ASSERT_EQ(plot(eps + "\nFontNamn: 1K 'Times) show quit' FontNamn: 1F 'Egen-Fet'").code, 0);
    const QByteArray text = bytes("Ekbacken.EPS");
    EXPECT_TRUE(text.contains("/fof1 { /Egen-Fet-S findfont } def"));
    EXPECT_TRUE(text.contains("/fok1 { /Times-Italic-S findfont } def"));
    EXPECT_FALSE(text.contains("quit"));
}

TEST_F(PlotOutputFiles, APrinterGetsTheBytesAndTheirTitle) {
    const QByteArray path = qgetenv("PATH");
    const QString program = home->filePath("lp"), got = home->filePath("papper");
    ASSERT_TRUE(Files::writeAll(program, "#!/bin/sh\necho \"$@\" >'" + got.toUtf8() + "'\ncat >>'" + got.toUtf8() +
                                             "'\n[ \"$2\" = Kontor ]\n"));
    QFile::setPermissions(program, QFile::ReadOwner | QFile::ExeOwner);
    qputenv("PATH", home->path().toUtf8() + ':' + path);
    const Result good = plot(eps, "TillFil: N 'Kontor on LPT1:'"), bad = plot(eps, "TillFil: N 'Borta'");
    const QByteArray paper = Files::readAll(got).value_or(QByteArray());
    EXPECT_EQ(plot("UTFORMAT: HPGL/2 MedCmykFarg: J", "TillFil: N 'Kontor'").code, 0);
    qputenv("PATH", path);
    // A plotter gets its bytes as they are; PostScript may be translated for the printer.
    EXPECT_TRUE(Files::readAll(got).value_or(QByteArray()).startsWith("-d Kontor -t Ekbacken -o raw -- -\n\x1b%-1B"));
    EXPECT_EQ(good.code, 0) << good.page.toStdString();
    EXPECT_EQ(bad.code, 1);
    EXPECT_TRUE(bad.page.contains("FEL: Kunde ej skicka till skrivaren: Borta"));
    EXPECT_TRUE(paper.startsWith("-d Borta -t Ekbacken -- -\n%!PS-Adobe"));
    EXPECT_TRUE(paper.endsWith("%%Trailer\r\n"));
}

TEST_F(PlotOutputFiles, AStoppedPlotLeavesNoPart) {
    for (const char* format : {"UTFORMAT: PostScript", "UTFORMAT: RASTER_BMP"}) {
        ScriptedMessages person;
        person.cancelAfter(20).answer(Answer::Yes);
        const Result result = plot(QString::fromLatin1(format));
        EXPECT_EQ(result.code, 1) << result.page.toStdString();
        EXPECT_TRUE(result.page.contains("FEL: Plottningen avbröts"));
        EXPECT_EQ(files(), QStringList());
    }
    EXPECT_EQ(plot(eps).code, 0); // that was the end of those plots only
}

TEST_F(PlotOutputFiles, AFullDiskIsAFailedPlot) {
    const QString settings = home->filePath("RITVY.UBE/P_FULL.INS");
    for (const char* format : {"PostScript_Farg", "RASTER_BMP", "RASTER_JPG", "RASTER_GIF", "RASTER_TIF"}) {
        ASSERT_TRUE(Text::writeLines(settings, {QStringLiteral("UTFORMAT: ") + QString::fromLatin1(format),
                                                "BASKAT: Ekbacken FILVAL: '*'", "STARTDIREKT:"}));
        QProcess program;
        QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
        environment.insert("GRANSYN_HOME", home->path());
        program.setProcessEnvironment(environment);
        // No file may grow beyond some kilobytes, and that is an error, not the end of the program.
        program.start("sh", {"-c", "trap '' XFSZ; ulimit -f 32; exec \"$0\" P_FULL",
                             TestSupport::installationFolder() + "/rivycmd"});
        ASSERT_TRUE(program.waitForFinished(60000));
        const QString page = QString::fromUtf8(program.readAllStandardOutput());
        EXPECT_EQ(program.exitCode(), 1) << format;
        EXPECT_TRUE(page.contains("FEL:  System fel vid lagring av plotdata: Ekbacken")) << page.toStdString();
        EXPECT_EQ(files(), QStringList()) << format;
    }
}

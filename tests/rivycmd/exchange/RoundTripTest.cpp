#include "platform/base/Paths.h"
#include "platform/registers/Db3.h"
#include "tests/rivycmd/exchange/ExchangeProgram.h"

#include <QRegularExpression>
#include <QSet>

namespace {

const QString everything = QStringLiteral(";P L Y T;karta");

} // namespace

TEST_F(ExchangeProgram, BringsEveryObjectOutAndInAgain) {
    const QStringList all = objects();
    ASSERT_GT(all.size(), 20);
    const QByteArray map = bytes(sheet);
    const struct {
        const char *format, *types, *file, *out, *in;
    } cases[]{{"V/G-KART", "P L Y T", "karta.riv", "", ""},
              {"MIF", "P L Y T", "karta.mif", "F_PARA: 6 'R SKOG'", ""},
              {"OCAD", "P L Y T", "karta.ocd", "SELEKT: A 'R OCAD'", ""},
              {"DXF", "P L T", "karta.dxf", "F_PARA: 2 '0'", "F_PARA: 1 '0'"},
              {"KF", "P L T", "karta.kf", "", ""},
              {"FF", "P L T", "karta.ff", "F_PARA: 5 '1'", ""},
              {"SHAPE", "P", "karta.shp", "", ""},
              {"SHAPE", "L", "karta.shp", "", ""},
              {"SHAPE", "Y", "karta.shp", "", ""},
              {"GEN", "P", "karta.poi", "", ""},
              {"GEN", "L", "karta.lin", "", ""},
              {"GEN", "Y", "karta.pol", "", ""},
              {"GEN", "Y", "karta.are", "F_PARA: 1 'J'", "F_PARA: 1 'J'"},
              {"GEN", "T", "karta.txt", "F_PARA: 1 'J'", "F_PARA: 1 'J'"}};
    for (const auto& [format, types, file, out, in] : cases) {
        SCOPED_TRACE(testing::Message() << format << ' ' << types);
        ASSERT_TRUE(Files::writeAll(path(sheet), map));
        const QString word = QString::fromUtf8(format), kinds = QString::fromUtf8(types);
        const Result there = exportMap(QStringLiteral("UTFORMAT: %1 ").arg(word) + QLatin1String(out),
                                       {QStringLiteral(";%1;karta").arg(kinds)});
        EXPECT_EQ(there.code, 0) << there.page.toStdString();
        const Result back = importMap(QStringLiteral("SELEKT: A 'R IMPORT'\nRENSA_BASFIL: J\nINFORMAT: %1 ").arg(word) +
                                          QLatin1String(in),
                                      kinds + u';' + QString::fromUtf8(file));
        EXPECT_EQ(back.code, 0) << back.page.toStdString();
        QStringList expected;
        for (const QString& code : all)
            if (kinds.contains(code[0]))
                expected += code;
        EXPECT_EQ(objects(), expected);
    }
}

// The older letter font draws sixteen letters in the place of others; files name them by codes.
TEST_F(ExchangeProgram, LettersOfTheOlderFontLeaveAsTheirCodesAndComeBack) {
    ASSERT_TRUE(
        QFile::rename(path(QStringLiteral("RITVY.UBE/TEXTFON2.DAT")), path(QStringLiteral("RITVY.UBE/TEXTFONT.DAT"))));
    put(QStringLiteral("karta attribut\ntext 1 \"\" plats \"\u00a9ga\" 500,500 900,500 500,500 läge=7\n"));
    EXPECT_EQ(exportMap(QStringLiteral("UTFORMAT: MIF"), {QStringLiteral(";T;karta")}).code, 0);
    EXPECT_TRUE(Files::readAll(out(QStringLiteral("karta.mif"))).value_or(QByteArray()).contains("\"_p&ga\""));
    EXPECT_EQ(
        importMap(QStringLiteral("SELEKT: A 'R IMPORT'\nRENSA_BASFIL: J\nINFORMAT: MIF"), QStringLiteral("T;karta.mif"))
            .code,
        0);
    EXPECT_TRUE(content().contains(QStringLiteral("\"\u00a9ga\""))) << content().toStdString();
}

TEST_F(ExchangeProgram, DrawingsPassAnotherProgramsAudit) {
    EXPECT_EQ(exportMap(QStringLiteral("UTFORMAT: DXF SELEKT: A 'R SKOG'"), {everything}).code, 0);
    const QString audit = tool(QStringLiteral("/usr/bin/python3"),
                               {QStringLiteral("-c"),
                                QStringLiteral("import sys; from ezdxf import recover\n"
                                               "drawing, audit = recover.readfile(sys.argv[1])\n"
                                               "print(len(audit.errors), len(audit.fixes), len(drawing.modelspace()))"),
                                out(QStringLiteral("karta.dxf"))});
    EXPECT_TRUE(audit.startsWith(QStringLiteral("0 0 1"))) << audit.toStdString();
}

TEST_F(ExchangeProgram, TextsAndPointsCanGoOutAsTheLinesThatDrawThem) {
    for (const char* type : {"T", "P"}) {
        EXPECT_EQ(
            exportMap(QStringLiteral("UTFORMAT: SHAPE SELEKT: E -"), {QStringLiteral(";%1l;linjer").arg(type)}).code,
            0);
        RDb3File table;
        ASSERT_TRUE(table.open(out(QStringLiteral("linjer.dbf")), true));
        QSet<QString> drawn, expected;
        for (int i = 0; table.goTo(i); ++i)
            drawn += table.text(QStringLiteral("Objektkod"));
        for (const QString& code : objects())
            if (code.startsWith(QLatin1String(type)))
                expected += code.section(u' ', 0, 0).sliced(1);
        EXPECT_EQ(drawn, expected);
    }
}

TEST_F(ExchangeProgram, AMapOrSheetThatExistsIsNotMadeAnewUnasked) {
    EXPECT_EQ(exportMap(QStringLiteral("UTFORMAT: SHAPE"), {QStringLiteral(";L;karta")}).code, 0);
    const auto before = mapFiles();
    for (const char* create : {"N J 10000 0.02 BASKAT: Ekbacken", "J N FILVAL: 0101"}) {
        const Result result = importMap(QStringLiteral("INFORMAT: SHAPE Skapa_Karta: ") + QLatin1String(create),
                                        QStringLiteral("L;karta.shp"));
        EXPECT_TRUE(result.code == 1 && result.page.contains(QStringLiteral(" finns redan")))
            << result.page.toStdString();
        EXPECT_EQ(mapFiles(), before);
    }
    // Of half a file only a map is made that was not there.
    const QByteArray shapes = Files::readAll(out(QStringLiteral("karta.shp"))).value_or(QByteArray());
    ASSERT_TRUE(Files::writeAll(out(QStringLiteral("karta.shp")), shapes.first(shapes.size() / 2)));
    for (const int code : {2, 1}) {
        const Result result = importMap(QStringLiteral("INFORMAT: SHAPE Skapa_Karta: N J 10000 0.02 BASKAT: NY"),
                                        QStringLiteral("L;karta.shp"));
        EXPECT_EQ(result.code, code) << result.page.toStdString();
        EXPECT_EQ(result.page.count(QStringLiteral("Oväntat filslut.")), 1) << result.page.toStdString();
        EXPECT_TRUE(QFile::exists(path(QStringLiteral("NY"))));
    }
}

// Cut where nothing looks wrong, a file must not pass for a whole one: the sheet that it should replace stays. Without
// its last line end it is still whole.
TEST_F(ExchangeProgram, HalfAFileReplacesNothing) {
    const auto before = mapFiles();
    const struct {
        const char *format, *settings, *types, *file;
        QByteArray keepTo; // the last thing that is left; empty: a number of bytes
        qsizetype bytes = 0;
    } cases[]{{"KF", "", "L", "karta.kf", ",E;\r\n"},
              {"GEN", "", "L", "karta.lin", "END\r\n"},
              {"GEN", "", "P", "karta.poi", "\r\n"},
              {"MIF", "", "L", "karta.mif", "PEN (1,2,0)\r\n"},
              {"MIF", "", "L", "karta.mif", ".00\r\n"},
              {"MIF", "F_PARA: 1 '0'", "L", "karta.mid", "\r\n"},
              {"DXF", "", "L", "karta.dxf", "SEQEND\r\n"},
              {"FF", "", "L", "karta.ff", {}, 2000},
              {"SHAPE", "", "P", "karta.shp", {}, 100 + 28 * 5}, // between two points
              {"SHAPE", "", "L", "karta.shx", {}, 100 + 8 * 5}};
    for (const auto& [format, settings, types, file, keepTo, bytes] : cases) {
        SCOPED_TRACE(testing::Message() << format << ' ' << file << ' ' << keepTo.toStdString());
        EXPECT_EQ(exportMap(QStringLiteral("UTFORMAT: ") + QLatin1String(format),
                            {QStringLiteral(";%1;karta").arg(QLatin1String(types))})
                      .code,
                  0);
        const QString name = QLatin1String(file), main = QString(name)
                                                             .replace(QStringLiteral(".mid"), QStringLiteral(".mif"))
                                                             .replace(QStringLiteral(".shx"), QStringLiteral(".shp"));
        const QString read = QStringLiteral("SELEKT: A 'R IMPORT' INFORMAT: %1 %2\nRENSA_BASFIL: J")
                                 .arg(QLatin1String(format), QLatin1String(settings)),
                      input = QLatin1String(types) + u';' + main;
        const QByteArray whole = Files::readAll(out(name)).value_or(QByteArray());
        const QByteArray half =
            whole.first(keepTo.isEmpty() ? bytes : whole.indexOf(keepTo, whole.size() / 2) + keepTo.size());
        ASSERT_LT(half.size(), whole.size() - 10);
        ASSERT_TRUE(Files::writeAll(out(name), half));
        Result result = importMap(read, input);
        EXPECT_EQ(result.code, 1) << result.page.toStdString();
        EXPECT_TRUE(mapFiles() == before);

        ASSERT_TRUE(Files::writeAll(out(name), whole.endsWith("\r\n") ? whole.chopped(2) : whole));
        result = importMap(read, input);
        EXPECT_NE(result.code, 1) << result.page.toStdString();
        EXPECT_FALSE(mapFiles() == before) << result.page.toStdString();
        ASSERT_TRUE(Files::writeAll(path(sheet), before[Paths::nameOf(sheet)]));
    }
}

// The sheet is to be replaced, and what should replace it is no whole file with objects on it.
TEST_F(ExchangeProgram, NoBadFileCostsAMap) {
    const auto before = mapFiles();
    QDir(path({})).mkdir(QStringLiteral("UT"));
    const QByteArray cut = "L7\r\n6346000.00 1451000.00\r\n6346000.00 1451100.00\r\nL7\r\n63460";
    const struct {
        const char *format, *types;
        QByteArray file;
        int code;
    } cases[]{{"SHAPE", "L", QByteArray(500, 'x'), 1},
              {"V/G-KART", "L", {}, 2},
              {"V/G-KART", "L", cut, 2},
              {"MIF", "L", "Hej\r\n", 2},
              {"KF", "L", "E\r\n", 2},
              {"GEN", "L", "1\r\n5 5\r\n9 9\r\nEND\r\nEND\r\n", 2},
              {"ORTNAMN", "T", {}, 2},
              {"SOS-MAP", "L", "Hej\r\n", 2}};
    for (const auto& [format, types, file, code] : cases)
        for (const char* clear : {"J", "S"}) {
            SCOPED_TRACE(testing::Message() << format << ' ' << clear << ' ' << file.toStdString());
            ASSERT_TRUE(Files::writeAll(out(QStringLiteral("fel.x")), file));
            const Result result = importMap(QStringLiteral("SELEKT: A 'R IMPORT' INFORMAT: %1\nRENSA_BASFIL: %2")
                                                .arg(QLatin1String(format), QLatin1String(clear)),
                                            QLatin1String(types) + QStringLiteral(";fel.x"));
            EXPECT_EQ(result.code, code) << result.page.toStdString();
            EXPECT_EQ(mapFiles(), before);
        }
    EXPECT_TRUE(importMap(QStringLiteral("INFORMAT: MIF"), QStringLiteral("L;borta.mif"))
                    .page.contains(QStringLiteral("FEL: \"borta.mif\" Fil saknas!")));
}

TEST_F(ExchangeProgram, BentTextsAndSymbolsAreTheSameAfterwards) {
    const QString text = QStringLiteral("text 1 \"Långsjön\""), bend = QStringLiteral("4000,4000 6000,5000 8000,4000"),
                  symbols = QStringLiteral("symbol 0 \"\" plats \"%1\"");
    put(QStringLiteral("karta bred\n%1 plats \"Långsjön\" 4000,4000 8000,4000 4000,4000 läge=7 böjd längs %2\n"
                       "%3 6000,9000 6000,9000 6000,9000 läge=5\n")
            .arg(text, bend, symbols.arg(QStringLiteral("1 2"))));
    const QByteArray map = bytes(sheet);
    const struct {
        const char *format, *type, *file, *out, *in;
    } cases[]{{"V/G-KART", "T", "karta.riv", "", ""},
              {"OCAD", "T", "karta.ocd", "SELEKT: A 'R OCAD'", ""},
              {"FF", "T", "karta.ff", "F_PARA: 5 '1'", ""},
              {"GEN", "T", "karta.txt", "F_PARA: 1 'J'", "F_PARA: 1 'J'"},
              {"GEN", "S", "karta.sym", "F_PARA: 1 'J'", "F_PARA: 1 'J'"},
              {"MIF", "S", "karta.mif", "F_PARA: 6 'R SKOG'", ""}};
    for (const auto& [format, type, file, out, in] : cases) {
        SCOPED_TRACE(testing::Message() << format << ' ' << type);
        ASSERT_TRUE(Files::writeAll(path(sheet), map));
        const QString word = QString::fromUtf8(format), kind = QString::fromUtf8(type);
        EXPECT_EQ(exportMap(QStringLiteral("UTFORMAT: %1 ").arg(word) + QLatin1String(out),
                            {QStringLiteral(";%1;karta").arg(kind)})
                      .code,
                  0);
        const Result back = importMap(QStringLiteral("SELEKT: A 'R IMPORT'\nRENSA_BASFIL: J\nINFORMAT: %1 ").arg(word) +
                                          QLatin1String(in),
                                      kind + u';' + QString::fromUtf8(file));
        EXPECT_EQ(back.code, 0) << back.page.toStdString();
        const QString now = content();
        if (kind == QLatin1String("T")) { // its letters begin at a node of the line
            EXPECT_TRUE(now.contains(text) && now.contains(QStringLiteral(" 4000,4000 läge=7"))) << now.toStdString();
            EXPECT_TRUE(now.contains(QStringLiteral("böjd längs ") + bend)) << now.toStdString();
        } else {
            for (const char* number : {"1", "2"})
                EXPECT_TRUE(now.contains(symbols.arg(QLatin1String(number)))) << now.toStdString();
        }
    }
}

TEST_F(ExchangeProgram, TextsOfAListWaitInColumnsToBePlaced) {
    QDir(path({})).mkdir(QStringLiteral("UT"));
    ASSERT_TRUE(
        Files::writeAll(out(QStringLiteral("namn.txt")),
                        Text::encode(QStringLiteral("12 Storskogen *3\r\n\r\n13 Lilla  myren\r\nB\u00e4cken*x\r\n"
                                                    "SLUT\r\nefter"))));
    const Result result =
        importMap(QStringLiteral("RENSA_BASFIL: J\nINFORMAT: TX-FILER F_PARA: 2 'J'"), QStringLiteral("T;namn.txt"));
    EXPECT_EQ(result.code, 0) << result.page.toStdString();
    const QString now = content();
    for (const char* text : {"text 3 \"12 Storskogen\" plats \"Storskogen\"",
                             "text 3 \"13 Lilla  myren\" plats \"Lilla  myren\"", "text 0 \"Bäcken\" plats \"Bäcken\""})
        EXPECT_TRUE(now.contains(QString::fromUtf8(text))) << text << '\n' << now.toStdString();
    EXPECT_FALSE(now.contains(QStringLiteral("efter")));
    ASSERT_TRUE(Files::writeAll(out(QStringLiteral("namn.txt")), "Storskogen\r\n"));
    EXPECT_TRUE(importMap(QStringLiteral("INFORMAT: TX-FILER"), QStringLiteral("T;namn.txt"))
                    .page.contains(QStringLiteral("FEL: Kod saknas på första texten.")));
}

TEST_F(ExchangeProgram, ADeletedRecordTakesItsShapeAndNoOthersCode) {
    QStringList expected = objects();
    EXPECT_EQ(exportMap(QStringLiteral("UTFORMAT: SHAPE"), {QStringLiteral(";L;karta")}).code, 0);
    QByteArray table = Files::readAll(out(QStringLiteral("karta.dbf"))).value_or(QByteArray());
    const int first = uchar(table[8]) + 256 * uchar(table[9]);
    ASSERT_EQ(table.mid(first, 3), " 7 ");
    table[first] = '*';
    ASSERT_TRUE(Files::writeAll(out(QStringLiteral("karta.dbf")), table));
    EXPECT_EQ(importMap(QStringLiteral("SELEKT: A 'R IMPORT'\nRENSA_BASFIL: J\nINFORMAT: SHAPE"),
                        QStringLiteral("L;karta.shp"))
                  .code,
              0);
    expected = expected.filter(QRegularExpression(QStringLiteral("^L")));
    ASSERT_TRUE(expected.removeOne(QStringLiteral("L7 2")));
    expected.prepend(QStringLiteral("L7 1"));
    EXPECT_EQ(objects(), expected);
}

TEST_F(ExchangeProgram, CentredTextsStandWhereTheyStood) {
    put(QStringLiteral("karta bred\ntext 1 \"Sjön\" plats \"Sjön\" 5000,4000 6000,4000 4000,4000 läge=8\n"));
    const auto left = [this] { // where its letters begin, in map units
        const QString place = content().section(QStringLiteral("plats \"Sjön\" "), 1).section(u' ', 2, 2);
        return place.section(u',', 0, 0).toInt();
    };
    const QByteArray map = bytes(sheet);
    std::optional<int> expected;
    for (const auto& [format, file] :
         {std::pair("KF", "karta.kf"), std::pair("V/G-KART", "karta.riv"), std::pair("DXF", "karta.dxf"),
          std::pair("FF", "karta.ff"), std::pair("SHAPE FALTNR_MAP_ATTRI: 1 2 5 4 3 0", "karta.shp")}) {
        ASSERT_TRUE(Files::writeAll(path(sheet), map));
        const QString word = QString::fromUtf8(format);
        EXPECT_EQ(exportMap(QStringLiteral("UTFORMAT: ") + word.section(u' ', 0, 0), {QStringLiteral(";T;karta")}).code,
                  0);
        importMap(QStringLiteral("SELEKT: A 'R IMPORT'\nRENSA_BASFIL: J\nINFORMAT: ") + word,
                  QStringLiteral("T;") + QString::fromUtf8(file));
        if (!expected) // this format has alignments of its own
            expected = left();
        EXPECT_LT(*expected, 4900);
        EXPECT_NEAR(left(), *expected, 4) << format;
    }
}

// Most programs number a table's rows or stands in its first field, where ours has the codes.
TEST_F(ExchangeProgram, RowNumbersAreNoCodes) {
    const QString line = QStringLiteral("\"LineString\",\"coordinates\":[[1450%3,6346000],[1450%3,6346100]]");
    const QString area = QStringLiteral(
        "\"Polygon\",\"coordinates\":[[[1450%3,6346000],[1450%3,6346100],[1451%3,6346100],[1450%3,6346000]]]");
    const auto codesOf = [this](const char* field, std::initializer_list<int> values, const QString& shape) {
        put(QStringLiteral("karta bred\n"));
        QStringList lines;
        for (const int value : values)
            lines += (QStringLiteral("{\"type\":\"Feature\",\"properties\":{\"%1\":%2},\"geometry\":{\"type\":") +
                      shape + QStringLiteral("}}"))
                         .arg(QLatin1String(field))
                         .arg(value)
                         .arg(100 + lines.size());
        EXPECT_TRUE(
            Files::writeAll(path(QStringLiteral("rader.json")),
                            ("{\"type\":\"FeatureCollection\",\"features\":[" + lines.join(u',') + "]}").toUtf8()));
        tool(QStringLiteral("ogr2ogr"),
             {QStringLiteral("-overwrite"), QStringLiteral("-a_srs"), QStringLiteral("EPSG:3021"),
              path(QStringLiteral("rader.shp")), path(QStringLiteral("rader.json"))});
        start({QStringLiteral("O_SHAPE_LINES"), path(QStringLiteral("rader.shp"))});
        return objects();
    };
    EXPECT_EQ(codesOf("OBJECTID", {1, 7, 31, 101}, line), QStringList{QStringLiteral("L3 4")}); // boundaries of stands
    EXPECT_EQ(codesOf("id", {7, 31, 31}, line), (QStringList{QStringLiteral("L7 1"), QStringLiteral("L31 2")}));
    EXPECT_EQ(codesOf("KOD", {7, 31}, line), (QStringList{QStringLiteral("L7 1"), QStringLiteral("L31 1")}));
    EXPECT_EQ(codesOf("AVD", {12, 46, 195}, area), QStringList{QStringLiteral("Y0 3")}); // to become stands
    EXPECT_EQ(codesOf("KOD", {46, 195}, area), (QStringList{QStringLiteral("Y46 1"), QStringLiteral("Y195 1")}));
    codesOf("MARKSLAG", {1, 2}, area);
    write(QStringLiteral("SdEGEN.INS"), QStringLiteral("Y195 1\nY46 2"));
    importMap(QStringLiteral("SELEKT: A 'R EGEN' NYA_KODER: 2 0 0 0 0 0 INFORMAT: SHAPE\nRENSA_BASFIL: J"),
              QStringLiteral("Y;") + path(QStringLiteral("rader.shp")));
    EXPECT_EQ(objects(), (QStringList{QStringLiteral("Y46 1"), QStringLiteral("Y195 1")})); // by a table of one's own
}

// The delivered table names every code of the map.
TEST_F(ExchangeProgram, OnlyKindsThatAreReadMakeRoom) {
    EXPECT_EQ(exportMap(QStringLiteral("UTFORMAT: SHAPE"), {QStringLiteral(";L;linjer")}).code, 0);
    const QStringList before = objects();
    const QByteArray old = bytes(sheet);
    const Result result = importMap(QStringLiteral("SELEKT: A 'R IMPORT' INFORMAT: SHAPE\nRENSA_BASFIL: S"),
                                    QStringLiteral("L;linjer.shp"));
    EXPECT_EQ(result.code, 0) << result.page.toStdString();
    EXPECT_TRUE(result.page.contains(QStringLiteral("45 objekt togs bort"))) << result.page.toStdString();
    EXPECT_EQ(bytes(sheet + QStringLiteral(".FORE")), old); // the way back
    EXPECT_EQ(objects(), before);
}

// The old file comes back with what has become of each name.
TEST_F(ExchangeProgram, PlaceNamesTellWhatHasChanged) {
    const QString text =
        QStringLiteral("text %1 \"%2\" plats \"%2\" %3 %3 %3 läge=7 attribut \"O%4       1     2 3 4 5 0\"\n");
    const auto map = [&](const QString& moved, const QString& more) {
        put(QStringLiteral("karta attribut bred textläge=2\n") +
            text.arg(QStringLiteral("1"), QStringLiteral("Lomsjön"), moved, QStringLiteral("100")) +
            text.arg(QStringLiteral("1"), QStringLiteral("Ekekulla"), QStringLiteral("2000,2000"),
                     QStringLiteral("101")) +
            text.arg(QStringLiteral("4"), QStringLiteral("Högeberg"), QStringLiteral("3000,3000"),
                     QStringLiteral("102")) +
            more);
    };
    const QString selected = QStringLiteral("SELEKT: A 'R EN' UTFORMAT: ORTNAMN F_PARA: 1 '%STARTKAT%\\UT\\%1'");
    write(QStringLiteral("SdEN.INS"), QStringLiteral("T1 Namn\nT4 Namn\nSLUT"));
    QDir(path({})).mkdir(QStringLiteral("UT"));
    ASSERT_TRUE(Files::writeAll(out(QStringLiteral("tom.tor")), "'H','A','B','C','D','E'\r\n"));
    map(QStringLiteral("1000,1000"),
        text.arg(QStringLiteral("1"), QStringLiteral("Borta"), QStringLiteral("4000,4000"), QStringLiteral("103")));
    EXPECT_EQ(exportMap(selected.arg(QStringLiteral("tom.tor")), {QStringLiteral(";T;forst")}).code, 0);

    write(QStringLiteral("SdEN.INS"), QStringLiteral("T1 Namn\nSLUT"));
    map(QStringLiteral("1500,1500"),
        text.arg(QStringLiteral("1"), QStringLiteral("Nytt"), QStringLiteral("5000,5000"), QStringLiteral("104")));
    EXPECT_EQ(exportMap(selected.arg(QStringLiteral("forst.tor")), {QStringLiteral(";T;sedan")}).code, 0);
    QStringList names;
    for (const QString& line : Text::readLines(out(QStringLiteral("sedan.tor"))).lines)
        if (line.startsWith(QStringLiteral("'O'")))
            names += line.section(u'\'', 5, 5) + u' ' + line.section(u'\'', -2, -2);
    names.sort();
    EXPECT_EQ(names.join(u','), QStringLiteral("Borta B,Ekekulla X,Lomsjön S,Nytt N")); // Högeberg's code stays at home
}

// Also where its letters have less room than they would take.
TEST_F(ExchangeProgram, ASpreadPlaceNameComesBackAsItWas) {
    QDir(path({})).mkdir(QStringLiteral("UT"));
    const QByteArray name = "'O',7,1,2,3,4,'5','Ekekulla',6346500,1451300,1,0,7,'','63465001451320','J','','X'\r\n";
    ASSERT_TRUE(Files::writeAll(out(QStringLiteral("in.tor")), name));
    EXPECT_EQ(importMap(QStringLiteral("RENSA_BASFIL: J INFORMAT: ORTNAMN"), QStringLiteral("T;in.tor")).code, 0);
    EXPECT_EQ(
        exportMap(QStringLiteral("UTFORMAT: ORTNAMN F_PARA: 1 '%STARTKAT%\\UT\\in.tor'"), {QStringLiteral(";T;ut")})
            .code,
        0);
    EXPECT_EQ(bytes(QStringLiteral("UT/ut.tor")), name);
}

TEST_F(ExchangeProgram, AFilePerCodeHoldsTheObjectsOfAllSheets) {
    EXPECT_EQ(exportMap(QStringLiteral("UTFORMAT: V/G-KART"), {QStringLiteral(";L;karta")}).code, 0);
    EXPECT_EQ(
        importMap(QStringLiteral("INFORMAT: V/G-KART\nSkapa_Karta: J N\nFILVAL: 0102"), QStringLiteral("L;karta.riv"))
            .code,
        0);
    EXPECT_EQ(exportMap(QStringLiteral("UTFORMAT: V/G-KART\nFILVAL: '*'"), {QStringLiteral(";L;*")}).code, 0);
    EXPECT_TRUE(objects().contains(QStringLiteral("L7 4"))); // two on each sheet
    EXPECT_EQ(Files::readAll(out(QStringLiteral("EkbaL7.riv"))).value_or(QByteArray()).count("L7"), 4);
}

// Without names of their own both would be called after the sheet.
TEST_F(ExchangeProgram, NoOutputTakesTheFileOfAnother) {
    const Result result = exportMap(QStringLiteral("UTFORMAT: SHAPE"), {QStringLiteral(";L;"), QStringLiteral(";Y;")});
    EXPECT_EQ(result.code, 1);
    EXPECT_TRUE(result.page.contains(QStringLiteral("FEL: Ekba0101.shp"))) << result.page.toStdString();
    constexpr int lines = 3, kind = 32; // in a shapefile's head
    EXPECT_EQ(bytes(QStringLiteral("UT/Ekba0101.shp")).mid(kind, 1), QByteArray(1, lines));
}

// Their numbers are all that holds an area and its attributes together.
TEST_F(ExchangeProgram, UngenerateRecordsHaveTheirAreasNumbersAndWholeKeys) {
    EXPECT_EQ(exportMap(QStringLiteral("UTFORMAT: GEN"), {QStringLiteral(";Y A0,2;karta")}).code, 0);
    QStringList areas, records;
    for (const QString& line : Text::readLines(out(QStringLiteral("karta.pol"))).lines)
        if (line.count(u' ') == 2)
            areas += line.section(u' ', 0, 0);
    for (const QString& line : Text::readLines(out(QStringLiteral("karta.ata"))).lines)
        if (!line.isEmpty())
            records += line;
    ASSERT_GT(areas.size(), 30);
    ASSERT_EQ(records.size(), areas.size());
    for (qsizetype i = 0; i < areas.size(); ++i) {
        EXPECT_EQ(records[i].section(u',', 0, 0), areas[i]);
        EXPECT_EQ(records[i].section(u'"', 1, 1).size(), 64) << records[i].toStdString();
    }
}

// A map that no stands belong to yet.
TEST_F(ExchangeProgram, AnExportOfKeysAloneTellsThatThereAreNone) {
    put(QStringLiteral("karta bred\nyta 42 0,0 500,0 500,500 0,0\n"));
    const Result result = exportMap(QStringLiteral("UTFORMAT: SHAPE"), {QStringLiteral(";Y A0,0;Ytor")});
    EXPECT_EQ(result.code, 2);
    EXPECT_TRUE(result.page.contains(QStringLiteral("OBS!! Filen är tom"))) << result.page.toStdString();
}

TEST_F(ExchangeProgram, AnExportFromBesideTheMapTellsThatItIsEmpty) {
    const QString settings = QStringLiteral("UTFORMAT: SHAPE\nKapRekt: K %1 %2 6345 6346");
    const QStringList outputs{QStringLiteral(";Y;ytor"), QStringLiteral(";T;texter")}; // no texts in the first place
    EXPECT_EQ(exportMap(settings.arg(1451).arg(1451.2), outputs).code, 0);
    const Result result = exportMap(settings.arg(1480).arg(1481), outputs);
    EXPECT_EQ(result.code, 2);
    EXPECT_TRUE(result.page.contains(QStringLiteral("OBS!! Inget av urvalet"))) << result.page.toStdString();
}

TEST_F(ExchangeProgram, ATextFileMayLackTheEndOfItsLastLine) {
    EXPECT_EQ(exportMap(QStringLiteral("UTFORMAT: V/G-KART"), {QStringLiteral(";L;karta")}).code, 0);
    const QByteArray file = bytes(QStringLiteral("UT/karta.riv"));
    const auto before = mapFiles();
    const struct { int missing, code; } cases[] = {{4, 2}, {2, 0}}; // bytes; within a number it may be cut
    for (const auto& [missing, code] : cases) {
        ASSERT_TRUE(Files::writeAll(out(QStringLiteral("karta.riv")), file.chopped(missing)));
        EXPECT_EQ(importMap(QStringLiteral("SELEKT: A 'R IMPORT' INFORMAT: V/G-KART RENSA_BASFIL: J"),
                            QStringLiteral("L;karta.riv"))
                      .code,
                  code);
        EXPECT_EQ(mapFiles() == before, code == 2);
    }
}

TEST_F(ExchangeProgram, OnlyOthersLinesWithMapInfosUsualPenBecomeBoundaries) {
    put(QStringLiteral("karta bred\nlinje 0 1000,1000 2000,1000\n"));
    EXPECT_EQ(exportMap(QStringLiteral("UTFORMAT: MIF F_PARA: 6 'R SKOG'"), {QStringLiteral(";L;karta")}).code, 0);
    ASSERT_TRUE(Files::writeAll(out(QStringLiteral("karta.mif")),
                                bytes(QStringLiteral("UT/karta.mif")) +
                                    "Line 1451000 6346000 1451100 6346000\r\n    Pen (1,2,0)\r\n"));
    importMap(QStringLiteral("SELEKT: A 'R IMPORT' INFORMAT: MIF NYA_KODER: 2 0 3 0 0 0\nRENSA_BASFIL: J"),
              QStringLiteral("L;karta.mif"));
    EXPECT_EQ(objects(), (QStringList{QStringLiteral("L0 1"), QStringLiteral("L3 1")}));
}

TEST_F(ExchangeProgram, AFilesOwnGridIsMovedAndScaledOntoTheMaps) {
    QDir(path({})).mkdir(QStringLiteral("UT"));
    ASSERT_TRUE(Files::writeAll(out(QStringLiteral("lokal.lin")), "31\r\n1200 2400\r\n1400 2000\r\nEND\r\nEND\r\n"));
    EXPECT_EQ(importMap(QStringLiteral("SELEKT: A 'R IMPORT' INFORMAT: GEN RENSA_BASFIL: J\n"
                                       "KOORDKONV: J 1000 2000 1451 6346 0.5"),
                        QStringLiteral("L;lokal.lin"))
                  .code,
              0);
    EXPECT_EQ(exportMap(QStringLiteral("UTFORMAT: GEN"), {QStringLiteral(";L;igen")}).code, 0);
    const QByteArray lines = bytes(QStringLiteral("UT/igen.lin"));
    EXPECT_TRUE(lines.contains("1451100.0") && lines.contains("6346200.0") && lines.contains("1451200.0"))
        << lines.toStdString();
}

// No map file keeps the transfer lines, whose code is the last one.
TEST_F(ExchangeProgram, NewDetailsNeverBecomeTransferLines) {
    QDir(path({})).mkdir(QStringLiteral("UT"));
    ASSERT_TRUE(
        Files::writeAll(out(QStringLiteral("ny.lin")), "NYTT\r\n1451000 6346000\r\n1451100 6346000\r\nEND\r\nEND\r\n"));
    write(QStringLiteral("SdALLA.INS"), QStringLiteral("L398 Sista\nL399 399\nSLUT"));
    const QString settings = QStringLiteral("SELEKT: A 'R ALLA' INFORMAT: GEN RENSA_BASFIL: J");
    const Result result = importMap(settings, QStringLiteral("L;ny.lin"));
    EXPECT_TRUE(result.page.contains(QStringLiteral("\nL398 NYTT"))) << result.page.toStdString();
    EXPECT_EQ(objects(), QStringList{QStringLiteral("L398 1")});

    ASSERT_TRUE(
        Files::writeAll(out(QStringLiteral("ny.lin")), "399\r\n1451000 6346000\r\n1451100 6346000\r\nEND\r\nEND\r\n"));
    EXPECT_TRUE(
        importMap(settings, QStringLiteral("L;ny.lin")).page.contains(QStringLiteral("OBS!! Linjer med kod 399")));
    EXPECT_EQ(objects(), QStringList{QStringLiteral("L398 1")});
}

TEST_F(ExchangeProgram, ARecordWithoutCodeIsToldAndTakesNoNeighboursCode) {
    QDir(path({})).mkdir(QStringLiteral("UT"));
    ASSERT_TRUE(Files::writeAll(out(QStringLiteral("tva.mif")),
                                "Version 300\nDelimiter \",\"\nColumns 1\n  KOD Char(9)\nData\n"
                                "Line 1451000 6346000 1451100 6346000\nLine 1451000 6346100 1451100 6346100\n"));
    ASSERT_TRUE(Files::writeAll(out(QStringLiteral("tva.mid")), "\"31.0\"\n\"\"\n")); // as a field with decimals has it
    const Result result = importMap(QStringLiteral("SELEKT: A 'R IMPORT' INFORMAT: MIF F_PARA: 1 '0' RENSA_BASFIL: J"),
                                    QStringLiteral("L;tva.mif"));
    EXPECT_EQ(result.code, 1);
    EXPECT_TRUE(result.page.contains(QStringLiteral("FEL: Attribut fel"))) << result.page.toStdString();
    EXPECT_EQ(objects(), (QStringList{QStringLiteral("L0 1"), QStringLiteral("L31 1")}));
}

TEST_F(ExchangeProgram, WhatIsNotReadIsTold) {
    EXPECT_EQ(
        exportMap(QStringLiteral("UTFORMAT: SHAPE"), {QStringLiteral(";P;punkter"), QStringLiteral(";L;linjer")}).code,
        0);
    const QStringList before = objects();
    Result result = start({QStringLiteral("O_SHAPE_LINES"), out(QStringLiteral("punkter.shp"))});
    EXPECT_EQ(result.code, 2);
    EXPECT_EQ(result.page.count(QStringLiteral("OBS!! Inget lagrades")), 1) << result.page.toStdString();
    EXPECT_EQ(objects(), before);

    result = start({QStringLiteral("O_SHAPE_LINES"), out(QStringLiteral("linjer.shp"))});
    EXPECT_EQ(result.code, 2);
    EXPECT_TRUE(result.page.contains(QStringLiteral("OBS!! 45 objekt ligger precis på andra")))
        << result.page.toStdString();
    EXPECT_FALSE(result.page.contains(QStringLiteral("Inget lagrades"))) << result.page.toStdString();

    ASSERT_TRUE(QFile::remove(out(QStringLiteral("linjer.dbf"))));
    result = start({QStringLiteral("O_SHAPE_LINES"), out(QStringLiteral("linjer.shp"))});
    EXPECT_EQ(result.code, 2);
    EXPECT_TRUE(result.page.contains(QStringLiteral("OBS!! Attribut filen linjer.dbf saknas.")))
        << result.page.toStdString();
}

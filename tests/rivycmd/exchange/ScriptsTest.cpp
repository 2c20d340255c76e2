#include "maplib/store/KarFile.h"
#include "platform/registers/Db3.h"
#include "tests/rivycmd/exchange/ExchangeProgram.h"

#include <QRegularExpression>

// The scripts that plan's menus start.

TEST_F(ExchangeProgram, StandsGoAndComeWithTheirKeys) {
    const auto map = [this] {
        const QByteArray file = bytes(sheet);
        ByteReader reader(file);
        MapContents contents;
        QString error;
        EXPECT_TRUE(KarFile::read(reader, contents, error));
        return contents;
    };
    const auto keysOfMap = [&] {
        const MapContents contents = map();
        QMap<QByteArray, int> keys;
        for (int code = 100; code < 195 && code < int(contents.areas.size()); ++code)
            for (const Area& area : contents.areas[std::size_t(code)])
                if (!area.attributes.empty())
                    ++keys[area.attributes[0].bytes().toByteArray()];
        return keys;
    };
    const QMap<QByteArray, int> expected = keysOfMap();
    ASSERT_GT(expected.size(), 30);
    MapContents themed = map(); // a pattern lies on a copy of its stand
    Area pattern = themed.areas[105].at(0);
    pattern.attributes[0].data[55] = '5';
    themed.areas[46].push_back(pattern);
    const QByteArray name = QByteArray("Hus 3").leftJustified(64); // whose blank is where a moved key has one
    Area house = pattern;
    house.attributes[0].setBytes(name);
    themed.areas[60].push_back(house);
    ByteWriter changed;
    KarFile::write(changed, themed);
    ASSERT_TRUE(Files::writeAll(path(sheet), changed.data()));
    const QStringList areas = objects().filter(QRegularExpression(QStringLiteral("^Y(?!46 )")));
    EXPECT_EQ(start({QStringLiteral("E_Arcview")}).code, 0);
    const QString ytor = path(QStringLiteral("EXPOFILE/Ekbacken/Ytor"));
    QMap<QByteArray, int> found;
    RDb3File table;
    ASSERT_TRUE(table.open(ytor + QStringLiteral(".dbf"), true));
    EXPECT_EQ(table.fields()[0].name, QStringLiteral("KEY"));
    for (int i = 0; table.goTo(i); ++i)
        ++found[table.raw(0).toByteArray()];
    EXPECT_EQ(found.take(QByteArray(64, ' ')), 12) << "a lake, a turning place and houses";
    EXPECT_EQ(found.take(name), 1);
    EXPECT_EQ(found, expected);

    write(QStringLiteral("O_IN.INS"),
          QStringLiteral("INFORMAT: SHAPE\nNYA_KODER: 2 -1 -1 100 -1 -1 KOD_VIA_FILNAMN: J\nRENSA_BASFIL: J\n"
                         "IMPORT: ';Y A0,0;%1.shp'\nSTARTDIREKT:")
              .arg(ytor));
    EXPECT_EQ(start({QStringLiteral("O_IN")}).code, 0);
    EXPECT_EQ(keysOfMap(), expected);

    write(QStringLiteral("O_IN.INS"),
          QStringLiteral("INFORMAT: SHAPE\nRENSA_BASFIL: J\nIMPORT: ';Y;%1.shp'\nSTARTDIREKT:").arg(ytor));
    EXPECT_EQ(start({QStringLiteral("O_IN")}).code, 0);
    EXPECT_EQ(keysOfMap(), expected) << "also when nobody asks for attributes";
    EXPECT_EQ(objects().filter(QStringLiteral("Y")), areas) << "with their codes, lakes and buildings too";
    EXPECT_FALSE(content().contains(QString(64, u' '))) << "what has no stand has no blank key either";
    EXPECT_TRUE(content().contains(QStringLiteral("\"Hus 3")));

    write(QStringLiteral("O_IN.INS"), QStringLiteral("INFORMAT: SHAPE\nKOORDKONV: J 1451000 6346000 1452 6346 1\n"
                                                     "IMPORT: ';Y;%1.shp'\nSTARTDIREKT:")
                                          .arg(ytor));
    EXPECT_EQ(start({QStringLiteral("O_IN")}).code, 2);
    EXPECT_EQ(keysOfMap(), expected) << "another property's stands are not those of the map";

    ASSERT_TRUE(QDir().mkpath(path(QStringLiteral("UT"))));
    tool(QStringLiteral("ogr2ogr"), {out(QStringLiteral("andra.shp")), ytor + QStringLiteral(".shp")});
    write(QStringLiteral("O_IN.INS"), QStringLiteral("INFORMAT: SHAPE\nRENSA_BASFIL: J\nIMPORT: ';Y;%1'\nSTARTDIREKT:")
                                          .arg(out(QStringLiteral("andra.shp"))));
    EXPECT_EQ(start({QStringLiteral("O_IN")}).code, 0);
    EXPECT_EQ(keysOfMap(), expected) << "also when another program has saved it, without the keys' leading blanks";

    QString halves;
    for (const char* half : {"1450000 6340000 1451000 6350000", "1451000 6340000 1460000 6350000"}) {
        const QString file = out(QStringLiteral("halva%1.shp").arg(halves.size()));
        tool(QStringLiteral("ogr2ogr"), QStringList{QStringLiteral("-clipsrc")} +
                                            QString::fromLatin1(half).split(u' ') +
                                            QStringList{file, ytor + QStringLiteral(".shp")});
        halves += QStringLiteral("IMPORT: ';Y;%1'\n").arg(file);
    }
    write(QStringLiteral("O_IN.INS"), QStringLiteral("INFORMAT: SHAPE\nRENSA_BASFIL: J\n%1STARTDIREKT:").arg(halves));
    EXPECT_EQ(start({QStringLiteral("O_IN")}).code, 0) << "a stand may have parts in two files";
    EXPECT_EQ(keysOfMap().keys(), expected.keys());

    tool(QStringLiteral("ogr2ogr"), {QStringLiteral("-select"), QStringLiteral("KEY"), out(QStringLiteral("fler.shp")),
                                     ytor + QStringLiteral(".shp")});
    write(QStringLiteral("O_IN.INS"), QStringLiteral("INFORMAT: SHAPE\nRENSA_BASFIL: J\nNYA_KODER: 2 -1 -1 100 -1 -1\n"
                                                     "IMPORT: ';Y;%1'\nSTARTDIREKT:")
                                          .arg(out(QStringLiteral("fler.shp"))));
    start({QStringLiteral("O_IN")});
    EXPECT_TRUE(keysOfMap().isEmpty()) << "other programs call a field KEY, too";

    for (const auto& [other, code] : {std::pair{"x", 2}, {"x*", 0}}) { // one that is named should be there
        write(
            QStringLiteral("O_IN.INS"),
            QStringLiteral("INFORMAT: SHAPE\nRENSA_BASFIL: J\nIMPORT: ';Y;%1.shp'\nIMPORT: ';L;%1%2.shp'\nSTARTDIREKT:")
                .arg(ytor, QLatin1String(other)));
        EXPECT_EQ(start({QStringLiteral("O_IN")}).code, code) << other;
    }
}

TEST_F(ExchangeProgram, AnotherProgramReadsWhatTheScriptsWrite) {
    ASSERT_TRUE(Text::writeLines(path(QStringLiteral("Ekbacken/garmin.dat")),
                                 {QStringLiteral("Volym;0;F;5;0"), QStringLiteral("DATA:")}));
    const struct {
        const char *script, *layer, *says;
    } cases[]{{"E_Arcview", "EXPOFILE/Ekbacken/Ytor.shp", "KEY: String (64.0)"},
              {"E_Arcview", "EXPOFILE/Ekbacken/linjer.shp", "TYP: Integer (4.0)"},
              {"E_Arcview", "EXPOFILE/Ekbacken/symboler.shp", "TEXT: Integer (4.0)"},
              {"E_Arcview", "EXPOFILE/Ekbacken/texter.shp", "TEXT (String) = Högeberg"},
              {"E_Mapinfo", "EXPOFILE/Ekbacken/avd.mif", "SKIFTE: String (6.0)"},
              {"E_Mapinfo", "EXPOFILE/Ekbacken/texter.mif", "Högeberg"},
              {"E_Timbertrack", "EXPOFILE/Ekbacken/stand.mif", "GSY_Key: String (64.0)"},
              {"E_PCSKOG", "pcSkog_ut/ytor.shp", "avdnrdel: Integer (4.0)"}};
    for (const auto& [script, layer, says] : cases) {
        SCOPED_TRACE(layer);
        EXPECT_EQ(start({QString::fromUtf8(script)}).code, 0);
        const QString read = tool(QStringLiteral("ogrinfo"), {QStringLiteral("-al"), path(QString::fromUtf8(layer))});
        EXPECT_TRUE(read.contains(QString::fromUtf8(says))) << read.left(2000).toStdString();
        EXPECT_FALSE(read.contains(QStringLiteral("Warning")) || read.contains(QStringLiteral("ERROR")));
    }
    for (const char* script : {"E_Garmin", "E_GarminFriluftskarta"})
        EXPECT_EQ(start({QString::fromUtf8(script)}).code, 0);
    const QByteArray plan = bytes(QStringLiteral("EXPOFILE/GARMINPLAN/Skogsbruksplan.mp"));
    EXPECT_TRUE(plan.contains("Label=1,") && !plan.contains("Label=,")) << "roads and houses have no stand's figures";
}

TEST_F(ExchangeProgram, WhatHasAnotherProjectionComesToItsPlace) {
    const QStringList before = objects();
    EXPECT_EQ(start({QStringLiteral("E_Arcview")}).code, 0);
    const QString lines = path(QStringLiteral("EXPOFILE/Ekbacken/linjer.shp")),
                  moved = path(QStringLiteral("sweref.shp"));
    tool(QStringLiteral("ogr2ogr"), {QStringLiteral("-s_srs"), QStringLiteral("EPSG:3021"), QStringLiteral("-t_srs"),
                                     QStringLiteral("EPSG:3006"), moved, lines});
    const Result result = start({QStringLiteral("O_SHAPE_LINES"), moved});
    EXPECT_TRUE(result.page.contains(QStringLiteral("Annat projektionssystem än kartan"))) << result.page.toStdString();
    EXPECT_TRUE(result.page.contains(QStringLiteral("  1450,000   1452,400"))) << result.page.toStdString();
}

TEST_F(ExchangeProgram, TablesInUtf8GiveTheSameCodes) {
    const QStringList lines = objects().filter(QStringLiteral("L"));
    EXPECT_EQ(
        exportMap(QStringLiteral("UTFORMAT: SHAPE F_PARA: 5 '87' SELEKT: A 'R SKOG'"), {QStringLiteral(";L;karta")})
            .code,
        0);
    tool(QStringLiteral("ogr2ogr"), {QStringLiteral("-lco"), QStringLiteral("ENCODING=UTF-8"),
                                     out(QStringLiteral("utf.shp")), out(QStringLiteral("karta.shp"))});
    ASSERT_TRUE(Files::readAll(out(QStringLiteral("utf.dbf"))).value_or(QByteArray()).contains("V\xc3\xa4g"));
    const Result result = importMap(QStringLiteral("SELEKT: A 'R IMPORT'\nRENSA_BASFIL: J\nINFORMAT: SHAPE"),
                                    QStringLiteral("L;utf.shp"));
    EXPECT_EQ(result.code, 0) << result.page.toStdString();
    EXPECT_EQ(objects(), lines);
}

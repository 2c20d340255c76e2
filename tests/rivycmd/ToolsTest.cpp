// Batch commands that prepare a map for an outside system, by the built program.
#include "maplib/MapSession.h"
#include "maplib/geom/RivMath.h"
#include "maplib/store/KarFile.h"
#include "maplib/symbology/LagraMan.h"
#include "tests/rivycmd/Program.h"

#include <QImage>

namespace {

class Tools : public Program {
protected:
    Result batch(const QString& commands) {
        write(QStringLiteral("B_PROV.INS"),
              QStringLiteral("#KARTA\nRIVYBATCH: BASKAT: Ekbacken FILVAL: '0101'\n#COMMANDS\n") + commands +
                  QStringLiteral("\nSTARTDIREKT:"));
        return start({QStringLiteral("B_PROV")});
    }
    MapContents contents() const {
        MapContents map;
        QString error;
        const QByteArray all = bytes(sheet);
        ByteReader reader(all);
        EXPECT_TRUE(KarFile::read(reader, map, error));
        return map;
    }
    std::vector<std::vector<Line>> lines() const { return contents().lines; }
};

} // namespace

TEST_F(Tools, SymbolsOfAnotherSystemBecomeASymbology) {
    ASSERT_TRUE(Files::writeAll(path(QStringLiteral("koder.txt")), "road,101\r\npath,102\r\nroad again,101\r\n"));
    ASSERT_TRUE(Files::writeAll(path(QStringLiteral("symboler.xml")), R"(<?xml version="1.0" encoding="UTF-8"?>
<cps_symbolconverter><header><a>1</a></header><line>
<symbol><symbol_id>101</symbol_id><symbol_name>V&#228;g</symbol_name>
 <layers><layer_id>1</layer_id><units>points</units><color>CMYK 10 20 30 40</color><width>1</width></layers></symbol>
<symbol><symbol_id>102</symbol_id><symbol_name>Stig</symbol_name>
 <layers><layer_id>1</layer_id><units>millimeters</units><width>0.2</width><pattern>2 1</pattern><interval>0.5</interval></layers>
 <layers><layer_id>2</layer_id><units>millimeters</units><width>0.1</width><color>RGB 1</color></layers></symbol>
</line></cps_symbolconverter>)"));
    const Result result = batch(QStringLiteral("PRE_ARC_IMPORT: '%1' '%2' 2")
                                    .arg(path(QStringLiteral("koder.txt")), path(QStringLiteral("symboler.xml"))));
    EXPECT_EQ(result.code, 0) << result.page.toStdString();
    EXPECT_TRUE(result.page.contains(QStringLiteral("4 codes saved in SdPreArcImport.INS")));
    EXPECT_TRUE(result.page.contains(QStringLiteral("OBS! error: color=RGB 1  symbol_id=102  layer_id=2")));
    EXPECT_TRUE(bytes(QStringLiteral("RITVY.UBE/SdPreArcImport.INS"))
                    .contains("\r\nL1    road         ;101\r\nL2    path         ;102\r\n"));
    MapSession session;
    const SessionScope scope(session);
    TManerListor set;
    ASSERT_TRUE(LagraMan::ReadManerChain(path(QStringLiteral("RITVY.UBE/M_PreArcImport.INS")), set));
    const auto* road = set.find(ObjectType::Line, 1);
    const auto* path = set.find(ObjectType::Line, 2);
    ASSERT_TRUE(road && path && set.find(ObjectType::Line, 3));
    EXPECT_NEAR(road->Pen[0].Width, 0.3527777 / 2, 1e-6);
    EXPECT_EQ(road->Pen[0].Cmyk[3], 40);
    EXPECT_EQ(path->LineKind, 1);
    EXPECT_FLOAT_EQ(path->DashLength, 0.5f);
    EXPECT_FLOAT_EQ(path->GapLength, 0.25f);
    EXPECT_TRUE(set.find(ObjectType::Line, 2, 1));

    EXPECT_NE(batch(QStringLiteral("PRE_ARC_IMPORT: saknas.txt saknas.xml 1")).code, 0);
}

TEST_F(Tools, DashesBecomeLinesOfTheirOwn) {
    constexpr size_t ditch = 21;
    const auto before = lines();
    double length = 0;
    for (const Line& line : before[ditch])
        length += RivMath::Length(line.nodes);
    const Result result = batch(QStringLiteral("LOADMAP:\nSPLITT_DASHLINE:\nSAVEMAP:"));
    EXPECT_EQ(result.code, 0) << result.page.toStdString();
    const auto after = lines();
    EXPECT_GT(after[ditch].size(), 5 * before[ditch].size());
    double dashes = 0;
    for (const Line& line : after[ditch])
        dashes += RivMath::Length(line.nodes);
    EXPECT_NEAR(dashes / length, 2.2 / 2.9, 0.05);  // the share of the dashes in their pattern
    EXPECT_EQ(after[10].size(), before[10].size()); // contours are drawn whole
    constexpr size_t powerLine = 40;                // and so is what only has dots on it
    ASSERT_EQ(after[powerLine].size(), before[powerLine].size());
    EXPECT_EQ(after[powerLine][0].nodes, before[powerLine][0].nodes);
}

TEST_F(Tools, DashesFollowImportedPatternsToTheirEnd) {
    constexpr size_t ditch = 21;
    const QString looks = path(QStringLiteral("RITVY.UBE/M_SKOG.INS"));
    const struct {
        std::vector<quint8> pattern; // dash first
        bool gapFirst, meets;        // another line goes on at its start
        std::vector<int> dashes;     // of a line of 10 000 units: where each begins and ends
    } cases[] = {{{60, 10, 20, 10, 20, 10}, false, false, {0, 3158, 3684, 4737, 5263, 6316, 6842, 10000}},
                 {{60, 10, 20, 10, 20, 10}, false, true, {0, 1579, 2105, 3158, 3684, 4737, 5263, 8421, 8947, 10000}},
                 {{50, 30}, true, false, {1579, 4211, 5789, 8421}}};
    for (const auto& c : cases) {
        {
            MapSession session;
            const SessionScope scope(session);
            TManerListor set;
            ASSERT_TRUE(LagraMan::ReadManerChain(looks, set));
            TManerDef look = *set.find(ObjectType::Line, ditch);
            look.LineKind = TManerDef::Dashed;
            look.DashList = c.pattern;
            look.StartsWithGap = c.gapFirst;
            constexpr float unit = 0.5f; // mm; the line is 100 mm long
            look.DashLength = float(c.pattern[0]) * unit;
            look.GapLength = float(c.pattern[1]) * unit;
            set.add(look);
            ASSERT_TRUE(LagraMan::WriteManer(looks, set));
        }
        MapContents map = contents();
        for (std::vector<Line>& code : map.lines)
            code.clear();
        map.lines[ditch].emplace_back(Nodes{{1000, 1000}, {5000, 1000}, {11000, 1000}});
        if (c.meets)
            map.lines[3].emplace_back(Nodes{{1000, 1000}, {500, 5000}});
        ByteWriter bytes;
        KarFile::write(bytes, map);
        ASSERT_TRUE(Files::writeAll(path(sheet), bytes.data()));
        EXPECT_EQ(batch(QStringLiteral("LOADMAP:\nSPLITT_DASHLINE:\nSAVEMAP:")).code, 0);
        std::vector<int> dashes;
        const auto after = lines();
        for (const Line& line : after[ditch])
            for (const Node end : {line.nodes.front(), line.nodes.back()})
                dashes.push_back(end.x - 1000);
        std::ranges::sort(dashes);
        EXPECT_EQ(dashes, c.dashes);
    }
}

TEST_F(Tools, AThemeFileNamesItsFolder) {
    ASSERT_TRUE(QDir().mkpath(path(QStringLiteral("Ut"))));
    ASSERT_TRUE(Files::writeAll(path(QStringLiteral("vagar.odb")), "a %utkat%\\vagar.shp b\r\n"));
    const QString command =
        QStringLiteral("CREATE_ARCVIEW_TEMA: '%1' '%2' ").arg(home->path(), path(QStringLiteral("Ut")));
    EXPECT_TRUE(batch(command + QStringLiteral("vagar x")).page.contains(QStringLiteral("Kartan saknade temat")));
    ASSERT_TRUE(Files::writeAll(path(QStringLiteral("Ut/vagar.shp")), "x"));
    EXPECT_EQ(batch(command + QStringLiteral("vagar x")).code, 0);
    EXPECT_EQ(bytes(QStringLiteral("Ut/ExtThm.odb")),
              "a " + path(QStringLiteral("Ut")).toLower().toUtf8() + "\\vagar.shp b\r\n");
}

TEST_F(Tools, AMapGetsItsBackgroundFromAFolderOfPictures) {
    const QString folder = path(QStringLiteral("Orto")), map = path(QStringLiteral("Ekbacken"));
    ASSERT_TRUE(QDir().mkpath(folder));
    QImage picture(400, 300, QImage::Format_RGB32);
    picture.fill(Qt::green);
    ASSERT_TRUE(picture.save(folder + QStringLiteral("/a.jpg")));
    ASSERT_TRUE(Files::writeAll(folder + QStringLiteral("/a.jgw"), "10\n0\n0\n-10\n1449500\n6347500\n"));
    write(QStringLiteral("IrORTO.INS"), QStringLiteral("PARA: 20.0 ; 10.0 ; 1 ; 20 ; 15.000"));
    const Result result = batch(QStringLiteral("CREATE_MAP_RASTER: 'R ORTO' '%1'").arg(folder));
    EXPECT_EQ(result.code, 0) << result.page.toStdString();
    EXPECT_TRUE(QFile::exists(map + QStringLiteral("/RivD0.jpg")) &&
                QFile::exists(map + QStringLiteral("/RASTER.DAT")));
    EXPECT_EQ(batch(QStringLiteral("CREATE_MAP_RASTER: 'R BORTA'")).code, 1);
}

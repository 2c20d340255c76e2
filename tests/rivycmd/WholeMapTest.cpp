// Functions that move a whole map or read another one, by the built program on the sample map.
#include "maplib/definitions/SheetIndex.h"
#include "maplib/state/RivData.h"
#include "maplib/store/AreaShapes.h"
#include "maplib/store/KarFile.h"
#include "tests/rivycmd/Program.h"

namespace {

class WholeMap : public Program {
protected:
    const QString indexFile = QStringLiteral("Ekbacken/Ekba0000"), second = QStringLiteral("Ekbacken/Ekba0102.KAR");

    Result check(const QString& lines) {
        write(QStringLiteral("K_PROV.INS"), QStringLiteral("BASKAT: Ekbacken FILVAL: '0101' SELEKT: E -\n") + lines +
                                                QStringLiteral("\nSTARTDIREKT:"));
        return start({QStringLiteral("K_PROV")});
    }
    MapState index() const {
        MapState map;
        EXPECT_TRUE(SheetIndex::read(bytes(indexFile), map));
        return map;
    }
    MapContents contents(const QString& file) const {
        MapContents map;
        QString error;
        const QByteArray all = bytes(file);
        ByteReader reader(all);
        EXPECT_TRUE(KarFile::read(reader, map, error)) << error.toStdString();
        return map;
    }
    // The outlines of all areas, metres of the grid.
    std::vector<PointD> places(const QString& file) const {
        const MapState map = index();
        std::vector<PointD> places;
        for (const auto& areas : contents(file).areas)
            for (const Area& area : areas)
                for (const Ring& ring : area.rings)
                    for (const Node& node : ring.nodes)
                        places.push_back(map.toWorld(node));
        return places;
    }
    void addSecondSheet() const {
        MapState map = index();
        map.sheet(1, 2) = map.sheet(1, 1);
        ASSERT_TRUE(Files::writeAll(path(indexFile), SheetIndex::write(map)));
        ASSERT_TRUE(Files::writeAll(path(second), bytes(sheet)));
    }
};

std::vector<PointD> transformed(const std::vector<PointD>& places) {
    QProcess tool;
    tool.start(QStringLiteral("gdaltransform"), {QStringLiteral("-s_srs"), QStringLiteral("EPSG:3021"),
                                                 QStringLiteral("-t_srs"), QStringLiteral("EPSG:3006")});
    for (const PointD p : places)
        tool.write(QByteArray::number(p.x, 'f', 3) + ' ' + QByteArray::number(p.y, 'f', 3) + '\n');
    tool.closeWriteChannel();
    EXPECT_TRUE(tool.waitForFinished(60000));
    std::vector<PointD> result;
    for (const QByteArray& line : tool.readAllStandardOutput().trimmed().split('\n')) {
        const auto numbers = line.split(' ');
        result.emplace_back(numbers.value(0).toDouble(), numbers.value(1).toDouble());
    }
    return result;
}

} // namespace

TEST_F(WholeMap, MovesToAnotherProjectionWithAllItsSheets) {
    addSecondSheet();
    ASSERT_TRUE(Files::writeAll(path(QStringLiteral("Ekbacken/UTSNITT.LST")),
                                "Gården;1450100.000;6345100.000;1450500.000;6345400.000\r\n"));
    const auto expected = transformed(places(sheet));
    const Result result = check(QStringLiteral("PROJEKTION: '0;1;0;0;15;0.9996;0;500000'"));
    EXPECT_EQ(result.code, 0) << result.page.toStdString();
    for (const QString& file : {sheet, second}) {
        const auto now = places(file);
        ASSERT_EQ(now.size(), expected.size());
        double farthest = 0;
        for (size_t i = 0; i < now.size(); ++i)
            farthest = std::max(farthest, RivMath::Distance(now[i], expected[i]));
        EXPECT_LT(farthest, 0.2);
    }
    const MapState map = index();
    EXPECT_EQ(map.projection.scale, 0.9996);
    const Box box = map.sheet(1, 1).extent();
    for (const PointD p : expected)
        EXPECT_TRUE(box.contains(RivMath::RoundCoord(map.toInternal(p))));
    const PointD corner = transformed({{1450100, 6345400}})[0];
    const QByteArrayList extract = bytes(QStringLiteral("Ekbacken/UTSNITT.LST")).trimmed().split(';');
    EXPECT_NEAR(extract[1].toDouble(), corner.x, 15);
    EXPECT_TRUE(QDir(path(this->Program::map)).entryList({QStringLiteral("*~*")}).isEmpty());
}

TEST_F(WholeMap, AShiftMovesOnlyTheOrigin) {
    const auto before = places(sheet);
    const QByteArray file = bytes(sheet);
    const Result result = check(QStringLiteral("TRANSFORMERA: 'Affin;100;1;0;-50;0;1'"));
    EXPECT_EQ(result.code, 0) << result.page.toStdString();
    EXPECT_EQ(bytes(sheet), file);
    EXPECT_NEAR(places(sheet)[0].x, before[0].x + 10, 1e-6);
    EXPECT_NEAR(places(sheet)[0].y, before[0].y + 5, 1e-6);
}

TEST_F(WholeMap, WhatCannotBeDoneLeavesTheMapAsItWas) {
    addSecondSheet();
    const struct {
        const char *what, *lines, *says;
    } cases[] = {
        {"no scale", "TRANSFORMERA: 'Affin;0;0;0;0;0;0'", "FEL: Parametrarna är fel"},
        {"flat", "TRANSFORMERA: 'Affin;0;1;1;0;1;1'", "FEL: Parametrarna är fel"},
        {"hardly any scale", "TRANSFORMERA: 'Affin;0;1e-9;0;0;0;1e-9'", "FEL: Parametrarna är fel"},
        {"beyond the earth", "TRANSFORMERA: 'Affin;1e300;1;0;0;0;1'", "FEL: Parametrarna är fel"},
        {"too large", "TRANSFORMERA: 'Affin;0;1000000;0;0;0;1000000'", "FEL: Kartan hamnar utanför tillåtna gränser"},
        {"in a list", "KOLLAOBJEKT: Nej\nTRANSFORMERA: 'Affin;9;1;0;9;0;1'", "Får ej vara i en lista"},
        {"no such map", "LASIN: 'JA ; Borta ; 0101 ; B'", "FEL: Kunde ej läsas in kartan"},
        {"no sheet", "LASIN: 'JA ; - ; xx ; B'", "FEL: Fel delblad"},
        {"no such sheet", "LASIN: 'JA ; - ; 0909 ; B'", "FEL: Kunde ej läsa in bladet (ej def.)"},
        {"nothing there", "LASIN: 'JA ; - ; 0101 ; K ; 1453020 ; 6346870 ; 1453025 ; 6346880'",
         "FEL: Det finns inget att läsa in där"},
        {"no such extract", "LASIN: 'JA ; - ; 0101 ; E ; borta'", "FEL: Kunde ej hämta från extra utsnitten"},
    };
    const auto before = mapFiles();
    for (const auto& [what, lines, says] : cases) {
        const Result result = check(QString::fromUtf8(lines));
        EXPECT_EQ(result.code, 1) << what;
        EXPECT_TRUE(result.page.contains(QString::fromUtf8(says))) << what << '\n' << result.page.toStdString();
        EXPECT_EQ(mapFiles(), before) << what;
    }
    ASSERT_TRUE(Files::writeAll(path(second), bytes(sheet).left(5000)));
    const auto damaged = mapFiles();
    const Result result = check(QStringLiteral("PROJEKTION: '0;1;0;0;15;0.9996;0;500000'"));
    EXPECT_EQ(result.code, 1);
    EXPECT_TRUE(result.page.contains(QStringLiteral("Ekba0102.KAR")));
    EXPECT_EQ(mapFiles(), damaged);
}

TEST_F(WholeMap, AnotherMapIsReadAndCutToTheSheet) {
    // A map of half the resolution whose sheet covers the north-western quarter.
    const MapState from = index();
    MapState to = from;
    to.para.unitMm *= 2;
    to.updateResolution();
    TDelbladRec& small = to.sheet(1, 1);
    small.w /= 4;
    small.h /= 4;
    QDir().mkpath(path(QStringLiteral("Liten")));
    ASSERT_TRUE(Files::writeAll(path(QStringLiteral("Liten/Lite0000")), SheetIndex::write(to)));
    ASSERT_TRUE(Files::writeAll(path(QStringLiteral("Liten/KART.INI")), bytes(QStringLiteral("Ekbacken/KART.INI"))));
    write(QStringLiteral("K_LAS.INS"), QStringLiteral("BASKAT: Liten FILVAL: '0101' SELEKT: E -\n"
                                                      "LASIN: 'JA ; Ekbacken ; 0101 ; B'\nSTARTDIREKT:"));
    const Result result = start({QStringLiteral("K_LAS")});
    EXPECT_EQ(result.code, 0) << result.page.toStdString();
    const Box box = small.extent();
    int areas = 0;
    for (const auto& list : contents(QStringLiteral("Liten/Lite0101.KAR")).areas)
        for (const Area& area : list) {
            ++areas;
            EXPECT_TRUE(box.contains({area.box().x0, area.box().y0}) && box.contains({area.box().x1, area.box().y1}));
        }
    EXPECT_GT(areas, 3);
}

// The stands become lines and, from a place in each, areas again: neighbours share every node.
TEST_F(WholeMap, StandsBecomeLinesAndAreasAgain) {
    const Result toLines = start({QStringLiteral("K_YTALINJE")});
    ASSERT_EQ(toLines.code, 0) << toLines.page.toStdString();
    MapContents map = contents(sheet);
    double before = 0;
    int stands = 0;
    const auto sizeOf = [](const Area& area) {
        double size = 0;
        for (const Ring& ring : area.rings) {
            double twice = 0;
            for (size_t i = 0; i + 1 < ring.nodes.size(); ++i)
                twice += double(ring.nodes[i].x) * ring.nodes[i + 1].y - double(ring.nodes[i + 1].x) * ring.nodes[i].y;
            size += (&ring == &area.rings.front() ? 1 : -1) * std::abs(twice) / 2;
        }
        return size;
    };
    map.points.assign(200, {});
    for (size_t code = 100; code < std::min<size_t>(map.areas.size(), 145); ++code) {
        for (const Area& area : map.areas[code]) {
            PointObject point;
            point.at = AreaShapes::innerPoint(AreaShapes::ringsOf(area)).value_or(Node());
            map.points[code].push_back(point);
            before += sizeOf(area);
            ++stands;
        }
        map.areas[code].clear();
    }
    ByteWriter file;
    KarFile::write(file, map);
    ASSERT_TRUE(Files::writeAll(path(sheet), file.data()));
    const Result toAreas = start({QStringLiteral("K_PKTYTA")});
    EXPECT_EQ(toAreas.code, 0);
    EXPECT_TRUE(toAreas.page.contains(QStringLiteral("%1 Punkter fanns. Varav 0 st").arg(stands)))
        << toAreas.page.toStdString();
    double after = 0;
    for (const auto& areas : contents(sheet).areas)
        for (const Area& area : areas)
            after += sizeOf(area);
    const MapContents rest = map; // areas of other codes were there all the time
    for (const auto& areas : rest.areas)
        for (const Area& area : areas)
            after -= sizeOf(area);
    EXPECT_NEAR(after, before, before * 1e-4);
}

// Each check function on one sheet of 50 000 lines of 20 nodes, from the program's start to the saved sheet, beside
// what a general map tool needs for the same lines. Names on the command line choose functions.
#include "bench/Program.h"
#include "maplib/definitions/SheetIndex.h"
#include "maplib/geometry/BlockLib.h"
#include "maplib/state/RivData.h"
#include "maplib/store/LagraFil.h"
#include "maplib/store/MapEdit.h"
#include "maplib/store/SheetFile.h"
#include "platform/base/Files.h"
#include "platform/base/Text.h"
#include "rivycmd/check/FunctionTable.h"

#include <QDir>
#include <QFile>
#include <QTemporaryDir>
#include <chrono>
#include <cstdio>
#include <random>
#include <sys/wait.h>
#include <unistd.h>

namespace {

const QString installation = QStringLiteral(GRANSYN_HOME_DIR);
QTemporaryDir home;
QString sheet, lines; // the map's, and the same for the other tool

void makeSheet() {
    for (const QString& folder : {QString(), QStringLiteral("RITVY.UBE"), QStringLiteral("Ekbacken")}) {
        QDir().mkpath(home.filePath(folder));
        for (const QFileInfo& file : QDir(installation + u'/' + folder).entryInfoList(QDir::Files))
            if (!file.isExecutable())
                QFile::copy(file.filePath(), home.filePath(folder) + u'/' + file.fileName());
    }
    // At the scale that a new map has.
    const QString indexFile = home.filePath(QStringLiteral("Ekbacken/Ekba0000"));
    MapState map;
    SheetIndex::read(Files::readAll(indexFile).value_or(QByteArray()), map);
    map.para.unitMm = TKartPara().unitMm;
    map.para.scale = TKartPara().scale;
    Files::writeAll(indexFile, SheetIndex::write(map));
    RivData::map().wide = true;
    sheetFile().setPath(sheet);
    std::mt19937 random(1);
    const auto any = [&](int from, int to) { return std::uniform_int_distribution(from, to)(random); };
    QByteArray csv = "WKT,id\n";
    MapEdit edit;
    for (int i = 0; i < 50000; ++i) {
        Line line({{any(0, 20000), any(0, 15000)}});
        while (line.nodes.size() < 20)
            line.nodes.edit().push_back({line.nodes.back().x + any(-13, 13), line.nodes.back().y + any(-13, 13)});
        csv += "\"LINESTRING(";
        for (const Node& node : line.nodes)
            csv += QByteArray::number(500000 + node.x) + ' ' + QByteArray::number(6600000 - node.y) + ',';
        csv.chop(1);
        csv += ")\"," + QByteArray::number(i) + '\n';
        edit.add(i % 50, std::move(line));
    }
    edit.commit();
    LagraFil::SaveMap();
    Files::writeAll(home.filePath(QStringLiteral("lines.csv")), csv);
    run({QStringLiteral("ogr2ogr"), lines, home.filePath(QStringLiteral("lines.csv")), QStringLiteral("-oo"),
         QStringLiteral("GEOM_POSSIBLE_NAMES=WKT"), QStringLiteral("-a_srs"), QStringLiteral("EPSG:3006")});
}

Cost function(const QString& name, const QString& parameters) {
    const bool advanced = name == QLatin1String("BYTAOBJEKT") || name == QLatin1String("YTA_TILL_LINJE");
    Text::writeLines(home.filePath(QStringLiteral("RITVY.UBE/SaBANK.INS")),
                     {QStringLiteral("BYTAOBJEKT"), QStringLiteral("L1 2"), QStringLiteral("YTA_TILL_LINJE"),
                      QStringLiteral("Y1 2")});
    Text::writeLines(home.filePath(QStringLiteral("RITVY.UBE/K_BANK.INS")),
                     {QStringLiteral("#KARTA ;"),
                      QStringLiteral("BASKAT: Ekbacken FILVAL: '0101' SELEKT: ") +
                          (advanced ? QStringLiteral("A 'R BANK'") : QStringLiteral("E -")),
                      QStringLiteral("#FUNKTIONER ;"), name + QStringLiteral(": '") + parameters + u'\'',
                      QStringLiteral("STARTDIREKT:")});
    return run({installation + QStringLiteral("/rivycmd"), QStringLiteral("K_BANK")});
}

// Of three runs, each on the map as it was.
Cost fastest(const auto& work, int times = 3) {
    const QString index = home.filePath(QStringLiteral("Ekbacken/Ekba0000"));
    const QByteArray before = Files::readAll(sheet).value_or(QByteArray());
    const QByteArray indexBefore = Files::readAll(index).value_or(QByteArray());
    Cost best{1e9};
    for (int i = 0; i < times; ++i) {
        const Cost cost = work();
        if (cost.seconds < best.seconds)
            best = cost;
        Files::writeAll(sheet, before);
        Files::writeAll(index, indexBefore);
    }
    return best;
}

Cost ogr(const QStringList& how) {
    return fastest([&] {
        const QString result = home.filePath(QStringLiteral("result.gpkg"));
        QFile::remove(result);
        return run(QStringList{QStringLiteral("ogr2ogr"), result, lines} + how);
    });
}

} // namespace

int main(int count, char** arguments) {
    qputenv("GRANSYN_HOME", home.path().toLocal8Bit());
    QStringList wanted;
    for (int i = 1; i < count; ++i)
        wanted << QString::fromLocal8Bit(arguments[i]);
    sheet = home.filePath(QStringLiteral("Ekbacken/Ekba0101.KAR"));
    lines = home.filePath(QStringLiteral("lines.gpkg"));
    apart(makeSheet);
    const Cost nothing = run({installation + QStringLiteral("/rivycmd"), QStringLiteral("K_SAKNAS")});
    const Cost counted = fastest([] { return function(QStringLiteral("KOLLAOBJEKT"), QStringLiteral("Nej")); });
    printf("the sheet alone: read in %.2f s, %.0f MB\n", counted.seconds - nothing.seconds,
           counted.megabytes - nothing.megabytes);
    const auto defaults = [](const QString& name) {
        return name == QLatin1String("PROJEKTION") ? QStringLiteral("0;1;0;0;15;0.9996;0;500000")
                                                   : KontKomm::DefaultParameters(name);
    };
    const Cost split = fastest([&] { return function(QStringLiteral("DELA"), defaults(QStringLiteral("DELA"))); });
    for (const CheckFunction& f : KontHant::Functions()) {
        const QString name = f.title();
        if ((!f.run && !f.runMap) || (!wanted.isEmpty() && !wanted.contains(name)))
            continue;
        double result = 0; // what the sheet takes up afterwards: DELA makes twelve lines of one here
        const Cost cost = fastest([&] {
            const Cost own = function(name, defaults(name));
            result = function(QStringLiteral("KOLLAOBJEKT"), QStringLiteral("Nej")).megabytes;
            return own;
        });
        printf("%-20s %6.2f s, %4.2f of DELA (at most 1); %5.1f times the sheet beside it (below 6), exit code %d\n",
               name.toLocal8Bit().constData(), cost.seconds, cost.seconds / split.seconds,
               (cost.megabytes - result) / (result - nothing.megabytes), WEXITSTATUS(cost.code));
        fflush(stdout);
    }
    if (!wanted.isEmpty())
        return 0;
    const Cost noded = ogr({QStringLiteral("-dialect"), QStringLiteral("sqlite"), QStringLiteral("-sql"),
                            QStringLiteral("select ST_UnaryUnion(ST_Collect(geom)) as geom from lines")});
    // A third on some machines; memory counts for more here than in ogr2ogr.
    printf("DELA %.2f of ogr2ogr's noding in %.2f s (at most 0.5)\n", split.seconds / noded.seconds, noded.seconds);
    const Cost moved =
        fastest([&] { return function(QStringLiteral("PROJEKTION"), defaults(QStringLiteral("PROJEKTION"))); });
    const Cost projected = ogr(
        {QStringLiteral("-s_srs"), QStringLiteral("EPSG:3006"), QStringLiteral("-t_srs"), QStringLiteral("EPSG:3021")});
    printf("PROJEKTION %.2f of ogr2ogr's %.2f s (at most 0.67), exit code %d\n", moved.seconds / projected.seconds,
           projected.seconds, WEXITSTATUS(moved.code));
    const Cost cut = fastest([] {
        return apart([] {
            RivData::map().wide = true;
            sheetFile().setPath(sheet);
            LagraFil::LoadMap();
            BlockLib::Block block;
            block.kind = BlockLib::Block::CutOutside;
            block.box = Box{5000, 4000, 15000, 11000};
            if (!BlockLib::ProcessBlock(block) || !LagraFil::SaveMap())
                abort();
        });
    });
    const Cost clipped = ogr({QStringLiteral("-clipsrc"), QStringLiteral("505000"), QStringLiteral("6589000"),
                              QStringLiteral("515000"), QStringLiteral("6596000")});
    printf("cutting to a rectangle %.2f of ogr2ogr's %.2f s (at most 0.25), exit code %d\n",
           cut.seconds / clipped.seconds, clipped.seconds, cut.code);
}

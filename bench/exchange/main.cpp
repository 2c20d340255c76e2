// A sheet of a million nodes in 20 000 lines out to each format and in again, whole programs side by side in one run:
// rivycmd beside ogr2ogr, which brings the same lines from and to FlatGeobuf. Formats that ogr2ogr lacks stand beside
// our own MIF and may take as long, 1.1: most are texts like it, some with longer rows. Below 0.5 is what the house
// promises of the others, and 0.8 for shapefiles in: they are so quickly read that most of it is the start of a
// program, the sheet's file and a copy of the one that it replaces. Seconds are the processor's: they hold on a busy
// machine.
#include "bench/Program.h"
#include "maplib/state/RivData.h"
#include "maplib/store/LagraFil.h"
#include "maplib/store/MapEdit.h"
#include "maplib/store/SheetFile.h"
#include "platform/base/Text.h"

#include <QDir>
#include <QFile>
#include <QTemporaryDir>
#include <cmath>
#include <cstdio>

namespace {

// The fastest of three. `made`: what the program makes and does not replace.
Cost fastest(const QString& program, const QStringList& arguments, const QString& made = {}) {
    Cost best{0, 0, 1e9, 0};
    for (int i = 0; i < 3; ++i) {
        if (!made.isEmpty())
            QFile::remove(made);
        const Cost cost = run(QStringList{program} + arguments);
        if (cost.processor < best.processor)
            best = cost;
        constexpr int failed = 1; // 2: it has something to say
        if (WEXITSTATUS(cost.code) == failed)
            return {NAN, NAN, NAN, cost.code};
    }
    return best;
}

} // namespace

int main() {
    setvbuf(stdout, nullptr, _IOLBF, 0);
    const QString installation = QStringLiteral(GRANSYN_HOME_DIR), program = installation + QStringLiteral("/rivycmd");
    const QTemporaryDir home;
    const auto at = [&home](const QString& name) { return home.filePath(name); };
    for (const QString& folder : {QString(), QStringLiteral("RITVY.UBE"), QStringLiteral("Ekbacken")}) {
        QDir().mkpath(at(folder));
        for (const QFileInfo& file : QDir(installation + u'/' + folder).entryInfoList(QDir::Files))
            if (!file.isExecutable())
                QFile::copy(file.filePath(), at(folder) + u'/' + file.fileName());
    }
    const Cost made = apart([&] {
        constexpr int lines = 20000, nodes = 50;
        RivData::map().wide = true;
        sheetFile().setPath(at(QStringLiteral("Ekbacken/Ekba0101.KAR")));
        MapEdit edit;
        for (int i = 0; i < lines; ++i) {
            Line line;
            for (int n = 0; n < nodes; ++n)
                line.nodes.edit().push_back({(i * 37) % 20000 + n * 7, (i * 91) % 15000 + (n * n) % 11});
            edit.add(i % 50, std::move(line));
        }
        edit.commit();
        if (!LagraFil::SaveMap())
            abort();
    });
    if (made.code != 0)
        return 1;
    qputenv("GRANSYN_HOME", home.path().toLocal8Bit());
    QDir::setCurrent(home.path());
    Text::writeLines(at(QStringLiteral("RITVY.UBE/K_A.INS")),
                     {QStringLiteral("BASKAT: Ekbacken FILVAL: '0101' SELEKT: E -"),
                      QStringLiteral("KOLLAOBJEKT: 'Nej'"), QStringLiteral("STARTDIREKT:")});
    const Cost counted = fastest(program, {QStringLiteral("K_A")});
    printf("the sheet's objects are counted in %.2f s and %.0f MB\n", counted.processor, counted.megabytes);

    const struct {
        const char *word, *extension, *driver;
    } formats[]{{"SHAPE", "shp", "ESRI Shapefile"},
                {"MIF", "mif", "MapInfo File"},
                {"DXF", "dxf", "DXF"},
                {"V/G-KART", "riv", nullptr},
                {"KF", "kf", nullptr},
                {"GEN", "lin", nullptr},
                {"FF", "ff", nullptr},
                {"OCAD", "ocd", nullptr}};
    double ourMif[2]{};
    for (const auto& [word, extension, driver] : formats) {
        const QString name = QLatin1String(word), file = at(QStringLiteral("ut/a.") + QLatin1String(extension));
        const auto script = [&](const char* script, const QString& text) {
            Text::writeLines(at(QStringLiteral("RITVY.UBE/") + QLatin1String(script)), text.split(u'\n'));
        };
        script("E_A.INS",
               QStringLiteral("UTFORMAT: %1\nSELEKT: E -\nEXPORT: ';L;a'\nUTKAT: '%ACTPROJKAT%\\ut'\nSTARTDIREKT:")
                   .arg(name));
        script("O_A.INS",
               QStringLiteral(
                   "INFORMAT: %1\nBASKAT: Ekbacken\nFILVAL: 0101\nRENSA_BASFIL: J\nIMPORT: ';L;%2'\nSTARTDIREKT:")
                   .arg(name, file));
        Cost ours[2], other[2];
        ours[0] = fastest(program, {QStringLiteral("E_A")});
        if (driver) {
            const QString flat = at(QStringLiteral("flat.fgb")),
                          copy = at(QStringLiteral("kopia.") + QLatin1String(extension));
            const QStringList toFlat{QStringLiteral("-f"),
                                     QStringLiteral("FlatGeobuf"),
                                     QStringLiteral("-lco"),
                                     QStringLiteral("SPATIAL_INDEX=NO"),
                                     QStringLiteral("-overwrite"),
                                     flat,
                                     file};
            other[1] = fastest(QStringLiteral("ogr2ogr"), toFlat, flat);
            QStringList from{QStringLiteral("-f"), QLatin1String(driver), copy, flat};
            if (name == QLatin1String("MIF"))
                from << QStringLiteral("-dsco") << QStringLiteral("FORMAT=MIF");
            if (name == QLatin1String("DXF"))
                from << QStringLiteral("-select") << QStringLiteral("Layer");
            other[0] = fastest(QStringLiteral("ogr2ogr"), from, copy);
        }
        ours[1] = fastest(program, {QStringLiteral("O_A")});
        for (int way = 0; way < 2; ++way) {
            const double own = ours[way].processor;
            if (name == QLatin1String("MIF"))
                ourMif[way] = own;
            const double beside = driver ? other[way].processor : ourMif[way];
            printf("%-9s %s %.2f s, %s %.2f s: %.2f (below %s); %.2f of the memory for counting (below 1.1)\n", word,
                   way ? "in " : "out", own, driver ? "ogr2ogr" : "our MIF", beside, own / beside,
                   !driver                                 ? "1.1"
                   : way && name == QLatin1String("SHAPE") ? "0.8"
                                                           : "0.5",
                   ours[way].megabytes / counted.megabytes);
        }
    }
}

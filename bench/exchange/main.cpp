// A sheet of a million nodes in 20 000 lines out to each format and in again, whole programs side by side in one run:
// rivycmd beside ogr2ogr, which brings the same lines from and to FlatGeobuf. Formats that ogr2ogr lacks stand beside
// our own MIF. Below 0.5 (and 1) is what the house promises.
#include "maplib/state/RivData.h"
#include "maplib/store/Lagra.h"
#include "maplib/store/LagraFil.h"
#include "platform/base/Text.h"

#include <QDir>
#include <QFile>
#include <QProcess>
#include <QTemporaryDir>
#include <chrono>
#include <cmath>
#include <cstdio>

namespace {

// `made`: what the program makes and does not replace.
double seconds(const QString& program, const QStringList& arguments, const QString& home, const QString& made = {}) {
    double best = 1e9;
    for (int i = 0; i < 3; ++i) {
        if (!made.isEmpty())
            QFile::remove(made);
        QProcess process;
        QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
        environment.insert(QStringLiteral("GRANSYN_HOME"), home);
        process.setProcessEnvironment(environment);
        process.setWorkingDirectory(home);
        process.setStandardOutputFile(QProcess::nullDevice());
        process.setStandardErrorFile(QProcess::nullDevice());
        const auto start = std::chrono::steady_clock::now();
        process.start(program, arguments);
        process.waitForFinished(-1);
        best = std::min(best, std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count());
        if (process.exitCode() == 1)
            return NAN;
    }
    return best;
}

} // namespace

int main() {
    const QString installation = QStringLiteral(GRANSYN_HOME_DIR), program = installation + QStringLiteral("/rivycmd");
    const QTemporaryDir home;
    const auto at = [&home](const QString& name) { return home.filePath(name); };
    for (const QString& folder : {QString(), QStringLiteral("RITVY.UBE"), QStringLiteral("Ekbacken")}) {
        QDir().mkpath(at(folder));
        for (const QFileInfo& file : QDir(installation + u'/' + folder).entryInfoList(QDir::Files))
            if (!file.isExecutable())
                QFile::copy(file.filePath(), at(folder) + u'/' + file.fileName());
    }
    constexpr int lines = 20000, nodes = 50;
    RivData::map().wide = true;
    LagraFil::SetMapFileName(at(QStringLiteral("Ekbacken/Ekba0101.KAR")));
    for (int i = 0; i < lines; ++i) {
        Line line;
        for (int n = 0; n < nodes; ++n)
            line.nodes.push_back({(i * 37) % 20000 + n * 7, (i * 91) % 15000 + (n * n) % 11});
        Lagra::PutLine(i % 50, std::move(line));
    }
    if (!LagraFil::SaveMap())
        return 1;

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
        double ours[2], other[2]{};
        ours[0] = seconds(program, {QStringLiteral("E_A")}, home.path());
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
            other[1] = seconds(QStringLiteral("ogr2ogr"), toFlat, home.path(), flat);
            QStringList from{QStringLiteral("-f"), QLatin1String(driver), copy, flat};
            if (name == QLatin1String("MIF"))
                from << QStringLiteral("-dsco") << QStringLiteral("FORMAT=MIF");
            if (name == QLatin1String("DXF"))
                from << QStringLiteral("-select") << QStringLiteral("Layer");
            other[0] = seconds(QStringLiteral("ogr2ogr"), from, home.path(), copy);
        }
        ours[1] = seconds(program, {QStringLiteral("O_A")}, home.path());
        for (int way = 0; way < 2; ++way) {
            if (name == QLatin1String("MIF"))
                ourMif[way] = ours[way];
            const double beside = driver ? other[way] : ourMif[way];
            printf("%-9s %s %.2f s, %s %.2f s: %.2f (below %s)\n", word, way ? "in " : "out", ours[way],
                   driver ? "ogr2ogr" : "our MIF", beside, ours[way] / beside, driver ? "0.5" : "1");
        }
    }
}

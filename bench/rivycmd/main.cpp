// A whole start of the map program that counts a sheet of 50 000 lines, beside reading that sheet alone and beside a
// start that does nothing.
#include "maplib/state/RivData.h"
#include "maplib/store/LagraFil.h"
#include "maplib/store/MapEdit.h"
#include "maplib/store/SheetFile.h"

#include <QDir>
#include <QFile>
#include <QProcess>
#include <QTemporaryDir>
#include <chrono>
#include <cstdio>

namespace {

template <class Work> double fastest(Work work) {
    double best = 1e9;
    for (int i = 0; i < 5; ++i) {
        const auto start = std::chrono::steady_clock::now();
        work();
        best =
            std::min(best, std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - start).count());
    }
    return best;
}

} // namespace

int main() {
    const QString installation = QStringLiteral(GRANSYN_HOME_DIR);
    const QTemporaryDir home;
    for (const QString& folder : {QString(), QStringLiteral("RITVY.UBE"), QStringLiteral("Ekbacken")}) {
        QDir().mkpath(home.filePath(folder));
        for (const QFileInfo& file : QDir(installation + u'/' + folder).entryInfoList(QDir::Files))
            if (!file.isExecutable())
                QFile::copy(file.filePath(), home.filePath(folder) + u'/' + file.fileName());
    }
    const QString sheet = home.filePath(QStringLiteral("Ekbacken/Ekba0101.KAR"));
    RivData::map().wide = true;
    sheetFile().setPath(sheet);
    MapEdit edit;
    for (int i = 0; i < 50000; ++i) {
        Line line;
        for (int n = 0; n < 20; ++n)
            line.nodes.edit().push_back({(i * 37) % 20000 + n * 7, (i * 91) % 15000 + (n * n) % 11});
        edit.add(i % 50, std::move(line));
    }
    edit.commit();
    if (!LagraFil::SaveMap())
        return 1;

    QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
    environment.insert(QStringLiteral("GRANSYN_HOME"), home.path());
    int code = 0;
    const auto start = [&](const QString& job) {
        QProcess program;
        program.setProcessEnvironment(environment);
        program.setWorkingDirectory(home.path());
        program.start(installation + QStringLiteral("/rivycmd"), {job});
        program.waitForFinished(-1);
        code = program.exitCode();
    };
    const double nothing = fastest([&] { start(QStringLiteral("K_SAKNAS")); });
    const double count = fastest([&] { start(QStringLiteral("K_RAKNA")); });
    const double read = fastest([] {
        mapStore().clear();
        LagraFil::LoadMap();
    });
    printf("count 50 000 lines %.0f ms (below 2000), exit code %d\n", count, code);
    printf("of that a start that does nothing %.0f ms, reading the sheet %.0f ms; the whole is %.1f times both\n",
           nothing, read, count / (nothing + read));
}

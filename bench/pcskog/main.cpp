// How long a large property takes into pcSKOG's tables, against the time in which pxlib reads them; and the memory.
#include "bench/LargeProperty.h"
#include "common/CodeRegisters.h"
#include "common/records/Fast.h"
#include "common/records/PlanRecords.h"
#include "kvstod2/Host.h"
#include "platform/base/Files.h"
#include "platform/registers/RegisterWalk.h"
#include "tests/kvstod2/PcSkog.h"

#include <QDir>
#include <QGuiApplication>

namespace {

constexpr int stands = 10000;

// Half of the stands have a note of some lines.
bool addNotes(const QString& path) {
    Register notes;
    if (notes.open(path, Tillreg::definition()) != RegisterStatus::Ok)
        return false;
    RegisterTransaction all(notes);
    const QByteArray text = "{\\rtf1\\ansi\\deff0{\\fonttbl{\\f0 Arial;}}\\f0\\fs20 " +
                            QByteArray("Spara l\\'f6v och torrtr\\'e4d l\\'e4ngs b\\'e4cken.\\par ").repeated(5) + '}';
    int number = 0;
    for (RegisterWalk walk(DataModule1().TableAVD); walk.next();) {
        if (++number % 2)
            continue;
        QByteArray record(sizeof(Tillreg), '\0');
        StandKey::ofRecord(walk.record()).store(record.data());
        if (notes.insert(record + text) != RegisterStatus::Ok)
            return false;
    }
    return all.commit() == RegisterStatus::Ok;
}

// Kilobytes; the first is the most that this process has had.
std::pair<qint64, qint64> memory() {
    const QByteArray status = Files::readAll(QStringLiteral("/proc/self/status")).value_or(QByteArray());
    const auto value = [&](const char* name) {
        return status.mid(status.indexOf(name) + qstrlen(name)).trimmed().split(' ').first().toLongLong();
    };
    return {value("VmHWM:"), value("VmRSS:")};
}

} // namespace

int main(int argc, char** argv) {
    qputenv("QT_QPA_PLATFORM", "offscreen");
    QTemporaryDir home;
    qputenv("GRANSYN_SETTINGS", home.filePath(QStringLiteral("settings.ini")).toUtf8());
    QGuiApplication application(argc, argv);
    QString error;
    if (!CodeRegisters::build(QStringLiteral(GRANSYN_SOURCE_DIR "/install/registers"),
                              home.filePath(QStringLiteral("helpreg")), &error)) {
        std::fprintf(stderr, "%s\n", qPrintable(error));
        return 1;
    }
    if (!openLargeProperty(home, stands) || !addNotes(home.filePath(QStringLiteral("Storskog/FRITEXT.btr"))))
        return 1;
    PcSkog::install(home.path());
    for (const char* file : {"pcskogsys.x", "pcskog/pcskogexport.ini"}) {
        QDir(home.path()).mkpath(QStringLiteral("pcskog"));
        QFile::copy(QStringLiteral(GRANSYN_SOURCE_DIR "/install/files/") + file, home.filePath(file));
    }

    QByteArray property = DataModule1().TableFAST.record().toByteArray();
    Fast& fast = *reinterpret_cast<Fast*>(property.data());
    fast.LANKOD = 6, fast.KOMMUNKOD = 85, fast.SOCKENKOD = 3;
    SupportLibrary::setPaths(home.path(), home.path(), QStringLiteral("Storskog"), QStringLiteral("AV22024.btr"));
    SetFastBuf(nullptr, property.constData());

    const qint64 before = memory().second;
    Files::writeAll(QStringLiteral("/proc/self/clear_refs"), "5"); // the highest use counts from here
    QString map;
    const double exported = seconds([&] { map = SupportLibrary::exportToPcSkog(QStringLiteral("GSYMall")); });
    const qint64 grown = memory().first - before;
    if (map.isEmpty())
        return 1;

    int rows = 0;
    qint64 size = 0;
    const double read = seconds([&] {
        for (const QString& table : SupportLibrary::pcSkogTables())
            rows += PcSkog::readThrough(table);
    });
    for (const QFileInfo& file : QDir(home.filePath(QStringLiteral("Plan"))).entryInfoList(QDir::Files))
        size += file.size();
    std::printf(
        "10 000 stands go into pcSKOG in %.2f s, %.1f times as long as pxlib reads the %d rows; memory grows by "
        "%.1f times the size of the tables\n",
        exported, exported / read, rows, double(grown) * 1024 / double(size));
}

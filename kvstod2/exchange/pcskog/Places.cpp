#include "kvstod2/exchange/pcskog/Places.h"

#include "kvstod2/session/Library.h"
#include "platform/base/Format.h"
#include "platform/base/Ini.h"
#include "platform/base/Paths.h"
#include "platform/base/Settings.h"

#include <QDir>
#include <QFile>
#include <optional>

#ifdef Q_OS_WIN
#include <QSettings>
#endif

namespace {

struct Places {
    QString exportIni, skogviewZip, planData, sysData, mapData;
};
std::optional<Places> known;

QString setting(const char* name) {
    const QString key = QStringLiteral("SOFTWARE\\pcskog\\plancenter"), value = QString::fromLatin1(name);
#ifdef Q_OS_WIN
    if (!Settings::exists(key, value))
        return QSettings(QStringLiteral("HKEY_CURRENT_USER\\") + key, QSettings::NativeFormat).value(value).toString();
#endif
    return Settings::text(key, value);
}

const Places& places() {
    if (!known) {
        const CIni host(Library::instance().hostIni());
        const auto file = [&](const char* name) {
            const QString key = QString::fromLatin1(name);
            const QString path = host.value(QStringLiteral("pcskogexport"), key, QStringLiteral("pcskog\\") + key);
            return QDir::isAbsolutePath(path) || Paths::hasDrive(path) ? path
                                                                       : Paths::join(Paths::programFolder(), path);
        };
        known = Places{file("pcskogexport.ini"), file("skogview.zip"), setting("PlanDataDB"), setting("SysDataDB"),
                       setting("MapDataDB")};
    }
    return *known;
}

} // namespace

QString PcSkogExportIniPath() {
    return places().exportIni;
}
QString SkogviewZipPath() {
    return places().skogviewZip;
}
QString PcSkogPlanDataFolder() {
    return places().planData;
}
QString PcSkogSysDataFolder() {
    return places().sysData;
}
QString PcSkogMapDataFolder() {
    return places().mapData;
}

bool PcSkogMapFolderIsWhole() {
    return QDir::isAbsolutePath(PcSkogMapDataFolder()) || Paths::hasDrive(PcSkogMapDataFolder());
}

QString PcSkogPlanTable(const QString& file) {
    return Paths::join(PcSkogPlanDataFolder(), file);
}
QString PcSkogSysTable(const QString& file) {
    return Paths::join(PcSkogSysDataFolder(), file);
}

QString PcSkogMapFolder(qint64 id, const QString& name) {
    const QString property = Paths::join(PcSkogMapDataFolder(), QString::number(id), QStringLiteral("skogview"));
    const QString file = Paths::join(property, QStringLiteral("x"));
    return file.chopped(1) + name; // with its separator
}

const QStringList& PcSkogPlanTables() {
    static const QStringList files{"atg.db",     "avd.db",     "avdkom.db",   "besthist.db",
                                   "fastigh.db", "planset.db", "sv2files.db", "pcskog2native.db",
                                   "fastkom.db", "skifte.db",  "tsl.db"};
    return files;
}

// A Windows program under Linux is named by its whole Windows path.
bool PcSkogIsRunning() {
#ifdef Q_OS_LINUX
    const QStringList processes = QDir(QStringLiteral("/proc")).entryList({QStringLiteral("[0-9]*")}, QDir::Dirs);
    for (const QString& process : processes) {
        QFile file(QStringLiteral("/proc/%1/cmdline").arg(process));
        if (!file.open(QIODevice::ReadOnly))
            continue;
        const QByteArray line = file.read(4096);
        const QString name = Paths::nameOf(QString::fromUtf8(line.constData()));
        if (name.startsWith(QLatin1String("plancenter"), Qt::CaseInsensitive) &&
            name.endsWith(QLatin1String(".exe"), Qt::CaseInsensitive))
            return true;
    }
#endif
    return false;
}

void ForgetPcSkogPlaces() {
    known.reset();
}

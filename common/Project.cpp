#include "common/Project.h"
#include "platform/base/Paths.h"
#include "platform/base/Settings.h"

TActProjPara& activeProject() {
    static TActProjPara project = [] {
        TActProjPara start;
        start.programFolder = Paths::programFolder();
        return start;
    }();
    return project;
}

static QString publishedKey() {
    return Settings::root + QStringLiteral("\\Projekt");
}
static QString newKey() {
    return Settings::root + QStringLiteral("\\NyFastighet");
}

static bool publish(const QString& key, const TActProjPara& project) {
    Settings::setText(key, QStringLiteral("StartaIMapp"), project.programFolder);
    Settings::setText(key, QStringLiteral("Projekt"), project.projectFolder);
    Settings::setText(key, QStringLiteral("Fastighet"), project.property);
    Settings::setText(key, QStringLiteral("Year"), project.year);
    return Settings::writable();
}

static TActProjPara published(const QString& key) {
    TActProjPara project;
    project.programFolder = Settings::text(key, QStringLiteral("StartaIMapp"));
    project.projectFolder = Settings::text(key, QStringLiteral("Projekt"));
    project.property = Settings::text(key, QStringLiteral("Fastighet"));
    project.year = Settings::text(key, QStringLiteral("Year"));
    return project;
}

bool PublishProject(const TActProjPara& project) {
    return publish(publishedKey(), project);
}

TActProjPara PublishedProject() {
    return published(publishedKey());
}

void PublishSelection(const QString& note) {
    Settings::setText(publishedKey(), QStringLiteral("Urval"), note);
}

QString PublishedSelection() {
    return Settings::text(publishedKey(), QStringLiteral("Urval"));
}

void PublishNewProperty(const TActProjPara& project) {
    publish(newKey(), project);
}

TActProjPara TakeNewProperty() {
    const TActProjPara project = published(newKey());
    if (!project.projectFolder.isEmpty())
        Settings::removeKey(newKey());
    return project;
}

QString AvdFilnamn(const QString& year) {
    return "AV2" + year + ".btr";
}

QString AvdFilnamnForAr(int year) {
    return AvdFilnamn(QStringLiteral("%1").arg(year, 4, 10, QLatin1Char('0')).right(4));
}

QString FastFilnamn() {
    return QStringLiteral("FAST2.btr");
}

QString FastighetsFil(const QString& fileName, const TActProjPara& project) {
    const QString folder = Paths::join(project.projectFolder, project.property);
    return fileName.isEmpty() ? folder + u'/' : Paths::join(folder, fileName);
}

QString PlanDir(const QString& folder) {
    return Paths::join(folder.isEmpty() ? Paths::programFolder() : folder, QStringLiteral("plandata"));
}
QString HelpregDir() {
    return Paths::join(Paths::programFolder(), QStringLiteral("helpreg"));
}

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

bool PublishProject(const TActProjPara& project) {
    Settings::setText(publishedKey(), QStringLiteral("StartaIMapp"), project.programFolder);
    Settings::setText(publishedKey(), QStringLiteral("Projekt"), project.projectFolder);
    Settings::setText(publishedKey(), QStringLiteral("Fastighet"), project.property);
    Settings::setText(publishedKey(), QStringLiteral("Year"), project.year);
    return Settings::writable();
}

TActProjPara PublishedProject() {
    TActProjPara project;
    project.programFolder = Settings::text(publishedKey(), QStringLiteral("StartaIMapp"));
    project.projectFolder = Settings::text(publishedKey(), QStringLiteral("Projekt"));
    project.property = Settings::text(publishedKey(), QStringLiteral("Fastighet"));
    project.year = Settings::text(publishedKey(), QStringLiteral("Year"));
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

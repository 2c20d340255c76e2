#include "plan/data/StartFile.h"

#include "maplib/project/ProjUtil.h"
#include "plan/data/property/PropertyFiles.h"
#include "platform/base/Log.h"
#include "platform/base/Messages.h"
#include "platform/base/Paths.h"
#include "platform/base/Text.h"

// The five lines after "5Senaste=": project folder=property;year, as the lines of the projects.
static QString lineOf(const TActProjPara& property) {
    return property.projectFolder + u'=' + property.property + u';' + property.year;
}

static TActProjPara propertyOf(const QString& line) {
    TActProjPara property = activeProject();
    const qsizetype equals = line.lastIndexOf(u'='), semicolon = line.lastIndexOf(u';');
    if (equals < 0 || semicolon < equals)
        return property.property.clear(), property;
    property.projectFolder = line.left(equals);
    property.property = line.mid(equals + 1, semicolon - equals - 1);
    property.year = line.mid(semicolon + 1).trimmed();
    return property;
}

// Whatever the plan year.
static bool sameProperty(const TActProjPara& a, const TActProjPara& b) {
    return Text::sameText(a.property, b.property) && Paths::samePath(a.projectFolder, b.projectFolder);
}

static QString path() {
    return Paths::join(Paths::programFolder(), QStringLiteral("PLANSTAR.INI"));
}

bool LoadStartFile() {
    if (!ProjUtil::LoadStartSettings(path()))
        return false;
    TActProjPara& active = activeProject();
    active.projectFolder = ProjUtil::ActiveProject().projectFolder;
    // The file has the map program's form; a plan year is no sheet.
    StartSettings& start = ProjUtil::state().start;
    start.plans = std::exchange(start.entries, {});
    ProjUtil::ActiveProject().sheet = ProjUtil::TActProjPara().sheet;
    const QString entry = ProjUtil::FindEntry(start.plans, active.projectFolder);
    active.property = entry.section(u';', 0, 0).trimmed();
    active.year = entry.section(u';', 1, 1).trimmed();
    // A new installation has opened nothing yet: it offers its first property, the sample.
    if (active.property.isEmpty())
        if (const auto properties = FastighetsLista(active.projectFolder); !properties.empty()) {
            active.property = properties.front().name;
            const int year = SokPlanar(active.projectFolder, active.property);
            active.year = year ? QString::number(year) : QString();
        }
    if (RecentProperties().isEmpty() && !active.property.isEmpty() && !active.year.isEmpty())
        ProjUtil::state().start.recent = {lineOf(active)};
    return true;
}

bool SaveStartFile() {
    const StartSettings& start = ProjUtil::state().start;
    // An installation that is copied or moved works in its own folders.
    const QString here = Paths::folderOf(Paths::resolve(path())).chopped(1);
    const auto seen = [&](const QString& folder) { return ProjUtil::FolderSeenFrom(here, folder); };
    const auto entry = [&](const QString& line) {
        const qsizetype equals = line.lastIndexOf(u'=');
        return equals < 0 ? line : seen(line.left(equals)) + line.mid(equals);
    };
    QStringList lines;
    if (start.screen != std::array<int, 7>{}) {
        QStringList numbers;
        for (int number : start.screen)
            numbers += QString::number(number);
        lines += QStringLiteral("ScreenStartPara=") + numbers.join(u' ') + u' ' + (start.screenFlags[0] ? u'T' : u'F') +
                 u' ' + (start.screenFlags[1] ? u'T' : u'F');
    }
    lines += seen(ProjUtil::LastProjectFolder()) + QStringLiteral(" ; ") + seen(activeProject().projectFolder) +
             QStringLiteral(" ; ") + (ProjUtil::ActiveProject().startFlag ? QStringLiteral("S") : QString());
    // The reader takes the five lines after the heading whatever they hold.
    lines += QStringLiteral("5Senaste=");
    for (int i = 0; i < 5; ++i)
        lines += entry(start.recent.value(i));
    for (const QString& line : start.plans)
        lines += entry(line);
    QString error;
    if (Text::writeLines(path(), lines, Text::CodePage::Ansi1252, &error))
        return true;
    Log(QStringLiteral("PLANSTAR.INI: ") + error);
    return false;
}

void RememberOpenedProperty() {
    const TActProjPara& active = activeProject();
    QStringList& recent = ProjUtil::state().start.recent;
    recent.removeIf([&](const QString& line) {
        const TActProjPara other = propertyOf(line);
        return sameProperty(other, active) && other.year == active.year;
    });
    recent.prepend(lineOf(active));
    const QList<TActProjPara> kept = RecentProperties();
    recent.clear();
    for (const TActProjPara& property : kept.first(std::min<qsizetype>(kept.size(), 5)))
        recent += lineOf(property);
    ProjUtil::ActiveProject().projectFolder = active.projectFolder;
    RememberChoice(active);
    SaveStartFile();
    PublishProject(active);
}

QList<TActProjPara> RecentProperties() {
    QList<TActProjPara> properties;
    for (const QString& line : ProjUtil::state().start.recent) {
        const TActProjPara property = propertyOf(line);
        const auto same = [&](const TActProjPara& known) { return sameProperty(known, property); };
        const int most = !properties.isEmpty() && same(properties.first()) ? 2 : 1;
        if (!property.property.isEmpty() && std::count_if(properties.begin(), properties.end(), same) < most)
            properties += property;
    }
    return properties;
}

QString RecentName(const TActProjPara& property) {
    bool namesake = false, inSuchProject = false;
    for (const TActProjPara& other : RecentProperties())
        if (Text::sameText(other.property, property.property) && !sameProperty(other, property)) {
            namesake = true;
            inSuchProject |= Paths::nameOf(other.projectFolder) == Paths::nameOf(property.projectFolder);
        }
    const QString name = property.property + u' ' + property.year, project = Paths::nameOf(property.projectFolder);
    return namesake ? QStringLiteral("%1 (%2)").arg(name, inSuchProject ? property.projectFolder : project) : name;
}

void ForgetRecentProperty(const TActProjPara& property) {
    ProjUtil::state().start.recent.removeIf([&](const QString& line) {
        const TActProjPara other = propertyOf(line);
        return other.property.isEmpty() || sameProperty(other, property);
    });
}

#include "plan/data/property/PropertyFiles.h"
#include "common/records/Fast.h"
#include "maplib/project/ProjUtil.h"
#include "plan/data/property/DataModule2.h"
#include "platform/base/Files.h"
#include "platform/base/Ini.h"
#include "platform/base/Log.h"
#include "platform/base/Messages.h"
#include "platform/base/Numbers.h"
#include "platform/base/Paths.h"
#include "platform/base/Text.h"
#include "platform/base/Xml.h"
#include "platform/registers/RegisterWalk.h"

namespace {

const QString listName = QStringLiteral("FASTIG.LST");

QString titleOf(const Fast& row) {
    return (row.FASTIGHETSBETECKNIN.isEmpty() ? row.DRIVENHET : row.FASTIGHETSBETECKNIN).text().trimmed();
}

PropertyLine propertyOf(const QString& line) {
    const qsizetype separator = line.indexOf(u';');
    return separator < 0 ? PropertyLine{line.trimmed(), {}}
                         : PropertyLine{line.left(separator).trimmed(), line.mid(separator + 1).trimmed()};
}

// Of a property that the project's list does not know. A copy has the same as the one that it was made from.
QString titleOf(const QString& folder) {
    const Text::Lines about = Text::readLines(Paths::join(folder, QStringLiteral("fastig.inf")));
    if (const QString title = propertyOf(about.lines.value(0)).title; !title.isEmpty())
        return title;
    try {
        if (RegisterWalk rows(Paths::join(folder, FastFilnamn()), Fast::definition()); rows.isOpen() && rows.next())
            return titleOf(rows.row<Fast>());
    } catch (const RegisterError& error) {
        Log(error.text()); // opening it says the same to the user
    }
    return {};
}

} // namespace

// ---- properties and plan years -------------------------------------------------------------------------------------

std::vector<PropertyLine> FastighetsLista(const QString& projectFolder) {
    std::vector<PropertyLine> properties;
    const Text::Lines file = Text::readLines(Paths::join(projectFolder, listName));
    for (const QString& line : file.lines)
        if (const PropertyLine property = propertyOf(line); Paths::isPlainName(property.name))
            properties.push_back(property);
    const auto isListed = [&](const QString& name) {
        return std::any_of(properties.begin(), properties.end(),
                           [&](const PropertyLine& property) { return Text::sameText(property.name, name); });
    };
    // One that was unpacked or copied there is its owner's as well.
    for (const QString& folder : Paths::findFolders(projectFolder))
        if (const QString name = Paths::nameOf(folder); !name.endsWith(Files::unfinished) && !isListed(name) &&
                                                        !Paths::find(folder, QStringLiteral("FAST*.btr")).isEmpty())
            properties.push_back({name, titleOf(folder)});
    return properties;
}

QStringList PlanAr(const QString& projectFolder, const QString& property) {
    QStringList years;
    if (!Paths::isPlainName(property))
        return years;
    for (const QString& path : Paths::find(Paths::join(projectFolder, property), QStringLiteral("AV2????.btr")))
        if (const QString year = Paths::nameOf(path).mid(3, 4); Text::digitsOf(year) == year && !years.contains(year))
            years << year;
    years.sort();
    return years;
}

int SokPlanar(const QString& projectFolder, const QString& property) {
    const QStringList years = PlanAr(projectFolder, property);
    return years.isEmpty() ? 0 : years.last().toInt();
}

QString FastigLstRad(TDataModule1& plan) {
    return plan.project().property + QStringLiteral(" ; ") + titleOf(plan.TableFAST.row<Fast>());
}

bool UppdateraFastigLst(TDataModule1& plan) {
    if (!plan.isOpen())
        return false;
    const QString path = Paths::join(plan.project().projectFolder, listName);
    Text::Lines file = Text::readLines(path);
    QString error = file.error;
    if (file.ok || !Paths::fileExists(path)) {
        const QString wanted = FastigLstRad(plan);
        bool found = false;
        for (QString& line : file.lines)
            if (Text::sameText(propertyOf(line).name, plan.project().property))
                line = wanted, found = true;
        if (!found)
            file.lines << wanted;
        if (Text::writeLines(path, file.lines, Text::CodePage::Ansi1252, &error))
            return true;
    }
    ShowError(QStringLiteral("%1 kan inte uppdateras.\n%2").arg(path, error));
    return false;
}

PropertyChoice BytaFastig(const QString& projectFolder, const QString& property, const QString& year) {
    PropertyChoice choice;
    choice.properties = FastighetsLista(projectFolder);
    for (size_t i = 0; i < choice.properties.size(); ++i)
        if (Text::sameText(choice.properties[i].name, property))
            choice.property = int(i);
    TActProjPara& active = activeProject();
    active.projectFolder = projectFolder;
    active.property = choice.property < 0 ? QString() : choice.properties[size_t(choice.property)].name;
    choice.years = PlanAr(projectFolder, active.property);
    choice.year = int(choice.years.indexOf(year));
    if (choice.year < 0)
        choice.year = int(choice.years.size()) - 1;
    active.year = choice.years.value(choice.year);
    return choice;
}

PropertyChoice ValjProjekt(const QString& projectFolder) {
    ProjUtil::ActiveProject().projectFolder = projectFolder;
    const QString entry = ProjUtil::FindEntry(ProjUtil::state().start.plans, projectFolder);
    const PropertyChoice last =
        BytaFastig(projectFolder, entry.section(u';', 0, 0).trimmed(), entry.section(u';', 1, 1).trimmed());
    // A project where nothing was open yet begins with its first property.
    return last.property < 0 && !last.properties.empty() ? BytaFastig(projectFolder, last.properties.front().name)
                                                         : last;
}

void RememberChoice(const TActProjPara& property) {
    ProjUtil::StoreEntry(ProjUtil::state().start.plans, property.projectFolder,
                         property.property + u';' + property.year);
}

// ---- settings beside the property ----------------------------------------------------------------------------------

constexpr int legendSizeAt = 26; // in BEREKFLAGG

int TemaLegendStorlek(TDataModule1& plan) {
    constexpr int normal = 2;
    const QString flags = plan.TableFAST.record().isEmpty() ? QString() : plan.TableFAST.row<Fast>().BEREKFLAGG.text();
    return Numbers::parseIntOr(flags.mid(legendSizeAt, 1), normal);
}

static const QString zoneSection = QStringLiteral("fastighet"), zoneKey = QStringLiteral("vegetational zone");

QString VegetationZone() {
    return CIni(FastighetsFil(QStringLiteral("fast.ini"))).value(zoneSection, zoneKey);
}

void SetVegetationZone(const QString& zone) {
    CIni ini(FastighetsFil(QStringLiteral("fast.ini")));
    if (ini.value(zoneSection, zoneKey) != zone)
        ini.setValue(zoneSection, zoneKey, zone);
    if (QString error; !ini.save(&error))
        ShowError(QStringLiteral("Vegetationszonen kan inte sparas.\n") + error);
}

QStringList LasNaturvarden() {
    QStringList zones;
    const QString path = Paths::join(Paths::programFolder(), QStringLiteral("naturevalues.xml"));
    QString problem;
    if (const auto document = Xml::load(path, &problem)) {
        for (const auto& table : Xml::select(*document, "//table[@name='nature_values']"))
            if (const QString zone = Xml::attribute(table, "vegetational_zone").value_or(QString());
                !zone.isEmpty() && !zones.contains(zone))
                zones << zone;
    } else if (Paths::fileExists(path)) {
        ShowError(QStringLiteral("Något gick fel vid inläsning av naturvärden\r\n%1, %2").arg(path, problem));
    }
    std::sort(zones.begin(), zones.end(), [](const QString& a, const QString& b) { return Text::compare(a, b) < 0; });
    return QStringList{QString()} + zones;
}

// ---- code registers ------------------------------------------------------------------------------------------------

QString HelpregSokvag(CodeRegister number, TDataModule1& plan) {
    const Table& table = plan.codeTable(number);
    const TActProjPara project = plan.isOpen() ? plan.project() : TActProjPara();
    return table.isOpen() ? table.path() : CodeRegisters::fileFor(number, project.projectFolder, project.property);
}

bool helpregSetPath(CodeRegister number, const QString& path, TDataModule1& plan) {
    Table& table = plan.codeTable(number);
    const QString before = HelpregSokvag(number, plan);
    Datapaket::StangAllaReg();
    table.close();
    try {
        table.open(path);
    } catch (const RegisterError& error) {
        try {
            table.open(before);
        } catch (const RegisterError&) {
            // as it was: without this register
        }
        ShowError(error.text());
        return false;
    }
    plan.SattKodsystem();
    return true;
}

bool HarEgetKodregister(CodeRegister number, TDataModule1& plan) {
    return Paths::samePath(Paths::folderOf(HelpregSokvag(number, plan)), FastighetsFil({}, plan.project()));
}

bool EgetKodregister(CodeRegister number, bool on, TDataModule1& plan) {
    if (on == HarEgetKodregister(number, plan))
        return true;
    const QString alias = QString::fromLatin1(CodeRegisters::alias(int(number)));
    const QString name = QString::fromLatin1(CodeRegisters::fileName(int(number))) + QStringLiteral(".btr");
    const QString copy = FastighetsFil(name, plan.project()), program = Paths::join(HelpregDir(), name);
    Log(QStringLiteral("%1 path: [%2]").arg(alias, HelpregSokvag(number, plan)));
    if (on) {
        const Answer keep =
            Paths::fileExists(copy)
                ? messages().ask(QStringLiteral("Ska fastighetens egna koder återställas?"), Answer::Cancel, true)
                : Answer::No;
        QString error;
        if (keep == Answer::Cancel)
            return false;
        if (keep == Answer::No && !Files::copy(program, copy, &error)) {
            ShowError(QStringLiteral("Kodregistret kan inte kopieras till fastigheten.\n") + error);
            return false;
        }
    }
    if (!helpregSetPath(number, on ? copy : program, plan))
        return false;
    CIni ini(FastighetsFil(QStringLiteral("helpreg.ini"), plan.project()));
    if (on)
        ini.setValue(alias, CodeRegisters::ownCopy, name);
    else
        ini.removeSection(alias);
    QString error;
    if (ini.save(&error))
        return true;
    ShowError(QStringLiteral("Fastighetens val av koder kan inte sparas.\n") + error);
    helpregSetPath(number, on ? program : copy, plan);
    return false;
}

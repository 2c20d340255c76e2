#include "plan/data/property/NewProperty.h"
#include "common/Project.h"
#include "common/records/CodeRecords.h"
#include "common/records/Fast.h"
#include "common/records/PlanRecords.h"
#include "maplib/definitions/RivDef.h"
#include "maplib/project/ProjUtil.h"
#include "plan/data/property/BudgetItems.h"
#include "plan/data/property/PropertyFiles.h"
#include "platform/base/FileError.h"
#include "platform/base/FileSwap.h"
#include "platform/base/Files.h"
#include "platform/base/Lock.h"
#include "platform/base/Paths.h"
#include "platform/base/Text.h"
#include "platform/registers/RegisterWalk.h"

#include <QDate>
#include <QScopeGuard>

namespace {

bool refuse(QString* error, const QString& text) {
    if (error)
        *error = text;
    return false;
}

int nextPropertyId(const QString& projectFolder) {
    int last = 0;
    for (const PropertyLine& property : FastighetsLista(projectFolder)) {
        RegisterWalk rows(Paths::join(projectFolder, property.name, FastFilnamn()), Fast::definition());
        while (rows.isOpen() && rows.next())
            last = std::max(last, rows.row<Fast>().FASTID.number());
    }
    return last + 1;
}

// The property's row, with what the county register knows of its place.
QByteArray propertyRow(const NewProperty& property, const QString& unit) {
    QByteArray record = Fast::definition().emptyRecord();
    Fast& row = *reinterpret_cast<Fast*>(record.data());
    row.REGION.set(property.region);
    row.FASTID.set(property.propertyId.isEmpty() ? QString::number(nextPropertyId(property.projectFolder))
                                                 : property.propertyId);
    row.UPPDRAG.set(property.assignment);
    row.YEAR = qint16(property.year);
    row.FASTIGHETSBETECKNIN.set(property.title);
    row.DRIVENHET.set(unit);
    row.AGARE.set(property.owner);
    row.LANKOD = qint16(property.county);
    RegisterWalk counties(Paths::join(HelpregDir(), QStringLiteral("county.btr")), County::definition());
    if (counties.isOpen() && counties.find({property.county})) {
        row.BREDDGRAD = qint16(counties.row<County>().BREDDGRAD * 10 + 0.5f);
        row.HOJDHAV = counties.row<County>().HOJDOHAVET;
    }
    row.INDELDATE.set(QDate::currentDate());
    // Means that a relascope and a height measure give; shares in percent; years between felling and new plants.
    row.DIAMTYP = row.HOJDTYP = 1;
    row.ANDELAR = true;
    row.KALMARKSTID = 1;
    row.PLANTID = 2;
    row.AGECLASS = 10;
    row.SETDIAMGRENS = row.SETHOJDGRENS = 25;
    row.SETVOLGRENS = row.SETGYTAGRENS = row.SETSTAMGRENS = 40;
    row.LEGSIZEAGO = row.LEGSIZEATG = 2;
    row.MULTIPLAN = 1;
    return record;
}

// The project's FASTIG.LST.
class ListOfProperties {
public:
    explicit ListOfProperties(const QString& projectFolder)
        : path_(Paths::join(projectFolder, QStringLiteral("FASTIG.LST"))) {
        alone_.await(Paths::withExtension(path_, QStringLiteral(".LCK")), 5000, Files::Lock::fromAnybody);
        before_ = Text::readLines(path_);
    }
    bool add(const NewProperty& property, QString& fault) {
        if (!before_.ok && Paths::fileExists(path_)) {
            fault = before_.error;
            return false;
        }
        QStringList lines = before_.lines;
        lines.removeIf(
            [&](const QString& line) { return Text::sameText(line.section(u';', 0, 0).trimmed(), property.name); });
        lines << property.name + QStringLiteral(" ; ") + property.title;
        return written_ = Text::writeLines(path_, lines, Text::CodePage::Ansi1252, &fault);
    }
    void putBack() {
        if (written_)
            Text::writeLines(path_, before_.lines, Text::CodePage::Ansi1252);
    }

private:
    const QString path_;
    Files::Lock alone_; // another one may be made at the same time; without it, the property's folder still shows it
    Text::Lines before_;
    bool written_ = false;
};

// The place may hold a map already.
bool moveTo(const QString& folder, const QString& beside, QString& fault) {
    if (!Paths::folderExists(folder)) {
        fault = QStringLiteral("Mappen %1 kan inte skapas.").arg(folder);
        return Files::rename(beside, folder);
    }
    try {
        FileSwap swap(folder);
        for (const QString& path : Paths::find(beside, QStringLiteral("*")))
            swap.replace(Paths::join(folder, Paths::nameOf(path)), path);
        swap.commit();
        return true;
    } catch (const FileError& error) {
        fault = error.text();
        return false;
    }
}

} // namespace

// As lists of properties, projects and maps keep it.
static QString listed(QStringView text) {
    return Text::decode(Text::encode(text));
}

QString PropertyMaker::folderName(QString name) {
    return Paths::plainName(listed(name.replace(u'.', u' ')));
}

bool PropertyMaker::create(const NewProperty& wanted, QString* error) try {
    NewProperty property = wanted;
    property.name = folderName(wanted.name);
    const QString unit = wanted.name.trimmed();
    if (property.title.isEmpty())
        property.title = unit;
    if (property.name.isEmpty())
        return refuse(error, QStringLiteral("\"%1\" kan inte vara namn på en fastighets mapp.").arg(wanted.name));
    if (property.year < 1900 || property.year > 2999)
        return refuse(error, QStringLiteral("%1 är inget planår.").arg(property.year));
    const QString folder = Paths::join(property.projectFolder, property.name);
    if (Paths::folderExists(folder))
        FileSwap::recover(folder);
    if (!Paths::find(folder, QStringLiteral("*.btr")).isEmpty())
        return refuse(error, QStringLiteral("Fastigheten %1 finns redan.").arg(folder));
    if (!createProject(property.projectFolder, error))
        return false;

    // Made beside its place and moved there when all of it stands: whenever the program ends, it can be made again.
    const QString beside = folder + Files::unfinished;
    const auto cleared = qScopeGuard([&] { Files::removeFolder(beside); });
    if (!Files::removeFolder(beside) || !Files::makeFolder(beside))
        return refuse(error, QStringLiteral("Mappen %1 kan inte skapas.").arg(folder));
    QString fault;
    const auto make = [&](const QString& name, const RecordDefinition& definition, const QByteArray& row = {}) {
        const QString path = Paths::join(beside, name);
        Register reg;
        RegisterStatus status = Register::create(path, definition);
        if (status == RegisterStatus::Ok && !row.isEmpty())
            if (status = reg.open(path, definition); status == RegisterStatus::Ok)
                status = reg.insert(row);
        if (status != RegisterStatus::Ok)
            fault = QStringLiteral("%1 kan inte skapas: %2").arg(path, registerStatusText(status));
        return status == RegisterStatus::Ok;
    };
    const bool good = make(FastFilnamn(), Fast::definition(), propertyRow(property, unit)) &&
                      make(AvdFilnamnForAr(property.year), Avd::definition()) &&
                      make(QStringLiteral("FRITEXT.btr"), Tillreg::definition()) &&
                      make(QStringLiteral("HISTORIK.btr"), Historik::definition()) &&
                      make(QStringLiteral("ASSETS.btr"), Assets::definition()) &&
                      BudgetItems::create(Paths::join(beside, QStringLiteral("BPOSTER2.DBF")), &fault);
    // The list comes first: a name without a property can be made again, a property without a name is not found.
    ListOfProperties list(property.projectFolder);
    if (good && list.add(property, fault) && moveTo(folder, beside, fault))
        return true;
    list.putBack();
    return refuse(error, fault);
} catch (const std::exception& failure) { // of another property's register, or the folder's files
    return refuse(error, QString::fromUtf8(failure.what()));
}

// A project's own definitions are those of the program folder, which it comes under.
static bool giveDefinitions(const QString& folder) {
    const QString name = QStringLiteral("RIVDEF.DAT"), own = Paths::join(folder, name);
    const auto bytes = Files::readAll(Paths::join(Paths::programFolder(), name));
    auto definitions = bytes ? RivDefFile::read(*bytes) : std::nullopt;
    if (Paths::fileExists(own) || !definitions) // programs without maps have none
        return true;
    definitions->projects = {QStringLiteral("."), Paths::programFolder()};
    return Files::writeAll(own, definitions->write());
}

bool PropertyMaker::createProject(const QString& folder, QString* error) {
    const QString base = Paths::programFolder();
    // The lists part a folder from what follows it with a semicolon.
    for (const QString path = ProjUtil::FolderSeenFrom(base, folder); const QChar c : path)
        if (c == u';' || listed(QStringView(&c, 1)) != c)
            return refuse(error, QStringLiteral("Mappen %1 kan inte vara ett projekt, för tecknet \"%2\" i namnet.\n"
                                                "Välj en mapp med ett annat namn.")
                                     .arg(folder, c));
    for (const QString& project : {base, folder})
        if (!Files::makeFolder(Paths::join(project, ProjUtil::settingsFolder)))
            return refuse(error, QStringLiteral("Mappen %1 kan inte skapas.").arg(project));
    // It then stands in the project tree under the base folder, before the entries for backups and handhelds.
    if (Paths::samePath(folder, base))
        return true;
    if (!giveDefinitions(folder))
        return refuse(error, QStringLiteral("Projektets kartinställningar kan inte skrivas."));
    const QString name = QStringLiteral("KV_MALL"), pattern = Paths::join(base, name), own = Paths::join(folder, name);
    if (Paths::folderExists(pattern) && !Paths::folderExists(own) && !Files::copyInto(pattern, own, error))
        return false; // new maps take their settings from it
    ProjectTree tree = ProjUtil::LoadProjectTree(base);
    if (tree.find(folder) >= 0)
        return true;
    int at = 1;
    while (at < int(tree.nodes.size()) && !ProjUtil::IsTopLevelNode(tree, at))
        ++at;
    tree.nodes.insert(tree.nodes.begin() + at, {1, folder, Paths::nameOf(folder)});
    return ProjUtil::SaveProjectTree(base, tree) || refuse(error, QStringLiteral("Projektträdet kan inte sparas."));
}

#include "common/CodeRegisters.h"

#include "common/Project.h"
#include "common/RegisterText.h"
#include "common/records/Records.h"
#include "platform/base/Files.h"
#include "platform/base/Ini.h"
#include "platform/base/Paths.h"

#include <QFile>

namespace CodeRegisters {

namespace {

struct Source {
    const char* table;
    const char* file;
    const char* definition;
};
constexpr Source sources[count] = {
    {"bonitet", "bonitet", "BONITET"},   {"cutting", "cutting", "KVCUT"}, {"tree", "tree", "TREESLAG"},
    {"descript", "descript", "BESKRIV"}, {"county", "county", "COUNTY"},  {"landuse", "landuse", "LANDUSE"},
    {"sorti", "sorti", "SORTIM"},        {"resurs", "resurs", "RESURS"},  {"biotope", "biotop", "BIOTOP"},
};

bool make(const QString& table, const QString& path, const char* definitionName, QString* error) {
    const RecordDefinition& definition = *Records::find(QString::fromLatin1(definitionName));
    QFile file(table);
    if (!file.open(QIODevice::ReadOnly)) {
        *error = file.errorString();
        return false;
    }
    Register reg;
    if (Register::create(path, definition, true) != RegisterStatus::Ok ||
        reg.open(path, definition) != RegisterStatus::Ok) {
        *error = QStringLiteral("%1 kan inte skapas. %2").arg(path, reg.errorText());
        return false;
    }
    return RegisterText::read(reg, file, error);
}

// A choice for several properties: the project's own goes before the program's.
QString shared(const QString& projectFolder, const QString& section, const QString& key) {
    for (const QString& folder : {projectFolder, Paths::programFolder()})
        if (!folder.isEmpty())
            if (const QString value = CIni(Paths::join(folder, QStringLiteral("helpreg.ini"))).value(section, key);
                !value.isEmpty())
                return value;
    return {};
}

} // namespace

const char* alias(int number) {
    return number >= 0 && number < count ? sources[number].definition : nullptr;
}

const char* fileName(int number) {
    return number >= 0 && number < count ? sources[number].file : nullptr;
}

QString fileFor(CodeRegister number, const QString& projectFolder, const QString& property) {
    const QString name = QString::fromLatin1(alias(int(number)));
    if (!property.isEmpty()) {
        const QString own =
            CIni(Paths::join(projectFolder, property, QStringLiteral("helpreg.ini"))).value(name, ownCopy);
        if (Paths::isPlainName(own))
            return Paths::resolve(Paths::join(projectFolder, property, own));
    }
    const QString chosen = shared(projectFolder, QStringLiteral("default"), name);
    const QString file = chosen.isEmpty() ? QString() : namedFile(number, chosen, projectFolder);
    return Paths::resolve(
        file.isEmpty() ? Paths::join(HelpregDir(), QString::fromLatin1(fileName(int(number))) + QStringLiteral(".btr"))
                       : file);
}

QString namedFile(CodeRegister number, const QString& name, const QString& projectFolder) {
    const QString file =
        name.isEmpty() ? QString() : shared(projectFolder, QString::fromLatin1(alias(int(number))), name);
    if (!Paths::isPlainName(file))
        return file;
    const QString own = Paths::join(projectFolder, QStringLiteral("helpreg"), file);
    return Paths::fileExists(own) ? own : Paths::join(HelpregDir(), file);
}

QStringList names(CodeRegister number, const QString& projectFolder) {
    QStringList all;
    for (const QString& folder : {projectFolder, Paths::programFolder()})
        all += CIni(Paths::join(folder, QStringLiteral("helpreg.ini"))).keys(QString::fromLatin1(alias(int(number))));
    all.removeDuplicates();
    return all;
}

bool build(const QString& tables, const QString& folder, QString* error) {
    QString fault;
    bool good = Files::makeFolder(folder);
    if (!good)
        fault = QStringLiteral("%1 kan inte skapas").arg(folder);
    // Made beside the old ones first, so that a fault in one table leaves them all.
    const auto made = [&](const Source& source) {
        return Paths::join(folder, QString::fromLatin1(source.file) + ".new");
    };
    for (const Source& source : sources) {
        const QString table = Paths::join(tables, QString::fromLatin1(source.table) + ".csv");
        if (good && !make(table, made(source), source.definition, &fault)) {
            fault = table + QStringLiteral(": ") + fault;
            good = false;
        }
    }
    for (const Source& source : sources) {
        if (good)
            good = Files::rename(made(source), Paths::join(folder, QString::fromLatin1(source.file) + ".btr"));
        else
            Files::remove(made(source));
    }
    if (error)
        *error = fault;
    return good;
}

} // namespace CodeRegisters

#include "common/CodeRegisters.h"

#include "common/RegisterText.h"
#include "common/records/Records.h"
#include "platform/base/Files.h"
#include "platform/base/Paths.h"

#include <QFile>

namespace CodeRegisters {

namespace {

struct Source {
    const char* table;
    const char* file;
    const char* definition;
};
constexpr Source sources[] = {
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

} // namespace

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

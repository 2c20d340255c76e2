#include "platform/registers/Dictionary.h"
#include "platform/base/Files.h"
#include "platform/base/Paths.h"
#include "platform/registers/Definition.h"
#include "platform/registers/RegisterWalk.h"
#include <QDir>

namespace {

// An alias and, behind it, the path: UTF-8, since it is a name of the machine's file system.
const RecordDefinition& entryDefinition() {
    static const RecordDefinition definition = [] {
        RecordDefinition d;
        d.name = QStringLiteral("DICTIONARY");
        d.length = 32;
        d.longestTail = 4096;
        FieldDefinition alias;
        alias.name = QStringLiteral("ALIAS"), alias.type = FieldType::String, alias.size = 32;
        d.fields = {alias};
        d.keys = {{QString(), {{0, false}}, false}};
        return d;
    }();
    return definition;
}

} // namespace

Dictionary::Dictionary(const QString& folder)
    : path_(Paths::resolve(Paths::join(folder, QStringLiteral("FILE.DDF")))),
      base_(QDir::cleanPath(Paths::resolve(folder) + "/..")) {}

static QString pathIn(QByteArrayView entry, const QString& base) {
    return QDir(base).absoluteFilePath(QString::fromUtf8(entry.sliced(entryDefinition().length)));
}

QString Dictionary::file(const QString& alias) const {
    if (!Paths::fileExists(path_))
        return {};
    RegisterWalk entries(path_, entryDefinition());
    return entries.find({alias.trimmed().toUpper()}) ? pathIn(entries.record(), base_) : QString();
}

RegisterStatus Dictionary::setFile(const QString& alias, const QString& path) {
    return setFiles({{alias, path}});
}

RegisterStatus Dictionary::setFiles(const QMap<QString, QString>& pathsByAlias) {
    if (!Paths::fileExists(path_)) {
        Files::makeFolder(Paths::folderOf(path_));
        const RegisterStatus status = Register::create(path_, entryDefinition());
        if (status != RegisterStatus::Ok && status != RegisterStatus::FileExists)
            return status;
    }
    Register entries;
    if (const RegisterStatus status = entries.open(path_, entryDefinition()); status != RegisterStatus::Ok)
        return status;
    RegisterTransaction transaction(entries);
    if (transaction.status() != RegisterStatus::Ok)
        return transaction.status();
    for (auto it = pathsByAlias.begin(); it != pathsByAlias.end(); ++it) {
        const QString relative = QDir(base_).relativeFilePath(Paths::resolve(it.value()));
        const QString kept = relative.startsWith(u"../") || relative == u".." ? Paths::resolve(it.value()) : relative;
        QByteArray entry = entryDefinition().emptyRecord();
        entryDefinition().fields[0].setText(entry, it.key().trimmed().toUpper());
        entry += kept.toUtf8();
        const bool known = entries.equal(0, {it.key().trimmed().toUpper()}) == RegisterStatus::Ok;
        const RegisterStatus status = known ? entries.update(entry) : entries.insert(entry);
        if (status != RegisterStatus::Ok)
            return status;
    }
    return transaction.commit();
}

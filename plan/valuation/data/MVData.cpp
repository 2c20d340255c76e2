#include "plan/valuation/data/MVData.h"

#include "common/Dictionary.h"
#include "common/Project.h"
#include "platform/base/Files.h"
#include "platform/base/Ini.h"
#include "platform/base/Messages.h"
#include "platform/base/Paths.h"
#include "platform/base/Text.h"

#include <algorithm>

namespace MVData {

namespace {

QString programFolder, projectFolder, propertyFolder;
const QString list = QStringLiteral("mvfiler.ini"), section = QStringLiteral("filer"),
              owner = QStringLiteral("Fastighet"); // the folder of the property that a list was written for

// The settings keep these names whatever the program calls the files.
struct Entry {
    const char* key;
    QString Files::*file;
};
constexpr Entry entries[] = {
    {"Skötselmall", &Files::skotselmall}, {"Utbytesmall", &Files::utbytesmall}, {"Protokoll", &Files::protokoll}};

bool isOfAProperty(const QString& path) {
    return Paths::fileExists(Paths::join(Paths::folderOf(path), FastFilnamn()));
}

} // namespace

QString asNamedHere(const QString& path) {
    if (Paths::fileExists(path) && !isOfAProperty(path))
        return path;
    const QString name = Paths::nameOf(path),
                  here = Paths::findInFolders(name, {propertyFolder, projectFolder, programFolder});
    return !here.isEmpty()                              ? here
           : Paths::folderExists(Paths::folderOf(path)) ? path
                                                        : Paths::join(projectFolder, name);
}

QString fileIn(const CIni& files, const QString& key) {
    const QString name = files.value(section, key);
    const bool isMeant = Paths::fileExists(name) && Paths::samePath(files.value(section, owner), propertyFolder);
    return name.isEmpty() || isMeant ? name : asNamedHere(name);
}

namespace {

void readList() {
    const QString path = Paths::findInFolders(list, {propertyFolder, projectFolder, programFolder});
    if (path.isEmpty())
        return;
    const CIni ini(path);
    for (const auto& [key, file] : entries)
        if (const QString name = fileIn(ini, QString::fromUtf8(key)); !name.isEmpty())
            filer().*file = name;
    if (ini.value(section, QStringLiteral("Protokoll")).isEmpty())
        if (const QString older = fileIn(ini, QStringLiteral("Inställningar")); !older.isEmpty())
            filer().protokoll = older;
}

// Each property keeps its settings in its own folder, unless somebody has chosen another file for it.
void keepOwnProtocol(const QString& common) {
    const bool hasList = Paths::fileExists(Paths::join(propertyFolder, list));
    const bool isChosen = hasList && !Paths::samePath(filer().protokoll, common);
    if (isChosen || Paths::samePath(Paths::folderOf(filer().protokoll), propertyFolder))
        return;
    filer().forlaga = std::exchange(filer().protokoll, Paths::join(propertyFolder, QStringLiteral("default.mv")));
    if (hasList && !Paths::fileExists(filer().protokoll)) // valued when a project's properties shared one
        ::Files::copy(filer().forlaga, filer().protokoll);
}

} // namespace

Files& filer() {
    static Files files;
    return files;
}

void SetPaths(const QString& program, const QString& project, const QString& property) {
    programFolder = program, projectFolder = project, propertyFolder = property;
}

void Starta() {
    const QString common = Paths::join(projectFolder, QStringLiteral("default.mv"));
    filer() = {Paths::join(programFolder, QStringLiteral("default.sm")),
               Paths::join(programFolder, QStringLiteral("default.um")), common};
    readList();
    const QStringList folders{propertyFolder, Paths::join(projectFolder, QStringLiteral("helpreg")),
                              Paths::join(programFolder, QStringLiteral("helpreg"))};
    const auto firstOf = [&](std::initializer_list<const char*> names) {
        for (const char* name : names)
            if (const QString found = Paths::findInFolders(QString::fromLatin1(name), folders); !found.isEmpty())
                return found;
        return QString();
    };
    if (Paths::samePath(filer().protokoll, common))
        if (const QString found = firstOf({"default.mv", "mirvas.ini"}); !found.isEmpty())
            filer().protokoll = found;
    keepOwnProtocol(common);
    if (!Paths::fileExists(filer().skotselmall)) {
        if (const QString found = firstOf({"default.sm", "value.btr"}); !found.isEmpty())
            filer().skotselmall = found;
        else
            SkapaMall(filer().skotselmall);
    }
    if (const QString found = firstOf({"default.um"}); !found.isEmpty())
        filer().utbytesmall = found;
}

void Stoppa() {
    QStringList saved;
    for (const QString& folder : {propertyFolder, projectFolder, programFolder}) {
        if (std::ranges::any_of(saved, [&](const QString& other) { return Paths::samePath(other, folder); }))
            continue;
        saved << folder;
        CIni ini(Paths::join(folder, list));
        for (const auto& [key, file] : entries)
            if (folder == propertyFolder || !isOfAProperty(filer().*file))
                ini.setValue(section, QString::fromUtf8(key), filer().*file);
        if (folder == propertyFolder)
            ini.setValue(section, owner, folder);
        if (QString error; !ini.save(&error))
            messages().status(QStringLiteral("%1 kan inte sparas: %2").arg(ini.path(), error));
    }
}

bool SkapaMall(const QString& path) {
    return CreateBtrvTable(HelpregDir(), QStringLiteral("VALUE"), path);
}

bool tillatetFilnamn(const QString& path) {
    const QString name = Paths::nameOf(path);
    return !name.isEmpty() && std::ranges::all_of(name, [](QChar c) {
        return (c >= u'A' && c <= u'Z') || (c >= u'a' && c <= u'z') || (c >= u'0' && c <= u'9') || c == u'.' ||
               c == u'_';
    });
}

QString kortNamn(const QString& path) {
    return Paths::nameOf(path).section(u'.', 0, 0);
}

static QString commentFile(const QString& path) {
    return Paths::withExtension(path, QStringLiteral(".SMK"));
}

QStringList LasMallKommentar(const QString& path) {
    return Text::readLines(commentFile(path)).lines;
}

bool SparaMallKommentar(const QString& path, const QStringList& lines, QString* error) {
    const QString file = commentFile(path);
    if (lines == Text::readLines(file).lines)
        return true;
    return Text::writeLines(file, lines, Text::CodePage::Ansi1252, error);
}

} // namespace MVData

#include "plan/exchange/backup/Backup.h"

#include "common/Project.h"
#include "common/records/Records.h"
#include "platform/base/FileSwap.h"
#include "platform/base/Files.h"
#include "platform/base/LongRun.h"
#include "platform/base/Messages.h"
#include "platform/base/Paths.h"
#include "platform/devices/Archive.h"
#include "platform/registers/RecordManager.h"

#include <QDir>
#include <QFileInfo>
#include <QScopeGuard>
#include <QTemporaryDir>
#include <map>

namespace {

const QStringList codeRegisterFiles{"bonitet.btr", "biotop.btr", "county.btr", "cutting.btr", "descript.btr",
                                    "landuse.btr", "resurs.btr", "sorti*.btr", "tree.btr"};

QStringList masks(const QString& property, const BackupChoice& choice) {
    const QString own = property + u'/', sheets = own + property.left(4);
    QStringList masks;
    const auto add = [&](const QString& folder, const QStringList& names) {
        for (const QString& name : names)
            masks << folder + name;
    };
    if (choice.map) {
        add(sheets, {"*0000", "*.bmp", "*.kar"});
        add(own, {"*.leg", "*.are", "kart.ini", "karta.ico", "delblad.lst", "arcview/*"});
    }
    if (choice.selections)
        add(own, {"*.urv"});
    if (choice.codeRegisters)
        add(QStringLiteral("Helpreg/"), {"*.btr", "*.ins"});
    else if (choice.templates)
        add(QStringLiteral("Helpreg/"), {"value*"});
    if (choice.property) {
        for (const QString& year : choice.years)
            add(own, {AvdFilnamn(year)});
        add(own, {"historik.btr", "fritext.btr", "assets.btr", "helpreg.ini", "BPOSTER2.DBF", FastFilnamn(), "*.gtd",
                  "*.xml", "fast.ini", "*.tem", "*.mv", "fastig.inf", "FASTID.LST", "mvparams.btr", "nynummer.btr"});
        add(own, codeRegisterFiles); // a property may have its own
    }
    if (choice.messages)
        add(own, {"fellog.btr"});
    if (choice.results)
        add(own, {"resvarde.btr", "resultat.btr"});
    return masks;
}

bool isRegister(const QString& path) {
    return Paths::extensionOf(path).compare(QStringLiteral(".btr"), Qt::CaseInsensitive) == 0;
}

void checkRegister(const QString& path, RegisterStatus status) {
    const QString text = QStringLiteral("%1: %2").arg(path, registerStatusText(status));
    if (status == RegisterStatus::IoError || status == RegisterStatus::NotARegister)
        throw Backup::Damaged(QStringLiteral("Registret är skadat. ") + text);
    if (status != RegisterStatus::Ok)
        throw FileError(text);
}

// A register is copied by the record manager, since a program may be writing it.
class Source {
public:
    Source(const QString& path, Backup::Registers registers) : path_(path) {
        if (!isRegister(path) || !Paths::fileExists(path))
            return;
        try {
            const QString name = Register::definitionName(path);
            const RecordDefinition* definition = Records::find(name);
            if (!name.isEmpty() && !definition)
                return; // another system's
            const QString copy = scratch_.filePath(QStringLiteral("register"));
            Register reg;
            checkRegister(path,
                          definition ? reg.open(path, *definition, RegisterMode::ReadOnly) : Register::inspect(path));
            checkRegister(path, definition ? reg.copyTo(copy) : RegisterStatus::NotARegister);
            path_ = copy;
        } catch (const Backup::Damaged&) {
            if (registers == Backup::Registers::Whole)
                throw;
        }
    }
    const QString& path() const { return path_; }

private:
    QTemporaryDir scratch_;
    QString path_;
};

// `take` stores one file; false ends the walk.
template <class Take>
bool eachFile(const QString& projectFolder, const QStringList& files, const QString& caption, Take take) {
    qint64 size = 0;
    for (const QString& file : files)
        size += QFileInfo(Paths::join(projectFolder, file)).size();
    LongRun run(caption, size);
    for (const QString& file : files) {
        run.setText(file);
        const QString path = Paths::join(projectFolder, file);
        if (run.cancelled() || !take(file, path) || !run.step(QFileInfo(path).size()))
            return false;
    }
    return true;
}

} // namespace

QStringList Backup::files(const QString& projectFolder, const QString& property, const BackupChoice& choice) {
    QStringList files;
    const QDir project(Paths::resolve(projectFolder));
    for (const QString& mask : masks(property, choice))
        for (const QString& path : Paths::find(project.filePath(mask.section(u'/', 0, -2)), mask.section(u'/', -1)))
            files << project.relativeFilePath(path);
    files.removeDuplicates();
    files.sort(Qt::CaseInsensitive);
    return files;
}

bool Backup::pack(const QString& projectFolder, const QStringList& files, const QString& archive, Registers registers) {
    QString error;
    const auto packed = Archive::create(archive, &error);
    const auto add = [&](const QString& name, const QString& path) {
        const Source source(path, registers);
        const auto bytes = Files::readAll(source.path(), &error);
        return bytes && packed->add(name, *bytes, QFileInfo(path).lastModified());
    };
    try {
        if (packed && eachFile(projectFolder, files, QStringLiteral("Packar"), add) && packed->finish())
            return true;
    } catch (const Damaged&) {
        throw;
    } catch (const FileError& failure) {
        error = failure.text();
    }
    if (packed && error.isEmpty())
        error = packed->error();
    if (!error.isEmpty())
        ShowError(error + QStringLiteral("\r\nAvbryter!"));
    return false;
}

bool Backup::copy(const QString& projectFolder, const QStringList& files, const QString& folder, Registers registers) {
    const auto refuse = [](const QString& text) {
        ShowError(text + QStringLiteral("!\r\nAvbryter!"));
        return false;
    };
    // All are there before the first one takes the place of an older copy's, which is whole until then.
    QDir copies(Paths::join(Paths::resolve(folder), QStringLiteral("kopia~")));
    const auto removed = qScopeGuard([&] { copies.removeRecursively(); });
    copies.removeRecursively(); // what a program left that was killed
    const auto copy = [&](const QString& name, const QString& path) {
        const QString target = copies.filePath(name);
        if (!Paths::fileExists(path) || !QFileInfo(path).isReadable())
            return refuse(QStringLiteral("Kunde inte öppna %1").arg(path));
        if (!Files::makeFolder(Paths::folderOf(target)) ||
            !Files::makeFolder(Paths::folderOf(Paths::join(folder, name))))
            return refuse(QStringLiteral("Kunde inte skapa %1").arg(Paths::join(folder, name)));
        return Files::copy(Source(path, registers).path(), target) ||
               refuse(QStringLiteral("Fel vid skrivning till %1").arg(folder));
    };
    try {
        if (!eachFile(projectFolder, files, QStringLiteral("Kopierar"), copy))
            return false;
        std::map<QString, FileSwap> swaps;
        for (const QString& name : files) {
            const QString target = Paths::join(folder, name), place = Paths::folderOf(target);
            swaps.try_emplace(place, place).first->second.replace(target, copies.filePath(name));
        }
        for (auto& [place, swap] : swaps)
            swap.commit();
        return true;
    } catch (const Damaged&) {
        throw;
    } catch (const FileError& failure) {
        return refuse(failure.text());
    }
}

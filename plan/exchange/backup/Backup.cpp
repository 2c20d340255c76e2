#include "plan/exchange/backup/Backup.h"

#include "common/Project.h"
#include "common/records/Records.h"
#include "platform/base/FileSwap.h"
#include "platform/base/Files.h"
#include "platform/base/Links.h"
#include "platform/base/LongRun.h"
#include "platform/base/Messages.h"
#include "platform/base/Paths.h"
#include "platform/devices/Archive.h"
#include "platform/registers/RecordManager.h"

#include <QDir>
#include <QFileInfo>
#include <QScopeGuard>
#include <QTemporaryDir>
#include <functional>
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

// `take` stores one file, or throws. False when the user has stopped.
template <class Take> bool eachFile(const QString& folder, const QStringList& files, const char* caption, Take take) {
    const auto sizeOf = [&](const QString& name) { return QFileInfo(Paths::join(folder, name)).size(); };
    qint64 size = 0;
    for (const QString& name : files)
        size += sizeOf(name);
    LongRun run(QString::fromUtf8(caption), size);
    for (const QString& name : files) {
        run.setText(name);
        if (run.cancelled())
            return false;
        take(name);
        if (!run.step(sizeOf(name)))
            return false;
    }
    return true;
}

// All files as they are at one moment: what somebody has changed by the time that the last one is there is copied once
// more. A renumbering changes stands, history, texts and map.
bool copyAsOne(const QString& projectFolder, const QStringList& files, const QString& folder,
               Backup::Registers registers) {
    std::map<QString, Files::Stamp> copied;
    const auto copy = [&](const QString& name) {
        const QString path = Paths::join(projectFolder, name), target = Paths::join(folder, name);
        copied[name] = Files::Stamp::of(path);
        if (!Paths::fileExists(path) || !QFileInfo(path).isReadable())
            throw FileError(QStringLiteral("Kunde inte öppna %1!").arg(path));
        if (!Files::makeFolder(Paths::folderOf(target)))
            throw FileError(QStringLiteral("Kunde inte skapa %1!").arg(target));
        if (!Files::copy(Source(path, registers).path(), target))
            throw FileError(QStringLiteral("Fel vid skrivning till %1!").arg(target));
    };
    const auto isCurrent = [&](const QString& name) {
        return copied[name] == Files::Stamp::of(Paths::join(projectFolder, name));
    };
    for (QStringList changed = files; !changed.isEmpty(); changed.removeIf(isCurrent)) {
        if (!eachFile(projectFolder, changed, "Kopierar", copy))
            return false;
        changed = files;
    }
    return true;
}

bool orSay(const std::function<bool()>& work) {
    try {
        return work();
    } catch (const Backup::Damaged&) {
        throw;
    } catch (const FileError& failure) {
        ShowError(failure.text() + QStringLiteral("\r\nAvbryter!"));
        return false;
    }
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
    return orSay([&] {
        QString error;
        const auto packed = Archive::create(archive, &error);
        const QTemporaryDir copies;
        if (!packed || !copies.isValid())
            throw FileError(packed ? copies.errorString() : error);
        const auto add = [&](const QString& name) {
            const auto bytes = Files::readAll(copies.filePath(name), &error);
            if (!bytes || !packed->add(name, *bytes, QFileInfo(Paths::join(projectFolder, name)).lastModified()))
                throw FileError(bytes ? packed->error() : error);
        };
        if (!copyAsOne(projectFolder, files, copies.path(), registers) ||
            !eachFile(copies.path(), files, "Packar", add))
            return false;
        if (!packed->finish())
            throw FileError(packed->error());
        return true;
    });
}

bool Backup::copy(const QString& projectFolder, const QStringList& files, const QString& folder, Registers registers) {
    return orSay([&] {
        std::map<QString, FileSwap> swaps;
        const auto swapIn = [&](const QString& place) -> FileSwap& {
            if (!Files::makeFolder(place))
                throw FileError(QStringLiteral("Kunde inte skapa %1!").arg(place));
            if (!swaps.contains(place))
                FileSwap::recover(place); // a copy from another computer may have been broken off there
            return swaps.try_emplace(place, place).first->second;
        };
        // All are there before the first one takes the place of an older copy's, which is whole until then.
        const QString place = QDir::cleanPath(Paths::resolve(folder));
        swapIn(place); // others who copy there have to wait
        QDir copies(Paths::join(place, QStringLiteral("kopia")) + Files::unfinished);
        const auto removed = qScopeGuard([&] { copies.removeRecursively(); });
        Links::clear(copies.path());
        copies.removeRecursively(); // what a program left that was killed
        if (!copyAsOne(projectFolder, files, copies.path(), registers))
            return false;
        for (const QString& name : files) {
            const QString target = Paths::join(place, name);
            swapIn(Paths::folderOf(target)).replace(target, copies.filePath(name));
        }
        for (auto& [where, swap] : swaps)
            swap.commit();
        return true;
    });
}

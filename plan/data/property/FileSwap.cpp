#include "plan/data/property/FileSwap.h"

#include "platform/base/Files.h"
#include "platform/base/Log.h"
#include "platform/base/Paths.h"
#include "platform/registers/Status.h"

#include <filesystem>

namespace {

// As long as this file is there, the old registers count.
QString unfinished(const QString& folder) {
    return Paths::join(folder, QStringLiteral("REGISTER.BYT"));
}
QString lockOf(const QString& folder) {
    return Paths::join(folder, QStringLiteral("REGISTER.LCK"));
}
QString waiting(const QString& path) {
    return path + QStringLiteral(".OLD");
}

// Both names are the old file's until the new one takes the first: there is no moment without it.
bool setAside(const QString& path) {
    std::error_code failed;
    const auto native = [](const QString& name) { return std::filesystem::path(name.toStdU16String()); };
    if (Files::remove(waiting(path)))
        std::filesystem::create_hard_link(native(path), native(waiting(path)), failed);
    return !failed || Files::rename(path, waiting(path)); // a disk that has no such links
}

// The caller has the lock. True when something was taken back.
bool takeBack(const QString& folder) {
    const bool halfDone = Paths::fileExists(unfinished(folder));
    for (const QString& old : Paths::find(folder, QStringLiteral("*.btr.OLD"))) {
        const QString path = old.chopped(waiting({}).size());
        if (!halfDone) {
            Files::remove(old);
            continue;
        }
        Files::remove(path + QStringLiteral("-journal")); // of the new one
        if (!Files::rename(old, path))
            throw RegisterError(RegisterStatus::IoError, QStringLiteral("%1 kan inte läggas tillbaka.").arg(path));
    }
    Files::remove(unfinished(folder));
    return halfDone;
}

} // namespace

bool FileSwap::recover(const QString& folder) {
    if (!Paths::fileExists(unfinished(folder)))
        return false;
    QLockFile lock(Paths::resolve(lockOf(folder)));
    lock.setStaleLockTime(0); // it ends with its program, not with time
    if (!lock.tryLock(0) || !takeBack(folder))
        return false;
    Log(QStringLiteral("En körning avbröts halvvägs. Registren är som före den."));
    return true;
}

FileSwap::FileSwap(const QString& folder) : folder_(folder), lock_(Paths::resolve(lockOf(folder))) {
    lock_.setStaleLockTime(0);
    if (!lock_.tryLock(0))
        throw RegisterError(RegisterStatus::Busy,
                            QStringLiteral("Ett annat program håller på med registren i %1.").arg(folder));
    takeBack(folder);
    if (QString error; !Files::writeAll(unfinished(folder), {}, &error))
        throw RegisterError(RegisterStatus::CannotCreate, error);
}

void FileSwap::replace(const QString& path, const QString& replacement, const QString& keepAs) {
    const Swapped swap{Paths::resolve(path), keepAs, Paths::fileExists(path)};
    const bool free = replacement.isEmpty();
    if (swap.hadOld && !(free ? Files::rename(swap.path, waiting(swap.path)) : setAside(swap.path)))
        throw RegisterError(RegisterStatus::IoError, QStringLiteral("%1 kan inte läggas undan.").arg(swap.path));
    done_.push_back(swap);
    if (!free && !Files::rename(replacement, swap.path))
        throw RegisterError(RegisterStatus::IoError, QStringLiteral("%1 kan inte ersättas.").arg(swap.path));
}

void FileSwap::commit() {
    if (!Files::remove(unfinished(folder_)))
        throw RegisterError(RegisterStatus::IoError, QStringLiteral("Registren i %1 kan inte bytas.").arg(folder_));
    for (const Swapped& swap : done_)
        if (swap.hadOld && (swap.keepAs.isEmpty() || !Files::rename(waiting(swap.path), swap.keepAs)))
            Files::remove(waiting(swap.path));
    done_.clear();
}

FileSwap::~FileSwap() {
    for (auto swap = done_.rbegin(); swap != done_.rend(); ++swap) {
        if (swap->hadOld)
            Files::rename(waiting(swap->path), swap->path);
        else
            Files::remove(swap->path);
    }
    Files::remove(unfinished(folder_));
}

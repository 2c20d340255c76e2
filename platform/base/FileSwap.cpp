#include "platform/base/FileSwap.h"

#include "platform/base/FileError.h"
#include "platform/base/Files.h"
#include "platform/base/Log.h"
#include "platform/base/Messages.h"
#include "platform/base/Paths.h"

#include <algorithm>
#include <filesystem>
#include <map>

namespace {

// As long as this file is there, the old files count.
QString unfinished(const QString& folder) {
    return Paths::join(folder, QStringLiteral("FILBYTE.PAG"));
}
QString lockOf(const QString& folder) {
    return Paths::join(folder, QStringLiteral("FILBYTE.LCK"));
}
const QString waiting = QStringLiteral("~OLD"),
              none = QStringLiteral("~NEW"); // behind a name: its old file; it had none

// Both names are the old file's until the new one takes the first: there is no moment without it.
bool setAside(const QString& path) {
    std::error_code failed;
    const auto native = [](const QString& name) { return std::filesystem::path(name.toStdU16String()); };
    if (Files::remove(path + waiting))
        std::filesystem::create_hard_link(native(path), native(path + waiting), failed);
    return !failed || Files::rename(path, path + waiting); // a disk that has no such links
}

// Where both names are one file's, renaming leaves them both.
bool putBack(const QString& path) {
    return Files::rename(path + waiting, path) && Files::remove(path + waiting);
}

void removeNew(const QString& path) {
    Files::remove(path + QStringLiteral("-journal")); // a register may still have been written
    Files::remove(path);
}

// The caller has the lock. True when something was taken back.
bool takeBack(const QString& folder) {
    const bool halfDone = Paths::fileExists(unfinished(folder));
    for (const QString& mark : Paths::find(folder, u'*' + none)) {
        if (halfDone)
            removeNew(mark.chopped(none.size()));
        Files::remove(mark);
    }
    for (const QString& old : Paths::find(folder, u'*' + waiting)) {
        const QString path = old.chopped(waiting.size());
        if (!halfDone) {
            Files::remove(old);
            continue;
        }
        Files::remove(path + QStringLiteral("-journal"));
        if (!putBack(path))
            throw FileError(QStringLiteral("%1 kan inte läggas tillbaka.").arg(path));
    }
    Files::remove(unfinished(folder));
    return halfDone;
}

// An empty lock file, or one whose program has ended, counts for nothing.
bool isVoid(const Files::Lock::Holder& holder) {
    return holder.ended || holder.host.isEmpty();
}

} // namespace

bool FileSwap::recover(const QString& folder, bool again) {
    if (!Paths::fileExists(unfinished(folder)) && !Paths::fileExists(lockOf(folder)))
        return false;
    static std::map<QString, Files::Stamp> running; // locks of runs that go on, as a person has said
    const QString name = Paths::resolve(lockOf(folder));
    const Files::Stamp stamp = Files::Stamp::of(name);
    const auto mayTake = [&](const Files::Lock::Holder& holder) {
        if (isVoid(holder))
            return true;
        if (!again && running[name] == stamp)
            return false;
        running[name] = stamp;
        return messages().ask(
                   QStringLiteral("En körning på datorn %1 håller på med filerna i %2, eller avbröts där. Är den "
                                  "avbruten, så att filerna kan läggas tillbaka?")
                       .arg(holder.host, folder)) == Answer::Yes;
    };
    Files::Lock lock;
    if (lock.take(name, mayTake) != Files::Lock::State::Taken || !takeBack(folder))
        return false;
    Log(QStringLiteral("En körning avbröts halvvägs. Filerna i %1 är som före den.").arg(folder));
    return true;
}

FileSwap::FileSwap(const QString& folder) : folder_(folder) {
    const Files::Lock::State state = lock_.take(lockOf(folder), isVoid);
    if (state == Files::Lock::State::Failed)
        throw FileError(QStringLiteral("Mappen %1 kan inte skrivas.").arg(folder));
    if (state == Files::Lock::State::HeldByOther)
        throw FileError(QStringLiteral("Ett annat program håller på med filerna i %1: %2.")
                            .arg(folder, Files::Lock::whoHas(lockOf(folder))));
    takeBack(folder);
    if (QString error; !Files::writeAll(unfinished(folder), {}, &error))
        throw FileError(QStringLiteral("Mappen %1 kan inte skrivas.\n").arg(folder) + error);
}

void FileSwap::replace(const QString& path, const QString& replacement, const QString& keepAs) {
    const Swapped swap{Paths::resolve(path), keepAs, Paths::fileExists(path)};
    if (!Paths::samePath(Paths::folderOf(swap.path), folder_))
        throw FileError(QStringLiteral("%1 ligger inte i %2.").arg(path, folder_));
    const bool free = replacement.isEmpty();
    const bool again = std::any_of(done_.begin(), done_.end(), [&](const Swapped& s) { return s.path == swap.path; });
    if (!again) {
        if (!swap.hadOld ? !Files::writeAll(swap.path + none, {})
                         : !(free ? Files::rename(swap.path, swap.path + waiting) : setAside(swap.path)))
            throw FileError(QStringLiteral("%1 kan inte läggas undan.").arg(swap.path));
        done_.push_back(swap);
    }
    if (free ? again && !Files::remove(swap.path) : !Files::rename(replacement, swap.path))
        throw FileError(QStringLiteral("%1 kan inte ersättas.").arg(swap.path));
}

void FileSwap::commit() {
    if (!Files::remove(unfinished(folder_)))
        throw FileError(QStringLiteral("Filerna i %1 kan inte bytas.").arg(folder_));
    for (const Swapped& swap : done_)
        if (!swap.hadOld)
            Files::remove(swap.path + none);
        else if (swap.keepAs.isEmpty() || !Files::rename(swap.path + waiting, swap.keepAs))
            Files::remove(swap.path + waiting);
    done_.clear();
}

FileSwap::~FileSwap() {
    bool back = true;
    for (const Swapped& swap : done_)
        if (swap.hadOld) {
            back = putBack(swap.path) && back;
        } else {
            removeNew(swap.path);
            Files::remove(swap.path + none);
        }
    if (back) // else recover() tries again
        Files::remove(unfinished(folder_));
}

#include "maplib/store/SheetFile.h"

#include "maplib/state/Meny.h"
#include "maplib/state/RivData.h"
#include "platform/base/Messages.h"
#include "platform/base/Paths.h"

namespace {

// A program that has ended without leaving the map cannot come back for it: a run without a user takes it over. Of any
// other lock only the person who wants to draw can know that it is over.
Files::Lock::State takeLock(Files::Lock& lock, const QString& path, bool ask) {
    return lock.take(path, [ask](const Files::Lock::Holder& holder) {
        if (holder.ended)
            return messages().ask(QStringLiteral("Filen låst av ett program som inte längre är igång. Ta över den?"),
                                  Answer::Yes) == Answer::Yes;
        return ask && messages().ask(QStringLiteral("Filen låst av annan användare: %1. Det går inte att se härifrån "
                                                    "om den fortfarande används. Ta över den?")
                                         .arg(holder.text())) == Answer::Yes;
    });
}

} // namespace

QString SheetFile::lockOf(const QString& path) {
    QString name = path;
    if (name.size() >= 3)
        name[name.size() - 3] = u'$';
    return name;
}

void SheetFile::setPath(const QString& path) {
    if (path != path_)
        giveBack();
    path_ = path;
}

SheetFile::Right SheetFile::take(bool ask) {
    MapState& map = RivData::map();
    if (!map.program.fileLocking || map.fileActive)
        return Right::Ours;
    if (ask && !Meny::AskYesNo(QStringLiteral("Filen EJ Aktiv. Ska Du sätta den aktiv")))
        return Right::HeldByOther;
    const QString path = Paths::resolve(lockOf(path_));
    const auto state = takeLock(lock_, path, ask);
    map.fileActive = state == Files::Lock::State::Taken;
    if (map.fileActive) {
        Meny::ShowKartCaption();
        return Right::Ours;
    }
    const bool held = state == Files::Lock::State::HeldByOther;
    const QString text = held ? QStringLiteral("Filen låst av annan användare: ") + Files::Lock::whoHas(path)
                              : QStringLiteral("Kunde ej öppna filen \"%1\"för skrivning.").arg(path);
    ask ? Meny::ShowError(text) : Meny::ShowStatus(text);
    return held ? Right::HeldByOther : Right::Impossible;
}

void SheetFile::end(void (Files::Lock::*how)()) {
    MapState& map = RivData::map();
    if (!map.program.fileLocking || !map.fileActive)
        return;
    (lock_.*how)();
    map.fileActive = false;
    Meny::ShowKartCaption();
}

void SheetFile::giveBack() {
    end(&Files::Lock::release);
}

void SheetFile::leave() {
    end(&Files::Lock::leave);
}

bool SheetFile::changedByOthers() const {
    return known_ == path_ && Files::Stamp::of(path_) != stamp_;
}

void SheetFile::remember() {
    known_ = path_;
    stamp_ = Files::Stamp::of(path_);
}

bool SheetLocks::take(const QString& path) {
    Files::Lock lock;
    if (RivData::map().program.fileLocking &&
        takeLock(lock, SheetFile::lockOf(path), false) != Files::Lock::State::Taken)
        return false;
    locks_.push_back(std::move(lock));
    return true;
}

#include "rivycmd/cmd/OpenSheet.h"

#include "maplib/store/LagraFil.h"
#include "maplib/store/MapHistory.h"
#include "maplib/store/SheetFile.h"
#include "platform/base/Paths.h"
#include "rivycmd/cmd/RunState.h"
#include "rivycmd/cmd/SheetsBefore.h"

using Lock = SheetFile::Right;

OpenSheet::OpenSheet(const QString& file) : file_(file), held_(runState().holds(file)), changed_(mapStore().changed) {
    sheetFile().setPath(file);
    if (held_)
        mapHistory().begin();
    else
        lock_ = sheetFile().take(false);
}

OpenSheet::~OpenSheet() {
    if (!held_ && lock_ == Lock::Ours)
        keepLock_ ? sheetFile().leave() : sheetFile().giveBack();
    if (held_ && !saved_) {
        mapHistory().undo();
        mapStore().changed = changed_;
    }
}

QString OpenSheet::refusal(bool toChange) const {
    if (lock_ == Lock::HeldByOther)
        return QStringLiteral("Låst av annan användare");
    if (lock_ == Lock::Impossible && toChange)
        return QStringLiteral("%1 kan inte skrivas").arg(Paths::folderOf(file_));
    return {};
}

bool OpenSheet::load(bool beside) {
    if (held_)
        return true;
    if (!beside)
        mapStore().clear();
    const bool ok = LagraFil::LoadMap() != LagraFil::LoadResult::Failed;
    mapStore().changed = false;
    return ok;
}

bool OpenSheet::save(bool replaces) {
    saved_ = true;
    return held_ || saveSheet(file_, replaces);
}

bool saveSheet(const QString& file, bool replaces) {
    if (!mapStore().changed)
        return true;
    if ((replaces && !SheetsBefore::keep(file)) || !LagraFil::SaveMap())
        return false;
    if (replaces)
        SheetsBefore::left(file);
    runState().noteWritten(Paths::resolve(file));
    return true;
}

// The file of the sheet that the store holds: where it lies, the right to change it, and whether others have written it
// since it was read or saved here. Each map session has one. `LagraFil` reads and writes it.
#pragma once

#include "maplib/MapSession.h"
#include "platform/base/Files.h"
#include "platform/base/Lock.h"

class SheetFile {
public:
    const QString& path() const { return path_; }
    void setPath(const QString& path); // gives another file back

    // Ours: also where locking is switched off. `ask`: the user is asked first and told why he can't have it.
    enum class Right { Ours, HeldByOther, Impossible };
    Right take(bool ask);
    bool mayChange(bool ask) { return take(ask) == Right::Ours; }
    void giveBack();
    void leave(); // we are done, and the file stays locked until a person removes the lock

    bool changedByOthers() const;
    void remember(); // as it is now: what others have written until now may be replaced

    static QString lockOf(const QString& path); // "$" is the third character from the end

private:
    void end(void (Files::Lock::*how)());

    QString path_;
    Files::Lock lock_;
    QString known_; // the file that was read or written last, as it was then
    Files::Stamp stamp_;
};

inline SheetFile& sheetFile() {
    return session().part<SheetFile>();
}

// Several sheets at once, by the same rules, until the object goes.
class SheetLocks {
public:
    bool take(const QString& path); // false: another has it, or no lock can be made there

private:
    std::vector<Files::Lock> locks_;
};

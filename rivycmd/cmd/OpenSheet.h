// How runs hold a sheet: its map file locked and in the store while the scope lasts.
//
//     OpenSheet sheet(file);
//     if (sheet.refusal(true).isEmpty() && sheet.load())
//         ...
#pragma once

#include "maplib/store/SheetFile.h"

#include <QString>

class OpenSheet {
public:
    // Alone: the store is the sheet's own, and empty afterwards. Beside: the sheet joins those that are there and
    // stays; only its lock ends with the scope, and StoreScope empties the store at last. A sheet that this program has
    // open already is neither loaded nor locked nor cleared.
    enum Store { Alone, Beside };
    explicit OpenSheet(const QString& file, Store store = Alone);
    ~OpenSheet();
    OpenSheet(const OpenSheet&) = delete;
    OpenSheet& operator=(const OpenSheet&) = delete;

    // Why the sheet cannot be had, for people; empty: it can. Where no lock can be made, because the folder is
    // read-only, a run that changes nothing goes on without.
    QString refusal(bool toChange) const;
    bool load();                        // false after a message; a sheet without a file is an empty one
    bool held() const { return held_; } // open in this program already
    // The lock file stays when the scope and the program end, until a person removes it.
    void keepLock() { keepLock_ = true; }

private:
    const QString file_;
    const Store store_;
    const bool held_;
    SheetFile::Right lock_ = SheetFile::Right::Ours;
    bool keepLock_ = false;
};

// Nothing of what a run loads stays in the store behind the scope.
struct StoreScope {
    StoreScope() = default;
    ~StoreScope();
    StoreScope(const StoreScope&) = delete;
    StoreScope& operator=(const StoreScope&) = delete;
};

// The current sheet again, after a walk over several.
class CurrentSheetScope {
public:
    CurrentSheetScope();
    ~CurrentSheetScope();
    CurrentSheetScope(const CurrentSheetScope&) = delete;
    CurrentSheetScope& operator=(const CurrentSheetScope&) = delete;

private:
    const int row_, column_;
};

// How runs hold a sheet: its map file is locked while the scope lasts.
//
//     OpenSheet sheet(file);
//     if (sheet.refusal(true).isEmpty() && sheet.load())
//         ...
#pragma once

#include "maplib/store/SheetFile.h"

#include <QString>

class OpenSheet {
public:
    // A sheet that this program has open already is neither locked nor loaded.
    explicit OpenSheet(const QString& file);
    ~OpenSheet();
    OpenSheet(const OpenSheet&) = delete;
    OpenSheet& operator=(const OpenSheet&) = delete;

    // Why the sheet cannot be had, for people; empty: it can. Where no lock can be made, because the folder is
    // read-only, a run that changes nothing goes on without.
    QString refusal(bool toChange) const;
    // In place of what the store has, or beside it. False after a message; a sheet without a file is an empty one.
    bool load(bool beside = false);
    bool held() const { return held_; } // open in this program already
    // The lock file stays when the scope and the program end, until a person removes it.
    void keepLock() { keepLock_ = true; }

private:
    const QString file_;
    const bool held_;
    SheetFile::Right lock_ = SheetFile::Right::Ours;
    bool keepLock_ = false;
};

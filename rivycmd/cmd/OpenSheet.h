// How runs hold a sheet: its map file is locked while the scope lasts, and the sheet is as it was before unless the run
// has saved it.
//
//     OpenSheet sheet(file);
//     if (sheet.refusal(true).isEmpty() && sheet.load() && clean())
//         sheet.save();
#pragma once

#include "maplib/store/SheetFile.h"

#include <QString>

class OpenSheet {
public:
    // A sheet that a batch holds in the store is neither locked nor loaded.
    explicit OpenSheet(const QString& file);
    ~OpenSheet();
    OpenSheet(const OpenSheet&) = delete;
    OpenSheet& operator=(const OpenSheet&) = delete;

    // Why the sheet cannot be had, for people; empty: it can. Where no lock can be made, because the folder is
    // read-only, a run that changes nothing goes on without.
    QString refusal(bool toChange) const;
    // In place of what the store has, or beside it. False after a message; a sheet without a file is an empty one.
    bool load(bool beside = false);
    // What the run has made of it holds: in its file, or in the store for a batch to save.
    bool save(bool replaces = true);
    bool held() const { return held_; }
    // The lock file stays when the scope and the program end, until a person removes it.
    void keepLock() { keepLock_ = true; }

private:
    const QString file_;
    const bool held_, changed_; // changed_: before the run
    SheetFile::Right lock_ = SheetFile::Right::Ours;
    bool keepLock_ = false, saved_ = false;
};

// The store into the sheet's file, if it has changed. `replaces`: what the file was is kept beside it. False: the file
// is as it was.
bool saveSheet(const QString& file, bool replaces = true);

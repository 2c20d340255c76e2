// What a function works with that changes a whole map: the sheet index and every sheet's file, outside the store. All
// sheets are locked, and all get their new form at commit(), or none. Files that cannot be read or written are thrown
// as FileError.
#pragma once

#include "maplib/definitions/Extracts.h"
#include "maplib/state/RivData.h"
#include "maplib/store/KarFile.h"
#include "maplib/store/SheetFile.h"
#include "rivycmd/check/CheckParameters.h"

#include <QStringList>

class CheckMap {
public:
    explicit CheckMap(const CheckParameters& para);
    ~CheckMap(); // without commit() the map is as it was
    CheckMap(const CheckMap&) = delete;
    CheckMap& operator=(const CheckMap&) = delete;

    const CheckParameters& para;
    QString error;  // why the function could not do it
    QString remark; // what there is to say besides

    bool lock(); // false, and `error` says which sheet another user has
    // What they will be after commit().
    MapState& index() { return index_; }
    TUtsnittsData& extracts() { return extracts_; }
    // Reads each sheet that has a file, and writes what becomes of it beside the old one.
    void eachSheet(const std::function<void(MapContents&)>& change);
    void commit(); // the new index is then the current map's, too
    const QStringList& written() const { return written_; }

private:
    void add(const QString& path, QByteArrayView bytes);

    const QString folder_;
    QStringList sheets_; // files
    MapState index_;
    TUtsnittsData extracts_;
    bool hasExtracts_ = false;
    SheetLocks locks_;
    QStringList unfinished_, written_;
};

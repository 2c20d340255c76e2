// The keys of settings files that make maps and sheets, for check and import runs alike:
//
//     RIKEOFFSET: 0 6000                                       km, added to the coordinates after it
//     SKAPAKARTA: Norra '15000 ; 10000 ; 0.03 ; 1350 ; 1353 ; 200 ; 203'
//     SKAPADELBLAD: '0102;1353;1356;200;203'   or   'E Byn;1351;1352;201;202'      a sheet, a named extract
//     HAMTAMALLKARTA: KV_MALL                                  the new map's list of sheets
#pragma once

#include "maplib/definitions/SheetSelection.h"
#include "maplib/state/RivData.h"
#include "rivycmd/cmd/KommTolk.h"

class MapKeys {
public:
    // Sheets named by rows and columns become the range of `selection`.
    explicit MapKeys(TDelbladUrval& selection) : selection_(selection) {}

    // Nothing when the key is none of these.
    std::optional<SettingsHooks::Value> value(const QString& key, const QString& value, int number);

    // Asks before a map that exists is put aside for a new one. False after a report, as those below.
    bool mayCreate(const QString& name);
    bool createMap(const QString& name, const QString& parameters);
    bool createSheet(const QString& parameters);
    bool fetchTemplate(const QString& map);

private:
    bool createExtract(const QString& name, const RivData::WorldRect& rect);
    bool defineSheets(const QString& sheets, const RivData::WorldRect& rect, const RivData::WorldRect* corners);

    TDelbladUrval& selection_;
    QString name_;
    double east_ = 0, north_ = 0; // offsets, km
};

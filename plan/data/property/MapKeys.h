// The stands' keys that the areas of the property's map carry, in the sheets' files. No map needs to be open.
#pragma once

#include "common/Project.h"
#include "common/StandKey.h"
#include "platform/base/Lock.h"
#include "platform/registers/RecordManager.h"

#include <QHash>
#include <QSet>
#include <functional>
#include <memory>
#include <vector>

struct TAttriRec;

namespace MapKeys {

bool isStand(const TAttriRec& record); // of an area: lakes and houses carry their names where stands have their keys

// For whoever changes a sheet's file; waits a moment. Throws RegisterError when somebody else holds the sheet.
Files::Lock lockSheet(const QString& path);

bool hasMap(const TActProjPara& property); // its folder has a sheet index

struct Area {
    StandKey key;
    int sheetRow = 0, sheetColumn = 0, areaCode = 0;
};
// Every area of the codes 1 to 199 that carries a key. Throws RegisterError when a sheet cannot be read.
std::vector<Area> areas(const TActProjPara& property);

// Areas of stands' codes that no stand of the property can find: they carry no key, as what another program has drawn,
// or another property's. `head` is what the property's keys begin with.
int looseAreas(const TActProjPara& property, const QString& head);
// Sheets with such areas that tieLooseAreas() leaves to whoever draws: "0102".
QStringList looseElsewhere(const TActProjPara& property, const QString& head);
// They get keys: their own with this head, or the next from `next`, from north to south. `plainCode` takes the place of
// area code 0. Both throw RegisterError.
void tieLooseAreas(const TActProjPara& property, const QString& head, const std::function<StandKey()>& next,
                   int plainCode);

// For a sheet's file that is to take the place of the property's: its stands may have got new keys meanwhile.
void renumber(const QString& sheet, const QHash<StandKey, StandKey>& newKeys);
// Areas that it has more than `before` lose these keys: they were drawn for other stands than those that have them.
void untieNew(const QString& sheet, const QString& before, const QSet<StandKey>& keys);

// New keys for the areas of stands that a transaction over the registers renames:
//
//     Change map(property, changes); // locks the sheets; throws RegisterError when somebody else holds one
//     map.note(stands);              // joins the transaction of this register
//     ... it is committed ...
//     map.stored();                  // from now on the next opening of the property does what is still to do
//     map.carryOut();
class Change {
public:
    Change(const TActProjPara& property, const std::vector<KeyChange>& changes);
    ~Change();
    Change(const Change&) = delete;
    Change& operator=(const Change&) = delete;
    void note(Register& stands);
    void stored() { notes_.close(); }
    void carryOut(); // says what is left to do

private:
    struct Sheet;
    const TActProjPara property_;
    std::vector<KeyChange> changes_;
    std::shared_ptr<void> released_; // a map window's sheets; it reads them again at the end
    std::vector<Sheet> sheets_;      // that have any of the stands
    Register notes_;
};

// When a property is opened: the map follows its folder's name, and what a program had noted and not carried out is
// done. Says what is still left to do.
void finish(const TActProjPara& property);

// A map window of this program holds sheets itself. It stores them and gives them back before their files change,
// asking nobody, and reads them again afterwards. False: they cannot be stored, and it has said why.
struct Window {
    std::function<bool()> release;
    std::function<void()> reload;
};
void setWindow(Window window);

} // namespace MapKeys

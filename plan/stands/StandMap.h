// What the stand windows ask of the forest map. The map window installs itself here; until it does, nothing is open,
// nothing found, nothing marked. The property's map files are there all the same, and the last part reads them.
#pragma once

#include "common/Project.h"
#include "common/StandKey.h"

#include <QString>
#include <memory>
#include <vector>

class QComboBox;
class QPainter;
class QRect;

class StandMap {
public:
    virtual ~StandMap() = default;

    virtual bool open(bool /*show*/) { return false; } // makes the map window; true when it can be used
    virtual bool exists() const { return false; }
    virtual bool isShown() const { return false; }
    virtual bool shows(const TActProjPara& /*property*/) const { return false; } // its map; several may be open
    virtual bool close() { return true; }                                        // true when no map window is left
    virtual void standWindowActivated() {}

    // ---- marking; keys are the stand's 64 characters ----
    virtual bool followsStands() const { return false; } // "Info" is down: the current stand is to be marked
    virtual void markStand(const QString& /*key*/, bool /*centre*/) {}
    virtual void clearMarkedStand() {}

    // ---- colouring a selection ----
    virtual std::vector<int> areaCodes() const { return {}; } // that have a symbology
    virtual int plainAreaCode() const { return 42; }          // of stands without a theme's colour
    // Fills the rectangle white and, for a code from 1 to 199, draws its sample.
    virtual void paintAreaCode(QPainter& painter, int code, const QRect& place) const;
    virtual void colourStands(const std::vector<StandKey>& /*stands*/, int /*areaCode*/) {}
    virtual void blank() {}           // takes away theme colours and placed legends
    virtual void showFilledAreas() {} // switches them on and redraws
    virtual void defineTheme() {}     // the theme-map window

    // ---- the property's map files; they need no window ----
    struct Area {
        QString key;
        int sheetRow = 0, sheetColumn = 0, areaCode = 0;
    };
    virtual bool hasMap() const; // the property has a sheet index
    // Every area with a stand's key, as the files have it: an open map is closed first. False after a message.
    virtual bool standAreas(std::vector<Area>& areas);
    virtual void areasGetStands() {} // so none of them may lose its key by "Ångra" afterwards
    // Stands get new keys, and their areas too, in the sheets' files (plan/data/property/MapKeys.h). A window stores
    // what it holds and gives the sheets back, asking nobody, and reads them again afterwards. Who only wants the files
    // lets it `ask` before it stores. False after a message, or when the user would rather not.
    virtual bool releaseSheets(bool /*ask*/) { return true; }
    virtual void reloadSheets() {}
};

StandMap& standMap();

// Fills a list with the codes that have a symbology, each with its sample, and selects one; the data of a line is its
// code. The chosen one is there even when the map does not know it.
void showAreaCodes(QComboBox& box, int chosen);

void installStandMap(std::unique_ptr<StandMap> map); // null: no map again

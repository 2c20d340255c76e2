// A property's map, opened: the project's definitions, the map's index, its symbology and attribute definitions, and a
// sheet. mapStore(), RivData::... and the others work on its MapSession:
//
//     OpenMap map({project, QStringLiteral("Norra"), QStringLiteral("0101")});
//     if (!map.error().isEmpty())
//         return refuse(map.error());
//     const SessionScope here(map.session());
#pragma once

#include "maplib/MapSession.h"

#include <QString>
#include <memory>

struct MapPlace {
    QString project, map; // the project's folder, and the map's name in it
    QString sheet;        // "0101"; "*" all of them, to be looked at; empty: none, only how the map is set up
};

class OpenMap {
public:
    explicit OpenMap(const MapPlace& place);             // in a MapSession of its own, with the project's options
    OpenMap(const MapPlace& place, MapSession& lasting); // the window's: options and visible codes stay from map to map
    ~OpenMap();                                          // gives the sheet back; saves nothing and asks nobody
    OpenMap(const OpenMap&) = delete;
    OpenMap& operator=(const OpenMap&) = delete;

    const QString& error() const { return error_; } // why it can't be used, for people; empty: it can
    MapSession& session() const { return session_; }

    bool take();                  // the right to change the sheet; false after a message that says who has it
    bool changedByOthers() const; // since it was read or saved here. Ask once the sheet is taken
    bool readAgain();             // references into the store are void afterwards; false with error()
    void keepOwn();               // the next save() may replace what others have written
    bool save();                  // false after a message, also when others have written the file meanwhile

private:
    QString setUp();
    QString readSheets();

    const MapPlace place_;
    const std::unique_ptr<MapSession> own_;
    MapSession& session_;
    QString error_;
};

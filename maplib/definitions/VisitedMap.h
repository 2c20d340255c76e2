// Another map is the current one until the scope ends: its index, symbology and attribute definitions in a session of
// their own, seen with the user's drawing options, visible codes and symbol sizes. The open map notices nothing.
//
//     const VisitedMap other(projectFolder, QStringLiteral("Norra"));
//     if (other.error().isEmpty())
//         LagraFil::SetSheetFile(1, 1) ...
#pragma once

#include "maplib/MapSession.h"

#include <QString>

class VisitedMap {
public:
    VisitedMap(const QString& projectFolder, const QString& map);
    const QString& error() const { return error_; } // what is missing, for people; empty: the map can be used

private:
    MapSession session_;
    SessionScope scope_;
    QString error_;
};

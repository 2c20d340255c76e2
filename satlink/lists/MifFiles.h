// The lists as MapInfo files: NAME.MIF with the objects and NAME.MID with their rows, in degrees. Clauses say how
// objects are drawn, such as "Pen (1,2,0)"; an empty one means the usual look.
#pragma once

#include "satlink/lists/Lists.h"

namespace MifFiles {

enum Failure {
    CannotCreate = -10,
    CannotWriteHeader = -11,
    CannotWriteRecord = -12,
    NoFile = -13,    // one of the two is missing
    NoDegrees = -14, // another coordinate system
    NoTrackName = -16
};

// Each returns the number of waypoints or points written. An empty list gives 0 and no files.
int exportWaypoints(const TWptList& waypoints, const QString& path, const QString& symbol);
int exportTrackLines(const TTrackList& points, const QString& path, const QString& pen);
int exportTrackPoints(const TTrackList& points, const QString& path, const QString& symbol);
int exportRoutes(const TRteList& routes, const QString& path, const QString& symbol, const QString& pen);

// Adds the lines of a file as tracks and returns the number of points that the list then has. Nothing is added after a
// failure. Throws std::runtime_error for a coordinate that is none.
int importTracks(TTrackList& points, const QString& path);

} // namespace MifFiles

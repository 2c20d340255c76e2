// The lists as semicolon-separated files: code page 1252, a header line, numbers with a point. Every save makes a whole
// new file or leaves the old one.
#pragma once

#include "satlink/lists/Lists.h"

namespace ListFiles {

constexpr int failed = -10; // the file cannot be written or read; otherwise 0

int save(const TWptList& waypoints, const QString& path);
int save(const TTrackList& points, const QString& path);
int save(const TRteList& routes, const QString& path);

// What the file holds is added behind what the list has. Lines that cannot be read are passed over.
int load(TWptList& waypoints, const QString& path);
int load(TTrackList& points, const QString& path);
int load(TRteList& routes, const QString& path);

} // namespace ListFiles

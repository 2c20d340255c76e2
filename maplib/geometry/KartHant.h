// Picture archives (*.LIB): pieces of map that were stored to be pasted elsewhere. A file holds the extent of what it
// has, four 16-bit numbers in map units, and then what a map file holds.
#pragma once

#include "maplib/geom/Node.h"

#include <QString>
#include <optional>

namespace KartHant {

// Nothing when the file is missing or cut, or its extent is none.
std::optional<Box> ReadArchiveExtent(const QString& file);
// Puts the archive's north-west corner at a place of the open map, `scale` times as large. The map is not changed, and
// the reason comes back, when the picture would reach beyond `limit` or can't be read.
QString PasteFromArchive(const QString& file, Node at, Node limit, double scale);

} // namespace KartHant

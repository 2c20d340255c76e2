// The sheet index of a map, "XXXX0000" in its folder: which of its 10 x 10 sheets exist and where they lie, the scale,
// origin, symbology factors and projection. Read into a MapState of the caller's choice, so that a look at another map
// leaves the open one alone.
#pragma once

#include <QByteArray>
#include <QString>

struct MapState;

namespace SheetIndex {

// What a map without an index has: one sheet, 0101. The scale depends on whether attributes are on.
void setDefaults(MapState& map);
// False when the bytes are damaged; the state is then as it was. A foreign header gives the defaults and sets oldIndex.
bool read(QByteArrayView bytes, MapState& map);
// Empty when a sheet lies outside what 16-bit coordinates hold and the map is not wide.
QByteArray write(const MapState& map);

} // namespace SheetIndex

// "Import av GPS-information": waypoints, tracks and routes into the open map, from the receiver, its list files or
// GPX.
#pragma once

class QWidget;

namespace gpsimport {

void ShowGpsImport(QWidget* owner);

} // namespace gpsimport

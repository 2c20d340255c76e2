// "Import av filer enligt NMEA-standarden": what a receiver has logged becomes points of the open map.
#pragma once

class QWidget;

namespace nmea {

void ShowNmeaImport(QWidget* owner);

} // namespace nmea

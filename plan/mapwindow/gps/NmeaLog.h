// The positions that a receiver has logged as text: sentences of NMEA 0183, or Ashtech's position records.
#pragma once

#include "plan/mapwindow/gps/GPSSupport.h"

#include <QStringList>

namespace NmeaLog {

// As the import window lists them.
enum Format { AshtechPos, Gll, Gga };

// One for each sentence of the format, as it stands there; nothing where it is cut or has no position (yet). Without a
// height that is 0.
std::vector<std::optional<GPSSupport::Position>> positions(const QStringList& lines, Format format);

} // namespace NmeaLog

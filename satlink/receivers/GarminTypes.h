// Garmin's waypoint records by their data type number: one table of layouts for reader and writer. A position is two
// 32-bit values in semicircles: 2147483647 are 180 degrees.
#pragma once

#include "satlink/lists/Lists.h"

#include <QByteArray>
#include <optional>

namespace GarminTypes {

double degreesOf(qint32 semicircles);
qint32 semicirclesOf(double degrees);
// A receiver's real number: what is none, or stands for none (1E25), counts as 0.
double known(double value);
// The text before the first zero, or all of it, without the blanks that fill it.
QString textOf(QByteArrayView bytes);

bool isWaypoint(int type);
// Nothing for a record that is shorter or longer than its type, or whose texts do not end.
std::optional<TWptRec> readWaypoint(int type, QByteArrayView record);
// Numbers that the host does not give (-1) become a dot, the usual way to show it and the receiver's own colour.
QByteArray writeWaypoint(int type, const TWptRec& waypoint);

} // namespace GarminTypes

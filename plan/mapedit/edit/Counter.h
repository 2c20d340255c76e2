// Numbers objects one after the other: "9" is followed by "10", "A9" by "B0", "Z9" by "AA0".
#pragma once

#include <QString>

QString steppedCounter(const QString& value, bool up); // the value itself where there is no step

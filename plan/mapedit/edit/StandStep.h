// How a stand's key is stepped where attributes are given to new areas: the forest map knows the property's stands and
// installs this. Without it a key is stepped by its counter alone.
#pragma once

#include <QByteArray>
#include <functional>
#include <optional>

// From the 64 bytes of a stand's key, one step on (1) or back (-1); the stand window follows. Nothing: there is none.
inline std::function<std::optional<QByteArray>(const QByteArray& key, int direction)> stepStandKey;

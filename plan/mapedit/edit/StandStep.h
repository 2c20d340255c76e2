// What the forest map knows of stands' keys where attributes are given to new areas; it installs these. Without them an
// area gets its attributes' default values, and a key is stepped by its counter alone.
#pragma once

#include <QByteArray>
#include <functional>
#include <optional>

inline constexpr qsizetype standKeyLength = 64;
// The bytes that new areas begin with: the key of the stand that is shown. Nothing: no property is open.
inline std::function<std::optional<QByteArray>()> firstStandKey;
// From a stand's key, one step on (1) or back (-1); the stand window follows. Nothing: there is none.
inline std::function<std::optional<QByteArray>(const QByteArray& key, int direction)> stepStandKey;

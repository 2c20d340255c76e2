// What the forest map knows of stands' keys where attributes are given to new areas; it installs these. Without them an
// area gets its attributes' default values, and a key is stepped by its counter alone.
#pragma once

#include <QByteArray>
#include <functional>
#include <optional>

inline constexpr qsizetype standKeyLength = 64;
// The key of the stand that is shown. Nothing: no property is open.
inline std::function<std::optional<QByteArray>()> shownStandKey;
// Shows the stand in the stand window; nothing happens when the register has none of that key.
inline std::function<void(const QByteArray& key)> showStandOfKey;
// From a stand's key, one step on (1) or back (-1); the stand window follows. Nothing: there is none.
inline std::function<std::optional<QByteArray>(const QByteArray& key, int direction)> stepStandKey;
// The key with the next number of its parcel that neither the register nor the map has.
inline std::function<std::optional<QByteArray>(const QByteArray& key)> freeStandKey;

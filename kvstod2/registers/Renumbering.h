// Copies of a property's registers under new keys, and of its free texts without markup. Each returns the number of
// rows written; a row that cannot be written ends the copy, and nothing of it is kept. What cannot be read throws
// RegisterError.
#pragma once

#include <QString>

namespace Renumbering {

// `table` is the register of old and new keys (NUMMER.btr). A row whose key it lacks keeps its own.
int copy(const QString& table, const QString& definitionName, const QString& from, const QString& to);
// The same for free texts: the name of a parcel goes with the parcel's stands.
int copyTexts(const QString& table, const QString& from, const QString& to);

int copyPlainTexts(const QString& from, const QString& to); // makes `to`

} // namespace Renumbering

// Puts a Paradox table in order: sorted, its memos and index written anew.
#pragma once

#include <QString>

// The table as it was becomes Backup.Db beside it; rows with a key that is taken go to KEYVIOL.DB. False, with the
// reason and nothing changed, for a table that cannot be read or written, or that has indexes which only pcSKOG makes.
bool RebuildParadoxTable(const QString& path, QString* error);

// Brings an installation into the folder where people work on their plans: the newest build into the program folder,
// a newer version that only its owner may write into a user's copy of it.
//
// installation.lst in that folder lists what was delivered, each file with its checksum: `sha256sum -c
// installation.lst` shows what has changed since. A file that is no longer as it was delivered is its user's and stays.
// The registers and the map of a property belong together: once one of them has changed, the whole folder stays. While
// a program of the folder runs, all that is there stays.
#pragma once

#include <QString>
#include <QStringList>

// `made` is all of it, or what its own installation.lst names where it was delivered itself, beside the programs. Gives
// the files and folders that were left although there is a newer one; throws FileError when something cannot be
// written.
QStringList deliver(const QString& made, const QString& folder);
bool programRunsIn(const QString& folder); // other than this one

// Brings a newly made installation into the program folder, where people work on their plans.
//
// installation.lst in that folder lists what was delivered, each file with its checksum: `sha256sum -c
// installation.lst` shows what has changed since. A file that is no longer as it was delivered is its user's and stays.
// The registers and the map of a property belong together: once one of them has changed, the whole folder stays. While
// a program of the folder runs, all that is there stays.
#pragma once

#include <QString>
#include <QStringList>

// `properties` names the folders that stay whole. Gives the files and folders that were left although there is a newer
// one; throws BuildError when something cannot be written.
QStringList deliver(const QString& made, const QString& programFolder, const QStringList& properties);

// Files that may lie on this computer or on a handheld device ("WinCe:\Rivy\KARTOR.LST").
#pragma once

#include "platform/base/FileError.h"

#include <QDateTime>
#include <QString>
#include <QStringList>

namespace MyFileCtrl {

bool FileExists(const QString& path);
QStringList LoadStrings(const QString& path);                    // throws FileError, also for a missing file
void SaveStrings(const QString& path, const QStringList& lines); // throws FileError; code page 1252

} // namespace MyFileCtrl

// Files that may lie on this computer or on a handheld device ("WinCe:\Rivy\KARTOR.LST").
#pragma once

#include "platform/base/FileError.h"

#include <QDateTime>
#include <QString>
#include <QStringList>

namespace MyFileCtrl {

bool FileExists(const QString& path);
bool DirectoryExists(const QString& path);
// Copies of local files say why they failed and give false; those to and from a device throw FileError.
bool CopyFile(const QString& from, const QString& to);
bool CopyLocalFile(const QString& from, const QString& to);      // into `to` when it is a folder
QStringList LoadStrings(const QString& path);                    // throws FileError, also for a missing file
void SaveStrings(const QString& path, const QStringList& lines); // throws FileError; code page 1252


} // namespace MyFileCtrl

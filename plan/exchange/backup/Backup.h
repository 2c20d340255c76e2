// What belongs to a property, and its way into an archive or another folder. Registers are copied whole also while
// somebody works in them.
#pragma once

#include "platform/base/FileError.h"

#include <QStringList>

struct BackupChoice {
    bool map = true, property = true, selections = true;
    bool codeRegisters = false, templates = false, messages = false, results = false; // nobody can choose these yet
    QStringList years;                                                                // plan years of the property
};

namespace Backup {

// Files of the property that the choice names, sorted, relative to the project folder: "Ekbacken/KART.INI".
QStringList files(const QString& projectFolder, const QString& property, const BackupChoice& choice);

// A register with pages that cannot be read. What can be saved of it must not take the place of an older, whole copy.
class Damaged : public FileError {
    using FileError::FileError;
};
enum class Registers { Whole, AsTheyAre }; // AsTheyAre: damaged ones, too

// Both show how far they have come, and take all files as they are at one moment. False after a message or a stop. The
// archive, or what the folder holds, is then as it was, and so it is when Damaged is thrown.
bool pack(const QString& projectFolder, const QStringList& files, const QString& archive,
          Registers registers = Registers::Whole);
bool copy(const QString& projectFolder, const QStringList& files, const QString& folder,
          Registers registers = Registers::Whole);

} // namespace Backup

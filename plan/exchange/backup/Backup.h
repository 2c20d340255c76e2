// What belongs to a property, and its way into an archive or another folder. Registers are copied whole also while
// somebody works in them.
#pragma once

#include <QStringList>

struct BackupChoice {
    bool map = true, property = true, selections = true;
    bool codeRegisters = false, templates = false, messages = false, results = false; // nobody can choose these yet
    QStringList years; // plan years of the property
};

namespace Backup {

// Files of the property that the choice names, sorted, relative to the project folder: "Ekbacken/KART.INI".
QStringList files(const QString& projectFolder, const QString& property, const BackupChoice& choice);

// Both show how far they have come. False after a message or a stop: the archive is then as it was, and in the folder
// each file is the old one or the new one.
bool pack(const QString& projectFolder, const QStringList& files, const QString& archive);
bool copy(const QString& projectFolder, const QStringList& files, const QString& folder);

} // namespace Backup

// Places. Names may be written with "\" or "/" and in any case: "RITVY.UBE\K_RAKNA.ins" finds ritvy.ube/K_RAKNA.INS.
// An exact match wins, each component is looked up by itself, and what does not exist yet keeps the case it was
// written in. Nothing here or elsewhere changes the current folder.
#pragma once

#include <QString>
#include <QStringList>

namespace Paths {

// The native path of an existing or future file. A relative path is taken from the start folder; ~ is the user's own.
QString resolve(const QString& path);
bool hasDrive(QStringView path);      // "C:..."; outside Windows no such path exists
bool fileExists(const QString& path); // a folder does not count
bool folderExists(const QString& path);
// Joined with one separator; an empty part is left out.
QString join(const QString& folder, const QString& name);
QString join(const QString& folder, const QString& sub, const QString& name);

// "C:\a\b.txt" -> "C:\a\" ; "b.txt" ; ".txt" ; "b"
QString folderOf(const QString& path);
QString nameOf(const QString& path);
QString extensionOf(const QString& path); // with its point
QString stemOf(const QString& path);
QString withExtension(const QString& path, const QString& extension);
bool samePath(const QString& a, const QString& b);

// Native full names of the folder's files that fit a mask such as "*.URV" in any case, or one of several between ";",
// sorted by name.
QStringList find(const QString& folder, const QString& mask);
QStringList findFolders(const QString& folder, const QString& mask = QStringLiteral("*"));
// The first existing file of that name in the folders, in their order; empty when none has it.
QString findInFolders(const QString& name, const QStringList& folders);

// True for a plain file name: no separator, drive, "..", control character or device name. Names that come from files
// or people must pass before they are joined to a folder.
bool isPlainName(QStringView name);
// The name of a file or folder for what people call a thing: "Stora Åsen 2-7" for "Stora Åsen 2:7". When nothing is
// left of it: `otherwise`.
QString plainName(const QString& text, const QString& otherwise = {});

// The one writable folder with registers, definitions and settings beside the programs: GRANSYN_HOME, else the folder
// of the program file, else (when that one cannot be written) a copy of it in the user's data folder, made once.
QString programFolder();
void setProgramFolder(const QString& folder); // for tests and hosts
// Where new projects and archives are proposed: the program folder, or the user's documents when that one is a copy of
// an installation, which file managers hide.
QString proposedFolder();
QString startFolder(); // the current folder when the program started
QString hostProgram(); // the running program's file, also where it is no Qt program
// Another program of the installation. They lie beside each other, not in a user's copy of the program folder.
QString sideProgram(const QString& name);

// Names the folder for sockets where the session has not (a server, sudo), or Qt complains about it on every start.
// Called before the application object is made.
void nameRuntimeFolder();

} // namespace Paths

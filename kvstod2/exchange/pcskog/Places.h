// Where pcSKOG keeps its files, and whether it runs. Asked once a process and kept; folders are texts as pcSKOG's own
// settings write them.
#pragma once

#include <QString>
#include <QStringList>

// From the section [pcskogexport] of the host program's ini file; relative ones lie in the program folder.
QString PcSkogExportIniPath();
QString SkogviewZipPath();

QString PcSkogPlanDataFolder(); // empty: not known
QString PcSkogSysDataFolder();
QString PcSkogMapDataFolder();
bool PcSkogMapFolderIsWhole(); // a relative one would lead into whatever folder is current

QString PcSkogPlanTable(const QString& file);
QString PcSkogSysTable(const QString& file);
// A file in a property's map folder; without a name the folder, with a separator at its end.
QString PcSkogMapFolder(qint64 id, const QString& name = {});

// The plan tables that an export writes, in the order in which they are listed.
const QStringList& PcSkogPlanTables();

bool PcSkogIsRunning();
void ForgetPcSkogPlaces(); // for tests

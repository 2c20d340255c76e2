// Step 3 of the export: the plan's property gets a place among pcSKOG's, with free numbers and a name of its own.
#pragma once

#include <QString>
#include <QStringList>

class PcSkogExporter;

// Sets pcSkogRun(). False with a line in the error list.
bool create_fastighet(PcSkogExporter& exporter);

// The name itself when it is free, else with "(2)", "(3)" behind it; never longer than `longest`. Empty: there is none.
QString create_unique_fastnamn(const QString& name, int longest, const QStringList& taken);

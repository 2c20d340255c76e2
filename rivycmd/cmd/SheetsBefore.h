// The way back from a run that has changed a map: the files that it replaced, as they were, until the next run that
// changes the map. They lie beside the new ones ("Ekba0101.KAR.FORE"), with a list of what the run has left. Runs
// inside a batch belong to the batch.
#pragma once

#include <QStringList>

namespace SheetsBefore {

void newRun(); // what is kept from now on is its own
// Before a file is replaced or removed. False: no copy could be made, and the file must stay.
[[nodiscard]] bool keep(const QString& path);
void left(const QString& path); // the run is done with it
QStringList ofThisRun();        // paths of the files that it has kept

QStringList kept(const QString& folder); // names of the files that can be put back; empty: there are none
// Puts all of them back, or none: gives the reason then.
QString takeBack(const QString& folder);

} // namespace SheetsBefore

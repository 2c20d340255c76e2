// Several sheets become one for a plot, by keys of its settings file, in their order:
//
//     SLASAMMALLT: 1010                          all sheets of the map, into sheet 1010
//     SLASAM: 0101 SLASAM: 0102 SLASAMSLUT: 1010 these two
//
// The sheets stay as they are. A target that had objects of its own keeps them beside it, in a file that ends in .URS,
// and from then on that file is merged in its place: nothing gets in twice.
#pragma once

#include <QString>

namespace SheetMerge {

bool IsKey(const QString& key);
// The store must be the merge's own. False after a report.
bool Merge(const QString& key, const QString& value);

} // namespace SheetMerge

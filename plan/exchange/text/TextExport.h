// The stands' figures in text files, and beside the areas of a map that has been exported. Runs without a window; the
// stand register's tables stay where they are. All throw FileError, with the files as they were.
#pragma once

#include "plan/exchange/text/StandColumns.h"

class LongRun;

namespace TextExport {

struct Outcome {
    bool complete = true; // false: stopped; a text file keeps what was written, other files are as they were
    QStringList missing;  // keys or lines of the map that the register lacks
};

// One record a stand, those selected while the register is filtered; titles first when wanted.
Outcome writeText(const QString& path, const StandColumns& columns, const TextFormat& format, bool titles,
                  TDataModule1& plan, LongRun& run);
// A shapefile's table, whose first field holds the stands' keys, gets the columns. The old one stays as ".bak".
Outcome addToDbf(const QString& path, StandColumns columns, const TextFormat& format, TDataModule1& plan, LongRun& run);
// MapInfo's table gets parcel, number, part and layer, the columns and two of notes. `keepOwn`: its own columns stay
// but for the key in the second one, by which stands are found. The MIF file's head follows; old files stay as ".bak",
// ".old". The delimiter is that of the MIF file.
Outcome addToMid(const QString& path, StandColumns columns, bool keepOwn, TextFormat format, TDataModule1& plan,
                 LongRun& run);

} // namespace TextExport

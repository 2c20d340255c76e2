// What the open map, with all its sheets, says of the stands, into the property's stand register: their areas less the
// lines that cross them, and where they lie. All stands or none: a run that is stopped has changed nothing.
#pragma once

#include "plan/data/property/DataModule1.h"

namespace ArealBerakning {

enum class Mode { Areas, Coordinates };

struct Outcome {
    bool complete = false; // false: the user stopped it
    int changed = 0;       // stands
    QStringList missing;   // "1/2": that count with their area, though the map has none of them
    QStringList twins;     // of which the map has two areas of one shape, and both count
};
// Stands that the map lacks stay as they are. After an area run linj0101.are in the property's folder says what lines
// have taken, by parcel. Throws RegisterError when the register cannot be written. Without `store` it only counts.
Outcome UpdateFromMap(Mode mode, TDataModule1& plan, bool store = true);

} // namespace ArealBerakning

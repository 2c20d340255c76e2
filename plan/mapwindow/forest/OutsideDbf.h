// The shape export's tables (ytor, symboler, linjer) in the form that an outside firm reads.
#pragma once

#include "plan/data/property/DataModule1.h"

namespace OutsideDbf {
// Each table of the folder is written anew in place of the old one; one that isn't there is passed over. Throws
// FileError.
void exportTo(const QString& folder, TDataModule1& plan);
} // namespace OutsideDbf

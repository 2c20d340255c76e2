// Dominant height and years to breast height of every species record, each by its own height model.
#pragma once

#include "vaxtmod/OHUnit.h"

namespace PMTillvmm {

void CalcHojd(SpeciesRecords species, const TPmmYta& yta);

}

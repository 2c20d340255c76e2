// Site-index groups, mortality, basal-area growth over five years and volumes of the six species records.
#pragma once

#include "vaxtmod/vaxtmod.h"

#include <span>

using SpeciesRecords = std::span<TPmmTradslag, VAXTMOD_SPECIES>;

namespace OHUnit {

// 0 to 3 for the model's groups 1 to 4, -1 when there is none. Site index in dm.
int SelectSiGrupp(int species, double siteIndex, int region);

void CalcDod(SpeciesRecords species, const TPmmYta& yta);
VaxtmodStatus CalcGrundytetillv(SpeciesRecords species, const TPmmYta& yta);
VaxtmodStatus CalcVolym(SpeciesRecords species, const TPmmYta& yta);

} // namespace OHUnit

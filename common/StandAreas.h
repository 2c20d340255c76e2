// A stand's areas in hectares, as windows, calculation and exports all count them.
#pragma once

#include "common/records/Avd.h"
#include <algorithm>
#include <cmath>

namespace StandAreas {

// Small deductions: roads, rocks and the like inside the stand.
inline double smallDeductions(const Avd& stand) {
    double sum = 0;
    for (int i = 0; i < 3; ++i)
        if (const float part = stand.PROCD[i]; std::isfinite(part) && part > 0)
            sum += part;
    return sum;
}

// What is left of the stand after its deviating parts and small deductions; never below 0.
inline double productive(const Avd& stand) {
    const float area = stand.AREAL, parts = stand.AREALAVDRAG;
    const double left = area - (parts > 0 ? parts : 0) - smallDeductions(stand);
    return std::isfinite(left) ? std::max(left, 0.0) : 0;
}

} // namespace StandAreas

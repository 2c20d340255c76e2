// A map that only knows which areas carry which stands' keys.
#pragma once

#include "plan/stands/StandMap.h"

struct SmallMap : StandMap {
    std::vector<Area> areas;
    bool hasMap() const override { return true; }
    bool standAreas(std::vector<Area>& found) override {
        found = areas;
        return true;
    }
};

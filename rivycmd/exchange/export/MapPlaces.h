// Map units to metres of the grid for exports: what lies on the sheet's border gets the corners' own coordinates,
// without rounding noise, so that neighbouring sheets meet in other programs too.
#pragma once

#include "maplib/state/RivData.h"
#include "rivycmd/exchange/ExchangeObject.h"

class MapPlaces {
public:
    MapPlaces() : map_(RivData::map()) {
        if (const auto corners = RivData::SheetCorners(true)) {
            world_ = *corners;
            a_ = RivData::ToInternalInt(world_.a);
            b_ = RivData::ToInternalInt(world_.b);
            exact_ = true;
        }
    }
    PointD operator()(Node at) const {
        PointD world = map_.toWorld(PointD(at));
        if (exact_) {
            if (at.x == a_.x || at.x == b_.x)
                world.x = at.x == a_.x ? world_.a.x : world_.b.x;
            if (at.y == a_.y || at.y == b_.y)
                world.y = at.y == a_.y ? world_.a.y : world_.b.y;
        }
        return world;
    }

private:
    const MapState& map_;
    Segment world_;
    Node a_, b_;
    bool exact_ = false;
};

// A map projection as one text, the form that settings files use: "0 ; 2 ; 6377397.155 ; 299.1528128 ; 154829.8 ; 1 ; 0
// ; 1500000". Fields: formula, ellipsoid, its axis and inverse flattening, central meridian, scale, false northing,
// easting.
#pragma once

#include "maplib/geom/Projection.h"

#include <optional>
#include <vector>

namespace frProjektion {

// What a person chooses from: ellipsoids by TProjektion::Ellipsoid, and the known systems on each.
struct System {
    TProjektion::Ellipsoid ellipsoid;
    const char16_t *name, *meridian;
    double scale, falseNorthing, falseEasting;
};
const std::vector<System>& Systems();
QString EllipsoidName(const TProjektion& projection);
QString SystemName(const TProjektion& projection); // "Egen" for values of one's own

TProjektion
OnEllipsoid(TProjektion projection); // with the axis and flattening of its ellipsoid, unless that is an own one

std::optional<TProjektion> ParseProjection(const QString& text);
QString ProjectionText(const TProjektion& projection);
} // namespace frProjektion

// How a paper map lies on the tablet: places that belong together, and the fit that they give. Tablet places are
// counts, map places metres of the grid. The file "*.INP" keeps two such records of a map.
#pragma once

#include "maplib/geom/RivMath.h"

#include <QString>

struct TInpassData {
    enum Type : qint32 { KeepScale, Helmert, Affine, Overdetermined, Automatic };
    enum Source : qint32 { Pointed, SheetCorners, Kilometres };

    Type type = KeepScale;
    Source source = Pointed;
    double inputScale = 1;                 // of the paper map
    std::array<PointD, 4> tablet{}, map{}; // south-west, north-west, north-east, south-east

    int points() const; // that the type needs
    friend bool operator==(const TInpassData&, const TInpassData&) = default;
};

namespace TabletFitting {

extern const std::array<const char16_t*, 4> corners; // "SV", "NV", "NO", "SO"

struct Result {
    TTransformPara fit;
    RivMath::Residuals residuals;  // mm on the map, east and south; with more places than needed
    double scaleX = 0, scaleY = 0; // of the paper map as it lies there
};
std::optional<Result> compute(const TInpassData& data); // nothing when two of its places are one

// What the map window shows, on the upper right part of the tablet, in the window's proportions.
std::optional<TTransformPara> automatic(const Box& seen);
// A printed menu between these corners (counts); nothing when they lie at one height.
std::optional<TTransformPara> ofMenu(PointD upperLeft, PointD lowerRight);

using Records = std::array<TInpassData, 2>; // the tablet fit, and the alternative one
std::optional<Records> read(const QString& path);
bool write(const QString& path, const Records& records);

} // namespace TabletFitting

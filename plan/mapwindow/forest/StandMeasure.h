// How large the stands are in the open map, less the roads, railways and power lines that cross them. Made for one run:
// it knows the map as it was then. Needs no register.
#pragma once

#include "maplib/geom/RivMath.h"
#include "maplib/geom/SegmentIndex.h"
#include "maplib/store/AreaShapes.h"

#include <array>

class StandMeasure {
public:
    static constexpr int lineCodes = 400;
    using LineGround = std::array<double, lineCodes>; // square metres by line code

    StandMeasure();

    enum class Deduct { Nothing, Lines, AllLines }; // AllLines: also those that only forest land gives ground to
    // What has been counted of a stand, in this sheet and others.
    struct Counted {
        std::vector<AreaShapes::Rings> shapes;
        bool twins = false; // two of them are alike, so one may be a copy that somebody has moved
    };
    // Hectares of all areas that carry the key; 0 when there are none. What lines have taken is added to `taken`. An
    // area upon one that has been counted is a copy in a layer of the map: no new ground.
    double hectares(QByteArrayView key, Deduct deduct, LineGround& taken, Counted& counted) const;

private:
    void addStrip(int code, const Nodes& line, double aside, quint64& order);
    double deduction(const Area& area, Deduct deduct, LineGround& taken) const; // square map units

    const double metres_;                   // of a map unit
    std::array<double, lineCodes> width_{}; // metres of ground that lines of a code take
    SegmentIndex strips_;                   // two lines beside each such line, each for half its width
};

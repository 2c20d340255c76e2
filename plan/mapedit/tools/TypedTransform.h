// Moved, turned and scaled by typed values: "Skriv", where a tool moves things with the pointer.
#pragma once

#include "maplib/geom/RivMath.h"

#include <functional>

struct TypedTransform {
    enum Part { Move = 1, Rotate = 2, Scale = 4, ScaleBoth = 12 }; // Scale: one factor for both ways

    PointD centre; // it turns and grows about this place
    Node move{0, 0};
    double degrees = 0; // from east toward south
    double scaleX = 1, scaleY = 1;

    PointD operator()(PointD p) const {
        const double angle = degrees * M_PI / 180, c = std::cos(angle), s = std::sin(angle);
        const PointD q = p - centre;
        return {centre.x + (q.x * c - q.y * s) * scaleX + move.x, centre.y + (q.x * s + q.y * c) * scaleY + move.y};
    }
};

// Asks for the values of some parts; `show` shows what they do and tells whether there is room for it. False: given up.
using AskTransform =
    std::function<bool(TypedTransform&, int parts, const std::function<bool(const TypedTransform&)>& show)>;
AskTransform& askTransform(); // a window's; without one tools don't offer it

// Directions between places of the grid, as exchange files count them.
#pragma once

#include "rivycmd/exchange/ExchangeObject.h"

#include <numbers>

namespace Angles {

// In gon, clockwise from east, 0 up to 400.
inline double gon(PointD from, PointD to) {
    const double dx = to.x - from.x, down = from.y - to.y;
    if (dx == 0)
        return down >= 0 ? 100 : 300;
    const double angle = std::atan2(down, dx) * 200 / std::numbers::pi;
    return angle < 0 ? angle + 400 : angle;
}
inline double gonOf(const ExchangeObject& object) { // 0 when it is not turned
    return object.towards ? gon(object.parts[0][0], *object.towards) : 0;
}
inline double degrees(double gon) { // counter-clockwise from east
    return gon == 0 ? 0 : (400 - gon) * 0.9;
}
inline PointD along(PointD from, double gon, double distance) {
    const double angle = gon * std::numbers::pi / 200;
    return {from.x + distance * std::cos(angle), from.y - distance * std::sin(angle)};
}

} // namespace Angles

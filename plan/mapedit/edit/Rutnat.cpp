#include "plan/mapedit/edit/Rutnat.h"

#include "maplib/draw/Grafikli.h"
#include "maplib/state/RivData.h"

#include <cmath>

namespace {

// One direction of the grid: its lines lie at whole multiples of the cell, in metres of the grid or in millimetres on
// the map.
struct Axis {
    double cell = 0;
    double origin = 0, unit = 1; // place = origin + map units * unit

    double toMap(double place) const { return (place - origin) / unit; }
    double nearest(double at) const { return toMap(std::round((origin + at * unit) / cell) * cell); }
    double pixels(double scale) const { return cell / std::abs(unit) / scale; }
    // Places within the range of map units.
    std::vector<double> lines(double from, double to) const {
        double a = (origin + from * unit) / cell, b = (origin + to * unit) / cell;
        if (a > b)
            std::swap(a, b);
        std::vector<double> places;
        for (double k = std::ceil(a); k <= b; ++k)
            places.push_back(k * cell);
        return places;
    }
};

struct Axes {
    Axis x, y;
    explicit operator bool() const { return x.cell > 0 && y.cell > 0 && x.unit != 0; }
};

Axes axes() {
    const TDrawOptions& options = RivData::DrawOptions();
    if (!options.gridInKm)
        return {{options.gridWidth, 0, RivData::UnitMm()}, {options.gridHeight, 0, RivData::UnitMm()}};
    const PointD origin = RivData::ToWorld({0, 0});
    return {{options.gridWidth * 1000, origin.x, RivData::UnitGround()},
            {options.gridHeight * 1000, origin.y, -RivData::UnitGround()}};
}

// Every fifth kilometre stands out.
int width(double place) {
    constexpr double mostKm = 5.001, every = 5000;
    const TDrawOptions& options = RivData::DrawOptions();
    if (!options.gridInKm || options.gridWidth > mostKm || options.gridHeight > mostKm)
        return 1;
    const double part = std::abs(place) / every, fraction = part - std::floor(part);
    return fraction <= 0.001 || fraction >= 0.9999 ? 2 : 1;
}

// On paper a pixel may be anything.
void setPen(int width) {
    constexpr double hairline = 0.1; // mm
    if (Grafikli::DriverMode())
        Grafikli::SetLineWidthMm(width * hairline);
    else
        Grafikli::SetLineWidth(width);
}

} // namespace

void Rutnat::draw() {
    constexpr double dots = 5, lines = 50; // pixels a cell
    const Axes grid = axes();
    const Grafikli::View& view = Grafikli::state().view;
    const double scale = Grafikli::GetScale(), pixels = std::min(grid.x.pixels(scale), grid.y.pixels(scale));
    if (!RivData::DrawOptions().grid || !grid || !(pixels > dots))
        return;
    const Grafikli::Scope keep;
    Box seen = view.rect;
    if (!Grafikli::DriverMode()) { // a picture is drawn in strips, and a smooth line's end is pale
        const int beyond = int(std::ceil(2 * scale));
        seen = {seen.x0 - beyond, seen.y0 - beyond, seen.x1 + beyond, seen.y1 + beyond};
    }
    const std::vector<double> columns = grid.x.lines(seen.x0, seen.x1), rows = grid.y.lines(seen.y0, seen.y1);
    Grafikli::SetPenMode(1);
    Grafikli::SetColor(8, {0, 0, 0, 55});
    setPen(1);
    if (pixels > lines) {
        for (const double row : rows) {
            setPen(width(row));
            Grafikli::MoveToReal(seen.x0, std::round(grid.y.toMap(row)));
            Grafikli::LineToReal(seen.x1, std::round(grid.y.toMap(row)));
        }
        for (const double column : columns) {
            setPen(width(column));
            Grafikli::MoveToReal(std::round(grid.x.toMap(column)), seen.y0);
            Grafikli::LineToReal(std::round(grid.x.toMap(column)), seen.y1);
        }
    } else {
        for (const double row : rows)
            for (const double column : columns)
                Grafikli::DrawDot(grid.x.toMap(column), grid.y.toMap(row));
    }
}

Node Rutnat::snapped(Node at) {
    const TDrawOptions& options = RivData::DrawOptions();
    const Axes grid = axes();
    if (!options.grid || !options.gridLocked || !grid)
        return at;
    return RivMath::RoundCoord(PointD(grid.x.nearest(at.x), grid.y.nearest(at.y)));
}

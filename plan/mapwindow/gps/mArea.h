// The export folder of a survey instrument: measured points, and the lines and areas that their numbers make.
#pragma once

#include "plan/mapwindow/gps/GpsObjects.h"

namespace mArea {

using PointNumbers = std::vector<int>; // from 1, in the order of all.txt
struct Block {
    QString name; // "A1"
    std::vector<PointNumbers> shapes;
};
struct Survey {
    std::vector<GPSSupport::Position> points; // in RT 90
    std::vector<PointNumbers> lines;
    std::vector<Block> areas; // closed rings, the outer one first
};
// Without all.txt, or when a file is damaged, nothing and a `problem` in words for the user.
std::optional<Survey> read(const QString& folder, QString& problem);

struct Count {
    int outside = 0;           // points that lie outside the view
    int unknown = 0;           // numbers without a point
    QStringList cutAreas = {}; // that reach out of the view, and were left out
};
// Areas, lines, and as single points what no line or area has used; only what lies in `view`, in internal units.
// Nothing happens, after a message, when the map may not be changed.
std::optional<Count> add(const Survey& survey, const TProjektion& map, const Box& view);

// Asks for the folder.
void ImportMicroArea();

} // namespace mArea

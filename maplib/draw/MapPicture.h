// A map as a picture, without a window and without touching the map that is open.
#pragma once

#include "maplib/geom/Projection.h"

#include <QImage>
#include <optional>

namespace MapPicture {

struct Request {
    QString projectFolder, map;
    QSize size;                                            // pixels; the picture is as large as fits in it
    std::optional<std::pair<PointD, PointD>> corners = {}; // metres of the grid; otherwise the whole map
    bool smooth = true;
};

// Null with the reason when there is no such map or it can't be read.
QImage draw(const Request& request, QString* error);

} // namespace MapPicture

// The map as a picture file that other map programs put in its place.
#pragma once

#include "maplib/geom/RivMath.h"

#include <QImage>

// JPEG, with a world file beside it (.jgw): `corner` is the grid place of the upper left corner, `metres` a pixel's
// size. False when either could not be written.
bool SaveImageAsJpeg(const QString& file, const QImage& image, double metres, PointD corner);

// "Redigera/Block redigera": all that lies in a rectangle of the map is moved, copied, scaled, turned, mirrored, lined
// up, given other codes or deleted.
#pragma once

#include "maplib/geom/Node.h"

#include <QString>
#include <functional>

class TVIEWFORM;

void addBlockRows();
// The user marks a rectangle of the map; other tools have ended.
void askRectangle(TVIEWFORM& window, const QString& caption, std::function<void(const Box&)> done);

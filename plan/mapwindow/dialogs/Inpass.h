// What is placed by pointing in the map: the part that the window holds, and a picture under the map.
#pragma once

#include <QString>

class ToolIo;

namespace Inpass {

void ZoomByPointing(ToolIo& io);
// The picture under the map comes to lie where two of its points belong. The drawing mode's "Spara" keeps it there.
void FitRasterImage(ToolIo& io, const QString& file);

} // namespace Inpass

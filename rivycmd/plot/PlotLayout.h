// What stands around and over a plotted map: frame, kilometre ticks, crosses or grid lines, title and registration
// marks, as AnvParaType says. Drawn through the drawing layer, so that every format has them in the same places.
#pragma once

#include <QString>

namespace PlotLayout {

// A PlotError when the crosses would lie too close to be told apart.
void Check();
// Once the file's map is drawn; `name` is the file's, which begins the title.
void Draw(const QString& name);

} // namespace PlotLayout

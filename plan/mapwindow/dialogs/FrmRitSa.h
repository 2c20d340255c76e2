// "Uppritnings sätt": what the map window draws (see RedrawModes.h), in which order, and what lies beneath.
#pragma once

namespace FrmRitSa {

void ShowDrawingModeDialog();

} // namespace FrmRitSa

namespace FrmRitAn {

bool ShowDrawOtherMap(); // "Rita upp annan karta": sheets of another map of the project, over this one

} // namespace FrmRitAn

// "Zooma - Rektangel": the sheet in small, and on it the part that the map window is to hold.
#pragma once

namespace FrmZooma {

bool ShowZoomDialog(); // true: the map window shows another part now

} // namespace FrmZooma

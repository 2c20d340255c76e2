// "Redigerings inställningar": the grid, what searching and following look at, how colours and widths are drawn. Each
// has its letter, which works with Ctrl here and in the map.
#pragma once

namespace FrmInsRe {

bool RunInsRedigering(); // true: the map must be drawn anew

} // namespace FrmInsRe

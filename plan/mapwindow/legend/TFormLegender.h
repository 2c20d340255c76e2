// The window "Legender": texts of the map that show something of the property, the property's legend files and where
// they lie in the map, and a key to the symbols of chosen sheets.
#pragma once

namespace FrmLegen {

// What it was closed for (a place to be pointed out, symbols to be placed) goes on in the map window.
void ShowLegends();

} // namespace FrmLegen

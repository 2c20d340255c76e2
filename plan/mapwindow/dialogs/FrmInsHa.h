// "Hårdvaru inställningar": the mouse, the GPS receiver, and how much of the map is held at a time.
#pragma once

namespace FrmInsHa {

inline constexpr int Tablet = 2; // as the definitions number the pointing devices
// 0 a mouse with two buttons, 1 with three, Tablet; a mouse, after a message, when there is no tablet.
void SetPointingDevice(int kind);
bool RunInsHardvaru(); // true: more or less of the map can be held now

} // namespace FrmInsHa

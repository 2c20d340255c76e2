// "Hårdvaru inställningar": the mouse, the GPS receiver, and how much of the map is held at a time.
#pragma once

namespace FrmInsHa {

bool RunInsHardvaru(); // true: more or less of the map can be held now

} // namespace FrmInsHa

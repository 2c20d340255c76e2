// "Byt editerbart delblad / skikt": another sheet of the map becomes the open one, with a picture of its own or over
// the one that is there.
#pragma once

namespace FrmBytBl {

bool RunBytDelblad(); // true: another sheet is open now

} // namespace FrmBytBl

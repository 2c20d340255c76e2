// "Skapa ram, rutnät, meridianer".
#pragma once

namespace FrmRamRu {

void RunRamRutnat();

} // namespace FrmRamRu

// Memory that is given out in small pieces and taken back all at once: ten zones. Map objects do not live here (see
// MapStore.h); a plot run's work records may.
#pragma once

#include <cstddef>

namespace LagraBas {

constexpr int zones = 10;
constexpr std::size_t blockSize = 65527; // the largest piece
void* AllocInZone(int zone, std::size_t size);
void ResetZone(int zone); // everything given out is gone; the blocks are used again
void FreeZones();

} // namespace LagraBas

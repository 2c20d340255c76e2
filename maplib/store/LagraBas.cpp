#include "maplib/store/LagraBas.h"

#include <array>
#include <cassert>
#include <memory>
#include <vector>

namespace LagraBas {

namespace {
struct Zone {
    std::vector<std::unique_ptr<std::byte[]>> blocks;
    std::size_t current = 0, used = 0;
};
std::array<Zone, zones> table;
} // namespace

void* AllocInZone(int zone, std::size_t size) {
    assert(size <= blockSize);
    Zone& z = table.at(std::size_t(zone));
    // Pieces hold numbers and pointers.
    const std::size_t from = (z.used + alignof(std::max_align_t) - 1) & ~(alignof(std::max_align_t) - 1);
    if (!z.blocks.empty() && from + size <= blockSize) {
        z.used = from + size;
        return z.blocks[z.current].get() + from;
    }
    const std::size_t next = z.blocks.empty() ? 0 : z.current + 1;
    if (next == z.blocks.size())
        z.blocks.push_back(std::make_unique<std::byte[]>(blockSize));
    z.current = next;
    z.used = size;
    return z.blocks[next].get();
}

void ResetZone(int zone) {
    Zone& z = table.at(std::size_t(zone));
    z.current = z.used = 0;
}

void FreeZones() {
    table = {};
}

} // namespace LagraBas

#include "platform/base/Memory.h"

#if defined(__GLIBC__) && !defined(__SANITIZE_ADDRESS__) // which has a heap of its own

#include <cstdint>
#include <cstdlib>
#include <limits>
#include <malloc.h>
#include <sys/mman.h>

void Memory::forOneJob() {
    constexpr std::size_t room = std::size_t(1) << 30, page = 4096; // addresses only, until they are used
    mallopt(M_MMAP_MAX, 0);
    mallopt(M_TRIM_THRESHOLD, std::numeric_limits<int>::max());
    void* heap = std::malloc(room);
    if (!heap)
        return;
    const std::uintptr_t start = (std::uintptr_t(heap) + page - 1) & ~(page - 1);
    madvise(reinterpret_cast<void*>(start), room - page, MADV_HUGEPAGE);
    std::free(heap);
}

#else

void Memory::forOneJob() {}

#endif

/*
 * Asks the kernel for huge pages: the memory resource aligns blocks of 2 MiB or more to that size,
 * so that whole large pages fit into them.
 */
#include "large_pages.h"

#include <malloc.h>
#include <sys/mman.h>

#include <cstdint>
#include <new>

namespace tallowick {
namespace {

constexpr std::size_t largePage = 2 << 20;

class LargePageMemory : public std::pmr::memory_resource {
    static std::align_val_t alignment_of(std::size_t size, std::size_t alignment) {
        // Allocating and freeing both ask here, since operator delete must get the same alignment
        // as operator new.
        return std::align_val_t(size >= largePage ? largePage : alignment);
    }

    void* do_allocate(std::size_t size, std::size_t alignment) override {
        void* start = ::operator new(size, alignment_of(size, alignment));
        prefer_large_pages(start, size);
        return start;
    }

    void do_deallocate(void* start, std::size_t size, std::size_t alignment) override {
        ::operator delete(start, alignment_of(size, alignment));
    }

    bool do_is_equal(const memory_resource& other) const noexcept override { return this == &other; }
};

}  // namespace

void prefer_large_pages(void* start, std::size_t size) {
    const auto address = reinterpret_cast<std::uintptr_t>(start);
    // Rounded inwards, so that only pages wholly inside the block are advised: 6 MiB from address
    // 3 MiB gives 4 to 8 MiB.
    const auto from = (address + largePage - 1) / largePage * largePage;
    const auto to = (address + size) / largePage * largePage;
    if (from < to) ::madvise(reinterpret_cast<void*>(from), to - from, MADV_HUGEPAGE);
}

std::pmr::memory_resource* large_page_memory() {
    static LargePageMemory memory;
    return &memory;
}

ReturnsFreeMemory::~ReturnsFreeMemory() { ::malloc_trim(0); }

}  // namespace tallowick

#pragma once

#include <cstddef>
#include <memory_resource>

// Memory that will be filled to its end is handed out faster in large pages: with small ones, the system's
// part in filling 100 MB for the first time can take longer than reading a file of that size.
namespace tallowick {

// For new memory from elsewhere.
void prefer_large_pages(void* start, std::size_t size);

// Gives memory of its own, for blocks of megabytes.
std::pmr::memory_resource* large_page_memory();

// Gives the system back at its end what was freed until then: the allocator would keep hundreds of megabytes
// after many small blocks.
struct ReturnsFreeMemory {
    ~ReturnsFreeMemory();
};

}  // namespace tallowick

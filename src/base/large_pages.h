#pragma once

#include <cstddef>
#include <memory_resource>

// Memory that will be filled to its end is handed out faster in large pages: with small ones, the system's
// part in filling 100 MB for the first time can take longer than reading a file of that size.
namespace tallowick {

// Asks for large pages for memory that was allocated elsewhere and is still empty.
void prefer_large_pages(void* start, std::size_t size);

// Allocates memory in large pages, for blocks of megabytes.
std::pmr::memory_resource* large_page_memory();

// At the end of its scope, freed memory goes back to the system. Without this the allocator would keep
// hundreds of megabytes after many small blocks.
struct ReturnsFreeMemory {
    ~ReturnsFreeMemory();
};

}  // namespace tallowick

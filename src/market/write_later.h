#pragma once

#include <future>
#include <memory>

#include "files.h"
#include "record.h"
#include "system.h"

namespace tallowick {

// Writes a cache when nobody else needs the machine, after the one that was written `before`. Without the
// file, the next start only takes longer.
template <class Content>
std::future<void> write_later(
    const fs::path& file, std::shared_ptr<const Content> content, std::future<void> before = {}) {
    return std::async(std::launch::async, [file, content, before = std::move(before)] {
        yield_to_other_programs();
        if (before.valid()) before.wait();
        std::error_code ignored;
        fs::create_directories(file.parent_path(), ignored);
        replace_file(file, write_json(*content));
    });
}

}  // namespace tallowick

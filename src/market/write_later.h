#pragma once

#include <future>
#include <memory>
#include <utility>

#include "files.h"
#include "large_pages.h"
#include "record.h"
#include "system.h"

namespace tallowick {

// Writes a cache when nobody else needs the machine, after the one that was written `before`. Without the
// file, the next start only takes longer.
template <class Content>
std::future<void> write_later(
    const fs::path& file, std::shared_ptr<const Content> content, std::future<void> before = {}) {
    return std::async(
        std::launch::async, [file, content = std::move(content), before = std::move(before)]() mutable {
            yield_to_other_programs();
            // Whoever holds this future would else hold both for as long, and all that were written before.
            if (before.valid()) std::exchange(before, {}).wait();
            const ReturnsFreeMemory afterwards;
            const auto written = std::exchange(content, nullptr);
            std::error_code ignored;
            fs::create_directories(file.parent_path(), ignored);
            replace_file(file, write_json(*written));
        });
}

}  // namespace tallowick

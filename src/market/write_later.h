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
// file, the next start only takes longer. Content that its owner has replaced meanwhile is not written: many
// such writes may wait beside a game that takes the whole machine.
template <class Content>
std::future<void> write_later(
    const fs::path& file, const std::shared_ptr<const Content>& content, std::future<void> before = {}) {
    return std::async(
        std::launch::async, [file, content = std::weak_ptr(content), before = std::move(before)]() mutable {
            yield_to_other_programs();
            if (before.valid()) std::exchange(before, {}).wait();  // and lets go of it
            const ReturnsFreeMemory afterwards;
            const auto current = content.lock();
            if (!current) return;
            std::error_code ignored;
            fs::create_directories(file.parent_path(), ignored);
            replace_file(file, write_json(*current));
        });
}

}  // namespace tallowick

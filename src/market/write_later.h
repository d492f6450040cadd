#pragma once

#include <future>
#include <memory>
#include <utility>

#include "files.h"
#include "large_pages.h"
#include "record.h"
#include "system.h"

namespace tallowick {

// Writes a cache file when the machine is not busy, after the one in `before` was written. If the file is
// missing, the next start only takes longer. If the owner has replaced the content meanwhile, the old one is
// not written: while a game uses the whole machine, many such writes may be waiting.
template <class Content>
std::future<void> write_later(
    const fs::path& file, const std::shared_ptr<const Content>& content, std::future<void> before = {}) {
    return std::async(
        std::launch::async, [file, content = std::weak_ptr(content), before = std::move(before)]() mutable {
            yield_to_other_programs();
            if (before.valid()) std::exchange(before, {}).wait();  // also frees the earlier content
            const ReturnsFreeMemory afterwards;
            const auto current = content.lock();
            if (!current) return;
            std::error_code ignored;
            fs::create_directories(file.parent_path(), ignored);
            replace_file(file, write_json(*current));
        });
}

}  // namespace tallowick

#pragma once

#include <functional>

#include "files.h"
#include "record.h"

namespace tallowick {

// Reads, changes and replaces a file that holds one value; a missing file holds an empty one. What did not
// parse is kept beside the new file, and what cannot be read is not overwritten.
template <class Content>
std::error_code update_json_file(
    const fs::path& path, const std::function<void(Content&)>& change, const Secrets* secrets = nullptr) {
    std::error_code error;
    const auto text = read_file(path, error);
    if (!text && error != std::errc::no_such_file_or_directory) return error;

    auto content = text ? try_read_json<Content>(*text, secrets) : Content{};
    const bool damaged = !content;
    if (damaged) content.emplace();
    change(*content);
    const auto written = write_pretty_json(*content, secrets);
    if (text == written) return {};
    if (damaged && (error = keep_damaged_file(path))) return error;
    return replace_file(path, written);
}

}  // namespace tallowick

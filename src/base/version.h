#pragma once

#include <cstdint>
#include <optional>
#include <string_view>

namespace tallowick {

struct Version {
    std::uint64_t major = 0, minor = 0, patch = 0;
    auto operator<=>(const Version&) const = default;
};

// Reads what people tag: "v1.2.3", "2", "1.2-beta". A suffix after "-" and pieces after the third do not
// count.
std::optional<Version> parse_version(std::string_view text);

// Whether both texts are versions and the candidate is the later one.
bool is_newer_version(std::string_view reference, std::string_view candidate);

// The version without white space around it and "v"s before it.
std::string_view strip_version_mark(std::string_view text);

}  // namespace tallowick
